#include "transform/dft/real.h"

#include "transform/dft/pass.h"

namespace qim::QIM_CLASS {

// Numbers in falling order, up to the given one.
QIM_INLINE static inline F32 loadBackwards(const float* last) {
  return (F32)reverse(load<F64>(last - 2 * (numbers - 1)));
}
QIM_INLINE static inline void storeBackwards(float* last, F32 v) { store(last - 2 * (numbers - 1), reverse((F64)v)); }

void RealTransform::layOut(Memory& memory) {
  if (isShort()) return;
  complex.layOut(memory);
  if (length % 2) return;
  const int64_t count = length / 4, pieces = (count + numbers - 1) / numbers;
  float* to = memory.take<float>(pieces * 2 * lanes<F32>);
  angles = to;
  if (memory.counts()) return;
  for (int64_t i = 0; i < pieces; i++, to += 2 * lanes<F32>)
    for (int l = 0; l < numbers; l++) {
      const int64_t k = 1 + l + min(i * numbers, count - numbers);
      storeMultiples(to + 2 * l, lanes<F32>, 2, 2 * M_PI * (double(k) / double(length) + 0.25));
    }
}

// As half as many complex numbers.
template <bool inverse>
void RealTransform::half(const float* src, float* dst, float* work) const {
  const int64_t n = length / 2;
  float* const more = work + complexFloats();
  const float *from = work, *angle = angles;
  float* to = dst - 1;  // where number k of a packed spectrum would begin with k = 0
  if constexpr (inverse) from = src - 1, to = work;
  else complex.line<false>(src, work, more);
  forEachPiece<numbers>(n / 2, [&](int64_t i) QIM_INLINE {
    const int64_t k = 2 * (i + 1), partner = 2 * n - k;
    F32 a = load<F32>(from + k), b = loadBackwards(from + partner);
    exchangePair<inverse>(a, b, load<F32>(angle), load<F32>(angle + lanes<F32>));
    store(to + k, a);
    storeBackwards(to + partner, b);
    angle += 2 * lanes<F32>;
  });
  const float first = load<float>(inverse ? src : work), last = load<float>(inverse ? src + length - 1 : work + 1);
  store(inverse ? work : dst, first + last);
  store(inverse ? work + 1 : dst + length - 1, first - last);
  if constexpr (inverse) complex.line<true>(work, dst, more);
}

// One line is taken as real parts and the other as imaginary parts.
template <bool inverse>
void RealTransform::two(const float* a, const float* b, float* toA, float* toB, float* work) const {
  if (isShort() || length % 2 == 0) {
    line<inverse>(a, toA, work);
    return line<inverse>(b, toB, work);
  }
  float* const more = work + complexFloats();
  if constexpr (inverse) {
    work[0] = load<float>(a);
    work[1] = load<float>(b);
    forEachPiece<numbers>(length / 2, [&](int64_t i) QIM_INLINE {
      const int64_t k = 2 * (i + 1);
      const F32 x = load<F32>(a + k - 1), y = exchangeParts(load<F32>(b + k - 1));
      store(work + k, subAdd(x, y));
      storeBackwards(work + 2 * length - k, subAdd(x, -y) * alternate<F32>(-1));
    });
    complex.line<true>(work, work, more);
    return separate(work, toA, toB, length);
  }
  interleave(a, b, work, length);
  complex.line<false>(work, work, more);
  forEachPiece<numbers>(length / 2, [&](int64_t i) QIM_INLINE {
    const int64_t k = 2 * (i + 1);
    const F32 z = load<F32>(work + k), w = loadBackwards(work + 2 * length - k);
    store(toA + k - 1, subAdd(z, -w) * 0.5f);
    store(toB + k - 1, exchangeParts(subAdd(z, w)) * alternate<F32>(-0.5f));
  });
  store(toA, work[0]);
  store(toB, work[1]);
}

template void RealTransform::half<false>(const float*, float*, float*) const;
template void RealTransform::half<true>(const float*, float*, float*) const;
template void RealTransform::two<false>(const float*, const float*, float*, float*, float*) const;
template void RealTransform::two<true>(const float*, const float*, float*, float*, float*) const;

}  // namespace qim::QIM_CLASS
