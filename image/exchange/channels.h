// Copies of some channels of each pixel, or of the pixels that a mask selects. Rows have at least one pixel.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Copies the first `channels` samples of each pixel. The destination's other samples are neither read nor written, so
// that another thread may fill them at the same time.
template <class T, int channels, int srcChannels, int dstChannels>
inline void copyChannels(const void* src, void* dst, int64_t width) {
  const auto from = static_cast<const uint8_t*>(src);
  const auto to = static_cast<uint8_t*>(dst);
  constexpr int64_t srcBytes = srcChannels * sizeof(T), dstBytes = dstChannels * sizeof(T);
  // From four channels to three, all four are copied: one move in place of two. The next pixel overwrites the fourth,
  // so that only the last pixel needs care.
  constexpr int moved = channels == 3 && srcChannels == 4 && dstChannels == 3 ? 4 : channels;
#pragma GCC unroll 4  // a jump takes as long as a pixel
  for (int64_t x = 0; x < width - 1; x++) memcpy(to + x * dstBytes, from + x * srcBytes, moved * sizeof(T));
  memcpy(to + (width - 1) * dstBytes, from + (width - 1) * srcBytes, channels * sizeof(T));
}

// One channel of four, from and to an image of that channel alone. The pointer to the four-channel pixels leads to the
// channel's first sample.
template <class T>
constexpr auto insertChannel = copyChannels<T, 1, 1, 4>;
template <class T>
constexpr auto extractChannel = copyChannels<T, 1, 4, 1>;

// The three colours, without the alpha that follows them.
template <class T>
constexpr auto copyRowAC4 = copyChannels<T, 3, 4, 4>;

template <class T, int srcChannels, int dstChannels>
inline void copyColours(const void* src, ptrdiff_t srcStep, void* dst, ptrdiff_t dstStep, int64_t width,
                        int64_t height) {
  const auto from = static_cast<const uint8_t*>(src);
  const auto to = static_cast<uint8_t*>(dst);
  constexpr int64_t srcBytes = srcChannels * sizeof(T), dstBytes = dstChannels * sizeof(T);
  joinRows(width, height, srcStep - width * srcBytes, dstStep - width * dstBytes);
  for (int64_t y = 0; y < height; y++) {
    prefetchShortRow(from + (y + 2) * srcStep, width * srcBytes);
    prefetchShortRow(to + (y + 2) * dstStep, width * dstBytes);
    copyChannels<T, 3, srcChannels, dstChannels>(from + y * srcStep, to + y * dstStep, width);
  }
}
template <class T>
constexpr auto copyRowsC3ToAC4 = copyColours<T, 3, 4>;
template <class T>
constexpr auto copyRowsAC4ToC3 = copyColours<T, 4, 3>;

// Copies the pixels whose byte in the mask isn't zero, and touches no others. srcPitch is the distance between the
// source's pixels in bytes. With 0, every selected pixel gets the same value, and src holds that sixteen times.
template <int pixelBytes, bool streaming>
inline void copySelected(const uint8_t* src, int64_t srcPitch, uint8_t* dst, int64_t width, const uint8_t* mask) {
  constexpr int group = 16;
  const auto copyPixel = [=](int64_t x) { memcpy(dst + x * pixelBytes, src + x * srcPitch, pixelBytes); };
  int64_t x = 0;
  for (; x < width && uintptr_t(dst + x * pixelBytes) % 16; x++)
    if (mask[x]) copyPixel(x);
  for (; x + group <= width; x += group) {
    uint32_t selected = signBits(load<U8x16>(mask + x) != 0);
    if (selected == 0xFFFF) {
      for (int i = 0; i < group * pixelBytes; i += 16) {
        const U8x16 v = load<U8x16>(src + x * srcPitch + i);
        if (streaming) stream(dst + x * pixelBytes + i, v);
        else store(dst + x * pixelBytes + i, v);
      }
    } else {
      for (; selected; selected &= selected - 1) copyPixel(x + __builtin_ctz(selected));
    }
  }
  for (; x < width; x++)
    if (mask[x]) copyPixel(x);
  if (streaming) fence();
}

// Masked rows bypass the caches, except those of 8-bit samples and, when copied, of single 16-bit ones. They do so by
// groups of sixteen pixels, not by whole lines as in writeRun(): a line may hold pixels that aren't selected.
template <class T, int channels>
inline void copyRowMasked(const void* src, void* dst, int64_t width, const uint8_t* mask) {
  constexpr int pixelBytes = channels * sizeof(T);
  constexpr bool streaming = sizeof(T) > 1 && pixelBytes > 2;
  copySelected<pixelBytes, streaming>(static_cast<const uint8_t*>(src), pixelBytes, static_cast<uint8_t*>(dst), width,
                                      mask);
}

// Gives the selected pixels one value.
template <class T, int channels>
inline void setRowMasked(const void* value, void* dst, int64_t width, const uint8_t* mask) {
  constexpr int pixelBytes = channels * sizeof(T);
  constexpr bool streaming = sizeof(T) > 1;
  uint8_t values[16 * pixelBytes];
  for (int i = 0; i < 16; i++) memcpy(values + i * pixelBytes, value, pixelBytes);
  copySelected<pixelBytes, streaming>(values, 0, static_cast<uint8_t*>(dst), width, mask);
}

}  // namespace qim::QIM_CLASS
