// The discrete Fourier transform of real numbers, of any length N, and its inverse. The spectrum is packed into N
// floats: the real part of its first number, then whole numbers, and for an even N the real part of number N / 2.
#pragma once
#include "transform/dft/complex.h"
#include "transform/dft/pass.h"

namespace qim::QIM_CLASS {

class RealTransform {
 public:
  void choose(int64_t n) {
    length = n;
    if (!isShort()) complex.choose(n % 2 ? n : n / 2);
  }
  void layOut(Memory& memory);
  int64_t workFloats() const { return isShort() ? 0 : complexFloats() + complex.workFloats(); }

  // From real numbers to their spectrum, or back. dst may be src.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    if (isShort() && length % 2) kernelsOf(inverse, length).oddReal(src, dst);
    else if (isShort()) kernelsOf(inverse, length / 2).evenReal(src, dst);
    else if (length % 2) two<inverse>(src, src, dst, dst, work);
    else half<inverse>(src, dst, work);
  }

  // Two lines; those of an odd length take the time of one.
  template <bool inverse>
  void two(const float* a, const float* b, float* toA, float* toB, float* work) const;

 private:
  bool isShort() const { return length <= (length % 2 ? mostFixedRadix : 2 * mostFixedRadix); }  // one kernel
  int64_t complexFloats() const { return ((length % 2 ? 2 * length : length) + 15) & -16; }

  template <bool inverse>
  void half(const float* src, float* dst, float* work) const;

  int64_t length;
  ComplexTransform complex;  // of half the length where that is even
  const float* angles;       // i exp(2 pi i k / N), as passes keep them
};

// Numbers in falling order, up to the given one.
QIM_INLINE inline F32 loadBackwards(const float* last) { return (F32)reverse(load<F64>(last - 2 * (numbers - 1))); }
QIM_INLINE inline void storeBackwards(float* last, F32 v) { store(last - 2 * (numbers - 1), reverse((F64)v)); }

// Two vectors as the real and the imaginary parts of one, and back.
inline void interleave(const float* re, const float* im, float* to, int64_t length) {
#pragma GCC ivdep
  for (int64_t i = 0; i < length; i++) {
    store(to + 2 * i, load<float>(re + i));
    store(to + 2 * i + 1, load<float>(im + i));
  }
}
inline void separate(const float* from, float* re, float* im, int64_t length) {
#pragma GCC ivdep
  for (int64_t i = 0; i < length; i++) {
    store(re + i, load<float>(from + 2 * i));
    store(im + i, load<float>(from + 2 * i + 1));
  }
}

inline void RealTransform::layOut(Memory& memory) {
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
inline void RealTransform::half(const float* src, float* dst, float* work) const {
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
inline void RealTransform::two(const float* a, const float* b, float* toA, float* toB, float* work) const {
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

}  // namespace qim::QIM_CLASS
