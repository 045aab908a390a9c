/*
 * Times mirroring of pixels of three 32-bit integers about either axis and both, from src to dst
 * and in place.
 */
#include "bench/frame.h"

template <MirrorAxis flip>
static void mirror(const Pictures& p) {
  qimiMirror_32s_C3R((const int32_t*)p.src, p.step(12), (int32_t*)p.dst, p.step(12), p.size, flip);
}
template <MirrorAxis flip>
static void mirrorInPlace(const Pictures& p) {
  // Working in place is done on dst, so that src keeps the contents that other timings read. Every
  // call mirrors what the previous one left.
  qimiMirror_32s_C3R((const int32_t*)p.dst, p.step(12), (int32_t*)p.dst, p.step(12), p.size, flip);
}

static const Timing timings[] = {
    {"Mirror_32s_C3R, horizontal axis", 12, mirror<mirrorHorizontalAxis>},
    {"Mirror_32s_C3R, vertical axis", 12, mirror<mirrorVerticalAxis>},
    {"Mirror_32s_C3R, both axes", 12, mirror<mirrorBothAxes>},
    {"Mirror_32s_C3R, horizontal axis, in place", 12, mirrorInPlace<mirrorHorizontalAxis>},
    {"Mirror_32s_C3R, vertical axis, in place", 12, mirrorInPlace<mirrorVerticalAxis>},
    {"Mirror_32s_C3R, both axes, in place", 12, mirrorInPlace<mirrorBothAxes>},
    {"Mirror_32s_C3R, horizontal axis", 12, strips, mirror<mirrorHorizontalAxis>, nullptr},
};
