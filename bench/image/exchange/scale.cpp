/*
 * Times the scaling of 16-bit images to 8 bits, with one and three channels, each with the hint
 * for speed and that for accuracy.
 */
#include "bench/frame.h"

template <int channels, QimsHint hint>
static void scale(const Pictures& p) {
  // Both exports have the same type, so one pointer can hold either.
  const auto scale = channels == 1 ? qimiScale_16u8u_C1R : qimiScale_16u8u_C3R;
  scale(reinterpret_cast<const uint16_t*>(p.src), p.step(2 * channels), p.dst, p.step(channels), p.size, hint);
}

static const Timing timings[] = {
    {"Scale_16u8u_C1R", 2, scale<1, preferSpeed>},
    {"Scale_16u8u_C1R/accurate", 2, scale<1, preferAccuracy>},
    {"Scale_16u8u_C3R", 6, scale<3, preferSpeed>},
    {"Scale_16u8u_C3R/accurate", 6, scale<3, preferAccuracy>},
};
