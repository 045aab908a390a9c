// The pixels whose neighbourhood lies in the image, in groups side by side: as many as a vector has 32-bit lanes.
#pragma once
#include "image/warp/pixel.h"
#include "image/warp/places.h"

namespace qim::QIM_CLASS {

using GroupF = Vector<float, lanes<S32>>;

// The lanes of a group as bytes.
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

// Two bytes from each of several places, in lanes of 32 bits.
template <class V = U32>
QIM_INLINE inline V loadPairs(const uint8_t* from, const int64_t* offset) {
  if constexpr (sizeof(V) == 32) return join(loadPairs<U32x4>(from, offset), loadPairs<U32x4>(from, offset + 4));
  else
    return (V)U16x8{load<uint16_t>(from + offset[0]), 0, load<uint16_t>(from + offset[1]), 0,
                    load<uint16_t>(from + offset[2]), 0, load<uint16_t>(from + offset[3]), 0};
}

// Interpolations of one group: call(src, step, places, k, dst) computes the group that begins with pixel k.
template <class T, int channels, WarpInterpolation how>
struct WarpGroup;

template <>
struct WarpGroup<uint8_t, 1, Linear> {
  static QIM_INLINE void run(const uint8_t* src, int64_t step, const WarpPlaces& places, int64_t count, uint8_t* dst) {
    alignas(64) uint32_t taps[WarpTile::width];
    const uint8_t* const below = src + step;
#pragma GCC unroll 4
    for (int64_t k = 0; k < count; k++)
      taps[k] = load<uint16_t>(src + places.offset[k]) | uint32_t(load<uint16_t>(below + places.offset[k])) << 16;
    forEachPiece<lanes<S32>>(count, [&](int64_t k) QIM_INLINE {
      const GroupF x = load<GroupF>(places.x + k), y = load<GroupF>(places.y + k);
      const U32 four = load<U32>(taps + k);
      const auto between = [x](U32 left, U32 right) QIM_INLINE {
        const GroupF start = toFloats(left);
        return mulAdd(toFloats(right) - start, x, start);
      };
      const GroupF top = between(four & 0xFF, four >> 8 & 0xFF), bottom = between(four >> 16 & 0xFF, four >> 24);
      storeBytes(dst + k, __builtin_convertvector(mulAdd(bottom - top, y, top) + 0.5f, S32));
    });
  }
};

template <class T, PixelLayout layout, WarpInterpolation how>
void warpTileInGroups(const WarpSource& src, const AffineCoeffs& toSource, const WarpTile& tile) {
  using P = PixelOf<T, layout>;
  constexpr int before = how == Cubic || how == CatmullRom, after = how == Nearest ? 0 : 1 + before;
  constexpr double half = how == Nearest ? 0.5 : 0;
  WarpTrack x(toSource.a00, before, src.lastX - after), y(toSource.a10, before, src.lastY - after);
  const uint8_t* const lowest = src.pixels + (src.step < 0 ? src.lastY * src.step : 0);
  WarpPlaces places;
  for (int i = 0; i < tile.rows; i++) {
    int64_t first = tile.span[i].first, end = tile.span[i].last + 1;
    if (first >= end) continue;
    uint8_t* const dst = tile.dst + i * tile.dstStep;
    const Point at = toSource({double(first), double(tile.top + i)});
    x.begin(at.x + half);
    y.begin(at.y + half);
    const int64_t start = first;
    const auto inside = [&](int64_t k) { return x.inside(k - start) && y.inside(k - start); };
    const auto single = [&](int64_t k) {
      warpPixel<T, layout, how>(src, toSource({double(k), double(tile.top + i)}), dst + k * P::bytes);
    };
    // What lies between two pixels whose neighbourhood is in the image has its own there, too.
    while (first < end && !inside(first)) single(first++);
    while (first < end && !inside(end - 1)) single(--end);
    const int64_t count = end - first;
    if (count < lanes<S32>) {
      while (first < end) single(first++);
      continue;
    }
    places.fillOffsets<P::bytes>(x, y, first - start, count, src.step, src.lastY);
    places.fillParts(x, y, first - start, count);
    WarpGroup<T, P::channels, how>::run(lowest, src.step, places, count, dst + first * P::bytes);
  }
}

}  // namespace qim::QIM_CLASS
