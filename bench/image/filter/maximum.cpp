/*
 * Times the maximum filter for masks from 3 x 3 and 1 x 5 up to 101 x 101, with the anchor at {0,
 * 0}.
 */
#include "bench/frame.h"

template <int width, int height>
static void maximum(const Pictures& p) {
  qimiFilterMax_8u_C1R(p.src, p.step(1), p.dst, p.step(1), p.size, {width, height}, {0, 0});
}

static const Timing timings[] = {
    {"FilterMax_8u_C1R/3x3", 1, maximum<3, 3>},     {"FilterMax_8u_C1R/5x5", 1, maximum<5, 5>},
    {"FilterMax_8u_C1R/7x7", 1, maximum<7, 7>},     {"FilterMax_8u_C1R/1x5", 1, maximum<1, 5>},
    {"FilterMax_8u_C1R/15x15", 1, maximum<15, 15>}, {"FilterMax_8u_C1R/101x101", 1, maximum<101, 101>},
};
