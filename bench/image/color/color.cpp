/*
 * Registers timings of demosaicing 16-bit raw images and of turning 8-bit RGB into gray, the
 * latter also on the narrow and flat images of strips.
 */
#include "bench/frame.h"

static void demosaic(const Pictures& p) {
  qimiCFAToRGB_16u_C1C3R(reinterpret_cast<const uint16_t*>(p.src), {0, 0, p.size.width, p.size.height}, p.size,
                         p.step(2), reinterpret_cast<uint16_t*>(p.dst), p.step(6), cfaRGGB);
}

static void toGray(const Pictures& p) { qimiRGBToGray_8u_C3C1R(p.src, p.step(3), p.dst, p.step(1), p.size); }

static const Timing timings[] = {
    {"CFAToRGB_16u_C1C3R", 6, demosaic},
    {"RGBToGray_8u_C3C1R", 3, toGray},
    {"RGBToGray_8u_C3C1R", 3, strips, toGray, nullptr},
};
