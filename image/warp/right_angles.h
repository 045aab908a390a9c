// Images of every type and layout turned by 90, 180 and 270 degrees: pixels move and keep their values.
#pragma once
#include "image/exchange/reverse.h"
#include "image/exchange/transpose.h"
#include "image/warp/pixel.h"

namespace qim::QIM_CLASS {

// A transpose writes column x, row y of the source to column y, row x. A reversal writes each row backwards. Where one
// of the images is passed upside down, from its last row up, these are a quarter and a half turn. The size is the
// source's.
using TurnSamples = void (*)(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, ImageSize size);

// Pixels of 1, 4 and 12 bytes, which the exports pass, have fast kernels. Others are copied one by one, as are those
// whose alpha stays as it is.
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
