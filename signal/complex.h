// Complex numbers as they lie in memory, the real part first: alone and in vectors of floats or doubles.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

template <class T>
struct Complex {
  T re, im;
};
using Complex16s = Complex<int16_t>;
using Complex32f = Complex<float>;
using Complex64f = Complex<double>;

// A vector of complex numbers as one of their parts.
template <class T>
inline const T* partsOf(const Complex<T>* z) {
  return reinterpret_cast<const T*>(z);
}
template <class T>
inline T* partsOf(Complex<T>* z) {
  return reinterpret_cast<T*>(z);
}

template <class T>
inline Complex64f wide(Complex<T> z) {
  return {double(z.re), double(z.im)};
}
inline double squaredModulus(Complex64f z) { return z.re * z.re + z.im * z.im; }

constexpr int realPart(int k) { return k & ~1; }
constexpr int imaginaryPart(int k) { return k | 1; }
constexpr int otherPart(int k) { return k ^ 1; }

// Real and imaginary parts change places.
template <class V>
QIM_INLINE inline V exchangeParts(V a) {
  return shuffle<otherPart>(a, a);
}

// a * b, or a * conj b.
template <bool conjugate, class V>
QIM_INLINE inline V product(V a, V b) {
  const V re = shuffle<realPart>(b, b), im = shuffle<imaginaryPart>(b, b), turned = exchangeParts(a) * im;
  return conjugate ? mulAddSub(a, re, turned) : mulSubAdd(a, re, turned);
}

// The real and the imaginary parts of two vectors of numbers, and back.
template <class V>
QIM_INLINE inline void separate(V& a, V& b) {
  const V first = sizeof(V) == 32 ? lowHalves(a, b) : a, second = sizeof(V) == 32 ? highHalves(a, b) : b;
  a = evens(first, second);
  b = odds(first, second);
}
template <class V>
QIM_INLINE inline void interleave(V& re, V& im) {
  const V low = interleaveLow(re, im), high = interleaveHigh(re, im);
  re = sizeof(V) == 32 ? lowHalves(low, high) : low;
  im = sizeof(V) == 32 ? highHalves(low, high) : high;
}

}  // namespace qim::QIM_CLASS
