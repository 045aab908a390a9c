// Regions of images copied.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

template <int pixelBytes>
inline void copyImage(const void* src, ptrdiff_t srcStep, void* dst, ptrdiff_t dstStep, int64_t width, int64_t height) {
  int64_t rowBytes = width * pixelBytes;
  const bool streaming = bypassesCaches(2 * rowBytes * height);
  if (srcStep == rowBytes && dstStep == rowBytes) {  // no gaps between the rows: they are one run
    rowBytes *= height;
    height = 1;
  }
  const ptrdiff_t ahead = fetchDistance(rowBytes, srcStep, height);
  const uint8_t* const from = static_cast<const uint8_t*>(src);
  uint8_t* const to = static_cast<uint8_t*>(dst);
  for (int64_t y = 0; y < height; y++) copyRun(from + y * srcStep, to + y * dstStep, rowBytes, streaming, ahead);
  if (streaming) fence();
}

}  // namespace qim::QIM_CLASS
