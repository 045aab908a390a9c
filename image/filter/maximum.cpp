// The FilterMax export.
#include "image/filter/maximum.h"

#include "image/exchange/rows.h"

using namespace qim::QIM_CLASS;

extern "C" StatusCode QIM_BODY(qimiFilterMax_8u_C1R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                                     ImageSize size, ImageSize mask, ImagePoint anchor) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (srcStep <= 0 || dstStep <= 0) return qimStsStepErr;
  if (mask.width <= 0 || mask.height <= 0) return qimStsMaskSizeErr;
  if (anchor.x < 0 || anchor.x >= mask.width || anchor.y < 0 || anchor.y >= mask.height) return qimStsAnchorErr;
  return filterMax<1>(src, srcStep, dst, dstStep, size, mask, anchor);
}
