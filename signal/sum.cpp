/*
 * Rejects null pointers and lengths below 1, then sums: in single-precision blocks for
 * preferSpeed, in double for other hints.
 */
#include "signal/sum.h"

namespace qim::QIM_CLASS {

StatusCode qimsSum_32f(const float* src, int32_t length, float* sum, QimsHint hint) {
  if (!src || !sum) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  store(sum, float(hint == preferSpeed ? sumFast_32f(src, length) : sumAccurate_32f(src, length)));
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
