// Images transposed: the pixel in row y, column x goes to row x, column y.
#pragma once
#include "image/exchange/copy.h"

namespace qim::QIM_CLASS {

template <int bytes>
constexpr int oddGroupsFromSecond(int k) {
  return k % 16 / bytes % 2 ? k + lanes<U8> : k;
}
// Transposes squares of 2 x 2 groups of `bytes` bytes, which a and b hold one above the other: in each 16 bytes, the
// odd groups of a change places with the even ones of b.
template <int bytes>
inline void swapGroups(U8& a, U8& b) {
  const U8 fromA = shiftDown<bytes>(a), fromB = shiftUp<bytes>(b);
  if constexpr (level >= SSE41) {
    a = shuffle<oddGroupsFromSecond<bytes>>(a, fromB);
    b = shuffle<oddGroupsFromSecond<bytes>>(fromA, b);
  } else {  // without an instruction that chooses bytes from two vectors
    const U8 even = shuffle<oddGroupsFromSecond<bytes>>(~U8{}, U8{}), difference = (fromA ^ b) & even;
    a ^= shiftUp<bytes>(difference);
    b ^= difference;
  }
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
  } else if constexpr (pixelBytes != 12) {  // a single pixel of 12 bytes is a square by itself
    transpose(row);
  }
}

// An integer as large as a pixel. Vectors of pixels of 3, 6 and 12 bytes are vectors of bytes.
template <int pixelBytes>
using Lane = std::conditional_t<
    pixelBytes == 2, uint16_t,
    std::conditional_t<pixelBytes == 4, uint32_t, std::conditional_t<pixelBytes == 8, uint64_t, uint8_t>>>;

// The bytes behind a row that transposeVectors() may read and write: pixels of 3, 6 and 12 bytes fill only 12 of the 16
// bytes that are moved at once.
template <int pixelBytes>
constexpr int overhang = pixelBytes % 3 ? 0 : 16;
constexpr int withoutGaps(int k) { return k + k / 3; }  // three lanes of every four

// Transposes in whole vectors: the numbers of columns and rows are rounded up, so both places need room for that.
template <int pixelBytes>
inline void transposeVectors(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t columns,
                             int64_t rows) {
  using V = Vector<Lane<pixelBytes>, integerBytes / sizeof(Lane<pixelBytes>)>;
  constexpr int64_t n = pixelBytes == 3 ? 4 : 16 / pixelBytes;  // pixels in 16 bytes
  for (int64_t x = 0; x < columns; x += n)
    for (int64_t y = 0; y < rows; y += n * integerBytes / 16) {
      V row[n];
      for (int64_t i = 0; i < n; i++) {
        const uint8_t* const from = src + (y + i) * srcStep + x * pixelBytes;
        row[i] = loadBlocks<V>(from, from + n * srcStep);
      }
      transposePixels<pixelBytes>(row);
      for (int64_t i = 0; i < n; i++) {
        if constexpr (overhang<pixelBytes> && integerBytes == 32)
          row[i] = (V)shuffle<withoutGaps>((S32)row[i], (S32)row[i]);
        store(dst + (x + i) * dstStep + y * pixelBytes, row[i]);
      }
    }
}

// A copy of a part of an image. In an image whose step is a multiple of 4096 bytes, rows push each other out of the
// cache; in a tile they don't.
template <int pixelBytes, int width, int height>
struct Tile {
  static constexpr int rowBytes = width * pixelBytes, step = rowBytes + overhang<pixelBytes>;
  alignas(cacheLine) uint8_t pixels[height * step];

  // Copies a part of an image into the tile, and fetches the part that will be read after it, which lies `next` bytes
  // further: the processor can't guess where.
  void read(const uint8_t* src, ptrdiff_t srcStep, int64_t columns, int64_t rows, ptrdiff_t next) {
    // 3 stands for the first cache, where a small square has room for the next beside it, and 2 for the second.
    constexpr int cache = width == height ? 3 : 2;
    uint8_t* to = pixels;
    for (int64_t y = 0; y < rows; y++, src += srcStep, to += step) {
      for (int i = 0; i < columns * pixelBytes; i += cacheLine) __builtin_prefetch(src + next + i, 0, cache);
      if (columns < width) copyRun(src, to, columns * pixelBytes, false);
      else
        for (int i = 0; i < rowBytes; i += sizeof(Bytes)) store(to + i, load<Bytes>(src + i));
    }
  }
  // Copies the tile into an image. With `streaming`, the ends of rows that fill only a part of a line are still stored
  // ordinarily. These lines are fetched sixteen rows before, else all later stores would wait for them.
  void write(uint8_t* dst, ptrdiff_t dstStep, int64_t columns, int64_t rows, bool streaming) const {
    constexpr int64_t early = 16;
    const int64_t bytes = columns * pixelBytes;
    const bool wholeLines = (uintptr_t(dst) | uintptr_t(dstStep) | uintptr_t(bytes)) % cacheLine == 0;
    for (int64_t y = 0; y < rows; y++, dst += dstStep) {
      if (streaming && !wholeLines) {
        __builtin_prefetch(dst + early * dstStep, 1);
        __builtin_prefetch(dst + early * dstStep + bytes, 1);
      }
      copyRun(pixels + y * step, dst, bytes, streaming);
    }
  }
};

// The side of a tile in pixels. Two tiles fit into the first cache.
template <int pixelBytes>
constexpr int squareSide = pixelBytes == 1    ? 64
                           : pixelBytes == 12 ? 16
                                              : 32;
template <int pixelBytes>
using Square = Tile<pixelBytes, squareSide<pixelBytes>, squareSide<pixelBytes>>;

// Writes a square's transpose. In each row of the destination, up to `after` pixels behind it may be overwritten, for
// they are written later.
template <int pixelBytes>
inline void writeTransposed(const Square<pixelBytes>& square, uint8_t* dst, ptrdiff_t dstStep, int64_t columns,
                            int64_t rows, int64_t after) {
  constexpr int64_t side = squareSide<pixelBytes>, step = Square<pixelBytes>::step;
  if (columns == side && rows == side && after * pixelBytes >= overhang<pixelBytes>)
    return transposeVectors<pixelBytes>(square.pixels, step, dst, dstStep, side, side);
  Square<pixelBytes> transposed;
  transposeVectors<pixelBytes>(square.pixels, step, transposed.pixels, step, columns, rows);
  transposed.write(dst, dstStep, rows, columns, false);
}

// Squares are done in bands of 512 rows. Each row may lie in a page of its own, and the processor doesn't remember
// where many more pages are.
constexpr int64_t bandHeight = 512;

template <int pixelBytes>
inline void transposeSquares(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t width,
                             int64_t height) {
  constexpr int64_t side = squareSide<pixelBytes>;
  Square<pixelBytes> square;
  for (int64_t band = 0; band < height; band += bandHeight)
    for (int64_t x = 0; x < width; x += side)
      for (int64_t y = band; y < min(band + bandHeight, height); y += side) {
        const int64_t columns = min(side, width - x), rows = min(side, height - y);
        square.read(src + y * srcStep + x * pixelBytes, srcStep, columns, rows, side * srcStep);
        writeTransposed<pixelBytes>(square, dst + x * dstStep + y * pixelBytes, dstStep, columns, rows,
                                    height - y - rows);
      }
}

// For large images. Large squares are put together in the second cache, so that each of their rows reads and writes
// several lines at once. Memory is fastest that way, and rows of the destination that push each other out of the first
// cache do no harm.
template <int pixelBytes>
inline void transposeBlocks(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t width,
                            int64_t height, bool streaming) {
  constexpr int side = pixelBytes == 1 ? 256 : pixelBytes < 6 ? 128 : 64;
  static_assert(side * pixelBytes % cacheLine == 0);
  constexpr int64_t stripHeight = squareSide<pixelBytes>;
  Tile<pixelBytes, side, stripHeight> strip;
  Tile<pixelBytes, side, side> block;
  // The first blocks are lower, if that lets all others begin at a multiple of a line.
  int64_t firstHeight = side;
  for (int64_t rows = 1; uintptr_t(dst) % cacheLine && rows < cacheLine; rows++)
    if (uintptr_t(dst + rows * pixelBytes) % cacheLine == 0) firstHeight = rows;
  for (int64_t top = 0, end; top < height; top = end) {
    end = min(top ? top + side : firstHeight, height);
    for (int64_t x = 0; x < width; x += side) {
      const int64_t columns = min(int64_t(side), width - x);
      for (int64_t y = top; y < end; y += stripHeight) {
        const int64_t rows = min(stripHeight, end - y);
        // The next strip lies below this one, or at the top of the next block, to the right.
        const ptrdiff_t next = y + stripHeight < end ? stripHeight * srcStep : (top - y) * srcStep + side * pixelBytes;
        strip.read(src + y * srcStep + x * pixelBytes, srcStep, columns, rows, next);
        transposeVectors<pixelBytes>(strip.pixels, strip.step, block.pixels + (y - top) * pixelBytes, block.step,
                                     columns, rows);
      }
      block.write(dst + x * dstStep + top * pixelBytes, dstStep, end - top, columns, streaming);
    }
  }
  if (streaming) fence();
}

// Copies up to three columns to rows, or rows to columns, pixel by pixel: they would leave squares nearly empty. The
// steps lead to the next pixel of such a line, srcNext and dstNext to the next line.
template <int pixelBytes>
inline void copyLines(const uint8_t* src, ptrdiff_t srcStep, ptrdiff_t srcNext, uint8_t* dst, ptrdiff_t dstStep,
                      ptrdiff_t dstNext, int64_t length, int64_t lines) {
  if (lines == 1) return copyImage<pixelBytes>(src, srcStep, dst, dstStep, 1, length);  // often the pixels touch
  const auto copy = [=](int64_t i, int64_t k) QIM_INLINE {
    memcpy(dst + i * dstStep + k * dstNext, src + i * srcStep + k * srcNext, pixelBytes);
  };
  for (int64_t i = 0; i < length; i++) {
    copy(i, 0);
    copy(i, 1);
    if (lines == 3) copy(i, 2);
  }
}

// Steps may be negative. An image that is upside down has a pointer to its last row and its step negated. Into such a
// destination, the image is turned to the left by a right angle; out of such a source, to the right.
template <int pixelBytes>
inline void transposeImage(const void* src, ptrdiff_t srcStep, void* dst, ptrdiff_t dstStep, int64_t width,
                           int64_t height) {
  const uint8_t* const from = static_cast<const uint8_t*>(src);
  uint8_t* const to = static_cast<uint8_t*>(dst);
  if (width < 4) return copyLines<pixelBytes>(from, srcStep, pixelBytes, to, pixelBytes, dstStep, height, width);
  if (height < 4) return copyLines<pixelBytes>(from, pixelBytes, srcStep, to, dstStep, pixelBytes, width, height);
  const bool streaming = bypassesCaches(2 * pixelBytes * width * height);
  // Rows that lie a multiple of 2048 bytes apart push each other out of the cache, and small squares take up to three
  // times as long. Pixels of 3, 6 and 12 bytes don't suffer from it.
  const bool rowsCollide = pixelBytes % 3 && dstStep % 2048 == 0;
  if (streaming || rowsCollide) transposeBlocks<pixelBytes>(from, srcStep, to, dstStep, width, height, streaming);
  else transposeSquares<pixelBytes>(from, srcStep, to, dstStep, width, height);
}

// Transposes a square image.
template <int pixelBytes>
inline void transposeInPlace(uint8_t* image, ptrdiff_t step, int64_t width) {
  constexpr int64_t side = squareSide<pixelBytes>;
  Square<pixelBytes> lower, upper;  // mirror images of each other
  for (int64_t band = 0; band < width; band += bandHeight)
    for (int64_t x = 0; x < min(band + bandHeight, width); x += side)
      for (int64_t y = max(band, x); y < min(band + bandHeight, width); y += side) {
        const int64_t columns = min(side, width - x), rows = min(side, width - y);
        uint8_t* const lowerPlace = image + y * step + x * pixelBytes;
        uint8_t* const upperPlace = image + x * step + y * pixelBytes;
        lower.read(lowerPlace, step, columns, rows, side * step);
        upper.read(upperPlace, step, rows, columns, side * pixelBytes);
        writeTransposed<pixelBytes>(lower, upperPlace, step, columns, rows, 0);
        writeTransposed<pixelBytes>(upper, lowerPlace, step, rows, columns, 0);
      }
}

}  // namespace qim::QIM_CLASS
