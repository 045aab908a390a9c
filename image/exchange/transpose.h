// Images transposed: the pixel in row y, column x goes to row x, column y.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

// In each 16 bytes, swaps the odd groups of a with the even ones of b.
template <int bytes>
constexpr int onesInEvenGroups(int k) {
  return k % 16 / bytes % 2 ? k : k + lanes<U8>;
}
template <int bytes>
inline void swapGroups(U8& a, U8& b) {
  const U8 even = shuffle<onesInEvenGroups<bytes>>(U8{}, ~U8{});
  const U8 difference = (shiftDown<bytes>(a) ^ b) & even;
  a ^= shiftUp<bytes>(difference);
  b ^= difference;
}

// Transposes a square of pixels, a row in each vector; in vectors of 32 bytes two squares, side by side.
template <int pixelBytes, class V, int n>
inline void transposePixels(V (&row)[n]) {
  if constexpr (pixelBytes == 3) {
    swapGroups<6>(row[0], row[2]);
    swapGroups<6>(row[1], row[3]);
    swapGroups<3>(row[0], row[1]);
    swapGroups<3>(row[2], row[3]);
  } else if constexpr (pixelBytes == 6) {
    swapGroups<6>(row[0], row[1]);
  } else if constexpr (pixelBytes != 12) {  // of those, one is a square
    transpose(row);
  }
}

// What moves a pixel as a whole; those of 3, 6 and 12 bytes are moved by bytes.
template <int pixelBytes>
using Lane = std::conditional_t<
    pixelBytes == 2, uint16_t,
    std::conditional_t<pixelBytes == 4, uint32_t, std::conditional_t<pixelBytes == 8, uint64_t, uint8_t>>>;

// A part of an image in memory of its own, where its rows don't push each other out of the cache, as those of an
// image do whose step is a multiple of 4096 bytes.
template <int pixelBytes>
struct Tile {
  static constexpr int side = pixelBytes == 1 ? 64 : pixelBytes == 12 ? 16 : 32;
  static constexpr int rowBytes = side * pixelBytes;
  // Pixels of 3, 6 and 12 bytes don't fill a vector, which is loaded and stored as a whole all the same.
  static constexpr int overhang = pixelBytes % 3 ? 0 : 16;
  static constexpr int step = rowBytes + overhang;

  alignas(cacheLine) uint8_t pixels[side * step];

  void read(const uint8_t* src, ptrdiff_t srcStep, int columns, int rows) {
    uint8_t* to = pixels;
    for (int y = 0; y < rows; y++, src += srcStep, to += step) {
      if (columns < side) {
        memcpy(to, src, size_t(columns * pixelBytes));
        continue;
      }
      // The tile below is read next. Fetching it now saves a fifth of the time where the caches don't hold the image.
      for (int i = 0; i < rowBytes; i += cacheLine) __builtin_prefetch(src + side * srcStep + i);
      for (int i = 0; i < rowBytes; i += sizeof(Bytes)) store(to + i, load<Bytes>(src + i));
    }
  }

  void write(uint8_t* dst, ptrdiff_t dstStep, int columns, int rows, bool streaming) const {
    const uint8_t* from = pixels;
    for (int y = 0; y < rows; y++, dst += dstStep, from += step) {
      if (!streaming) copyRun(from, dst, columns * pixelBytes, false);
      else
        for (int i = 0; i < rowBytes; i += sizeof(Bytes)) stream(dst + i, load<Bytes>(from + i));
    }
  }

  // Writes the transpose in whole vectors: columns and rows are rounded up, and the overhang follows each row.
  void transposeTo(uint8_t* dst, ptrdiff_t dstStep, int columns, int rows) const {
    using V = Vector<Lane<pixelBytes>, integerBytes / sizeof(Lane<pixelBytes>)>;
    constexpr int n = pixelBytes == 3 ? 4 : 16 / pixelBytes;  // pixels in 16 bytes
    for (int x = 0; x < columns; x += n)
      for (int y = 0; y < rows; y += n * integerBytes / 16) {
        V row[n];
        for (int i = 0; i < n; i++) {
          const uint8_t* const from = pixels + (y + i) * step + x * pixelBytes;
          if constexpr (integerBytes == 16) row[i] = load<V>(from);
          else row[i] = join(load<Half<V>>(from), load<Half<V>>(from + n * step));
        }
        transposePixels<pixelBytes>(row);
        for (int i = 0; i < n; i++) {
          if constexpr (overhang && integerBytes == 32) row[i] = (V)shuffle<withoutGaps>((S32)row[i], (S32)row[i]);
          store(dst + (x + i) * dstStep + y * pixelBytes, row[i]);
        }
      }
  }
  static constexpr int withoutGaps(int k) { return k + k / 3; }  // 12 bytes of each 16

  // Writes the transpose and nothing else, but that so many pixels after it, in each row of the destination, may be
  // overwritten: they are still to be written.
  void writeTransposed(uint8_t* dst, ptrdiff_t dstStep, int columns, int rows, int64_t after, bool streaming) const {
    if (!streaming && columns == side && rows == side && after * pixelBytes >= overhang)
      return transposeTo(dst, dstStep, side, side);
    Tile transposed;
    transposeTo(transposed.pixels, step, columns, rows);
    transposed.write(dst, dstStep, rows, columns, streaming);
  }
};

// Whether the transpose of an image bypasses the caches.
template <int pixelBytes>
inline bool transposeStreams(const void* src, ptrdiff_t srcStep, const void* dst, ptrdiff_t dstStep, int64_t width,
                             int64_t height) {
  constexpr int narrow = pixelBytes == 1 ? 1024 : 768, side = Tile<pixelBytes>::side;
  if (level == SSE3 || pixelBytes > 2) return false;
  if (width <= narrow || width % side || height % side) return false;
  if (uintptr_t(src) % 16 || srcStep % 16 || uintptr_t(dst) % cacheLine || dstStep % cacheLine) return false;
  return bypassesCaches(2 * pixelBytes * width * height);
}

// Tiles are done in bands of so many rows: they lie in no more pages than the processor finds without a search.
constexpr int64_t bandHeight = 512;

template <int pixelBytes>
inline void transposeTiles(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t width,
                           int64_t height, bool streaming) {
  constexpr int64_t side = Tile<pixelBytes>::side;
  Tile<pixelBytes> tile;
  for (int64_t band = 0; band < height; band += bandHeight)
    for (int64_t x = 0; x < width; x += side)
      for (int64_t y = band; y < min(band + bandHeight, height); y += side) {
        const int columns = int(min(side, width - x)), rows = int(min(side, height - y));
        tile.read(src + y * srcStep + x * pixelBytes, srcStep, columns, rows);
        tile.writeTransposed(dst + x * dstStep + y * pixelBytes, dstStep, columns, rows, height - y - rows, streaming);
      }
  if (streaming) fence();
}

// Steps may be negative. With the destination on its head (the last row first, the step negated), the image is turned
// by a right angle to the left, out of a source on its head to the right.
template <int pixelBytes>
inline void transposeImage(const void* src, ptrdiff_t srcStep, void* dst, ptrdiff_t dstStep, int64_t width,
                           int64_t height) {
  transposeTiles<pixelBytes>(static_cast<const uint8_t*>(src), srcStep, static_cast<uint8_t*>(dst), dstStep, width,
                             height, transposeStreams<pixelBytes>(src, srcStep, dst, dstStep, width, height));
}

// A square image.
template <int pixelBytes>
inline void transposeInPlace(uint8_t* image, ptrdiff_t step, int64_t end) {
  constexpr int64_t side = Tile<pixelBytes>::side;
  Tile<pixelBytes> lower, upper;  // mirror images of each other
  for (int64_t band = 0; band < end; band += bandHeight)
    for (int64_t x = 0; x < min(band + bandHeight, end); x += side)
      for (int64_t y = max(band, x); y < min(band + bandHeight, end); y += side) {
        const int columns = int(min(side, end - x)), rows = int(min(side, end - y));
        uint8_t* const lowerPlace = image + y * step + x * pixelBytes;
        uint8_t* const upperPlace = image + x * step + y * pixelBytes;
        lower.read(lowerPlace, step, columns, rows);
        upper.read(upperPlace, step, rows, columns);
        lower.writeTransposed(upperPlace, step, columns, rows, 0, false);
        upper.writeTransposed(lowerPlace, step, rows, columns, 0, false);
      }
}

}  // namespace qim::QIM_CLASS
