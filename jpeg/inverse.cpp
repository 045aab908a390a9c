// Decoding: quantised coefficients to 8 x 8 samples.
#include "jpeg/inverse.h"

namespace qim::QIM_CLASS {

// Checks the arguments, then dequantises, transforms and level-shifts one block in a single call.
StatusCode qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStep,
                                               const uint16_t* table) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (dstStep <= 0) return qimStsStepErr;
  // Tested after the step: if both are wrong, the result is qimStsStepErr.
  if (!table) return qimStsNullPtrErr;
  dctQuantInv8x8Fused_16s8u(src, dst, dstStep, table);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
