// Regions of images copied.
#pragma once
#include "core/cpu.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Whether a copy of that many bytes bypasses the caches.
inline bool copyStreams(int64_t total) {
  constexpr int64_t large = 1 << 20;
  if (level == SSE3) return total > large;
  return total >= large && total >= leaf2CacheSize() / 2;
}

// Rows of bytes that lie a step apart. Those that follow each other without gaps on both sides are one run.
inline void copyRows(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t rowBytes,
                     int64_t height, bool streaming) {
  if (srcStep == rowBytes && dstStep == rowBytes) {
    rowBytes *= height;
    height = 1;
  }
  for (int64_t y = 0; y < height; y++) copyRun(src + y * srcStep, dst + y * dstStep, rowBytes, streaming);
  if (streaming) fence();
}

// Some classes have their own rule for when the smaller pixels bypass the caches.
template <int pixelBytes>
inline bool copyStreams(int64_t rowBytes, int64_t total) {
  constexpr int64_t mostCached = level == SSSE3 ? 128 << 10 : 2 << 20, leastRow = 1024;
  if (level == SSSE3 && pixelBytes != 4) return total > mostCached && total > leaf2CacheSize() / 2;
  if (level >= AVX && pixelBytes < 4) {
    if (rowBytes < leastRow || total <= mostCached) return false;
    int32_t cache;
    return getLargestCacheSize(&cache) == qimStsNoErr && 2 * total > cache;
  }
  return copyStreams(total);
}

template <int pixelBytes>
inline void copyImage(const void* src, ptrdiff_t srcStep, void* dst, ptrdiff_t dstStep, int64_t width, int64_t height) {
  const int64_t rowBytes = width * pixelBytes;
  copyRows(static_cast<const uint8_t*>(src), srcStep, static_cast<uint8_t*>(dst), dstStep, rowBytes, height,
           copyStreams<pixelBytes>(rowBytes, rowBytes * height));
}

}  // namespace qim::QIM_CLASS
