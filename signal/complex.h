// Complex numbers as they lie in memory, each with its real part first: alone, and several in a vector.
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

// Complex numbers in memory as twice as many real ones: their real and imaginary parts in turn.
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

// For lane k: the lane with the real part of the same number, that with its imaginary part, and the number's other
// lane.
constexpr int realPart(int k) { return k & ~1; }
constexpr int imaginaryPart(int k) { return k | 1; }
constexpr int otherPart(int k) { return k ^ 1; }

// Exchanges the real and the imaginary part of each number.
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

// From two vectors of numbers to one of their real parts and one of their imaginary parts, and back.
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
