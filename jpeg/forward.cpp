// Coding: 8 x 8 samples to quantised coefficients.
#include "jpeg/forward.h"

#include "jpeg/levels.h"
#include "jpeg/zigzag.h"
#include "signal/divide.h"

namespace qim::QIM_CLASS {

StatusCode qimiQuantFwdTableInit_JPEG_8u16u(const uint8_t* rawTable, uint16_t* fwdTable) {
  if (!rawTable || !fwdTable) return qimStsNullPtrErr;
  uint16_t quantisers[64];
  // Steps are in bytes, so both 8 x 8 arrays are without gaps and the reordering gets 64
  // consecutive numbers.
  qimiConvert_8u16u_C1R(rawTable, 8, quantisers, 16, {8, 8});
  zigzagToNatural_16u(quantisers, fwdTable);
  // Each quantiser q becomes 2^15 / q, such as 2048 for 16; 1 gives 32768, which fits only
  // unsigned.
  return qimsDivCRev_16u_I(1 << 15, fwdTable, 64);
}

StatusCode qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                               const uint16_t* fwdTable) {
  if (!src || !dst) return qimStsNullPtrErr;
  // Checked before the table: a bad step together with a null table reports the step.
  if (srcStep <= 0) return qimStsStepErr;
  if (!fwdTable) return qimStsNullPtrErr;
  dctQuantFwd8x8Fused_8u16s(src, srcStep, dst, fwdTable);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
