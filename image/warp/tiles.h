// Tiles: the rectangles in which a destination is filled, and the parts of the source that they need.
#pragma once
#include "core/memory.h"
#include "image/warp/coverage.h"
#include "image/warp/pixel.h"
#include "signal/run.h"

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
  WarpSource image;  // from which it fetches
  Point next;        // where the tile to the right begins in it
};

// What a tile needs of the source, row by row, in bytes from where its first pixel lies. It is the same for all tiles.
struct WarpOutline {
  static constexpr int most = 192;
  int top = 0, count = 0;
  int32_t left = 0, first[most], last[most];

  // With so many pixels of the destination more on each side; empty where it isn't wanted. Of a map that shrinks, a
  // tile needs few pixels of each row, and there is none either.
  WarpOutline(const AffineCoeffs& toSource, int pixelBytes, int margin, bool wanted) {
    const AffineCoeffs m = {toSource.a00, toSource.a01, 0, toSource.a10, toSource.a11, 0};
    const double width = WarpTile::width + 2 * margin, height = WarpTile::height + 2 * margin;
    if (!wanted ||
        !(fabs(m.a00) * width + fabs(m.a01) * height < most && fabs(m.a10) * width + fabs(m.a11) * height < most))
      return;
    const Quadrangle part = map(m, cornersOf({-margin, -margin, WarpTile::width + margin, WarpTile::height + margin}));
    const PixelBounds around = pixelsAcross(polygonOf(part));
    Coverage coverage(around);
    coverage.keep(part, part.clockwise());
    top = int(around.yMin);
    left = int32_t(around.xMin * pixelBytes);
    for (; top + count <= around.yMax; count++) {
      const Span row = coverage.row(top + count);
      first[count] = int32_t(row.first * pixelBytes);
      last[count] = int32_t(row.last * pixelBytes);
    }
  }
};

// Asks for the memory that a tile needs while the tile to its left is done: large images are warped up to three times
// as fast.
class WarpAhead {
 public:
  WarpAhead(const AffineCoeffs& toSource, int pixelBytes, bool wanted) : outline(toSource, pixelBytes, 1, wanted) {}
  bool empty() const { return !outline.count; }

  // For row i of a tile: a part of the source's rows, and where the row goes on in the destination.
  QIM_INLINE void fetch(const WarpTile& tile, const uint8_t* dst, int pixelBytes, int i) const {
    const int end = outline.count * (i + 1) / WarpTile::height;
    const int64_t row = int64_t(tile.next.y) + outline.top;
    const uint8_t* const place = tile.image.pixels + int64_t(tile.next.x) * pixelBytes;
    for (int k = outline.count * i / WarpTile::height; k < end; k++) {
      if (uint64_t(row + k) > uint64_t(tile.image.lastY)) continue;
      const uint8_t* const from = place + (row + k) * tile.image.step;
      prefetchRow(from + outline.first[k], outline.last[k] + 1 - outline.first[k]);
    }
    prefetchRow(dst, WarpTile::width * pixelBytes);
  }

 private:
  WarpOutline outline;
};

// Rows that lie a multiple of 1024 bytes apart push each other out of the first cache, and a steep way through them
// takes three times as long. There, what a tile needs is first copied to rows that lie closer.
class WarpCopy {
 public:
  WarpCopy(const AffineCoeffs& m, int64_t srcStep, int pixelBytes, bool wanted)
      : outline(m, pixelBytes, margin, wanted && pays(m, srcStep)), memory(rowBytes(pixelBytes) * outline.count) {}
  explicit operator bool() const { return memory.start; }

  // The same image, of which only the part around a tile may be read that begins there.
  WarpSource around(const WarpSource& image, Point tile, int pixelBytes) const {
    const int64_t x = int64_t(floor(tile.x)) * pixelBytes, y = int64_t(floor(tile.y));
    const int64_t step = rowBytes(pixelBytes), end = (image.lastX + 1) * pixelBytes;
    uint8_t* const origin = static_cast<uint8_t*>(memory.start) - (x + outline.left) - (y + outline.top) * step;
    for (int k = 0; k < outline.count; k++) {
      const int64_t row = y + outline.top + k, first = max(x + outline.first[k], int64_t(0));
      const int64_t bytes = min(x + outline.last[k] + pixelBytes, end) - first;
      if (bytes > 0 && row >= 0 && row <= image.lastY)
        copyRun(image.pixels + row * image.step + first, origin + row * step + first, bytes, false);
    }
    return {origin, step, image.lastX, image.lastY};
  }

 private:
  // Neighbours lie up to three rows and columns away, and the tile begins somewhere in its pixel.
  static constexpr int margin = 6;

  // An odd number of lines of the cache.
  static constexpr int64_t rowBytes(int pixelBytes) {
    return cacheLine * ((WarpOutline::most * pixelBytes / cacheLine + 1) | 1);
  }

  static bool pays(const AffineCoeffs& m, int64_t srcStep) {
    const auto isOne = [](double x) { return fabs(x - 1) < 1e-3; };
    const bool rotates = isOne(m.a00 * m.a00 + m.a10 * m.a10) && isOne(m.a01 * m.a01 + m.a11 * m.a11) &&
                         isOne(fabs(m.a00 * m.a11 - m.a01 * m.a10));
    return rotates && srcStep % 1024 == 0 && fabs(m.a10) > 0.5;
  }

  WarpOutline outline;
  WorkMemory memory;
};

}  // namespace qim::QIM_CLASS
