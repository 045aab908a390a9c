// Thresholds: elements beyond a limit are moved to it, or replaced by a value. The source may be the destination.
#pragma once
#include "signal/complex.h"
#include "signal/each.h"

namespace qim::QIM_CLASS {

// Lowers the elements above the limit to it (greater), or raises those below it. A NaN becomes the limit.
template <class T>
inline void threshold(const T* src, T* dst, int64_t length, T limit, bool greater) {
  if (greater) forEach(src, dst, length, [=](auto x) { return min(x, broadcast<decltype(x)>(limit)); });
  else forEach(src, dst, length, [=](auto x) { return max(x, broadcast<decltype(x)>(limit)); });
}

// The lower limit that belongs to an upper one. That of +0 is +0. The least integer has no negative, and stays.
template <class T>
inline T negative(T limit) {
  return std::is_integral_v<T> ? T(-int64_t(limit)) : T(0 - limit);
}

// Thresholds of magnitudes: elements keep their signs, -0 too. A NaN becomes the limit. Where magnitudes are raised, it
// keeps its sign as well.
template <class T>
inline void thresholdGreaterAbs(const T* src, T* dst, int64_t length, T limit) {
  const T lower = negative(limit);
  forEach(src, dst, length, [=](auto x) {
    using V = decltype(x);
    return max(min(x, broadcast<V>(limit)), broadcast<V>(lower));
  });
}
template <class T>
inline void thresholdLessAbs(const T* src, T* dst, int64_t length, T limit) {
  const T lower = negative(limit);
  forEach(src, dst, length, [=](auto x) {
    using V = decltype(x);
    return (Bits<V>)x < 0 ? min(x, broadcast<V>(lower)) : max(x, broadcast<V>(limit));
  });
}

// Replaces the elements beyond the limit by the value. A NaN counts as less than any limit.
template <class T>
inline void thresholdLessValue(const T* src, T* dst, int64_t length, T limit, T value) {
  forEach(src, dst, length, [=](auto x) {
    using V = decltype(x);
    return broadcast<V>(limit) <= x ? x : broadcast<V>(value);
  });
}
template <class T>
inline void thresholdGreaterValue(const T* src, T* dst, int64_t length, T limit, T value) {
  forEach(src, dst, length, [=](auto x) {
    using V = decltype(x);
    return broadcast<V>(limit) < x ? broadcast<V>(value) : x;
  });
}
template <class T>
inline void thresholdLessGreaterValues(const T* src, T* dst, int64_t length, T lower, T lowerValue, T upper,
                                       T upperValue) {
  forEach(src, dst, length, [=](auto x) {
    using V = decltype(x);
    const V raised = broadcast<V>(lower) <= x ? x : broadcast<V>(lowerValue);
    return broadcast<V>(upper) < x ? broadcast<V>(upperValue) : raised;
  });
}

// Complex numbers are compared by their magnitude: rule(z, square) also gets its square.
template <class T, class Rule>
QIM_INLINE inline void forEach(const Complex<T>* src, Complex<T>* dst, int64_t length, Rule rule) {
  for (int64_t i = 0; i < length; i++) {
    const auto z = load<Complex<T>>(src + i);
    store(dst + i, rule(z, squaredModulus(wide(z))));
  }
}

// Multiplies the real or the imaginary part of a number that moves to the limit. Integers are rounded towards zero
// where the magnitude is lowered (greater), and away from it where it is raised: else it could still lie beyond the
// limit. A product that should be a whole number may be off by 32768 * 2.5 * 2^-53, which is 0.9e-11: the constants are
// larger than that, so that it is rounded to this number.
inline int16_t scalePart(int16_t part, double factor, bool greater) {
  const double size = (part < 0 ? -part : part) * factor + (greater ? 1.25e-11 : 1 - 4.18e-11);
  const int16_t whole = int16_t(min(size, 32767.));
  return part < 0 ? int16_t(-whole) : whole;
}
template <class T>
inline T scalePart(T part, double factor, bool) {
  return T(part * factor);
}

// Numbers whose magnitude is beyond the limit get it as their magnitude, and keep their phase. 0 has none, and becomes
// the limit itself.
template <class T>
inline void threshold(const Complex<T>* src, Complex<T>* dst, int64_t length, T limit, bool greater) {
  const double limitSquare = double(limit) * limit;
  forEach(src, dst, length, [=](Complex<T> z, double square) {
    if (greater ? !(square > limitSquare) : square >= limitSquare) return z;
    if (square == 0) return Complex<T>{limit, 0};
    const double factor = __builtin_sqrt(limitSquare / square);
    return Complex<T>{scalePart(z.re, factor, greater), scalePart(z.im, factor, greater)};
  });
}
template <class T>
inline void thresholdLessValue(const Complex<T>* src, Complex<T>* dst, int64_t length, T limit, Complex<T> value) {
  const double limitSquare = double(limit) * limit;
  forEach(src, dst, length, [=](Complex<T> z, double square) { return square < limitSquare ? value : z; });
}
template <class T>
inline void thresholdGreaterValue(const Complex<T>* src, Complex<T>* dst, int64_t length, T limit, Complex<T> value) {
  const double limitSquare = double(limit) * limit;
  forEach(src, dst, length, [=](Complex<T> z, double square) { return square <= limitSquare ? z : value; });
}

}  // namespace qim::QIM_CLASS
