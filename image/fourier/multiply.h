// Products of packed spectra.
#pragma once
#include "signal/multiply.h"

namespace qim::QIM_CLASS {

// a * b, or a * conj b, number by number. Most complex numbers lie in a row. Those of the first column, and of the last
// column of an even width, stand upright: a real number in row 0, the two parts of a number in rows 1 and 2, 3 and 4 …,
// and for an even height a real number in the last row. dst may be a or b.
template <bool conjugate>
inline void multiplyPacked(const uint8_t* a, int64_t aStep, const uint8_t* b, int64_t bStep, uint8_t* dst,
                           int64_t dstStep, ImageSize size) {
  const int64_t last = (size.width - 1) * int64_t(sizeof(float)), edges = size.width % 2 ? 1 : 2;
  float lower[2] = {};  // imaginary parts for the next row, kept since dst may have replaced their factors by then
  for (int32_t y = 0; y < size.height; y++, a += aStep, b += bStep, dst += dstStep) {
    const bool real = y == 0 || (y == size.height - 1 && y % 2);
    float edge[2];
    for (int64_t i = 0, at = 0; i < edges; i++, at = last) {
      edge[i] = lower[i];
      if (!real && y % 2 == 0) continue;
      const auto number = [=](const uint8_t* upper, int64_t step) {
        return F32x4{load<float>(upper + at), real ? 0 : load<float>(upper + at + step)};
      };
      const F32x4 pair = product<conjugate>(number(a, aStep), number(b, bStep));
      edge[i] = pair[0];
      lower[i] = pair[1];
    }
    multiplyComplex<conjugate>(reinterpret_cast<const Complex32f*>(a + sizeof(float)),
                               reinterpret_cast<const Complex32f*>(b + sizeof(float)),
                               reinterpret_cast<Complex32f*>(dst + sizeof(float)), (size.width - 1) / 2);
    for (int64_t i = 0, at = 0; i < edges; i++, at = last) store(dst + at, edge[i]);
  }
}

// Multiplies packed spectrum b by packed spectrum a.
inline StatusCode mulPack_32f(const float* a, int32_t aStep, float* b, int32_t bStep, ImageSize size) {
  if (!a || !b) return qimStsNullPtrErr;
  if (aStep <= 0 || bStep <= 0) return qimStsStepErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  uint8_t* const dst = reinterpret_cast<uint8_t*>(b);
  multiplyPacked<false>(reinterpret_cast<const uint8_t*>(a), aStep, dst, bStep, dst, bStep, size);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
