/*
 * Multiplies packed spectrum src1 by the conjugate of src2, number by number, so swapping the two
 * sources conjugates the result. The arguments are checked first, then multiplyPacked does the
 * arithmetic on rows addressed in bytes.
 */
#include "image/fourier/multiply.h"

namespace qim::QIM_CLASS {

StatusCode qimiMulPackConj_32f_C1R(const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
                                   int32_t dstStep, ImageSize size) {
  if (!src1 || !src2 || !dst) return qimStsNullPtrErr;
  if (src1Step <= 0 || src2Step <= 0 || dstStep <= 0) return qimStsStepErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  multiplyPacked<true>(reinterpret_cast<const uint8_t*>(src1), src1Step, reinterpret_cast<const uint8_t*>(src2),
                       src2Step, reinterpret_cast<uint8_t*>(dst), dstStep, size);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
