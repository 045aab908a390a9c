/*
 * Times the forward and the inverse DCT with quantization on one block, registered as a row of 64
 * pixels but passed with a step of 8 bytes.
 */
#include "bench/frame.h"

static const std::vector<int32_t> oneBlock = {64};
static const uint16_t table[64] = {};

static const Timing timings[] = {
    {"DCTQuantFwd8x8LS_JPEG_8u16s_C1R", 1, oneBlock,
     [](const Pictures& p) { qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(p.src, 8, reinterpret_cast<int16_t*>(p.dst), table); },
     nullptr},
    {"DCTQuantInv8x8LS_JPEG_16s8u_C1R", 1, oneBlock,
     [](const Pictures& p) {
       qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(reinterpret_cast<const int16_t*>(p.src), p.dst, 8, table);
     },
     nullptr},
};
