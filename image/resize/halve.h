// Linear interpolation to half the width and half the height: pixel (x, y) is the mean of the source's columns 2x and
// 2x + 1 in rows 2y and 2y + 1. There are no pixels beyond the source and no weights to look up, so this takes a fifth
// to a half of the general way's time, and gives the same results to the last bit.
#pragma once
#include "core/registers.h"
#include "image/resize/context.h"
#include "image/resize/filters.h"

namespace qim::QIM_CLASS {

// The means of squares of 2 x 2 pixels that lie side by side, as many as fill a vector.
QIM_INLINE inline U8 meansOfSquares(const uint8_t* upper, const uint8_t* lower) {
  U16 quarter[2];
  for (int i = 0; i < 2; i++) {
    const int offset = i * int(sizeof(U8));
    const U16 sum = addPairs(load<U8>(upper + offset)) + addPairs(load<U8>(lower + offset));
    quarter[i] = average(sum, sum >> 2 & 1) >> 1;  // rounded to nearest, halves to even
  }
  return clampToU8((S16)quarter[0], (S16)quarter[1]);
}

QIM_INLINE inline U16 meansOfSquares(const uint16_t* upper, const uint16_t* lower) {
  // Products are of signed numbers: 0x8000 is taken from each sample, and added to the means again.
  const auto sums = [](U16 row) QIM_INLINE { return mulAddPairs((S16)(row ^ 0x8000), (S16)broadcast<U16>(1)); };
  S32 quarter[2];
  for (int i = 0; i < 2; i++) {
    const int offset = i * lanes<U16>;
    const S32 sum = sums(load<U16>(upper + offset)) + sums(load<U16>(lower + offset));
    quarter[i] = roundToInt(toFloats(sum) * 0.25f);
  }
  return (U16)clampToS16(quarter[0], quarter[1]) ^ 0x8000;
}

QIM_INLINE inline F32 meansOfSquares(const float* upper, const float* lower) {
  const F32 half = broadcast<F32>(0.5f);
  const auto across = [=](const float* row) QIM_INLINE {
    // evens and odds go by 16 bytes: loaded like this, their results are in order.
    const F32 a = loadBlocks<F32>(row, row + 8), b = loadBlocks<F32>(row + 4, row + 12);
    return between(evens(a, b), odds(a, b), half);
  };
  return between(across(upper), across(lower), half);
}

// Makes the tile, if its context halves both ways. Otherwise it does nothing and returns false, also where the tile is
// narrower than a vector or the host has changed how the processor rounds.
template <class Sample>
inline bool halve(const ResizeCall& call, const ResizeTile& tile) {
  const Sample* const src = static_cast<const Sample*>(call.src);
  Sample* const dst = static_cast<Sample*>(call.dst);
  const ptrdiff_t srcStep = call.srcStep, dstStep = call.dstStep;
  constexpr int squares = lanes<decltype(meansOfSquares(src, src))>;
  constexpr uint32_t roundingBits = 0x6000;
  const auto halves = [](const ResizeAxisTable& axis) { return axis.srcReduced == 2 && axis.dstReduced == 1; };
  const QimiResizeContext* const context = contextIn(call.context);
  if (!halves(context->axisX) || !halves(context->axisY)) return false;
  if (tile.width < squares || (mxcsrGet() & roundingBits) != 0) return false;

  for (int64_t y = 0; y < tile.height; y++) {
    const Sample *const upper = rowAt(src, 2 * y, srcStep), *const lower = rowAt(upper, 1, srcStep);
    Sample* const means = rowAt(dst, y, dstStep);
    forEachPiece<squares>(tile.width, [=](int64_t x) QIM_INLINE {
      // Asking for the next two rows halves the time of images that the caches don't hold.
      __builtin_prefetch(rowAt(upper + 2 * x, 2, srcStep));
      __builtin_prefetch(rowAt(lower + 2 * x, 2, srcStep));
      store(means + x, meansOfSquares(upper + 2 * x, lower + 2 * x));
    });
  }
  return true;
}

}  // namespace qim::QIM_CLASS
