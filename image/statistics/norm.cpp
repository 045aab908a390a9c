// The L1 norm of the difference of two images.
#include "signal/run.h"
#include "signal/sum.h"

namespace qim::QIM_CLASS {

// Row by row, with the next row of both images asked for in time.
template <bool accurate>
static double normDiffL1(const float* src1, ptrdiff_t step1, const float* src2, ptrdiff_t step2, ImageSize size) {
  int64_t width = size.width, height = size.height;
  joinRows(width, height, step1 - 4 * width, step2 - 4 * width);
  double norm = 0;
  for (int64_t y = 0; y < height; y++) {
    const float *a = rowAt(src1, y, step1), *nextA = rowAt(src1, y + 1, step1);
    const float *b = rowAt(src2, y, step2), *nextB = rowAt(src2, y + 1, step2);
    const auto difference = [=](auto at) { return magnitude(at(a, nextA) - at(b, nextB)); };
    norm += total(accurate ? sumAccurate(width, difference) : sumFast(width, difference));
  }
  return norm;
}

StatusCode qimiNormDiff_L1_32f_C1R(const float* src1, int32_t src1Step, const float* src2, int32_t src2Step,
                                   ImageSize size, double* norm, QimsHint hint) {
  if (!src1 || !src2 || !norm) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (src1Step <= 0 || src2Step <= 0) return qimStsStepErr;
  store(norm, (hint == preferAccuracy ? normDiffL1<true> : normDiffL1<false>)(src1, src1Step, src2, src2Step, size));
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
