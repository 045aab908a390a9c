// What linear and cubic interpolation compute: `across` makes a vector of columns out of one row of the source, `down`
// mixes rows that were interpolated across. Both give floats, and take the same steps for every column: a pixel doesn't
// depend on the tile that it is made in.
//
// `across` works on groups of columns. Where the taps of 8 or 4 columns lie close together, a few loads bring all of
// them into registers (a window), from where a shuffle picks them. Where they don't, as in strong reductions, a group
// is one column, and each has loads of its own.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// The destination's columns, from the first of a tile on.
struct FilteredColumns {
  const int32_t* index;  // the last pixel of the source that isn't to the right of the column's position
  const float* coef;     // linear: how far to the right of that pixel it lies, from 0 to 1; cubic: four weights
};

// From a (fraction 0) to b (fraction 1). The integers that are rounded from it depend on this order of operations.
template <class V>
QIM_INLINE inline V between(V a, V b, V fraction) {
  return mulAdd(b - a, fraction, a);
}

template <class Floats>
struct LinearDown {
  using V = Floats;
  static constexpr int halfWidth = 1;  // taps on either side of a position
  static constexpr int coefs = 1;      // floats that the context has for each row and column

  V fraction;
  explicit LinearDown(const float* coef) : fraction(broadcast<V>(*coef)) {}
  QIM_INLINE V down(const V (&row)[2]) const { return between(row[0], row[1], fraction); }
};

// For 8 and 16 bits. The taps are brought together as integers, so there are as many floats as 32-bit integers in a
// vector: four in k6, where floats alone would allow eight.
template <class SampleType>
struct LinearFilter : LinearDown<Vector<float, integerBytes / 4>> {
  using Sample = SampleType;
  static constexpr int bits = 8 * sizeof(Sample);
  using LinearDown<V>::LinearDown;

  // The pixels in the window of a group of 8 or 4 columns; 0 where the class has no such groups.
  static constexpr int windowPixels(int group) {
    return level >= SSSE3 && group <= lanes<V> ? 16 / int(sizeof(Sample)) : 0;
  }
  // How pickBytes brings pixel `tap` of the window into the lower half of a 32-bit lane, and the next into the upper.
  static uint32_t pick(int64_t tap) {
    return uint32_t(bits == 8 ? 0x80018000 + 0x00010001 * tap : 0x03020100 + 0x02020202 * tap);
  }

  // Columns x, x + 1 … of the destination, out of the source's row whose first pixel lies at column0.
  template <int group>
  static QIM_INLINE V across(const FilteredColumns& columns, int64_t x, const uint8_t* column0,
                             [[maybe_unused]] const uint32_t* picks) {
    const auto tap = [&](int k) QIM_INLINE { return column0 + columns.index[x + k] * int64_t(sizeof(Sample)); };
    U32 pairs;  // a column's two taps in the halves of a lane
    if constexpr (group == 1) {
      using Pair = std::conditional_t<bits == 8, uint16_t, uint32_t>;
      pairs = collect<U32>([&](int k) QIM_INLINE { return uint32_t(load<Pair>(tap(k))); });
      if (bits == 8) pairs = (pairs | pairs << 8) & 0xFF00FF;
    }
#if defined __SSSE3__
    else {
      const U32 window = group == lanes<V> ? loadBlock<U32>(tap(0)) : loadBlocks<U32>(tap(0), tap(4));
      pairs = pickBytes(window, load<U32>(picks));
    }
#endif
    const V first = toFloats(pairs & 0xFFFF), fraction = load<V>(columns.coef + x);
    if (bits == 16) return between(first, toFloats(pairs >> 16), fraction);
    // Bytes are subtracted as integers, which saves a conversion: first * -1 + second * 1.
    const S16 secondLessFirst = (S16)broadcast<U32>(0x0001FFFF);
    return mulAdd(toFloats(mulAddPairs((S16)pairs, secondLessFirst)), fraction, first);
  }
};

template <>
struct LinearFilter<float> : LinearDown<F32> {
  using Sample = float;
  using LinearDown<V>::LinearDown;

  // A group of 8 has two windows. The second one begins a pixel further to the right.
  static constexpr int windowPixels(int group) { return level < AVX2 ? 0 : group == 8 ? 9 : 8; }
  static uint32_t pick(int64_t tap) { return uint32_t(tap); }

  static constexpr int lowThenHigh(int k) { return k < lanes<V> / 2 ? k : k + lanes<V>; }
  template <int group>
  static QIM_INLINE V across(const FilteredColumns& columns, int64_t x, const uint8_t* column0,
                             [[maybe_unused]] const uint32_t* picks) {
    const auto tap = [&](int k) QIM_INLINE { return column0 + columns.index[x + k] * int64_t(sizeof(Sample)); };
    V first, second;  // the columns' taps
    if constexpr (group == 1) {
      // Both taps of a column are loaded as one double.
      const auto two = [&](int k) QIM_INLINE { return F64x2{load<double>(tap(k)), load<double>(tap(k + 1))}; };
      const auto pairs = [&](int k) QIM_INLINE {
        if constexpr (lanes<V> == 4) return (V)two(k);
        else return (V)join(two(k), two(k + 4));
      };
      const V low = pairs(0), high = pairs(2);
      first = evens(low, high);
      second = odds(low, high);
    }
#if defined __AVX2__
    else {
      const S32 pick = load<S32>(picks);
      const V low = load<V>(tap(0));
      if constexpr (group == 8) {
        first = pickLanes(low, pick);
        second = pickLanes(load<V>(tap(0) + sizeof(Sample)), pick);
      } else {
        const V high = load<V>(tap(4));
        first = shuffle<lowThenHigh>(pickLanes(low, pick), pickLanes(high, pick));
        second = shuffle<lowThenHigh>(pickLanes(low, pick + 1), pickLanes(high, pick + 1));
      }
    }
#endif
    return between(first, second, load<V>(columns.coef + x));
  }
};

// The four taps of a column are one load, so groups are of one column.
struct CubicFilter {
  using Sample = float;
  using V = F32;
  static constexpr int halfWidth = 2, coefs = 4;

  static constexpr int windowPixels(int) { return 0; }
  static uint32_t pick(int64_t) { return 0; }

  static QIM_INLINE V sumsOfNeighbours(V a, V b) { return evens(a, b) + odds(a, b); }
  // Sums of vectors of 32 bytes come out as columns 0, 2, 4, 6, 1, 3, 5, 7.
  static constexpr int columnOrder(int k) { return lanes<V> == 4 ? k : k / 2 + k % 2 * 4; }
  template <int>
  static QIM_INLINE V across(const FilteredColumns& columns, int64_t x, const uint8_t* column0, const uint32_t*) {
    constexpr int64_t sampleBytes = sizeof(Sample);
    const auto taps = [&](int k) QIM_INLINE { return column0 + columns.index[x + k] * sampleBytes - sampleBytes; };
    const auto weighted = [&](int k) QIM_INLINE {
      return loadBlocks<V>(taps(k), taps(k + 1)) * load<V>(columns.coef + 4 * (x + k));
    };
    constexpr int n = lanes<V> / 4;  // columns whose taps fill a vector
    const V sums = sumsOfNeighbours(sumsOfNeighbours(weighted(0), weighted(n)),
                                    sumsOfNeighbours(weighted(2 * n), weighted(3 * n)));
    return shuffle<columnOrder>(sums, sums);
  }

  V weight[4];
  explicit CubicFilter(const float* coef) {
    for (int i = 0; i < 4; i++) weight[i] = broadcast<V>(coef[i]);
  }
  QIM_INLINE V down(const V (&row)[4]) const {
    return mulAdd(row[0], weight[0], row[1] * weight[1]) + mulAdd(row[2], weight[2], row[3] * weight[3]);
  }
};

// Floats as one vector of the destination's samples: four vectors make one of bytes, two make one of 16-bit samples.
template <class V>
QIM_INLINE inline auto toSamples(const V (&v)[4]) {
  return clampToU8(roundToInt(v[0]), roundToInt(v[1]), roundToInt(v[2]), roundToInt(v[3]));
}
template <class V>
QIM_INLINE inline auto toSamples(const V (&v)[2]) {
  return clampToU16(roundToInt(v[0]), roundToInt(v[1]));
}
template <class V>
QIM_INLINE inline V toSamples(const V (&v)[1]) {
  return v[0];
}

}  // namespace qim::QIM_CLASS
