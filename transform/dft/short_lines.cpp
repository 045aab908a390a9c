// Lines of up to 16 real numbers: a single one, or as many together as a vector has lanes.
#include "transform/dft/pass.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

// A single line passes as complex numbers without imaginary parts.
template <int n, bool inverse>
static void shortLine(const float* src, int64_t, float* dst, int64_t, int64_t) {
  constexpr int pairs = (n - 1) / 2;  // the complex numbers in the packed spectrum
  const auto real = [=](int i) QIM_INLINE { return F32x4{load<float>(src + i)}; };
  F32x4 x[n];
  if constexpr (inverse) {
    x[0] = real(0);
    x[n / 2] = real(n - 1);  // replaced below where n is odd
    unroll<pairs>([&](auto i) QIM_INLINE {
      x[i + 1] = loadHalf<F32x4>(src + 2 * i + 1);
      x[n - 1 - i] = x[i + 1] * alternate<F32x4>(-1);
    });
    transformPart<true>(x);
    unroll<n>([&](auto i) QIM_INLINE { store(dst + i, x[i][0]); });
  } else {
    unroll<n>([&](auto i) QIM_INLINE { x[i] = real(i); });
    transformPart<false>(x);
    store(dst, x[0][0]);
    unroll<pairs>([&](auto i) QIM_INLINE { storeHalf(dst + 2 * i + 1, x[i + 1]); });
    if constexpr (n % 2 == 0) store(dst + n - 1, x[n / 2][0]);
  }
}

// Takes the numbers of several lines, one in each lane, to their packed spectra, or back. Two neighbours, lines a and
// b, pass as one complex line a + ib. With z and w as numbers k and n - k of its spectrum, the real parts of number k
// of both lines are (z + w) / 2, and the imaginary parts are those of (z - w) / 2, exchanged and one of them negated.
template <bool inverse, int n, class V>
QIM_INLINE static inline void transformLines(V (&x)[n]) {
  if constexpr (!inverse) transformPart<false>(x);
  V y[n];
  y[0] = x[0];
  if constexpr (n % 2 == 0) y[inverse ? n / 2 : n - 1] = x[inverse ? n - 1 : n / 2];
  unroll<(n - 1) / 2>([&](auto i) QIM_INLINE {
    constexpr int k = i + 1, re = 2 * k - 1, im = 2 * k;
    if constexpr (inverse) {
      const V turned = exchangeParts(x[im]);
      y[k] = subAdd(x[re], turned);
      y[n - k] = subAdd(x[re], -turned);
    } else {
      y[re] = (x[k] + x[n - k]) * 0.5f;
      y[im] = exchangeParts(x[k] - x[n - k]) * alternate<V>(-0.5f);
    }
  });
  if constexpr (inverse) transformPart<true>(y);
  for (int i = 0; i < n; i++) x[i] = y[i];
}

// Where there are fewer lines than lanes, the last one is transformed several times.
template <int n, bool inverse>
static void shortLinesTogether(const float* src, int64_t srcStep, float* dst, int64_t dstStep, int64_t count) {
  constexpr int most = lanes<F32>, blocks = (n + most - 1) / most;
  F32 block[blocks][most] = {}, x[n];
  unroll<blocks>([&](auto b) QIM_INLINE {
    unroll<most>([&](auto l) QIM_INLINE {
      block[b][l] = loadFirst<F32>(rowAt(src, min(int64_t(l), count - 1), srcStep) + b * most, n - b * most);
    });
    transpose(block[b]);
  });
  for (int i = 0; i < n; i++) x[i] = block[i / most][i % most];
  transformLines<inverse>(x);
  for (int i = 0; i < n; i++) block[i / most][i % most] = x[i];
  unroll<blocks>([&](auto b) QIM_INLINE {
    transpose(block[b]);
    unroll<most>([&](auto l) QIM_INLINE {
      storeFirst(rowAt(dst, min(int64_t(l), count - 1), dstStep) + b * most, block[b][l], n - b * most);
    });
  });
}

template <int... n>
constexpr ShortLinesTable ofLengths(std::integer_sequence<int, n...>) {
  return {{{{shortLine<n + 1, false>...}, {shortLinesTogether<n + 1, false>...}},
           {{shortLine<n + 1, true>...}, {shortLinesTogether<n + 1, true>...}}}};
}
constexpr ShortLinesTable shortLines = ofLengths(std::make_integer_sequence<int, mostFixedRadix>());

}  // namespace qim::QIM_CLASS
