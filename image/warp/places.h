// Where the pixels of a row of the destination lie in the source.
#pragma once
#include "image/warp/coverage.h"
#include "image/warp/pixel.h"

namespace qim::QIM_CLASS {

// The covered pixels of a rectangle of the destination.
struct WarpTile {
  static constexpr int width = 128, height = 32;
  uint8_t* dst;  // column 0 of its first row
  ptrdiff_t dstStep;
  int64_t top;
  int rows;
  Span span[height];
  const class WarpAhead* ahead;
  Point next;  // where the tile to the right begins in the source
};

// Asks for the memory that a tile needs while the tile to its left is done: large images are warped up to three times
// as fast. The outline of its part of the source is the same for all tiles.
class WarpAhead {
 public:
  WarpAhead(const AffineCoeffs& toSource, int pixelBytes) {
    constexpr double width = WarpTile::width + 2, height = WarpTile::height + 2;
    const AffineCoeffs& m = toSource;
    // Of a map that shrinks, a tile needs few pixels of each row.
    if (!(fabs(m.a00) * width + fabs(m.a01) * height < most && fabs(m.a10) * width + fabs(m.a11) * height < most))
      return;
    const Quadrangle part =
        map({m.a00, m.a01, 0, m.a10, m.a11, 0}, cornersOf({-1, -1, WarpTile::width + 1, WarpTile::height + 1}));
    const PixelBounds around = pixelsAcross(polygonOf(part));
    Coverage coverage(around);
    coverage.keep(part, part.clockwise());
    top = int(around.yMin);
    for (; top + count <= around.yMax; count++) {
      const Span row = coverage.row(top + count);
      first[count] = int32_t(row.first * pixelBytes);
      last[count] = int32_t(row.last * pixelBytes);
    }
  }
  bool empty() const { return !count; }

  // For row i of a tile: a part of the source's rows, and where the row goes on in the destination.
  QIM_INLINE void fetch(const WarpSource& src, Point origin, const uint8_t* dst, int pixelBytes, int i) const {
    const int end = count * (i + 1) / WarpTile::height;
    const int64_t row = int64_t(origin.y) + top;
    const uint8_t* const place = src.pixels + int64_t(origin.x) * pixelBytes;
    for (int k = count * i / WarpTile::height; k < end; k++) {
      if (uint64_t(row + k) > uint64_t(src.lastY)) continue;
      const uint8_t* const from = place + (row + k) * src.step;
      for (int x = first[k]; x <= last[k]; x += 64) __builtin_prefetch(from + x);
    }
    for (int x = 0; x < WarpTile::width * pixelBytes; x += 64) __builtin_prefetch(dst + x, 1);
  }

 private:
  static constexpr int most = 192;
  int top = 0, count = 0;
  int32_t first[most], last[most];
};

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
