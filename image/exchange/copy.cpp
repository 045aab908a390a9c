// The Copy exports.
#include "image/exchange/copy.h"

#include "image/exchange/channels.h"

namespace qim::QIM_CLASS {

// Checks the arguments of the exported copies and passes them on: copies between like pixels share
// one template that knows only the bytes per pixel, while the one from three channels to four has
// a copier of its own.
template <int pixelBytes>
static StatusCode copyRegion(const void* src, int32_t srcStep, void* dst, int32_t dstStep, ImageSize size) {
  // Pointers come first, so a null pointer with an empty size gives qimStsNullPtrErr.
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  copyImage<pixelBytes>(src, srcStep, dst, dstStep, size.width, size.height);
  return qimStsNoErr;
}

StatusCode qimiCopy_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return copyRegion<1>(src, srcStep, dst, dstStep, size);
}
StatusCode qimiCopy_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return copyRegion<3>(src, srcStep, dst, dstStep, size);
}
StatusCode qimiCopy_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size) {
  return copyRegion<2>(src, srcStep, dst, dstStep, size);
}
// Three samples of 2 bytes make 6, so 100 pixels are 600 bytes a row.
StatusCode qimiCopy_16u_C3R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size) {
  return copyRegion<6>(src, srcStep, dst, dstStep, size);
}
StatusCode qimiCopy_32s_C1R(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, ImageSize size) {
  return copyRegion<4>(src, srcStep, dst, dstStep, size);
}
// The fourth sample of each destination pixel keeps its value.
StatusCode qimiCopy_16u_C3AC4R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size) {
  if (!src || !dst) return qimStsNullPtrErr;
  // copyChannels() copies the last pixel outside its loop, so width 0 would write before the row.
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  copyRowsC3ToAC4<uint16_t>(src, srcStep, dst, dstStep, size.width, size.height);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
