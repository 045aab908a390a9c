// The Copy exports.
#include "image/exchange/channels.h"
#include "image/exchange/rows.h"

namespace qim::QIM_CLASS {

// Some classes have their own rule for when the smaller pixels bypass the caches.
template <int pixelBytes>
static bool copyStreams(int64_t rowBytes, int64_t total) {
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
static StatusCode copyImage(const void* src, int32_t srcStep, void* dst, int32_t dstStep, ImageSize size) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  const int64_t rowBytes = int64_t(size.width) * pixelBytes;
  copyRows(static_cast<const uint8_t*>(src), srcStep, static_cast<uint8_t*>(dst), dstStep, rowBytes, size.height,
           copyStreams<pixelBytes>(rowBytes, rowBytes * size.height));
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" {

StatusCode QIM_BODY(qimiCopy_8u_C1R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                     ImageSize size) {
  return copyImage<1>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiCopy_8u_C3R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                     ImageSize size) {
  return copyImage<3>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiCopy_16u_C1R)(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                      ImageSize size) {
  return copyImage<2>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiCopy_16u_C3R)(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                      ImageSize size) {
  return copyImage<6>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiCopy_32s_C1R)(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep,
                                      ImageSize size) {
  return copyImage<4>(src, srcStep, dst, dstStep, size);
}
StatusCode QIM_BODY(qimiCopy_16u_C3AC4R)(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                         ImageSize size) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  copyRowsC3ToAC4<uint16_t>(src, srcStep, dst, dstStep, size.width, size.height);
  return qimStsNoErr;
}
}
