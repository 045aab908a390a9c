// Pixels of every type and layout turned by 90, 180 and 270 degrees, without a change to their values.
#pragma once
#include "image/exchange/reverse.h"
#include "image/exchange/transpose.h"
#include "image/warp/pixel.h"

namespace qim::QIM_CLASS {

// Writes the source's pixels to where they belong: the pixel in row y, column x to row x, column y (a quarter turn,
// when one of the images stands on its head), or every row backwards. The size is the source's.
using TurnSamples = void (*)(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, ImageSize size);

// Whole pixels of the sizes that exports pass have fast ways. All others are copied one by one.
template <class T, PixelLayout layout>
constexpr bool turnsFast = layout != AC4 && (PixelOf<T, layout>::bytes == 1 || PixelOf<T, layout>::bytes == 4 ||
                                             PixelOf<T, layout>::bytes == 12);

template <class T, PixelLayout layout>
void transposeSamples(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, ImageSize size) {
  using P = PixelOf<T, layout>;
  if constexpr (turnsFast<T, layout>) {
    transposeImage<P::bytes>(src, srcStep, dst, dstStep, size.width, size.height);
  } else {
    for (int64_t x = 0; x < size.width; x++)
      for (int64_t y = 0; y < size.height; y++)
        memcpy(dst + x * dstStep + y * P::bytes, src + y * srcStep + x * P::bytes, P::channels * sizeof(T));
  }
}
template <class T, PixelLayout layout>
void reverseSamples(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, ImageSize size) {
  using P = PixelOf<T, layout>;
  if constexpr (turnsFast<T, layout>) {
    reverseRows<P::bytes>(src, srcStep, dst, dstStep, size.width, size.height);
  } else {
    for (int64_t y = 0; y < size.height; y++)
      for (int64_t x = 0; x < size.width; x++)
        memcpy(dst + y * dstStep + x * P::bytes, src + y * srcStep + (size.width - 1 - x) * P::bytes,
               P::channels * sizeof(T));
  }
}

}  // namespace qim::QIM_CLASS
