// Rows of pixels in reverse order.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

// As many pixels as fill whole vectors: three vectors for pixels of 12 bytes, else one.
template <int pixelBytes>
struct PixelGroup {
  static_assert(pixelBytes == 1 || pixelBytes == 4 || pixelBytes == 12);
  using V = std::conditional_t<pixelBytes == 1, U8, std::conditional_t<pixelBytes == 4, S32, S32x4>>;
  static constexpr int parts = pixelBytes == 12 ? 3 : 1;
  static constexpr int bytes = parts * sizeof(V), pixels = bytes / pixelBytes;

  V part[parts];

  static PixelGroup loadReversed(const uint8_t* src) {
    if constexpr (parts == 1) {
      return {{reverse(load<V>(src))}};
    } else {
      // With a digit for each lane, the number of its pixel: turns 0001 1122 2333 into 3332 2211 1000. Each step takes
      // two lanes from one vector and two from another, which every class does in one instruction. c3b2 is c[3], c[3],
      // b[2], b[2].
      const V a = load<V>(src), b = load<V>(src + 16), c = load<V>(src + 32);
      const V c3b2 = __builtin_shufflevector(c, b, 3, 3, 6, 6), b3c0 = __builtin_shufflevector(b, c, 3, 3, 4, 4);
      const V a3b0 = __builtin_shufflevector(a, b, 3, 3, 4, 4), b1a0 = __builtin_shufflevector(b, a, 1, 1, 4, 4);
      return {{__builtin_shufflevector(c, c3b2, 1, 2, 4, 6), __builtin_shufflevector(b3c0, a3b0, 0, 2, 4, 6),
               __builtin_shufflevector(b1a0, a, 0, 2, 5, 6)}};
    }
  }
  void storeTo(uint8_t* dst) const {
    for (int i = 0; i < parts; i++) store(dst + i * sizeof(V), part[i]);
  }
};

// Writes a row's pixels in reverse order to another place, and fetches the source `ahead` bytes before it is read.
template <int pixelBytes>
inline void reverseRow(const void* src, void* dst, int64_t width, ptrdiff_t ahead = 0) {
  using Group = PixelGroup<pixelBytes>;
  const uint8_t* const from = static_cast<const uint8_t*>(src);
  uint8_t* const to = static_cast<uint8_t*>(dst);
  if (width < Group::pixels) {
    for (int64_t x = 0; x < width; x++) memcpy(to + (width - 1 - x) * pixelBytes, from + x * pixelBytes, pixelBytes);
    return;
  }
  forEachPiece<Group::pixels>(width, [=](int64_t x) {
    __builtin_prefetch(from + x * pixelBytes + ahead);
    Group::loadReversed(from + x * pixelBytes).storeTo(to + (width - x - Group::pixels) * pixelBytes);
  });
}

// Reverses every row of a region. With one of the images upside down (the pointer to its last row, the step negated)
// this is a turn by 180 degrees.
template <int pixelBytes>
inline void reverseRows(const void* src, ptrdiff_t srcStep, void* dst, ptrdiff_t dstStep, int64_t width,
                        int64_t height) {
  const uint8_t* from = static_cast<const uint8_t*>(src);
  uint8_t* to = static_cast<uint8_t*>(dst);
  const int64_t last = height - 1;
  if (srcStep < 0) {  // then the last row comes first: large images are read faster in the order of their addresses
    from += last * srcStep;
    to += last * dstStep;
    srcStep = -srcStep;
    dstStep = -dstStep;
  }
  // Where neither image has gaps, a turn by 180 degrees is one long row in reverse.
  joinRows(width, height, srcStep - width * pixelBytes, dstStep + width * pixelBytes);
  if (height == 1) to += last * dstStep;  // of the rows that were joined, the last lies first
  const ptrdiff_t ahead = fetchDistance(width * pixelBytes, srcStep, height);
  if (!bypassesCaches(2 * width * height * pixelBytes)) {
    for (int64_t y = 0; y < height; y++) reverseRow<pixelBytes>(from + y * srcStep, to + y * dstStep, width, ahead);
    return;
  }
  // Only whole lines may bypass the caches. So pieces of rows are reversed into a buffer, and copied from there.
  constexpr int64_t pieceLength = 3072 / pixelBytes;
  alignas(cacheLine) uint8_t reversed[pieceLength * pixelBytes];
  for (int64_t y = 0; y < height; y++)
    for (int64_t x = 0; x < width; x += pieceLength) {
      const int64_t count = min(pieceLength, width - x);
      reverseRow<pixelBytes>(from + y * srcStep + x * pixelBytes, reversed, count, ahead);
      copyRun(reversed, to + y * dstStep + (width - x - count) * pixelBytes, count * pixelBytes, true);
    }
  fence();
}

}  // namespace qim::QIM_CLASS
