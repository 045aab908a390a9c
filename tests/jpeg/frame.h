// Blocks of 8 x 8 for tests of the JPEG transforms, and the transforms as textbooks have them.
#pragma once
#include <cmath>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

constexpr double pi = 3.14159265358979323846;

// How much the coefficient of frequency u adds to sample x.
inline double basis(int u, int x) {
  static const auto table = [] {
    std::array<double, 64> all;
    for (int i = 0; i < 64; i++)
      all[i] = (i / 8 ? 0.5 : std::sqrt(0.125)) * std::cos((i % 8 * 2 + 1) * (i / 8) * pi / 16);
    return all;
  }();
  return table[8 * u + x];
}

// The upper 16 bits of a product.
inline int high(int a, int b) { return (a * b) >> 16; }

// For each row, the n of the factor cos(n pi / 16) that belongs to its columns' transform but is applied with the
// rows'. That cosine is 2 * basis(n, 0).
constexpr int rowCosine[8] = {4, 1, 2, 3, 4, 3, 2, 1};
inline int rowFactor15(int row, int u, int x) {
  return int(std::lround(32768 * 2 * basis(rowCosine[row], 0) * 2 * basis(u, x)));
}

// Where a block, or an image that is one, lies in memory. A gap of -5 bytes makes its rows overlap.
inline const std::vector<Layout> layouts = {
    {0, false, 0, false}, {5, false, 3, false}, {64, false, 16, false}, {-5, false, 0, true}, {0, false, 1, true}};

template <class T>
inline Image<T> block(Layout layout) {
  return Image<T>({64, 1}, layout);
}

}  // namespace qim::QIM_CLASS
