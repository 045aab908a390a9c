// Convolution by Fourier transforms. The kernel is real: so two tiles of the source pass at once, one as the real and
// one as the imaginary part of complex numbers, and come out apart.
#pragma once
#include "core/memory.h"
#include "image/convolution/direct.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

// The next length that is a multiple of 8 without prime factors above 5.
inline int64_t nextLength(int64_t n) {
  for (n = roundUp(n, 8);; n += 8) {
    int64_t rest = n;
    for (int factor : {2, 3, 5})
      while (rest % factor == 0) rest /= factor;
    if (rest == 1) return n;
  }
}

struct TransformSize {
  int64_t width, height;
};

// The size of the transforms, of which each takes two tiles, one below the other.
inline TransformSize chooseTransforms(const Operand& source, const Operand& kernel) {
  const auto count = [](int64_t length, int64_t tile) { return (length + tile - 1) / tile; };
  const int64_t widest = nextLength(source.width + kernel.width - 1);
  const int64_t highest = nextLength(source.height + kernel.height - 1);
  TransformSize best = {};
  float least = __builtin_inff();
  for (int64_t height = 0; height < highest;) {
    height = nextLength(max(height + 1, kernel.height));
    const int64_t down = count(source.height, height - kernel.height + 1);
    for (int64_t width = 0; width < widest;) {
      width = nextLength(max(width + 1, kernel.width));
      const int64_t pairs = count(source.width, width - kernel.width + 1) * ((down + 1) / 2);
      const float numbers = float(width) * float(height), cost = numbers * (float(pairs) + 0.5f) * (log2f(numbers) - 4);
      if (cost < least) least = cost, best = {width, height};
    }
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
  // Takes the tables' and the work memory's places in a block, or only counts their bytes.
  void layOut(Memory& memory);
  // Writes the full convolution.
  void convolve(char* dst, int64_t dstStep);

 private:
  // Two tiles, one below the other, of which the second may have fewer rows or none.
  struct Tiles {
    int64_t x, y, width, first, second;
  };

  void transformRows(const Operand& image, Tiles tiles);
  void multiplyColumns();
  void putRows(Tiles tiles, char* dst, int64_t dstStep);

  const Operand source, kernel;
  int64_t width, height;  // of the transforms
  ComplexTransform rows, columns;
  int64_t planeStep;
  char* plane;           // rows of numbers
  Complex32f* spectrum;  // the kernel's, by strips of eight columns
  Complex32f* strip;
  float *line, *work;
};

inline void Convolver::layOut(Memory& memory) {
  rows.layOut(memory);
  if (height == width) columns = rows;
  else columns.layOut(memory);
  planeStep = width * 8 + stripBytes;  // a strip more: rows share no sets of the cache
  plane = memory.take<char>(height * planeStep);
  spectrum = memory.take<Complex32f>(height * width);
  strip = memory.take<Complex32f>(height * stripColumns);
  line = memory.take<float>(2 * width);
  work = memory.take<float>(max(rows.workFloats(), columns.columnsWorkFloats()));
}

// Fills the plane with the transforms of two rows at a time, and with zeros below.
inline void Convolver::transformRows(const Operand& image, Tiles tiles) {
  const auto rowAt = [&](int64_t y) { return reinterpret_cast<const float*>(image.first + y * image.step) + tiles.x; };
  memset(line, 0, size_t(width) * 8);
  for (int64_t y = 0; y < height; y++) {
    float* const to = reinterpret_cast<float*>(plane + y * planeStep);
    if (y >= tiles.first) {
      memset(to, 0, size_t(width) * 8);
      continue;
    }
    const float* const upper = rowAt(tiles.y + y);
    if (y < tiles.second) interleave(upper, rowAt(tiles.y + tiles.first + y), line, tiles.width);
    else
      for (int64_t x = 0; x < tiles.width; x++) line[2 * x] = load<float>(upper + x), line[2 * x + 1] = 0;
    rows.line<false>(line, to, work);
  }
}

// Down the columns, times the kernel's spectrum, and back, while a strip of columns stays in the cache.
inline void Convolver::multiplyColumns() {
  const Strips alone = {reinterpret_cast<char*>(strip), stripBytes, 0};
  const Complex32f* factors = spectrum;
  for (int64_t x = 0; x < width * 8; x += stripBytes, factors += height * stripColumns) {
    const Strips inPlane = {plane + x, planeStep, 0};
    columns.columns<false>(inPlane, alone, stripColumns, work);
    multiplyComplex(strip, factors, strip, height * stripColumns);
    columns.columns<true>(alone, inPlane, stripColumns, work);
  }
}

// Stores floats, but adds the first ones to what stands there.
inline void putFloats(const float* from, float* to, int64_t count, int64_t adding) {
  for (int64_t i = 0; i < adding; i++) store(to + i, load<float>(to + i) + from[2 * i]);
  for (int64_t i = adding; i < count; i++) store(to + i, from[2 * i]);
}

// Tiles overlap in the destination. What an earlier one has written is added to, and the rest is stored.
inline void Convolver::putRows(Tiles tiles, char* dst, int64_t dstStep) {
  const int64_t count = tiles.width + kernel.width - 1, below = tiles.y + tiles.first;
  const int64_t writtenRows = tiles.y ? tiles.y + kernel.height - 1 : 0;
  const int64_t writtenColumns = tiles.x ? min(kernel.width - 1, count) : 0;
  for (int64_t i = 0; i < tiles.first + kernel.height - 1; i++) {
    rows.line<true>(reinterpret_cast<float*>(plane + i * planeStep), line, work);
    const auto put = [&](const float* from, int64_t y, bool written) {
      putFloats(from, reinterpret_cast<float*>(dst + y * dstStep) + tiles.x, count,
                written || y < writtenRows ? count : writtenColumns);
    };
    put(line, tiles.y + i, tiles.second && i >= tiles.first);
    if (tiles.second && i < tiles.second + kernel.height - 1) put(line + 1, below + i, false);
  }
}

inline void Convolver::convolve(char* dst, int64_t dstStep) {
  transformRows(kernel, {0, 0, kernel.width, kernel.height, 0});
  for (int64_t i = 0; i < width / stripColumns; i++) {
    Complex32f* const to = spectrum + i * height * stripColumns;
    columns.columns<false>({plane + i * stripBytes, planeStep, 0}, {reinterpret_cast<char*>(to), stripBytes, 0},
                           stripColumns, work);
    qimsMulC_32f_I(1 / (float(width) * float(height)), reinterpret_cast<float*>(to), int32_t(2 * height * stripColumns));
  }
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

inline StatusCode convolveByTransforms(const Operand& source, const Operand& kernel, char* dst, int64_t dstStep) {
  Convolver convolver(source, kernel);
  Memory counted;
  convolver.layOut(counted);
  const WorkMemory block(counted.bytes());
  if (!block.start) return qimStsMemAllocErr;
  Memory memory(block.start);
  convolver.layOut(memory);
  convolver.convolve(dst, dstStep);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
