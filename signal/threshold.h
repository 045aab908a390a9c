// Thresholds: elements beyond a level, raised or lowered to it or replaced. The source may be the destination.
#pragma once
#include "signal/complex.h"
#include "signal/each.h"

namespace qim::QIM_CLASS {

// Elements above the level are lowered to it (greater), or those below it raised. A NaN becomes the level.
template <class T>
inline void threshold(const T* src, T* dst, int64_t length, T limit, bool greater) {
  if (greater) forEach(src, dst, length, [=](auto x) { return min(x, broadcast<decltype(x)>(limit)); });
  else forEach(src, dst, length, [=](auto x) { return max(x, broadcast<decltype(x)>(limit)); });
}

// The same for magnitudes, of which the level is one: signs stay. -0 and negative NaNs are negative.
template <class T>
inline void thresholdGreaterAbs(const T* src, T* dst, int64_t length, T limit) {
  const T lower = std::is_integral_v<T> ? T(-int64_t(limit)) : T(0 - limit);
  forEach(src, dst, length, [=](auto x) {
    using V = decltype(x);
    return max(min(x, broadcast<V>(limit)), broadcast<V>(lower));
  });
}
template <class T>
inline void thresholdLessAbs(const T* src, T* dst, int64_t length, T limit) {
  const T lower = std::is_integral_v<T> ? T(-int64_t(limit)) : T(0 - limit);
  forEach(src, dst, length, [=](auto x) {
    using V = decltype(x);
    return (Bits<V>)x < 0 ? min(x, broadcast<V>(lower)) : max(x, broadcast<V>(limit));
  });
}

// Elements beyond the level are replaced by the value.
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

// Complex numbers, by their magnitude. rule(z, square) gets the square of that, too.
template <class T, class Rule>
QIM_INLINE inline void forEach(const Complex<T>* src, Complex<T>* dst, int64_t length, Rule rule) {
  for (int64_t i = 0; i < length; i++) {
    const auto z = load<Complex<T>>(src + i);
    store(dst + i, rule(z, squaredModulus(wide(z))));
  }
}

// Parts of integers are rounded away from the numbers that are still beyond the level, unless they are all but whole.
inline int16_t scalePart(int16_t part, double factor, bool greater) {
  const double size = (part < 0 ? -part : part) * factor + (greater ? 1.25e-11 : 1 - 4.18e-11);
  const int16_t whole = int16_t(min(size, 32767.));
  return part < 0 ? int16_t(-whole) : part > 0 ? whole : int16_t(0);
}
template <class T>
inline T scalePart(T part, double factor, bool) {
  return T(part * factor);
}

// Magnitudes beyond the level become the level; the phase stays. Zero has none, and becomes the level itself.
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
