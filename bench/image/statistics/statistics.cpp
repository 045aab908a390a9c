/*
 * Times the L1 norm of the difference between src and dst, by hint, and the moments of an image.
 */
#include <memory>

#include "bench/frame.h"

static const float* floats(const uint8_t* p) { return reinterpret_cast<const float*>(p); }

template <QimsHint hint>
static void normDiff(const Pictures& p) {
  double norm;
  qimiNormDiff_L1_32f_C1R(floats(p.src), p.step(4), floats(p.dst), p.step(4), p.size, &norm, hint);
}

// The state is allocated once and reused by each call, so its allocation isn't timed. The shared
// pointer frees it with the last copy of the call.
static Timing::Call moments(const Pictures& p) {
  MomentState* state;
  qimiMomentInitAlloc_64f(&state, noPreference);
  const std::shared_ptr<MomentState> owner(state, qimiMomentFree_64f);
  return [p, owner] { qimiMoments64f_32f_C1R(floats(p.src), p.step(4), p.size, owner.get()); };
}

static const Timing timings[] = {
    {"NormDiff_L1_32f_C1R", 4, normDiff<preferSpeed>},
    {"NormDiff_L1_32f_C1R, accurate", 4, normDiff<preferAccuracy>},
    {"NormDiff_L1_32f_C1R", 4, strips, normDiff<preferSpeed>, nullptr},
    {"NormDiff_L1_32f_C1R, accurate", 4, strips, normDiff<preferAccuracy>, nullptr},
    {"Moments64f_32f_C1R", 4, moments},
};
