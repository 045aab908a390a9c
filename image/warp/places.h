// The places in the source from which the pixels of one row of the destination are taken.
#pragma once
#include "image/warp/tiles.h"

namespace qim::QIM_CLASS {

// One coordinate of the places: start for the row's first pixel, start + k * step for the pixel k columns further on.
// These are integers in units of 2^-32 pixels, so that a pixel's place doesn't depend on the group in which it is
// computed, as it would in floating point.
class WarpTrack {
 public:
  // inside() tells whether the source pixel at or before a place is one of those from `least` to `greatest`, both
  // included. These are chosen so that all neighbours that the interpolation reads lie in the image then.
  WarpTrack(double step, int64_t least, int64_t greatest)
      : step(uint64_t(llrint(step * one))),
        least(uint64_t(least) << 32),
        range(greatest >= least ? uint64_t(greatest + 1 - least) << 32 : 0) {
    for (int i = 0; i < lanes<U64>; i++) wideRamp[i] = i * this->step;
    for (int i = 0; i < lanes<U32>; i++) ramp[i] = uint32_t(i * this->step);
  }
  void begin(double place) { start = uint64_t(llrint(place * one)); }

  uint64_t operator[](int64_t k) const { return start + uint64_t(k) * step; }
  bool inside(int64_t k) const { return (*this)[k] - least < range; }

  uint64_t step;
  U64 wideRamp;  // 0, step, 2 * step …
  U32 ramp;      // the same without whole pixels

 private:
  static constexpr double one = 4294967296.0;  // pixel
  uint64_t start = 0, least, range;
};

// The places of a row's pixels, split in two: the source pixel at or before a place in both directions, and the
// fractions of a pixel that the place lies to the right of it and below. Kernels that read these arrays are faster than
// those that compute the places themselves.
struct WarpPlaces {
  alignas(64) int64_t offset[WarpTile::width];  // in bytes from the first pixel of the source
  alignas(64) float partX[WarpTile::width], partY[WarpTile::width];

  // Both functions fill count places, from pixel `first` of the tracks on.
  template <int pixelBytes>
  QIM_INLINE void fillOffsets(const WarpTrack& trackX, const WarpTrack& trackY, int64_t first, int64_t count,
                              ptrdiff_t step) {
    constexpr int n = lanes<U64>;
    const U64 nextX = broadcast<U64>(n * trackX.step), nextY = broadcast<U64>(n * trackY.step);
    const U32 rowBytes = (U32)broadcast<U64>(uint64_t(step < 0 ? -step : step));
    U64 x = trackX[first] + trackX.wideRamp, y = trackY[first] + trackY.wideRamp;
    for (int64_t k = 0; k < count; k += n, x += nextX, y += nextY) {
      const U64 across = (x >> 32) * pixelBytes, down = mulEvens((U32)(y >> 32), rowBytes);
      store(offset + k, step < 0 ? across - down : across + down);
    }
  }
  QIM_INLINE void fillParts(const WarpTrack& trackX, const WarpTrack& trackY, int64_t first, int64_t count) {
    constexpr int n = lanes<U32>;
    const U32 nextX = broadcast<U32>(uint32_t(n * trackX.step)), nextY = broadcast<U32>(uint32_t(n * trackY.step));
    U32 x = uint32_t(trackX[first]) + trackX.ramp, y = uint32_t(trackY[first]) + trackY.ramp;  // whole pixels drop out
    for (int64_t k = 0; k < count; k += n, x += nextX, y += nextY) {
      constexpr float unit = 1.0f / (1 << 24);  // floats hold 24 bits exactly
      store(partX + k, toFloats(x >> 8) * unit);
      store(partY + k, toFloats(y >> 8) * unit);
    }
  }
};

}  // namespace qim::QIM_CLASS
