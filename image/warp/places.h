// Where the pixels of a row of the destination lie in the source.
#pragma once
#include "image/warp/tiles.h"

namespace qim::QIM_CLASS {

// One axis of the way that a row takes through the source. Places are whole numbers, of which the lower 32 bits lie
// after the point: all pixels of a row are exactly as far apart, in whatever groups they are done.
class WarpTrack {
 public:
  // Pixels from least to greatest have their neighbourhood in the image. A step beyond all images could lead around
  // the numbers and back into them.
  WarpTrack(double step, int64_t least, int64_t greatest)
      : step(fabs(step) < 1 << 23 ? uint64_t(lrint(step * one)) : 0),
        least(uint64_t(least) << 32),
        range(fabs(step) < 1 << 23 && greatest >= least ? uint64_t(greatest + 1 - least) << 32 : 0) {
    for (int i = 0; i < lanes<U64>; i++) wideRamp[i] = i * this->step;
    for (int i = 0; i < lanes<U32>; i++) ramp[i] = uint32_t(i * this->step);
  }
  void begin(double at) { start = uint64_t(lrint(at * one)); }

  uint64_t operator[](int64_t k) const { return start + uint64_t(k) * step; }
  bool inside(int64_t k) const { return (*this)[k] - least < range; }

  uint64_t step;
  U64 wideRamp;  // 0, step, twice the step …
  U32 ramp;

 private:
  static constexpr double one = 4294967296.0;
  uint64_t start = 0, least, range;
};

// The pixels to the left and above a row's places, as byte offsets, and how far beyond them the places are. Kernels
// that read these arrays are faster than those that work the places out on the way.
struct WarpPlaces {
  alignas(64) int64_t offset[WarpTile::width];
  alignas(64) float x[WarpTile::width], y[WarpTile::width];

  // From the image's lowest byte: its first row or, when it is stored upwards, its last.
  template <int pixelBytes>
  QIM_INLINE void fillOffsets(const WarpTrack& x, const WarpTrack& y, int64_t first, int64_t count, int64_t step,
                              int64_t lastRow) {
    constexpr int n = lanes<U64>;
    const uint64_t upwards = step < 0 ? ~uint64_t(0) : 0;  // then row r is the one with number lastRow - r
    const U32 rowBytes = (U32)broadcast<U64>(uint64_t(step < 0 ? -step : step));
    const U64 nextColumn = broadcast<U64>(n * x.step), nextRow = broadcast<U64>((n * y.step ^ upwards) - upwards);
    U64 column = x[first] + x.wideRamp,
        row = ((y[first] + y.wideRamp) ^ upwards) + (uint64_t(lastRow + 1) << 32 & upwards);
    for (int64_t k = 0; k < count; k += n, column += nextColumn, row += nextRow)
      store(offset + k, (column >> 32) * pixelBytes + mulEvens((U32)(row >> 32), rowBytes));
  }
  QIM_INLINE void fillParts(const WarpTrack& x, const WarpTrack& y, int64_t first, int64_t count) {
    constexpr int n = lanes<U32>;
    const U32 nextX = broadcast<U32>(uint32_t(n * x.step)), nextY = broadcast<U32>(uint32_t(n * y.step));
    U32 partX = uint32_t(x[first]) + x.ramp, partY = uint32_t(y[first]) + y.ramp;  // they wrap as they should
    for (int64_t k = 0; k < count; k += n, partX += nextX, partY += nextY) {
      constexpr float unit = 1.0f / (1 << 24);
      store(this->x + k, toFloats(partX >> 8) * unit);
      store(this->y + k, toFloats(partY >> 8) * unit);
    }
  }
};

}  // namespace qim::QIM_CLASS
