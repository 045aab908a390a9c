// Tiles: the rectangles in which a destination is filled, and the part of the source that each of them needs.
#pragma once
#include "core/memory.h"
#include "image/warp/coverage.h"
#include "image/warp/pixel.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// A rectangle of the destination, of which the covered pixels are to be filled.
struct WarpTile {
  static constexpr int width = 128, height = 32;  // at most
  uint8_t* dst;                                   // column 0 of the destination in the tile's first row
  ptrdiff_t dstStep;
  int64_t top;        // the tile's first row in the destination
  int rows;           // the number of its rows
  Span span[height];  // the covered pixels of each row, by their columns in the destination

  // What the tile to the right needs of the source is prefetched while this one is filled.
  const class WarpPrefetch* prefetch;  // null where that doesn't pay
  WarpSource image;                    // the source itself, also where the tile is filled from a copy
  Point next;                          // where the first pixel of the tile to the right lies in the source
};

// The part of the source that a tile needs: the first and the last pixel of each row. It is counted from the source
// pixel in which the tile's first pixel lies, so that all tiles of a warp have the same outline.
struct WarpOutline {
  static constexpr int most = 192;  // rows, and columns: larger outlines stay empty
  int top = 0, count = 0;           // the first row, negative where it lies above that pixel, and the number of rows
  int32_t first[most], last[most];  // the first and the last pixel of each row, in bytes
  int32_t left = 0;                 // no row begins before it, in bytes

  // For a tile that is larger by `margin` pixels on each side. The outline stays empty where it isn't wanted, and where
  // the map shrinks the source: then a tile needs few pixels of many rows.
  WarpOutline(const AffineCoeffs& toSource, int pixelBytes, int margin, bool wanted) {
    const AffineCoeffs m = toSource.withoutShift();
    const double width = WarpTile::width + 2 * margin, height = WarpTile::height + 2 * margin;
    const double columns = fabs(m.a00) * width + fabs(m.a01) * height;
    const double rows = fabs(m.a10) * width + fabs(m.a11) * height;
    if (!wanted || !(columns < most && rows < most)) return;
    const Quadrangle part = map(m, cornersOf({-margin, -margin, WarpTile::width + margin, WarpTile::height + margin}));
    const PixelBounds around = boundsOf(polygonOf(part));
    Coverage coverage(around);
    coverage.keep(part);
    top = int(around.yMin);
    left = int32_t(around.xMin * pixelBytes);
    for (; top + count <= around.yMax; count++) {
      const Span row = coverage.row(top + count);
      first[count] = int32_t(row.first * pixelBytes);
      last[count] = int32_t(row.last * pixelBytes);
    }
  }
};

// Prefetches what the tile to the right needs: large images are warped up to three times as fast. Addresses outside of
// the images do no harm, since nothing is read.
class WarpPrefetch {
 public:
  WarpPrefetch(const AffineCoeffs& toSource, int pixelBytes, bool wanted) : outline(toSource, pixelBytes, 1, wanted) {}
  bool empty() const { return !outline.count; }

  // Called before row i of a tile is filled. Each call prefetches a share of the source's rows, and the destination
  // from dst on, where the tile to the right continues row i.
  QIM_INLINE void beforeRow(int i, const WarpTile& tile, const uint8_t* dst, int pixelBytes) const {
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

// Rows of the source that lie a multiple of 1024 bytes apart push each other out of the first cache, and a
// destination's row that crosses many of them takes three times as long. There, the part of the source that a tile
// needs is first copied to rows at a better distance.
class WarpCopy {
 public:
  WarpCopy(const AffineCoeffs& m, int64_t srcStep, int pixelBytes, bool wanted)
      : pixelBytes(pixelBytes),
        step(cacheLine * ((WarpOutline::most * pixelBytes / cacheLine + 1) | 1)),
        outline(m, pixelBytes, margin, wanted && pays(m, srcStep)),
        memory(step * outline.count) {}
  explicit operator bool() const { return memory.start; }

  // The image with its pixels at the copy's addresses, for the tile whose first pixel lies at `start` in the source.
  // Pixels that this tile doesn't need must not be read: the memory holds no others.
  WarpSource around(const WarpSource& image, Point start) const {
    const int64_t x = int64_t(floor(start.x)) * pixelBytes, y = int64_t(floor(start.y));
    const int64_t end = (image.lastX + 1) * pixelBytes;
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
  // Pixels that are read lie up to three rows and three columns from a place, and the tile's first place lies anywhere
  // in the pixel from which the outline counts. At 45 degrees, that is (3 + 1) * 1.41 pixels of the destination.
  static constexpr int margin = 6;

  // Rotations without a change of size, by 30 degrees and more.
  static bool pays(const AffineCoeffs& m, int64_t srcStep) {
    const auto isOne = [](double x) { return fabs(x - 1) < 1e-3; };
    const bool rotates = isOne(m.a00 * m.a00 + m.a10 * m.a10) && isOne(m.a01 * m.a01 + m.a11 * m.a11) &&
                         isOne(fabs(m.a00 * m.a11 - m.a01 * m.a10));
    return rotates && srcStep % 1024 == 0 && fabs(m.a10) > 0.5;
  }

  int pixelBytes;
  int64_t step;  // an odd number of lines of the cache: the rows of a tile spread over all of it
  WarpOutline outline;
  WorkMemory memory;
};

}  // namespace qim::QIM_CLASS
