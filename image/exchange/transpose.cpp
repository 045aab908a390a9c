// The Transpose exports.
#include "image/exchange/transpose.h"

namespace qim::QIM_CLASS {

template <int pixelBytes>
static StatusCode transposeRegion(const void* source, int32_t srcStep, void* destination, int32_t dstStep,
                                  ImageSize size) {
  const uint8_t* const src = static_cast<const uint8_t*>(source);
  uint8_t* const dst = static_cast<uint8_t*>(destination);
  if (src == dst && srcStep == dstStep) return transposeInPlace<pixelBytes>(dst, dstStep, size);
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  transposeImage<pixelBytes>(src, srcStep, dst, dstStep, size,
                             transposeStreams<pixelBytes>(src, srcStep, dst, dstStep, size));
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" {

StatusCode QIM_BODY(qimiTranspose_8u_C1R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                          ImageSize size) {
  return transposeRegion<1>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiTranspose_8u_C3R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                          ImageSize size) {
  return transposeRegion<3>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiTranspose_16u_C1R)(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                           ImageSize size) {
  return transposeRegion<2>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiTranspose_16u_C3R)(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                           ImageSize size) {
  return transposeRegion<6>(src, srcStep, dst, dstStep, size);
}
}
