#include "signal/threshold.h"

namespace qim::QIM_CLASS {

// From AVX on, NaNs stay, and so does a zero whose sign alone differs from the limit's. In older classes they become
// the limit.
static void clampInPlace(float* x, int64_t length, float limit, bool greater) {
  if (level < AVX) return threshold(x, x, length, limit, greater);
  if (greater) forEach(x, x, length, [=](F32 v) { return min(broadcast<F32>(limit), v); });
  else forEach(x, x, length, [=](F32 v) { return max(broadcast<F32>(limit), v); });
}

StatusCode qimsThreshold_32f_I(float* srcDst, int32_t length, float limit, ThresholdRelation relation) {
  if (!srcDst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  if (relation != relationLess && relation != relationGreater) return qimStsBadArgErr;
  clampInPlace(srcDst, length, limit, relation == relationGreater);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
