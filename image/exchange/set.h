// Regions of images filled with one pixel.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Fills an image as runs of bytes that repeat one pixel, each run starting with a whole pixel.
template <class Pixel>
inline void setImage(Pixel value, void* dst, ptrdiff_t step, int64_t width, int64_t height) {
  int64_t rowBytes = width * int64_t(sizeof value);
  joinRows(rowBytes, height, step - rowBytes);
  // Asked after joining, so an image without gaps counts as a single row.
  const bool streaming = fillStreams(rowBytes * height, height > 1);
  const Pattern<Pixel> pattern(value);
  uint8_t* row = static_cast<uint8_t*>(dst);
  for (int64_t y = 0; y < height; y++) fillRun(pattern, row + y * step, rowBytes, streaming);
  if (streaming) fence();
}

}  // namespace qim::QIM_CLASS
