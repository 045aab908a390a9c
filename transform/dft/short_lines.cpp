// Lines of up to 16 real numbers, as many at a time as a vector has lanes: each lane is a line of its own.
#include "transform/dft/pass.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

// x holds the numbers of all lines, and then their packed spectra; the inverse takes them back. Two neighbours, lines a
// and b, pass as one complex line a + ib. With z as numbers k and w as n - k of its spectrum, the real parts of both
// lines' numbers k are (z + w) / 2, and their imaginary parts (z - w) / 2, exchanged and one of them negated.
template <bool inverse, int n, class V>
QIM_INLINE static inline void transformLines(V (&x)[n]) {
  V z[n];
  z[0] = x[0];
  if constexpr (!inverse) {
    for (int i = 1; i < n; i++) z[i] = x[i];
    transformPart<false>(z);
    x[0] = z[0];
  }
  if constexpr (n % 2 == 0) (inverse ? z[n / 2] : x[n - 1]) = inverse ? x[n - 1] : z[n / 2];
  unroll<(n - 1) / 2>([&](auto i) QIM_INLINE {
    V &re = x[2 * i + 1], &im = x[2 * i + 2], &a = z[i + 1], &b = z[n - 1 - i];
    if constexpr (inverse) {
      const V turned = exchangeParts(im);
      a = subAdd(re, turned);
      b = subAdd(re, -turned);
    } else {
      re = (a + b) * 0.5f;
      im = exchangeParts(a - b) * alternate<V>(-0.5f);
    }
  });
  if constexpr (inverse) {
    transformPart<true>(z);
    for (int i = 0; i < n; i++) x[i] = z[i];
  }
}

template <int n, bool inverse>
static void shortLine(const float* src, int64_t, float* dst, int64_t, int64_t) {
  F32x4 x[n];
  unroll<n>([&](auto i) QIM_INLINE { x[i] = broadcast<F32x4>(load<float>(src + i)); });
  transformLines<inverse>(x);
  unroll<n>([&](auto i) QIM_INLINE { store(dst + i, x[i][0]); });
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
