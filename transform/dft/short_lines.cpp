// Lines of up to 16 real numbers: a single one, or as many together as a vector has lanes.
#include "transform/dft/pass.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

// Where number k of a spectrum begins in the packed one, and whether it is real there: number 0, and for an even n
// number n / 2. Numbers above n / 2 aren't stored: number n - k is the conjugate of number k.
constexpr int placeOf(int k) { return k ? 2 * k - 1 : 0; }
constexpr bool isReal(int k, int n) { return k == 0 || 2 * k == n; }

// A single line passes as complex numbers without imaginary parts.
template <int n, bool inverse>
static void shortLine(const float* src, int64_t, float* dst, int64_t, int64_t) {
  const auto real = [=](int i) QIM_INLINE { return F32x4{load<float>(src + i)}; };
  if constexpr (inverse) {
    const auto number = [=](int k) QIM_INLINE {
      if (isReal(k, n)) return real(placeOf(k));
      const F32x4 stored = loadHalf<F32x4>(src + placeOf(min(k, n - k)));
      return 2 * k < n ? stored : stored * alternate<F32x4>(-1);
    };
    dft<n, true>(number, [=](int i, F32x4 x) QIM_INLINE { store(dst + i, x[0]); });
  } else {
    dft<n, false>(real, [=](int k, F32x4 number) QIM_INLINE {
      if (isReal(k, n)) store(dst + placeOf(k), number[0]);
      else if (2 * k < n) storeHalf(dst + placeOf(k), number);
    });
  }
}

// Each lane is a line of its own. Two neighbours, lines a and b, pass as one complex line a + ib. With z and w as
// numbers k and n - k of its spectrum, the real parts of number k of both lines are (z + w) / 2, and the imaginary
// parts are those of (z - w) / 2, exchanged and one of them negated. Where there are fewer lines than lanes, the last
// one is transformed several times.
template <int n, bool inverse>
static void shortLinesTogether(const float* src, int64_t srcStep, float* dst, int64_t dstStep, int64_t count) {
  constexpr int most = lanes<F32>, blocks = (n + most - 1) / most;
  F32 block[blocks][most] = {};
  const auto x = [&](int i) QIM_INLINE -> F32& { return block[i / most][i % most]; };  // float i of all lines
  unroll<blocks>([&](auto b) QIM_INLINE {
    unroll<most>([&](auto l) QIM_INLINE {
      block[b][l] = loadFirst<F32>(rowAt(src, min(int64_t(l), count - 1), srcStep) + b * most, n - b * most);
    });
    transpose(block[b]);
  });
  if constexpr (inverse) {
    const auto number = [&](int k) QIM_INLINE {
      const int place = placeOf(min(k, n - k));
      if (isReal(k, n)) return F32(x(place));
      const F32 turned = exchangeParts(x(place + 1));
      return subAdd(x(place), 2 * k < n ? turned : -turned);
    };
    dft<n, true>(number, [&](int i, F32 v) QIM_INLINE { x(i) = v; });
  } else {
    F32 z[n];
    dft<n, false>([&](int i) QIM_INLINE { return x(i); }, [&](int k, F32 number) QIM_INLINE { z[k] = number; });
    unroll<n / 2 + 1>([&](auto k) QIM_INLINE {
      if constexpr (isReal(k, n)) {
        x(placeOf(k)) = z[k];
      } else {
        x(placeOf(k)) = (z[k] + z[n - k]) * 0.5f;
        x(placeOf(k) + 1) = exchangeParts(z[k] - z[n - k]) * alternate<F32>(-0.5f);
      }
    });
  }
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
