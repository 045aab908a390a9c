// How pixels between others are interpolated: a vector of columns across, along a row of the source, and down, between
// rows that were interpolated across. All arithmetic is in floats, and every column goes the same way.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// What filters need to know of the destination's columns, from the first of a tile on.
struct FilteredColumns {
  const int32_t* index;    // the source's pixel at or before the column's place
  const float* coef;       // as in the context
  const uint32_t* places;  // of the taps, as the filter wants them, in the window that they are picked from
};

// Linear interpolation. The integers that are rounded from it depend on this order.
template <class V>
QIM_INLINE inline V between(V a, V b, V fraction) {
  return mulAdd(b - a, fraction, a);
}

template <class Floats>
struct LinearDown {
  using V = Floats;
  static constexpr int halfWidth = 1;  // the taps on either side
  static constexpr int coefs = 1;      // of each row or column in the context

  V fraction;
  explicit LinearDown(const float* coef) : fraction(broadcast<V>(*coef)) {}
  QIM_INLINE V down(const V (&row)[2]) const { return between(row[0], row[1], fraction); }
};

// Where the taps of a group of 4 or 8 columns lie close together, as they do unless the source is much larger, they are
// picked out of one window of its row. Elsewhere groups are of one column.

template <class SampleType>
struct LinearFilter : LinearDown<Vector<float, integerBytes / 4>> {
  using Sample = SampleType;
  static constexpr int bits = 8 * sizeof(Sample);
  using LinearDown<V>::LinearDown;

  // The pixels in the window of such a group; 0 where the class has none.
  static constexpr int window(int group) { return level >= SSSE3 && group <= lanes<V> ? 16 / int(sizeof(Sample)) : 0; }
  // Brings a tap into the lower half of a lane and the next into the upper one.
  static uint32_t place(int64_t tap) {
    return uint32_t(bits == 8 ? 0x80018000 + 0x00010001 * tap : 0x03020100 + 0x02020202 * tap);
  }

  template <int group>
  static QIM_INLINE V across(const FilteredColumns& columns, const uint8_t* row, int64_t x,
                             [[maybe_unused]] const uint32_t* places) {
    const auto tap = [&](int k) QIM_INLINE { return row + columns.index[x + k] * int64_t(sizeof(Sample)); };
    U32 pairs;
    if constexpr (group == 1) {
      using Pair = std::conditional_t<bits == 8, uint16_t, uint32_t>;
      pairs = collect<U32>([&](int k) QIM_INLINE { return uint32_t(load<Pair>(tap(k))); });
      if (bits == 8) pairs = (pairs | pairs << 8) & 0xFF00FF;
    }
#if defined __SSSE3__
    else {
      const U32 window = group == lanes<V> ? loadBlock<U32>(tap(0)) : loadBlocks<U32>(tap(0), tap(4));
      pairs = pickBytes(window, load<U32>(places));
    }
#endif
    const V first = toFloats(pairs & 0xFFFF), fraction = load<V>(columns.coef + x);
    if (bits == 16) return between(first, toFloats(pairs >> 16), fraction);
    const S16 secondLessFirst = (S16)broadcast<U32>(0x0001FFFF);  // one step where signed numbers hold the samples
    return mulAdd(toFloats(mulAddPairs((S16)pairs, secondLessFirst)), fraction, first);
  }
};

template <>
struct LinearFilter<float> : LinearDown<F32> {
  using Sample = float;
  using LinearDown<V>::LinearDown;

  static constexpr int window(int group) { return level < AVX2 ? 0 : group == 8 ? 9 : 8; }
  static uint32_t place(int64_t tap) { return uint32_t(tap); }

  static constexpr int lowThenHigh(int k) { return k < lanes<V> / 2 ? k : k + lanes<V>; }
  template <int group>
  static QIM_INLINE V across(const FilteredColumns& columns, const uint8_t* row, int64_t x,
                             [[maybe_unused]] const uint32_t* places) {
    const auto tap = [&](int k) QIM_INLINE { return row + columns.index[x + k] * int64_t(sizeof(Sample)); };
    V first, second;
    if constexpr (group == 1) {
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
      const S32 place = load<S32>(places);
      const V low = load<V>(tap(0));
      if constexpr (group == 8) {
        first = pickLanes(low, place);
        second = pickLanes(load<V>(tap(0) + sizeof(Sample)), place);
      } else {
        const V high = load<V>(tap(4));
        first = shuffle<lowThenHigh>(pickLanes(low, place), pickLanes(high, place));
        second = shuffle<lowThenHigh>(pickLanes(low, place + 1), pickLanes(high, place + 1));
      }
    }
#endif
    return between(first, second, load<V>(columns.coef + x));
  }
};

// The four taps of a column are one load.
struct CubicFilter {
  using Sample = float;
  using V = F32;
  static constexpr int halfWidth = 2, coefs = 4;

  static constexpr int window(int) { return 0; }
  static uint32_t place(int64_t) { return 0; }

  static QIM_INLINE V sumsOfNeighbours(V a, V b) { return evens(a, b) + odds(a, b); }
  static constexpr int inOrder(int k) { return lanes<V> == 4 ? k : k / 2 + k % 2 * 4; }
  template <int>
  static QIM_INLINE V across(const FilteredColumns& columns, const uint8_t* row, int64_t x, const uint32_t*) {
    constexpr int64_t sampleBytes = sizeof(Sample);
    const auto taps = [&](int k) QIM_INLINE { return row + columns.index[x + k] * sampleBytes - sampleBytes; };
    const auto weighted = [&](int k) QIM_INLINE {
      return loadBlocks<V>(taps(k), taps(k + 1)) * load<V>(columns.coef + 4 * (x + k));
    };
    constexpr int n = lanes<V> / 4;
    const V sums = sumsOfNeighbours(sumsOfNeighbours(weighted(0), weighted(n)),
                                    sumsOfNeighbours(weighted(2 * n), weighted(3 * n)));
    return shuffle<inOrder>(sums, sums);
  }

  V weight[4];
  explicit CubicFilter(const float* coef) {
    for (int i = 0; i < 4; i++) weight[i] = broadcast<V>(coef[i]);
  }
  QIM_INLINE V down(const V (&row)[4]) const {
    return mulAdd(row[0], weight[0], row[1] * weight[1]) + mulAdd(row[2], weight[2], row[3] * weight[3]);
  }
};

// Vectors of floats as one of the destination's samples.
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
