// The Transpose exports.
#include "image/exchange/transpose.h"

namespace qim::QIM_CLASS {

// Checks the arguments and chooses between two ways to transpose, given the size of a pixel in
// bytes; the exports differ only in that number. The size is the source's, so the destination has
// size.height columns and size.width rows.
template <int pixelBytes>
static StatusCode transposeRegion(const void* src, int32_t srcStep, void* dst, int32_t dstStep, ImageSize size) {
  const bool inPlace = src == dst && srcStep == dstStep;
  if (!src || !dst) return qimStsNullPtrErr;
  // In place, width and height must agree, because the result has to fit the same rows: 4 x 3
  // pixels would become 3 x 4.
  if (size.width <= 0 || size.height <= 0 || (inPlace && size.width != size.height)) return qimStsSizeErr;
  if (inPlace) transposeInPlace<pixelBytes>(static_cast<uint8_t*>(dst), dstStep, size.width);
  else transposeImage<pixelBytes>(src, srcStep, dst, dstStep, size.width, size.height);
  return qimStsNoErr;
}

StatusCode qimiTranspose_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return transposeRegion<1>(src, srcStep, dst, dstStep, size);
}
StatusCode qimiTranspose_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return transposeRegion<3>(src, srcStep, dst, dstStep, size);
}
StatusCode qimiTranspose_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size) {
  return transposeRegion<2>(src, srcStep, dst, dstStep, size);
}
// Three channels of two bytes move together as one pixel of 6.
StatusCode qimiTranspose_16u_C3R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size) {
  return transposeRegion<6>(src, srcStep, dst, dstStep, size);
}

}  // namespace qim::QIM_CLASS
