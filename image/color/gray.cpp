// The RGBToGray export.
#include "image/color/gray.h"

namespace qim::QIM_CLASS {

StatusCode qimiRGBToGray_8u_C3C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  // The luminance weights add up to 32769, within the 32832 that grayRow's vector path allows, and
  // white gives 255.
  grayImage<3>(src, srcStep, dst, dstStep, size, luminance);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
