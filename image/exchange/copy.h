// Regions of images copied.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Inlined by force: called as a function, large copies with gaps between their rows take up to a fifth longer.
template <int pixelBytes>
QIM_INLINE inline void copyImage(const void* src, ptrdiff_t srcStep, void* dst, ptrdiff_t dstStep, int64_t width,
                                 int64_t height) {
  int64_t rowBytes = width * pixelBytes;
  const bool streaming = bypassesCaches(2 * rowBytes * height);
  joinRows(rowBytes, height, srcStep - rowBytes, dstStep - rowBytes);
  const uint8_t* const from = static_cast<const uint8_t*>(src);
  uint8_t* const to = static_cast<uint8_t*>(dst);
  if (rowBytes <= 2 * int64_t(sizeof(Bytes))) return copyShortRows(from, srcStep, to, dstStep, rowBytes, height);
  const ptrdiff_t ahead = fetchDistance(rowBytes, srcStep, height);
  for (int64_t y = 0; y < height; y++) copyRun(from + y * srcStep, to + y * dstStep, rowBytes, streaming, ahead);
  if (streaming) fence();
}

}  // namespace qim::QIM_CLASS
