// Rows of bytes that lie a step apart, copied.
#pragma once
#include "core/cpu.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Whether a copy of that many bytes bypasses the caches. The Copy exports have further rules for small pixels.
inline bool copyStreams(int64_t total) {
  constexpr int64_t large = 1 << 20;
  if (level == SSE3) return total > large;
  return total >= large && total >= leaf2CacheSize() / 2;
}

// Rows that follow each other without gaps on both sides are one run.
inline void copyRows(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t rowBytes,
                     int64_t height, bool streaming) {
  if (srcStep == rowBytes && dstStep == rowBytes) {
    rowBytes *= height;
    height = 1;
  }
  for (int64_t y = 0; y < height; y++) copyRun(src + y * srcStep, dst + y * dstStep, rowBytes, streaming);
  if (streaming) fence();
}

}  // namespace qim::QIM_CLASS
