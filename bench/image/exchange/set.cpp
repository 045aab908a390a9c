/*
 * Times filling images with a constant, for one-channel pixels beside memset.
 */
#include <string.h>

#include "bench/frame.h"

// Row by row where there are gaps.
template <int pixelBytes>
static void fillPlainly(const Pictures& p) {
  const size_t rowBytes = size_t(p.size.width) * pixelBytes, step = size_t(p.step(pixelBytes));
  // Only rows that touch can be filled at once. Otherwise a single memset would also write the
  // gaps, which the export leaves out, and the two would do different amounts of work.
  if (step == rowBytes) memset(p.dst, 7, rowBytes * p.size.height);
  else
    for (int32_t y = 0; y < p.size.height; y++) memset(p.dst + y * step, 7, rowBytes);
}

static const Timing timings[] = {
    {"Set_8u_C1R", 1, [](auto& p) { qimiSet_8u_C1R(7, p.dst, p.step(1), p.size); }, fillPlainly<1>},
    {"Set_16u_C1R", 2, [](auto& p) { qimiSet_16u_C1R(7, (uint16_t*)p.dst, p.step(2), p.size); }, fillPlainly<2>},
    {"Set_32s_C1R", 4, [](auto& p) { qimiSet_32s_C1R(7, (int32_t*)p.dst, p.step(4), p.size); }, fillPlainly<4>},
    {"Set_16u_C4CR", 8, [](auto& p) { qimiSet_16u_C4CR(7, (uint16_t*)p.dst, p.step(8), p.size); }},
};
