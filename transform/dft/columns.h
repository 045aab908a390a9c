// The same passes down the columns of an image, strip by strip. Here the numbers of a vector belong to different lines:
// none has to be transposed, and they all have the same angle.
#pragma once
#include "transform/dft/pass.h"

namespace qim::QIM_CLASS {

template <bool inverse, class Radix>
QIM_INLINE inline void firstColumns(Radix radix, Strips src, Strips dst, int64_t count, const FirstPass& pass) {
  const int64_t step = pass.apart * src.rowStep;
  // Each row begins another page of memory. There, the processor doesn't fetch the next row by itself.
  const bool rowsHavePages = src.rowStep / 4096 != 0;
  for (int64_t p = 0; p < pass.apart; p++) {
    uint8_t *from = src.at(p, 0), *to = dst.at(pass.place[p], 0);
    for (int64_t i = 0; i < count; i++, from += src.stripStep, to += dst.stripStep) {
      for (int j = 0; rowsHavePages && j < radix; j++) __builtin_prefetch(from + j * step + src.rowStep);
      for (int x = 0; x < stripBytes; x += sizeof(F32))
        dftOf<inverse>(
            radix, pass.roots, [&](int i) QIM_INLINE { return load<F32>(from + i * step + x); },
            [&](int j, F32 v) QIM_INLINE { store(to + j * dst.rowStep + x, v); });
    }
  }
}

template <bool inverse, class Radix>
QIM_INLINE inline void nextColumns(Radix radix, Strips src, Strips dst, int64_t count, int64_t n, const Pass& pass) {
  const int64_t s = pass.rowLength, step = s * src.rowStep, stepTo = s * dst.rowStep;
  for (int64_t b = 0; b < n; b += radix * s)
    for (int64_t q = 0; q < pass.count; q++) {
      // The angles of row q, in the vector that has them. The last vector may overlap the one before.
      const int64_t vector = q / complexLanes, lane = q - min(vector * complexLanes, pass.count - complexLanes);
      const float* w = pass.angles + vector * (2 * radix - 2) * lanes<F32> + 2 * lane;
      uint8_t *from = src.at(b + q, 0), *to = dst.at(b + q, 0);
      for (int64_t i = 0; i < count; i++, from += src.stripStep, to += dst.stripStep)
        for (int x = 0; x < stripBytes; x += sizeof(F32)) {
          asm("" : "+r"(w));  // Without this, the compiler keeps the address of every angle on the stack.
          dftOf<inverse>(
              radix, pass.roots,
              [&](int i) QIM_INLINE {
                const F32 v = load<F32>(from + i * step + x);
                const float* const c = w + (2 * i - 2) * lanes<F32>;
                return i == 0 ? v : turned<inverse>(v, loadRepeated<F32>(c), loadRepeated<F32>(c + lanes<F32>));
              },
              [&](int j, F32 v) QIM_INLINE { store(to + j * stepTo + x, v); });
        }
    }
}

}  // namespace qim::QIM_CLASS
