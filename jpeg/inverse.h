// The inverse transform of 8 x 8 blocks, with dequantisation. Every step is exact, in all classes: what overflows in
// blocks that no picture gives wraps or is clamped where it says so.
#pragma once
#include "jpeg/cosines.h"

namespace qim::QIM_CLASS {

// Rows of factors for mulAddPairs(): of the four samples on the left, for the coefficients 0 and 2, 4 and 6, 1 and 3,
// 5 and 7.
struct InverseFactors {
  alignas(64) int16_t of[4][4][lanes<S16>] = {};
  constexpr InverseFactors() {
    for (int v = 1; v <= 4; v++)
      for (int pair = 0; pair < 4; pair++)
        for (int k = 0; k < lanes<S16>; k++)
          of[v - 1][pair][k] = rowFactor(v, pair % 2 * 4 + pair / 2 + k % 2 * 2, k % 8 / 2);
  }
};
inline constexpr InverseFactors inverseFactors;

// What is added to each row before its lowest bits are cut off. Row 0 goes into all samples, and brings along half of
// what the columns divide by.
struct Rounders {
  alignas(64) int32_t of[8][4] = {};
  constexpr Rounders() {
    constexpr int32_t rows[8] = {65536, 2901, 2260, 1704, 1024, 455, 512, 373};
    for (int v = 0; v < 8; v++)
      for (int k = 0; k < 4; k++) of[v][k] = rows[v];
  }
};
inline constexpr Rounders rounders;

// One row in 16 bytes, or two with the same factors in 32. Cosines of even frequency are the same at both ends of a
// row, those of odd frequency change their sign.
constexpr int evensFirst(int k) { return (k & ~3) | (k & 1) << 1 | (k & 2) >> 1; }  // 0 2 1 3, 4 6 5 7
constexpr int rightReversed(int k) { return k & 4 ? k ^ 3 : k; }
template <class V, class Sums>
inline V inverseRow(V coefficients, const int16_t (&factors)[4][lanes<S16>], Sums rounder) {
  using Pairs = decltype(mulAddPairs(coefficients, coefficients));
  const auto pairs = (Pairs)shuffle<evensFirst>(coefficients, coefficients);
  const auto product = [&](auto pair, int row) { return (Sums)mulAddPairs((V)pair, load<V>(factors[row])); };
  const Sums even = rounder + product(spread<0>(pairs), 0) + product(spread<2>(pairs), 1);
  const Sums odd = product(spread<1>(pairs), 2) + product(spread<3>(pairs), 3);
  const V samples = clampBlocksToS16((Pairs)(even + odd) >> 11, (Pairs)(even - odd) >> 11);
  return shuffle<rightReversed>(samples, samples);
}

// The columns, side by side, in place. Every sum is clamped.
inline void inverseColumns(S16x8 (&r)[8]) {
  const auto add = [](S16x8 a, S16x8 b) { return addClamped(a, b); };
  const auto sub = [](S16x8 a, S16x8 b) { return subClamped(a, b); };
  const auto times = [](S16x8 x, int16_t factor) { return mulHigh(x, broadcast<S16x8>(factor)); };
  const auto timesWhole = [=](S16x8 x, int16_t factor) { return add(x, times(x, factor)); };

  const S16x8 sum17 = add(r[1], times(r[7], tan1)), difference17 = sub(times(r[1], tan1), r[7]);
  const S16x8 sum35 = add(timesWhole(r[5], tan3), r[3]), difference35 = sub(r[5], timesWhole(r[3], tan3));
  const S16x8 u = sub(sum17, sum35), w = sub(difference17, difference35);
  const S16x8 odd[4] = {add(sum35, sum17), timesWhole(add(u, w), cos4), timesWhole(sub(u, w), cos4),
                        add(difference17, difference35)};

  const S16x8 sum26 = add(r[2], times(r[6], tan2)), difference26 = sub(times(r[2], tan2), r[6]);
  const S16x8 sum04 = add(r[4], r[0]), difference04 = sub(r[0], r[4]);
  const S16x8 even[4] = {add(sum04, sum26), add(difference04, difference26), sub(difference04, difference26),
                         sub(sum04, sum26)};
  for (int y = 0; y < 4; y++) {
    r[y] = add(even[y], odd[y]) >> 6;
    r[7 - y] = sub(even[y], odd[y]) >> 6;
  }
}

inline void dequantiseAndTransform(const int16_t* src, uint8_t* dst, ptrdiff_t step, const uint16_t* quantisers) {
  S16x8 r[8];
  const auto row = [=](auto v, int first, int second, int factors) {
    using V = decltype(v);
    using Unsigned = Vector<uint16_t, lanes<V>>;
    using Sums = Vector<uint32_t, lanes<V> / 2>;
    const V coefficients = (V)(loadBlocks<Unsigned>(src + 8 * first, src + 8 * second) *
                               loadBlocks<Unsigned>(quantisers + 8 * first, quantisers + 8 * second));
    return inverseRow(coefficients, inverseFactors.of[factors - 1],
                      loadBlocks<Sums>(rounders.of[first], rounders.of[second]));
  };
  forEachPairOfRows([&](auto v, auto other) {
    if constexpr (lanes<S16> == 16) {
      const S16 both = row(S16(), v, other, v);
      r[v] = lowHalf(both);
      r[other] = highHalf(both);
    } else {
      r[v] = row(S16(), v, v, v);
      r[other] = row(S16(), other, other, v);
    }
  });
  inverseColumns(r);
  for (int y = 0; y < 8; y += 2) {
    const U8x16 samples = clampToU8(r[y] + 128, r[y + 1] + 128);
    storeHalf(dst + y * step, samples);
    store(dst + (y + 1) * step, highHalf(samples));
  }
}

}  // namespace qim::QIM_CLASS
