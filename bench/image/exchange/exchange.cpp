#include "bench/frame.h"

static const Timing timings[] = {
    {"Copy_8u_C1R", 1, [](const Pictures& p) { qimiCopy_8u_C1R(p.src, p.step(1), p.dst, p.step(1), p.size); }},
};
