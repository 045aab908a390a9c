// The maximum filter: each sample becomes the greatest of its channel under a rectangular mask.
#pragma once
#include "core/memory.h"
#include "core/round.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Each byte of a row becomes the greatest of the window that begins there. Windows double their width, 1, 2, 4 …
// pixels, as long as they are no wider than the mask or two vectors. Returns the width that is reached.
//
// The row is done from right to left, so that the vector on the right, into which windows reach, is already there.
template <int pixelBytes, int doublings = 0>
inline int64_t takeNarrowWindows(const uint8_t* src, uint8_t* dst, int64_t bytes, int64_t maskWidth) {
  constexpr int64_t n = lanes<U8>, width = 1 << doublings;
  if constexpr (width * pixelBytes <= n)
    if (2 * width <= maskWidth) return takeNarrowWindows<pixelBytes, doublings + 1>(src, dst, bytes, maskWidth);
  U8 right[doublings + 1] = {};
  for (int64_t x = (bytes - 1) & -n; x >= 0; x -= n) {
    U8 greatest = loadFirst<U8>(src + x, bytes - x);
    unroll<doublings>([&](auto i) QIM_INLINE {
      const U8 here = greatest;
      greatest = max(here, window<(pixelBytes << i)>(here, right[i]));
      right[i] = here;
    });
    store(dst + x, greatest);
  }
  return width;
}

// Calls f(x, greatest) for each vector of a row. x is its place in bytes, and each byte of `greatest` is the greatest
// of the window that begins there and is as wide as the mask. `line` is work memory for the pixels under all masks of
// the row and two vectors more.
template <int pixelBytes, class F>
inline void forEachWindow(const uint8_t* src, uint8_t* line, int64_t rowBytes, int64_t maskWidth, F f) {
  constexpr int64_t n = lanes<U8>;
  const int64_t srcBytes = rowBytes + (maskWidth - 1) * pixelBytes;
  const auto greatest = [=](int64_t x, int64_t distance) {
    return max(load<U8>(line + x), load<U8>(line + x + distance));
  };
  int64_t width = takeNarrowWindows<pixelBytes>(src, line, srcBytes, maskWidth);
  for (; 2 * width < maskWidth; width *= 2)
    for (int64_t x = 0; x < srcBytes - (2 * width - 1) * pixelBytes; x += n)
      store(line + x, greatest(x, width * pixelBytes));
  const int64_t rest = (maskWidth - width) * pixelBytes;
  forEachPiece<n>(max(rowBytes, n), [=](int64_t x) { f(x, greatest(x, rest)); });
}

// Any mask, also in place. Rows are taken in blocks as high as the mask, so that every mask covers the last rows of one
// block and the first rows of the next. For each row of a block, the greatest from there to the block's end is kept. It
// is joined by the greatest of the next block's rows so far. That takes three comparisons a byte, however high the mask
// is. (It is the algorithm of van Herk, and of Gil and Werman.)
//
// A region lower than the mask is a single block, as high as the region. The rows below it lie under every mask, and
// count as part of the block's last row.
template <int channels, bool keepAlpha = false>
inline StatusCode filterMax(const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, ImageSize size,
                            ImageSize mask) {
  constexpr int64_t n = lanes<U8>;
  const int64_t rowBytes = int64_t(size.width) * channels, bytes = max(rowBytes, n);
  const int64_t lineBytes = roundUp(rowBytes + int64_t(mask.width) * channels + 2 * n, cacheLine);
  // An odd number of lines spreads columns over the cache.
  const int64_t pitch = (divideUp(bytes, cacheLine) | 1) * cacheLine;
  const int64_t block = min(mask.height, size.height);
  if (block >= INT64_MAX / 2 / pitch) return qimStsMemAllocErr;  // with several channels, 64 bits can be too few
  const WorkMemory work(lineBytes + (block + 1) * pitch);
  if (!work.start) return qimStsMemAllocErr;
  uint8_t* const line = static_cast<uint8_t*>(work.start);
  uint8_t* const joining = line + lineBytes;  // the greatest of the next block's rows so far
  uint8_t* const kept = joining + pitch;

  // The processor doesn't fetch short rows ahead by itself: regions of large images take a third of the time with this.
  const auto fetch = [=](const uint8_t* row, int64_t step) { prefetchRow(row + 3 * step, rowBytes); };
  const auto takeRow = [&](auto f) {
    fetch(src, srcStep);
    forEachWindow<channels>(src, line, rowBytes, mask.width, f);
    src += srcStep;
  };
  const auto put = [=](uint8_t* to, U8 greatest) QIM_INLINE {
    if constexpr (keepAlpha) {
      const U8 alpha = (U8)broadcast<S32>(int32_t(0xFF000000));
      greatest = (loadFirst<U8>(to, rowBytes) & alpha) | (greatest & ~alpha);
    }
    storeFirst(to, greatest, rowBytes);  // all of a vector but in narrow regions
  };

  const auto keepRow = [&](uint8_t* to) { takeRow([=](int64_t x, U8 v) { store(to + x, v); }); };
  uint8_t* const end = kept + (block - 1) * pitch;
  const int64_t rowsBelow = mask.height - block;

  for (uint8_t* row = kept; row < end; row += pitch) keepRow(row);
  for (int64_t y = 0; y < size.height; y += block) {
    keepRow(end);
    for (int64_t i = 0; i < rowsBelow; i++)
      takeRow([=](int64_t x, U8 v) { store(end + x, max(v, load<U8>(end + x))); });
    forEachPiece<n>(bytes, [=](int64_t x) {
      U8 greatest = {};
      store(joining + x, greatest);
      for (uint8_t* row = end; row >= kept; row -= pitch) {
        greatest = max(greatest, load<U8>(row + x));
        store(row + x, greatest);
      }
      put(dst + y * dstStep + x, greatest);
    });
    for (int64_t r = 1; r < min(block, size.height - y); r++) {
      uint8_t *const above = kept + r * pitch, *const to = dst + (y + r) * dstStep;
      fetch(to, dstStep);
      takeRow([=](int64_t x, U8 v) {
        store(above - pitch + x, v);  // row r - 1 of the next block, in place of this block's, which is done
        const U8 below = max(v, load<U8>(joining + x));
        store(joining + x, below);
        put(to + x, max(below, load<U8>(above + x)));
      });
    }
  }
  fence();  // for what the host streamed before the call: the filter itself doesn't bypass the caches
  return qimStsNoErr;
}

// One pass of the filter for samples of any type: each becomes the greatest of `taps` samples that lie `distance`
// samples apart, which is a pixel along a row and a row down a column. Of equal floats the last counts, and a NaN only
// where it is the last. With keepAlpha, the fourth sample of every four is left alone.
template <class T, bool keepAlpha = false>
inline void filterMaxPass(const T* src, T* dst, int64_t count, int64_t taps, int64_t distance) {
  constexpr int64_t pixel = keepAlpha ? 4 : 1, kept = keepAlpha ? 3 : 1;
  for (int64_t tap = 0; tap < taps; tap++)
    for (int64_t i = 0; i < count; i += pixel)
      for (int64_t c = i; c < i + kept; c++) {
        const T sample = load<T>(src + tap * distance + c);
        store(dst + c, tap ? max(load<T>(dst + c), sample) : sample);
      }
}

}  // namespace qim::QIM_CLASS
