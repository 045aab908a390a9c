// The Set exports.
#include "image/exchange/set.h"

namespace qim::QIM_CLASS {

// Fills a region with one value. The C1 exports differ only in the pixel type that they hand to
// setRegion, which checks the arguments and leaves the filling to setImage. The C4CR export can't
// go that way, since setImage writes unbroken runs of bytes, so it has a loop of its own that
// stores every fourth sample.
template <class Pixel>
static StatusCode setRegion(Pixel value, void* dst, int32_t step, ImageSize size) {
  if (!dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  setImage(value, dst, step, size.width, size.height);
  return qimStsNoErr;
}

StatusCode qimiSet_8u_C1R(uint8_t value, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return setRegion(value, dst, dstStep, size);
}
StatusCode qimiSet_16u_C1R(uint16_t value, uint16_t* dst, int32_t dstStep, ImageSize size) {
  return setRegion(value, dst, dstStep, size);
}
StatusCode qimiSet_32s_C1R(int32_t value, int32_t* dst, int32_t dstStep, ImageSize size) {
  return setRegion(value, dst, dstStep, size);
}
StatusCode qimiSet_32f_C1R(float value, float* dst, int32_t dstStep, ImageSize size) {
  return setRegion(value, dst, dstStep, size);
}

// One channel of four: the others aren't written, so that another thread may fill them meanwhile.
StatusCode qimiSet_16u_C4CR(uint16_t value, uint16_t* dst, int32_t dstStep, ImageSize size) {
  if (!dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  int64_t width = size.width, height = size.height;
  // A pixel is four samples of two bytes, so a step of 800 leaves no gap after 100 pixels.
  joinRows(width, height, dstStep - 8 * width);
  for (int64_t y = 0; y < height; y++) {
    Unaligned<uint16_t>* const row = rowAt(dst, y, dstStep);
    prefetchShortRow(rowAt(dst, y + 2, dstStep), 8 * width);
#pragma GCC unroll 4
    // x counts samples, not pixels: it takes 0, 4, 8 and so on, starting at the very sample dst
    // points to, which thereby selects the channel.
    for (int64_t x = 0; x < 4 * width; x += 4) row[x] = value;
  }
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
