/*
 * Times copies between src and dst and fills of dst, for several pixel formats. Three of the fills
 * are also compared with memset, which keeps to the same rows and skips the same gaps as the
 * export.
 */
#include <string.h>

#include "bench/frame.h"

static uint16_t* words(uint8_t* p) { return reinterpret_cast<uint16_t*>(p); }
static int32_t* longs(uint8_t* p) { return reinterpret_cast<int32_t*>(p); }

// Row by row where there are gaps.
template <int pixelBytes>
static void fillPlainly(const Pictures& p) {
  const size_t rowBytes = size_t(p.size.width) * pixelBytes, step = size_t(p.step(pixelBytes));
  // Without gaps a single memset covers the image. In a region 500 pixels wide of an image of
  // 2000, one byte each, rowBytes is 500 and step 2000, so each row is filled by itself and the
  // 1500 bytes after it stay as they are.
  if (step == rowBytes) memset(p.dst, 7, rowBytes * p.size.height);
  else
    for (int32_t y = 0; y < p.size.height; y++) memset(p.dst + y * step, 7, rowBytes);
}

// memset repeats a byte, so 16-bit pixels become 0x0707 rather than 7: the comparison is of equal
// numbers of bytes, not of equal results.
static const Timing timings[] = {
    {"Copy_8u_C1R", 1, [](auto& p) { qimiCopy_8u_C1R(p.src, p.step(1), p.dst, p.step(1), p.size); }},
    {"Copy_8u_C3R", 3, [](auto& p) { qimiCopy_8u_C3R(p.src, p.step(3), p.dst, p.step(3), p.size); }},
    {"Copy_16u_C1R", 2, [](auto& p) { qimiCopy_16u_C1R(words(p.src), p.step(2), words(p.dst), p.step(2), p.size); }},
    {"Copy_16u_C3R", 6, [](auto& p) { qimiCopy_16u_C3R(words(p.src), p.step(6), words(p.dst), p.step(6), p.size); }},
    {"Copy_32s_C1R", 4, [](auto& p) { qimiCopy_32s_C1R(longs(p.src), p.step(4), longs(p.dst), p.step(4), p.size); }},
    {"Copy_16u_C3AC4R", 8,
     [](auto& p) { qimiCopy_16u_C3AC4R(words(p.src), p.step(6), words(p.dst), p.step(8), p.size); }},
    {"Set_8u_C1R", 1, [](auto& p) { qimiSet_8u_C1R(7, p.dst, p.step(1), p.size); }, fillPlainly<1>},
    {"Set_16u_C1R", 2, [](auto& p) { qimiSet_16u_C1R(7, words(p.dst), p.step(2), p.size); }, fillPlainly<2>},
    {"Set_32s_C1R", 4, [](auto& p) { qimiSet_32s_C1R(7, longs(p.dst), p.step(4), p.size); }, fillPlainly<4>},
    {"Set_16u_C4CR", 8, [](auto& p) { qimiSet_16u_C4CR(7, words(p.dst), p.step(8), p.size); }},
};
