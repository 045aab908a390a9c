// Images with their spectra, as the plain sums give them.
#pragma once
#include "tests/transform/frame.h"

namespace qim::QIM_CLASS {

// The image with the pixels of another one.
template <class Pixel>
inline Image<Pixel> withPixels(Image<Pixel> image, const Image<Pixel>& from, ImageSize size) {
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) image.set(x, y, from.get(x, y));
  return image;
}

// The transform of every row, then of every column.
inline Numbers expectedSpectrum(Numbers image, ImageSize size, double sign) {
  const size_t width = size_t(size.width), height = size_t(size.height);
  for (size_t y = 0; y < height; y++) {
    const auto row = image.begin() + ptrdiff_t(y * width);
    const Numbers result = expectedTransform(Numbers(row, row + size.width), sign);
    std::copy(result.begin(), result.end(), row);
  }
  for (size_t x = 0; x < width; x++) {
    Numbers column(height);
    for (size_t y = 0; y < height; y++) column[y] = image[y * width + x];
    column = expectedTransform(column, sign);
    for (size_t y = 0; y < height; y++) image[y * width + x] = column[y];
  }
  return image;
}

// Which part of which number a float of a packed spectrum is.
struct Cell {
  int u, v;
  bool imaginary;
};
inline Cell cellAt(int x, int y, ImageSize size) {
  const bool lastColumn = size.width % 2 == 0 && x == size.width - 1;
  if (x > 0 && !lastColumn) return {(x + 1) / 2, y, x % 2 == 0};
  const bool lastRow = size.height % 2 == 0 && y == size.height - 1;
  return {lastColumn ? size.width / 2 : 0, (y + 1) / 2, y > 0 && y % 2 == 0 && !lastRow};
}
inline void pack(const Numbers& spectrum, ImageSize size, Image<float>& to) {
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) {
      const Cell cell = cellAt(x, y, size);
      const auto number = spectrum[size_t(cell.v) * size_t(size.width) + size_t(cell.u)];
      to.set(x, y, float(cell.imaginary ? number.imag() : number.real()));
    }
}

}  // namespace qim::QIM_CLASS
