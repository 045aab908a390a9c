// Convolution by Fourier transforms. The source is cut into tiles: the transform of each is multiplied by that of the
// kernel and transformed back. Two tiles go together, one as the real and one as the imaginary part of complex numbers,
// and since the kernel is real, they come out the same way.
#pragma once
#include "image/convolution/direct.h"
#include "signal/multiply.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

// What a transform's width or height may be: a multiple of 8 without prime factors above 5, or for signals a height
// of 1.
struct Side {
  int64_t length;
  float tiles;  // the number of tiles along the source
  float log;    // logarithm of the length to the base 2

  // Lists the multiples of `unit` that may be sides, from the kernel's length to the first that takes the whole source,
  // and returns how many there are.
  static constexpr int most = 256;
  static int list(int64_t source, int64_t kernel, int64_t unit, Side (&sides)[most]) {
    int count = 0;
    for (int64_t n = roundUp(kernel, unit); count < most; n += unit) {
      if (!isProductOf<2, 3, 5>(n)) continue;
      const int64_t tile = n - kernel + 1;
      sides[count++] = {n, float((source + tile - 1) / tile), log2f(float(n))};
      if (tile >= source) break;
    }
    return count;
  }
};

struct TransformSize {
  int64_t width, height;
};

// The size of transforms that takes the least time. One transform there and back is for two tiles, one below the other.
// It costs some operations for each number, and 60 more for each call: one for a row, and one for a strip of columns.
// The kernel is transformed once and not back, which makes half a transform more.
inline TransformSize chooseTransforms(const Operand& source, const Operand& kernel) {
  Side widths[Side::most], heights[Side::most];
  const int across = Side::list(source.width, kernel.width, 8, widths);
  const int rowUnit = source.height + kernel.height == 2 ? 1 : 8;
  const int down = Side::list(source.height, kernel.height, rowUnit, heights);
  TransformSize best = {};
  float least = __builtin_inff();
  for (int i = 0; i < down; i++)
    for (int j = 0; j < across; j++) {
      const Side &width = widths[j], &height = heights[i];
      const float pairs = width.tiles * ceilf(height.tiles / 2), numbers = float(width.length) * float(height.length);
      const float calls = float(height.length) + float(width.length) / stripColumns;
      const float cost = (pairs + 0.5f) * (numbers * (width.log + height.log - 2) + 60 * calls);
      if (cost < least) least = cost, best = {width.length, height.length};
    }
  return best;
}

class Convolver {
 public:
  Convolver(const Operand& source, const Operand& kernel) : source(source), kernel(kernel) {
    const TransformSize size = chooseTransforms(source, kernel);
    width = size.width;
    height = size.height;
    rows.choose(width);
    if (height != width) columns.choose(height);
  }
  // Puts tables and work memory in a block (see BlockLayout).
  void layOut(BlockLayout& layout);
  // Writes the full convolution.
  void convolve(uint8_t* dst, int64_t dstStep);

 private:
  // Two tiles, one below the other.
  struct Tiles {
    int64_t x, y, width;
    int64_t upperHeight, lowerHeight;  // the lower tile may have fewer rows, or none
  };

  // Strip number i of the plane, and a strip that lies by itself.
  Strips inPlane(int64_t i) const { return {plane + i * stripBytes, planeStep, 0}; }
  static Strips alone(Complex32f* strip) { return {reinterpret_cast<uint8_t*>(strip), stripBytes, 0}; }

  void transformKernel();
  void transformRows(const Operand& image, Tiles tiles);
  void multiplyColumns();
  void putRows(Tiles tiles, uint8_t* dst, int64_t dstStep);

  const Operand source, kernel;
  int64_t width, height;  // of the transforms
  ComplexTransform rows, columns;
  int64_t planeStep;
  uint8_t* plane;        // the complex numbers that are transformed, row by row
  Complex32f* spectrum;  // the transform of the kernel, strip by strip
  Complex32f* strip;     // a strip of the plane while it is multiplied
  float* line;           // a row of two tiles, before or after its transform
  float* work;
};

inline void Convolver::layOut(BlockLayout& layout) {
  rows.layOut(layout);
  if (height == width) columns = rows;
  else columns.layOut(layout);
  // A strip more than needed: else the rows of a strip push each other out of the cache.
  planeStep = width * 8 + stripBytes;
  plane = layout.take<uint8_t>(height * planeStep);
  spectrum = layout.take<Complex32f>(height * width);
  strip = layout.take<Complex32f>(height * stripColumns);
  line = layout.take<float>(2 * width + 2 * lanes<F32>);  // putParts reads whole vectors.
  work = layout.take<float>(max(rows.workFloats(), columns.columnsWorkFloats()));
}

// Fills the plane with the transforms of the tiles' rows, and with zeros below them.
inline void Convolver::transformRows(const Operand& image, Tiles tiles) {
  const float* const src = reinterpret_cast<const float*>(image.first) + tiles.x;
  const auto row = [&](int64_t y) { return rowAt(src, tiles.y + y, image.step); };
  memset(line, 0, size_t(width) * 8);
  for (int64_t y = 0; y < height; y++) {
    float* const to = reinterpret_cast<float*>(plane + y * planeStep);
    if (y >= tiles.upperHeight) {
      memset(to, 0, size_t(width) * 8);
      continue;
    }
    if (y + 1 < tiles.upperHeight) prefetchRow(row(y + 1), tiles.width * 4);
    if (y + 1 < tiles.lowerHeight) prefetchRow(row(tiles.upperHeight + y + 1), tiles.width * 4);
    interleave(row(y), y < tiles.lowerHeight ? row(tiles.upperHeight + y) : nullptr, line, tiles.width);
    rows.line<false>(line, to, work);
  }
}

// Transforms the kernel, and divides it by width * height, by which a transform there and back multiplies.
inline void Convolver::transformKernel() {
  transformRows(kernel, {0, 0, kernel.width, kernel.height, 0});
  for (int64_t i = 0; i < width / stripColumns; i++)
    columns.columns<false>(inPlane(i), alone(spectrum + i * height * stripColumns), stripColumns, work);
  const int64_t count = width * height;
  float* const parts = partsOf(spectrum);
  forEach(parts, parts, 2 * count, [factor = 1 / float(count)](F32 x) QIM_INLINE { return x * factor; });
}

// Transforms each strip of columns, multiplies it by the kernel's and transforms it back, while it stays in the cache.
inline void Convolver::multiplyColumns() {
  Complex32f* const row = reinterpret_cast<Complex32f*>(plane);
  if (height == 1) return multiplyComplex(row, spectrum, row, width);
  for (int64_t i = 0; i < width / stripColumns; i++) {
    columns.columns<false>(inPlane(i), alone(strip), stripColumns, work);
    multiplyComplex(strip, spectrum + i * height * stripColumns, strip, height * stripColumns);
    columns.columns<true>(alone(strip), inPlane(i), stripColumns, work);
  }
}

// Stores the real and the imaginary parts of complex numbers, or adds them to what `re` and `im` hold. Without `im`,
// the imaginary parts aren't needed.
// Not inlined: in its caller there aren't registers enough for the loop.
__attribute__((noinline)) inline void putParts(const float* from, float* re, float* im, int64_t count, bool addingRe,
                                               bool addingIm) {
  constexpr int64_t n = lanes<F32>;
  for (; count > 0; count -= n, from += 2 * n, re += n) {
    F32 a = load<F32>(from), b = load<F32>(from + n);
    separate(a, b);
    if (addingRe) a += loadFirst<F32>(re, count);
    storeFirst(re, a, count);
    if (!im) continue;
    if (addingIm) b += loadFirst<F32>(im, count);
    storeFirst(im, b, count);
    im += n;
  }
}

// Transforms the plane's rows back to the destination. The result of a tile is larger than the tile, so neighbours'
// results overlap: this one is added where an earlier tile has written, and stored everywhere else. Rows and columns
// are counted from the upper tile's corner.
inline void Convolver::putRows(Tiles tiles, uint8_t* dst, int64_t dstStep) {
  const int64_t moreRows = kernel.height - 1, moreColumns = kernel.width - 1;
  const int64_t rowsFromAbove = tiles.y ? moreRows : 0, columnsFromLeft = tiles.x ? moreColumns : 0;
  const int64_t lowerRows = tiles.lowerHeight ? tiles.lowerHeight + moreRows : 0;
  float* const corner = rowAt(reinterpret_cast<float*>(dst) + tiles.x, tiles.y, dstStep);
  for (int64_t y = 0; y < tiles.upperHeight + moreRows; y++) {
    rows.line<true>(reinterpret_cast<float*>(plane + y * planeStep), line, work);
    const int64_t below = tiles.upperHeight + y;  // where the same row of the lower tile's result lies
    float* const upper = rowAt(corner, y, dstStep);
    float* const lower = y < lowerRows ? rowAt(corner, below, dstStep) : nullptr;
    const bool meetsLower = lowerRows > 0 && y >= tiles.upperHeight;
    putParts(line, upper, lower, columnsFromLeft, true, true);
    putParts(line + 2 * columnsFromLeft, upper + columnsFromLeft, lower ? lower + columnsFromLeft : nullptr,
             tiles.width + moreColumns - columnsFromLeft, y < rowsFromAbove || meetsLower, below < rowsFromAbove);
  }
}

inline void Convolver::convolve(uint8_t* dst, int64_t dstStep) {
  transformKernel();
  const int64_t across = width - (kernel.width - 1), down = height - (kernel.height - 1);
  for (int64_t y = 0; y < source.height; y += 2 * down)
    for (int64_t x = 0; x < source.width; x += across) {
      const int64_t left = source.height - y;
      const Tiles tiles = {x, y, min(across, source.width - x), min(down, left),
                           min(down, max(left - down, int64_t(0)))};
      transformRows(source, tiles);
      multiplyColumns();
      putRows(tiles, dst, dstStep);
    }
}

inline StatusCode convolveByTransforms(const Operand& source, const Operand& kernel, uint8_t* dst, int64_t dstStep) {
  Convolver convolver(source, kernel);
  void* const block = allocateLaidOut([&](BlockLayout& layout) { convolver.layOut(layout); });
  if (!block) return qimStsMemAllocErr;
  convolver.convolve(dst, dstStep);
  alignedFree(block);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
