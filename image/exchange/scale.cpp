// The Scale exports: 16 bits to 8.
#include "image/exchange/scale.h"

namespace qim::QIM_CLASS {

// Each export passes its channel count to scaleImage, which checks the arguments and picks a
// conversion from the hint. scaleRows then sees a row as plain samples, whatever the channels,
// converts row by row and ends streamed stores with the fence that scaleRow leaves to its caller.
template <class Scale>
static void scaleRows(const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, int64_t samples,
                      int64_t height, bool streaming) {
  // The arguments after the height are the gaps between rows in bytes. The fetch distance is
  // worked out afterwards, from the joined size.
  joinRows(samples, height, srcStep - 2 * samples, dstStep - samples);
  const ptrdiff_t ahead = fetchDistance(2 * samples, srcStep, height);
  for (int64_t y = 0; y < height; y++)
    scaleRow(src + y * srcStep, dst + y * dstStep, samples, Scale(), streaming, ahead);
  if (streaming) fence();
}

template <int channels>
static StatusCode scaleImage(const void* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                             QimsHint hint) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (srcStep <= 0 || dstStep <= 0) return qimStsStepErr;
  const int64_t samples = int64_t(size.width) * channels;
  // Every hint but preferAccuracy gets the fast conversion.
  const auto scale = hint == preferAccuracy ? scaleRows<ScaleAccurate<uint16_t>> : scaleRows<ScaleFast<uint16_t>>;
  // A sample is two bytes read and one written: 100 x 10 pixels of three channels count as 9000
  // bytes.
  scale(static_cast<const uint8_t*>(src), srcStep, dst, dstStep, samples, size.height,
        bypassesCaches(3 * samples * size.height));
  return qimStsNoErr;
}

StatusCode qimiScale_16u8u_C1R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint) {
  return scaleImage<1>(src, srcStep, dst, dstStep, size, hint);
}

StatusCode qimiScale_16u8u_C3R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint) {
  return scaleImage<3>(src, srcStep, dst, dstStep, size, hint);
}

}  // namespace qim::QIM_CLASS
