/*
 * Times copies of whole images in several pixel formats, from src to dst. Entries on strips repeat
 * a name, but the size that is appended to it tells them apart.
 */
#include "bench/frame.h"

static void copy16Bits(const Pictures& p) {
  qimiCopy_16u_C1R((uint16_t*)p.src, p.step(2), (uint16_t*)p.dst, p.step(2), p.size);
}
static void copyColours(const Pictures& p) {
  // Pixels grow from three 16-bit channels to four, hence the steps of 6 and 8 bytes; the plain
  // copy is of the larger, 8.
  qimiCopy_16u_C3AC4R((uint16_t*)p.src, p.step(6), (uint16_t*)p.dst, p.step(8), p.size);
}

static const Timing timings[] = {
    {"Copy_8u_C1R", 1, [](auto& p) { qimiCopy_8u_C1R(p.src, p.step(1), p.dst, p.step(1), p.size); }},
    {"Copy_8u_C3R", 3, [](auto& p) { qimiCopy_8u_C3R(p.src, p.step(3), p.dst, p.step(3), p.size); }},
    {"Copy_16u_C1R", 2, copy16Bits},
    {"Copy_16u_C1R", 2, strips, copy16Bits, nullptr},
    {"Copy_16u_C3R", 6,
     [](auto& p) { qimiCopy_16u_C3R((uint16_t*)p.src, p.step(6), (uint16_t*)p.dst, p.step(6), p.size); }},
    {"Copy_32s_C1R", 4,
     [](auto& p) { qimiCopy_32s_C1R((int32_t*)p.src, p.step(4), (int32_t*)p.dst, p.step(4), p.size); }},
    {"Copy_16u_C3AC4R", 8, copyColours},
    {"Copy_16u_C3AC4R", 8, strips, copyColours, nullptr},
};
