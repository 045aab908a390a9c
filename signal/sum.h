// Sums of vectors of numbers.
#pragma once
#include "signal/complex.h"
#include "signal/divide.h"

namespace qim::QIM_CLASS {

// Adds up the terms from start to end - 1, lane by lane. term(at) is a vector of terms, where at(p) stands for p[i] in
// any vector p, converted to V's elements. at(p, next) is the same, and asks for next[i], so that it is in the cache
// when the sum of next, the row below, begins.
template <class V, class Term>
QIM_INLINE inline V sumLanes(int64_t start, int64_t end, Term term) {
  constexpr int64_t n = lanes<V>;
  const auto terms = [=](int64_t i) QIM_INLINE {
    return term([=](const auto* p, const auto*... next) QIM_INLINE {
      (__builtin_prefetch(next + i), ...);
      return loadAs<V, std::decay_t<decltype(*p)>>(p + i);
    });
  };
  int64_t i = start;
  V part[4] = {};
  for (; end - i >= 4 * n; i += 4 * n)
    for (int k = 0; k < 4; k++) part[k] += terms(i + k * n);
  V sum = (part[0] + part[1]) + (part[2] + part[3]);
  for (; end - i >= n; i += n) sum += terms(i);
  if (i == end) return sum;
  return sum + term([=](const auto* p, const auto*...)
                        QIM_INLINE { return loadFirstAs<V, std::decay_t<decltype(*p)>>(p + i, end - i); });
}

// The sum of the even lanes as `re`, and that of the odd ones as `im`: so it serves real and complex numbers.
template <class V>
inline Complex64f sumAcross(V v) {
  Complex64f sum = {0, 0};
  for (int k = 0; k < lanes<V>; k += 2) {
    sum.re += v[k];
    sum.im += v[k + 1];
  }
  return sum;
}
inline double total(Complex64f sum) { return sum.re + sum.im; }

// The fast sum adds up blocks in single precision, and their sums in double. The accurate one is in double throughout.
template <class Term>
QIM_INLINE inline Complex64f sumFast(int64_t count, Term term) {
  constexpr int64_t block = level >= AVX ? 8192 : 32768;
  Complex64f sum = {0, 0};
  for (int64_t start = 0; start < count; start += block) {
    const Complex64f part = sumAcross(sumLanes<F32>(start, min(start + block, count), term));
    sum.re += part.re;
    sum.im += part.im;
  }
  return sum;
}
template <class Term>
QIM_INLINE inline Complex64f sumAccurate(int64_t count, Term term) {
  return sumAcross(sumLanes<F64>(0, count, term));
}

inline double sumFast_32f(const float* src, int64_t length) {
  return total(sumFast(length, [=](auto at) { return at(src); }));
}
inline double sumAccurate_32f(const float* src, int64_t length) {
  return total(sumAccurate(length, [=](auto at) { return at(src); }));
}
inline double sum_64f(const double* src, int64_t length) {
  return total(sumAccurate(length, [=](auto at) { return at(src); }));
}
inline Complex64f sumFast_32fc(const Complex32f* src, int64_t length) {
  return sumFast(2 * length, [=](auto at) { return at(partsOf(src)); });
}
inline Complex64f sumAccurate_32fc(const Complex32f* src, int64_t length) {
  return sumAccurate(2 * length, [=](auto at) { return at(partsOf(src)); });
}
inline Complex64f sum_64fc(const Complex64f* src, int64_t length) {
  return sumAccurate(2 * length, [=](auto at) { return at(partsOf(src)); });
}

// Sums of integers are exact.
inline Complex64f sum_16sc(const Complex16s* src, int64_t length) {
  int64_t re = 0, im = 0;
  for (int64_t i = 0; i < length; i++) {
    const auto z = load<Complex16s>(src + i);
    re += z.re;
    im += z.im;
  }
  return {double(re), double(im)};
}
inline double sum_16s(const int16_t* src, int64_t length) {
  int64_t sum = 0;
  for (int64_t i = 0; i < length; i++) sum += load<int16_t>(src + i);
  return double(sum);
}

// A sum times 2^-scaleFactor, rounded and clamped.
inline int32_t scaleRound_64f32s(double sum, int32_t scaleFactor) {
  return Scaling<int32_t, double>(0)(__builtin_ldexp(sum, -max(scaleFactor, -INT32_MAX)));
}
inline Complex<int32_t> scaleRound_64fc32sc(Complex64f sum, int32_t scaleFactor) {
  return {scaleRound_64f32s(sum.re, scaleFactor), scaleRound_64f32s(sum.im, scaleFactor)};
}

}  // namespace qim::QIM_CLASS
