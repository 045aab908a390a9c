// Numbers put in bit-reversed order: what stands at place 0011 comes to place 1100. Some transforms of 2^order numbers
// expect or leave them that way.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

constexpr int64_t reversedBits(int64_t i, int bits) {
  int64_t reversed = 0;
  for (; bits > 0; bits--, i >>= 1) reversed = 2 * reversed + (i & 1);
  return reversed;
}

// Reorders count elements of any size, where count is a power of two. dst may be src.
//
// The bits of a place are its first three, its last three and those in the middle. All places with the same middle make
// up a tile of 8 x 8 elements: its rows lie far apart, but each is contiguous. A tile changes places with the one whose
// middle is the reverse of its own, and on the way, each is transposed and has its rows and columns in reversed order.
template <class T>
inline void fftBitReverse(const T* src, T* dst, int64_t count) {
  const int order = __builtin_ctzll(uint64_t(count)), edge = min(order / 2, 3), side = 1 << edge;
  const int64_t rowDistance = count >> edge;
  int reversed[8];
  for (int i = 0; i < side; i++) reversed[i] = int(reversedBits(i, edge));

  for (int64_t middle = 0; middle < rowDistance >> edge; middle++) {
    const int64_t other = reversedBits(middle, order - 2 * edge);
    if (other < middle) continue;
    const int64_t from[2] = {middle * side, other * side};
    T tile[2][8][8];
    for (int i = 0; i < 2; i++)
      for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++) tile[i][x][y] = load<T>(src + from[i] + y * rowDistance + x);
    for (int i = 0; i < 2; i++)
      for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++)
          store(dst + from[1 - i] + y * rowDistance + x, tile[i][reversed[y]][reversed[x]]);
  }
}

}  // namespace qim::QIM_CLASS
