// The level shift by itself: from samples of 8 bits to numbers of 16 bits about zero, and back.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// Widens samples and adds a level to them: 0, or -128 for numbers about zero.
template <class T>
inline void addLevel(const uint8_t* src, ptrdiff_t srcStep, T* dst, ptrdiff_t dstStep, int64_t width, int64_t height,
                     int level) {
  for (int64_t y = 0; y < height; y++)
    for (int64_t x = 0; x < width; x++) store(rowAt(dst, y, dstStep) + x, T(src[y * srcStep + x] + level));
}
inline void levelShiftVec_8u16s(const uint8_t* src, int16_t* dst, uint64_t length) {
  addLevel(src, 0, dst, 0, length, 1, -128);
}
inline void loadAddLevel8x8_8u16s(const uint8_t* src, ptrdiff_t srcStep, int16_t* dst, int level) {
  addLevel(src, srcStep, dst, 16, 8, 8, level);
}
inline void levelShiftLoad8x8_8u16s(const uint8_t* src, ptrdiff_t srcStep, int16_t* dst) {
  loadAddLevel8x8_8u16s(src, srcStep, dst, -128);
}
inline StatusCode qimiConvert_8u16u_C1R(const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                        ImageSize size) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (srcStep <= 0 || dstStep <= 0) return qimStsStepErr;
  addLevel(src, srcStep, dst, dstStep, size.width, size.height, 0);
  return qimStsNoErr;
}

// Adds a level to numbers and clamps the sums to samples from low to high, both included.
inline void addLevelClamp(const int16_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t width,
                          int64_t height, int level, uint8_t low, uint8_t high) {
  for (int64_t y = 0; y < height; y++)
    for (int64_t x = 0; x < width; x++) {
      const int sample = load<int16_t>(rowAt(src, y, srcStep) + x) + level;
      dst[y * dstStep + x] = uint8_t(min(max(sample, int(low)), int(high)));
    }
}
inline void levelShiftVec_16s8u(const int16_t* src, uint8_t* dst, uint64_t length) {
  addLevelClamp(src, 0, dst, 0, length, 1, 128, 0, 255);
}
// Of the level and the limits, the lower 16 bits count. A limit below 0 means 0, one above 255 means 255.
inline void storeShift128Clamp_16s8u(const int16_t* block, uint8_t* dst, ptrdiff_t dstStep, int level, int low,
                                     int high) {
  const auto limit = [](int x) { return uint8_t(min(max(int(int16_t(x)), 0), 255)); };
  addLevelClamp(block, 16, dst, dstStep, 8, 8, int16_t(level), limit(low), limit(high));
}
inline void levelShiftStore8x8_16s8u(const int16_t* block, uint8_t* dst, ptrdiff_t dstStep) {
  storeShift128Clamp_16s8u(block, dst, dstStep, 128, 0, 255);
}

}  // namespace qim::QIM_CLASS
