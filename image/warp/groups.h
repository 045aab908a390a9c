// The fast way to fill a tile: in groups of pixels that are computed side by side in a vector. It serves all pixels
// whose neighbours in the source lie in the image, of the formats that exports pass.
#pragma once
#include "image/warp/places.h"

namespace qim::QIM_CLASS {

// The kernel of an interpolation. run(src, step, places, count, dst) fills count pixels side by side, at least a group.
// src is the first pixel of the source, and step its bytes from a row to the next. `columnsAfter` is how many pixels
// are read to the right of the one at or before a place.
template <class T, int channels, WarpInterpolation how, class = void>
struct WarpGroups;

template <class T, int channels>
struct WarpGroups<T, channels, Nearest> {
  // 12 bytes are copied as 16, which is faster. The last 4 belong to the next pixel: in the source, it must exist; in
  // the destination, it is written after this one.
  static constexpr int bytes = channels * sizeof(T), moved = bytes == 12 ? 16 : bytes, columnsAfter = moved > bytes;
  static void run(const uint8_t* src, int64_t, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    if constexpr (bytes == 4)  // stores are what takes time: one for four pixels
      return forEachPiece<4>(count, [&](int64_t k) QIM_INLINE {
        const auto pixel = [&](int64_t i) QIM_INLINE { return load<uint32_t>(src + places.offset[k + i]); };
        store(dst + 4 * k, U32x4{pixel(0), pixel(1), pixel(2), pixel(3)});
      });
#pragma GCC unroll 4
    for (int64_t k = 0; k < count - 1; k++) memcpy(dst + k * bytes, src + places.offset[k], moved);
    memcpy(dst + (count - 1) * bytes, src + places.offset[count - 1], bytes);
  }
};

// The pixels of a group stored as bytes.
template <class V>
QIM_INLINE inline void storeBytes(uint8_t* dst, V v) {
  if constexpr (sizeof v == 32) {
    const S16x8 narrow = clampToS16(lowHalf(v), highHalf(v));
    storeHalf(dst, clampToU8(narrow, narrow));
  } else {
    const S16x8 narrow = clampToS16(v, v);
    store(dst, ((U32x4)clampToU8(narrow, narrow))[0]);
  }
}

// A vector with a float for each pixel of a group. Floats that become bytes pass through integers, which have fewer
// lanes than floats in k6: there, bytes are done in smaller groups.
template <class T>
using GroupOf = std::conditional_t<sizeof(T) == 4, F32, Vector<float, lanes<S32>>>;

template <>
struct WarpGroups<uint8_t, 1, Linear> {
  static constexpr int columnsAfter = 1;
  static void run(const uint8_t* src, int64_t step, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    using F = GroupOf<uint8_t>;
    // The four neighbours of each pixel, a byte each: the two above, then the two below. They are gathered for the
    // whole row first, since a vector that is loaded right after its lanes were stored waits for them.
    alignas(64) uint32_t neighbours[WarpTile::width];
    const uint8_t* const below = src + step;
#pragma GCC unroll 4
    for (int64_t k = 0; k < count; k++)
      neighbours[k] = load<uint16_t>(src + places.offset[k]) | uint32_t(load<uint16_t>(below + places.offset[k])) << 16;
    forEachPiece<lanes<F>>(count, [&](int64_t k) QIM_INLINE {
      const F x = load<F>(places.partX + k), y = load<F>(places.partY + k);
      const U32 four = load<U32>(neighbours + k);
      const auto between = [x](U32 left, U32 right) QIM_INLINE {
        const F start = toFloats(left);
        return mulAdd(toFloats(right) - start, x, start);
      };
      const F top = between(four & 0xFF, four >> 8 & 0xFF), bottom = between(four >> 16 & 0xFF, four >> 24);
      storeBytes(dst + k, __builtin_convertvector(mulAdd(bottom - top, y, top) + 0.5f, S32));
    });
  }
};

// The two floats at each of a group's places: all left ones in a vector, and all right ones.
template <class F>
struct FloatPairs {
  F left, right;

  FloatPairs(const uint8_t* from, const int64_t* offset) {
    const auto two = [=](int k) QIM_INLINE {
      return (F32x4)F64x2{load<double>(from + offset[k]), load<double>(from + offset[k + 1])};
    };
    F first, second;
    if constexpr (sizeof(F) == 32) first = join(two(0), two(4)), second = join(two(2), two(6));
    else first = two(0), second = two(2);
    left = evens(first, second);
    right = odds(first, second);
  }
};

template <>
struct WarpGroups<float, 1, Linear> {
  static constexpr int columnsAfter = 1;
  static void run(const uint8_t* src, int64_t step, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    forEachPiece<lanes<F32>>(count, [&](int64_t k) QIM_INLINE {
      const F32 x = load<F32>(places.partX + k), y = load<F32>(places.partY + k);
      const FloatPairs<F32> above(src, places.offset + k), below(src + step, places.offset + k);
      const F32 top = mulAdd(above.right - above.left, x, above.left);
      const F32 bottom = mulAdd(below.right - below.left, x, below.left);
      store(dst + 4 * k, mulAdd(bottom - top, y, top));
    });
  }
};

// Two neighbours of three floats, each interpolated between two rows, in the first three lanes of `left` and `right`.
template <class V>
QIM_INLINE inline void betweenRows(const uint8_t* above, const uint8_t* below, float part, F32x4& left, F32x4& right) {
  const auto between = [=](int bytes) QIM_INLINE {
    const V top = load<V>(above + bytes);
    return mulAdd(load<V>(below + bytes) - top, broadcast<V>(part), top);
  };
  if constexpr (sizeof(V) == 32) {
    const V both = between(0);
    left = lowHalf(both);
    right = window<3>(left, highHalf(both));
  } else {
    const V last = between(8);
    left = between(0);
    right = window<1>(last, last);
  }
}

// A pixel at a time, stored as four floats: the next pixel overwrites the fourth.
template <>
struct WarpGroups<float, 3, Linear> {
  static constexpr int columnsAfter = sizeof(F32) == 32 ? 2 : 1;  // 32 bytes are two pixels and a part of the third
  static void run(const uint8_t* src, int64_t step, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    const auto pixel = [&](int64_t k) QIM_INLINE {
      const uint8_t* const above = src + places.offset[k];
      F32x4 left, right;
      betweenRows<F32>(above, above + step, places.partY[k], left, right);
      return mulAdd(right - left, broadcast<F32x4>(places.partX[k]), left);
    };
#pragma GCC unroll 4
    for (int64_t k = 0; k < count - 1; k++) store(dst + 12 * k, pixel(k));
    storeFirst(dst + 12 * (count - 1), pixel(count - 1), 3);
  }
};

// The weights of four neighbours in a row or column. Each vector holds one neighbour's weight for all pixels of a
// group.
template <WarpInterpolation how, class F>
QIM_INLINE inline void weightsOf(const float* parts, F (&weights)[4]) {
  if constexpr (how == Cubic) lagrangeWeights<float>(load<F>(parts), weights);
  else catmullRomWeights<float>(load<F>(parts), weights);
}

// The weighted sum of four rows with the weights of pixel i and, in the upper half of 32 bytes, those of pixel i + 4.
template <int i, class F, class Row>
QIM_INLINE inline F sumOfRows(const F (&down)[4], Row row) {
  const F top = mulAdd(row(1), spread<i>(down[1]), row(0) * spread<i>(down[0]));
  return mulAdd(row(3), spread<i>(down[3]), mulAdd(row(2), spread<i>(down[2]), top));
}

// Four samples that follow each other at `low` and, in the upper half of 32 bytes, four at `high`.
template <class T, class F>
QIM_INLINE inline F loadFour(const uint8_t* low, const uint8_t* high) {
  if constexpr (sizeof(T) == 4) return loadBlocks<F>(low, high);
  else if constexpr (sizeof(F) == 32) return widen<F>((U8x16)U32x4{load<uint32_t>(low), load<uint32_t>(high), 0, 0});
  else return loadAs<F, T>(low);
}

template <class T, WarpInterpolation how>
struct WarpGroups<T, 1, how, std::enable_if_t<(how == Cubic && sizeof(T) == 4) || how == CatmullRom>> {
  static constexpr int columnsAfter = 2;
  static void run(const uint8_t* src, int64_t step, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    using F = GroupOf<T>;
    const uint8_t* const corner = src - step - sizeof(T);
    forEachPiece<lanes<F>>(count, [&](int64_t k) QIM_INLINE {
      F across[4], down[4], column[4];
      weightsOf<how>(places.partX + k, across);
      weightsOf<how>(places.partY + k, down);
      unroll<4>([&](auto index) QIM_INLINE {
        constexpr int i = index;  // pixel i and, in the upper half of 32 bytes, pixel i + 4
        const uint8_t* const low = corner + places.offset[k + i];
        const uint8_t* const high = corner + places.offset[k + i + lanes<F> - 4];
        const auto row = [=](int j) QIM_INLINE { return loadFour<T, F>(low + j * step, high + j * step); };
        column[i] = sumOfRows<i>(down, row);
      });
      transpose(column);  // column[j] held the four columns' sums of pixel j; now it holds column j of all pixels
      const F left = mulAdd(column[1], across[1], column[0] * across[0]);
      const F sum = mulAdd(column[3], across[3], mulAdd(column[2], across[2], left));
      if constexpr (sizeof(T) == 4) store(dst + 4 * k, sum);
      else if constexpr (level == SSE3) storeBytes(dst + k, __builtin_convertvector(max(sum, F{}) + 0.5f, S32));
      else storeBytes(dst + k, roundToInt(sum));
    });
  }
};

// The four weights of two pixels, whose entries in the table are *first and *second. The upper half of 32 bytes has
// the weights of the pixels four further on.
template <class V>
QIM_INLINE inline V loadWeights(const int32_t* first, const int32_t* second) {
  if constexpr (sizeof(V) == 32)
    return join(loadWeights<S16x8>(first, second), loadWeights<S16x8>(first + 4, second + 4));
  else return (V)U64x2{load<uint64_t>(lagrangeTable.at[*first]), load<uint64_t>(lagrangeTable.at[*second])};
}
// Four bytes from a row and four from the next, widened. The upper half of 32 bytes has those of the pixel four further
// on.
template <class V>
QIM_INLINE inline V loadTwoRows(const uint8_t* from, const int64_t* offset, int64_t step) {
  const uint8_t* const low = from + offset[0];
  const uint32_t first = load<uint32_t>(low), second = load<uint32_t>(low + step);
  if constexpr (sizeof(V) == 32) {
    const uint8_t* const high = from + offset[4];
    return widen<V>((U8x16)U32x4{first, second, load<uint32_t>(high), load<uint32_t>(high + step)});
  } else {
    return widen<V>((U8x16)U32x4{first, second, 0, 0});
  }
}

// Cubic interpolation of bytes in integers: products of 16 bits, added in pairs.
template <>
struct WarpGroups<uint8_t, 1, Cubic> {
  static constexpr int columnsAfter = 2;
  static void run(const uint8_t* src, int64_t step, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    constexpr int n = lanes<S32>;
    alignas(64) int32_t across[WarpTile::width], down[WarpTile::width];  // each pixel's entries of lagrangeTable
    for (int64_t k = 0; k < count; k += n) {
      const auto entry = [](const float* part) QIM_INLINE {
        return roundToInt(load<GroupOf<uint8_t>>(part) * float(LagrangeTable::perPixel)) + LagrangeTable::perPixel;
      };
      store(across + k, entry(places.partX + k));
      store(down + k, entry(places.partY + k));
    }
    const uint8_t* const corner = src - step - 1;
    forEachPiece<n>(count, [&](int64_t k) QIM_INLINE {
      const auto fourRows = [&](int64_t i) QIM_INLINE {  // the weighted sums of pixel i's four rows
        const S16 weights = loadWeights<S16>(across + i, across + i);
        const S32 top = mulAddPairs(loadTwoRows<S16>(corner, places.offset + i, step), weights);
        const S32 bottom = mulAddPairs(loadTwoRows<S16>(corner + 2 * step, places.offset + i, step), weights);
        return (evens(top, bottom) + odds(top, bottom)) >> 8;
      };
      const auto twoPixels = [&](int64_t i) QIM_INLINE {
        return mulAddPairs(clampBlocksToS16(fourRows(i), fourRows(i + 1)), loadWeights<S16>(down + i, down + i + 1));
      };
      const S32 left = twoPixels(k), right = twoPixels(k + 2);
      storeBytes(dst + k, (evens(left, right) + odds(left, right) + (1 << 19)) >> 20);
    });
  }
};

// Four neighbours of three floats are three vectors of 16 bytes: abca, bcab and cabc, where a, b and c are the
// channels. Each vector is multiplied as it is, with the weights of the neighbours in its lanes. Then four shuffles put
// the neighbours over each other, each as abc and a lane that doesn't count, and these are added.
template <class V, int vector>
constexpr int neighbourInLane(int k) {
  return k / 4 * 4 + (4 * vector + k % 4) / 3;
}
template <class V, int start>
constexpr int inOrderByBlock(int k) {  // four lanes in a row from lane `start` of a's 16 bytes on, then from b's
  return k / 4 * 4 + (start + k % 4) % 4 + (start + k % 4) / 4 * lanes<V>;
}

template <WarpInterpolation how>
struct WarpGroups<float, 3, how, std::enable_if_t<how == Cubic || how == CatmullRom>> {
  static constexpr int columnsAfter = 2;
  static void run(const uint8_t* src, int64_t step, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    using F = F32;
    const uint8_t* const corner = src - step - 12;
    forEachPiece<lanes<F>>(count, [&](int64_t k) QIM_INLINE {
      F across[4], down[4], pixel[4];
      weightsOf<how>(places.partX + k, across);
      weightsOf<how>(places.partY + k, down);
      transpose(across);  // now across[i] holds the four weights of pixel i
      unroll<4>([&](auto index) QIM_INLINE {
        constexpr int i = index;  // pixel i and, in the upper half of 32 bytes, pixel i + 4
        const uint8_t* const low = corner + places.offset[k + i];
        const uint8_t* const high = corner + places.offset[k + i + lanes<F> - 4];
        const auto column = [&](int from) QIM_INLINE {
          return sumOfRows<i>(
              down, [=](int j) QIM_INLINE { return loadBlocks<F>(low + j * step + from, high + j * step + from); });
        };
        const F first = column(0) * shuffle<neighbourInLane<F, 0>>(across[i], across[i]);
        const F second = column(16) * shuffle<neighbourInLane<F, 1>>(across[i], across[i]);
        const F third = column(32) * shuffle<neighbourInLane<F, 2>>(across[i], across[i]);
        pixel[i] = first + shuffle<inOrderByBlock<F, 3>>(first, second) +
                   (shuffle<inOrderByBlock<F, 2>>(second, third) + shuffle<inOrderByBlock<F, 1>>(third, third));
      });
      // Stored as four floats: the next pixel overwrites the fourth.
      uint8_t* const to = dst + 12 * k;
      if constexpr (sizeof(F) == 32) {
        for (int i = 0; i < 4; i++) store(to + 12 * i, lowHalf(pixel[i]));
        for (int i = 0; i < 3; i++) store(to + 48 + 12 * i, highHalf(pixel[i]));
        storeFirst(to + 84, highHalf(pixel[3]), 3);
      } else {
        for (int i = 0; i < 3; i++) store(to + 12 * i, pixel[i]);
        storeFirst(to + 36, pixel[3], 3);
      }
    });
  }
};

// Fills a tile: pixels whose neighbours in the source lie in the image in groups, those before and after them in their
// row one by one.
template <class T, PixelLayout layout, WarpInterpolation how>
void warpTileInGroups(const WarpSource& src, const AffineCoeffs& toSource, const WarpTile& tile) {
  using P = PixelOf<T, layout>;
  using Groups = WarpGroups<T, P::channels, how>;
  // How far the interpolation reads around the source pixel at or before a place.
  constexpr int columnsBefore = how == Cubic || how == CatmullRom, columnsAfter = Groups::columnsAfter;
  constexpr int rowsAbove = columnsBefore, rowsBelow = how == Nearest ? 0 : rowsAbove + 1;
  constexpr double half = how == Nearest ? 0.5 : 0;  // the pixel nearest to x is the one at or before x + 0.5
  WarpTrack x(toSource.a00, columnsBefore, src.lastX - columnsAfter);
  WarpTrack y(toSource.a10, rowsAbove, src.lastY - rowsBelow);
  WarpPlaces places;
  for (int i = 0; i < tile.rows; i++) {
    int64_t first = tile.span[i].first, end = tile.span[i].last + 1;
    uint8_t* const dst = tile.dst + i * tile.dstStep;
    if (tile.prefetch) tile.prefetch->beforeRow(i, tile, dst + end * P::bytes, P::bytes);
    if (first >= end) continue;
    const Point at = toSource({double(first), double(tile.top + i)});
    x.begin(at.x + half);
    y.begin(at.y + half);
    const int64_t start = first;
    const auto inside = [&](int64_t k) { return x.inside(k - start) && y.inside(k - start); };
    const auto single = [&](int64_t k) {
      warpPixel<T, layout, how>(src, toSource({double(k), double(tile.top + i)}), dst + k * P::bytes);
    };
    // The places of a row lie on a line: between two whose neighbours are in the image, so are those of all others.
    while (first < end && !inside(first)) single(first++);
    while (first < end && !inside(end - 1)) single(--end);
    const int64_t count = end - first;
    if (count < lanes<GroupOf<T>>) {
      while (first < end) single(first++);
      continue;
    }
    places.fillOffsets<P::bytes>(x, y, first - start, count, src.step);
    if (how != Nearest) places.fillParts(x, y, first - start, count);
    Groups::run(src.pixels, src.step, places, count, dst + first * P::bytes);
  }
}

}  // namespace qim::QIM_CLASS
