/*
 * Times transposing images of one and three channels, on the usual sizes and on strips.
 */
#include "bench/frame.h"

template <int pixelBytes, auto function>
static void transpose(const Pictures& p) {
  // An odd pixel size means 8-bit channels (1 or 3 bytes), an even one 16-bit channels (2 or 6).
  const auto src = reinterpret_cast<std::conditional_t<pixelBytes % 2, uint8_t, uint16_t>*>(p.src);
  const auto dst = reinterpret_cast<decltype(src)>(p.dst);
  // Rows of the result hold as many pixels as the source has rows: 640 x 480 at 3 bytes gives a
  // step of 1440. The result has no gaps, even where the source has.
  function(src, p.step(pixelBytes), dst, p.size.height * pixelBytes, p.size);
}

static const Timing timings[] = {
    {"Transpose_8u_C1R", 1, transpose<1, qimiTranspose_8u_C1R>},
    {"Transpose_8u_C3R", 3, transpose<3, qimiTranspose_8u_C3R>},
    {"Transpose_16u_C1R", 2, transpose<2, qimiTranspose_16u_C1R>},
    {"Transpose_16u_C3R", 6, transpose<6, qimiTranspose_16u_C3R>},

    {"Transpose_8u_C1R", 1, strips, transpose<1, qimiTranspose_8u_C1R>, nullptr},
    {"Transpose_8u_C3R", 3, strips, transpose<3, qimiTranspose_8u_C3R>, nullptr},
    {"Transpose_16u_C1R", 2, strips, transpose<2, qimiTranspose_16u_C1R>, nullptr},
    {"Transpose_16u_C3R", 6, strips, transpose<6, qimiTranspose_16u_C3R>, nullptr},
};
