// Gray levels of colours.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

// The weights of red, green and blue in a gray level, times 32768.
struct GrayWeights {
  uint16_t red, green, blue;
};
constexpr GrayWeights luminance = {9798, 19235, 3736};

inline GrayWeights grayWeights(float red, float green, float blue) {
  const auto weight = [](double w) { return uint16_t(min(max(w * 32768 + 0.5, 0.), 65535.)); };
  return {weight(red), weight(green), weight(blue)};
}

// The level of one pixel, rounded to nearest.
inline uint8_t grayLevel(const uint8_t* rgb, GrayWeights w) {
  return uint8_t(min((w.red * rgb[0] + w.green * rgb[1] + w.blue * rgb[2] + (1u << 14)) >> 15, 255u));
}

// The same within 16 bits: the lowest 8 bits of each product are cut off, which makes some levels one less.
inline uint8_t grayLevelFast(const uint8_t* rgb, GrayWeights w) {
  const int sum = (w.red * rgb[0] >> 8) + (w.green * rgb[1] >> 8) + (w.blue * rgb[2] >> 8);
  return uint8_t(min((sum + 64) >> 7, 255));
}
inline U8 grayLevelsFast(const uint8_t* pixels, GrayWeights w) {
  U8 plane[3];
  for (int i = 0; i < 3; i++) plane[i] = loadBlocks<U8>(pixels + 16 * i, pixels + 48 + 16 * i);
  toPlanes(plane);
  const U16 red = broadcast<U16>(w.red), green = broadcast<U16>(w.green), blue = broadcast<U16>(w.blue);
  const auto sum = [=](U16 r, U16 g, U16 b) { return mulHigh(r, red) + mulHigh(g, green) + mulHigh(b, blue) + 64; };
  const U16 r = (U16)plane[0], g = (U16)plane[1], b = (U16)plane[2];
  const U16 evens = sum(r << 8, g << 8, b << 8), odds = sum(r & 0xFF00, g & 0xFF00, b & 0xFF00);
  return (U8)(evens >> 7 | (odds << 1 & 0xFF00));
}

// Whole units of pixels follow the fast rule. The few that are left at the end of a row are rounded to nearest. With
// other units, some pixels would become one more or less.
template <int channels>
constexpr int grayUnit = channels == 4   ? 8
                         : level >= AVX2 ? 16
                                         : 4;

// Converts a row of pixels of three bytes, or of four, where the last is left out. dst may be src.
template <int channels>
inline void grayRow(const uint8_t* src, uint8_t* dst, int64_t width, GrayWeights w) {
  constexpr int n = lanes<U8>;
  const int64_t fast = width & -grayUnit<channels>;
  int64_t x = 0;
  if (channels == 3 && fast >= n && w.red + w.green + w.blue <= 32832) {  // else white would be more than 255
    const U8 last = grayLevelsFast(src + 3 * (fast - n), w);  // before its pixels are overwritten, where dst is src
    for (; x < fast - n; x += n) store(dst + x, grayLevelsFast(src + 3 * x, w));
    store(dst + fast - n, last);
    x = fast;
  }
  for (; x < fast; x++) dst[x] = grayLevelFast(src + channels * x, w);
  for (; x < width; x++) dst[x] = grayLevel(src + channels * x, w);
}

template <int channels>
inline void grayImage(const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, ImageSize size,
                      GrayWeights w) {
  int64_t width = size.width, height = size.height;
  if (width % grayUnit<channels> == 0) joinRows(width, height, srcStep - width * channels, dstStep - width);
  for (int64_t y = 0; y < height; y++) {
    prefetchShortRow(src + (y + 2) * srcStep, width * channels);
    grayRow<channels>(src + y * srcStep, dst + y * dstStep, width, w);
  }
}

}  // namespace qim::QIM_CLASS
