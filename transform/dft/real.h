// The discrete Fourier transform of real numbers, of any length N, and its inverse. The spectrum is packed into N
// floats: the real part of its first number, then whole numbers, and for an even N the real part of number N / 2.
#pragma once
#include "transform/dft/complex.h"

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
  int64_t complexFloats() const { return roundUp(length % 2 ? 2 * length : length, 16); }

  template <bool inverse>
  void half(const float* src, float* dst, float* work) const;

  int64_t length;
  ComplexTransform complex;  // of half the length where that is even
  const float* angles;       // i exp(2 pi i k / N), as passes keep them
};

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

}  // namespace qim::QIM_CLASS
