// Coding: 8 x 8 samples to quantised coefficients.
#include "jpeg/forward.h"

namespace qim::QIM_CLASS {

// Where a coefficient of the natural order stands in the zigzag, whose second half mirrors the first.
constexpr int zigzagPlace(int row, int column) {
  const int diagonal = row + column;
  if (diagonal > 7) return 63 - zigzagPlace(7 - row, 7 - column);
  return diagonal * (diagonal + 1) / 2 + (diagonal % 2 ? row : column);
}
struct Zigzag {
  uint8_t place[64] = {};
  constexpr Zigzag() {
    for (int i = 0; i < 64; i++) place[i] = uint8_t(zigzagPlace(i / 8, i % 8));
  }
};
constexpr Zigzag zigzag;

StatusCode qimiQuantFwdTableInit_JPEG_8u16u(const uint8_t* rawTable, uint16_t* fwdTable) {
  if (!rawTable || !fwdTable) return qimStsNullPtrErr;
  uint16_t quantisers[64];
  for (int i = 0; i < 64; i++) quantisers[i] = rawTable[zigzag.place[i]];
  return qimsDivCRev_16u(quantisers, 1 << 15, fwdTable, 64);
}

StatusCode qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                               const uint16_t* fwdTable) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (srcStep <= 0) return qimStsStepErr;
  if (!fwdTable) return qimStsNullPtrErr;
  dctQuantFwd8x8Fused_8u16s(src, srcStep, dst, fwdTable);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
