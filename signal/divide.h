// Vectors divided element by element.
//
// The kernels take the divisors first, then the dividends, and check nothing. They return whether a divisor was zero.
// The destination may be one of the sources. Integers are rounded as the processor is set: to nearest, halves to even,
// unless the host changed that.
#pragma once
#include "signal/complex.h"

namespace qim::QIM_CLASS {

// Rounds a float to an integer of up to 16 bits, or a double to one of up to 32 bits. `large` is so large that the sum
// with it has no bits for a fraction: adding it rounds the value. It has the value's sign, so that a processor that is
// set to round towards zero does so for negative values, too.
template <class T, class Real>
inline T roundTo(Real value) {
  Real large;
  if constexpr (std::is_same_v<Real, float>) large = __builtin_copysignf(0x1p23f, value);
  else large = __builtin_copysign(0x1p52, value);
  return T(int32_t(value + large - large));
}

// Turns quotients into integers of type T: quotient * 2^-scaleFactor, clamped and rounded.
template <class T, class Real>
class Scaling {
 public:
  explicit Scaling(int32_t scaleFactor) {
    // The quotient that becomes 1. Scale factors beyond 64 give what 64 gives: 0, or the limits. That holds for
    // quotients of integers.
    const Real one = Real(__builtin_ldexp(1, min(max(scaleFactor, -64), 64)));
    constexpr Real range = Real(uint64_t(1) << (8 * sizeof(T) - std::is_signed_v<T>));
    least = std::is_signed_v<T> ? -range * one : 0;
    greatest = (range - 1) * one;
    scale = 1 / one;
  }
  T operator()(Real quotient) const { return roundTo<T>(min(max(quotient, least), greatest) * scale); }

 private:
  Real least, greatest;  // the quotients that become T's limits
  Real scale;
};

// In place of a zero divisor, a number so small that every quotient is clamped, except that of 0.
template <class Real>
inline Real nonZero(Real divisor) {
  return divisor == 0 ? Real(0x1p-100) : divisor;
}

// dst[i] = quotient(src[i], i). Returns whether an element of src is zero.
template <class S, class T, class Quotient>
inline int32_t divideEach(const S* src, T* dst, int32_t length, Quotient quotient) {
  Element<Bits<Vector<S, 2>>> zeros = 0;  // an integer as wide as S, or the compiler wouldn't use vectors here
  for (int64_t i = 0; i < length; i++) {
    const S x = load<S>(src + i);
    zeros |= x == 0;
    store(dst + i, quotient(x, i));
  }
  return int32_t(zeros);
}

// Integers: dividend / divisor * 2^-scaleFactor. A zero divisor gives 0 for a dividend of 0, the least value of the
// type for a negative one, and the greatest for a positive one. The quotient is rounded to a Real before it is scaled:
// a 32-bit result that lies just beside a half may be rounded to the wrong side of it.
template <class Real, class D, class N, class T>
inline int32_t divScaled(const D* divisors, const N* dividends, T* dst, int32_t length, int32_t scaleFactor) {
  const Scaling<T, Real> scaled(scaleFactor);
  return divideEach(divisors, dst, length, [=](D divisor, int64_t i) {
    return scaled(Real(load<N>(dividends + i)) / nonZero(Real(divisor)));
  });
}
inline int32_t divScaled_32s(const int32_t* divisors, const int32_t* dividends, int32_t* dst, int32_t length,
                             int32_t scaleFactor) {
  return divScaled<double>(divisors, dividends, dst, length, scaleFactor);
}
inline int32_t divScaled_32s16s(const int16_t* divisors, const int32_t* dividends, int16_t* dst, int32_t length,
                                int32_t scaleFactor) {
  return divScaled<double>(divisors, dividends, dst, length, scaleFactor);
}
inline int32_t divScaled_16s(const int16_t* divisors, const int16_t* dividends, int16_t* dst, int32_t length,
                             int32_t scaleFactor) {
  // Scaled up by more than 2^8, some quotients lie so close to a half that single precision can't tell them from it.
  if (scaleFactor < -8) return divScaled<double>(divisors, dividends, dst, length, scaleFactor);
  return divScaled<float>(divisors, dividends, dst, length, scaleFactor);
}
inline int32_t divScaled_8u(const uint8_t* divisors, const uint8_t* dividends, uint8_t* dst, int32_t length,
                            int32_t scaleFactor) {
  return divScaled<float>(divisors, dividends, dst, length, scaleFactor);
}

// Integers by a constant other than 0, as a product with its reciprocal. That is rounded, too: a quotient that should
// be a half may be rounded either way.
template <class T>
inline void divCScaled(const T* src, T constant, T* dst, int32_t length, int32_t scaleFactor) {
  const Scaling<T, float> scaled(scaleFactor);
  const float reciprocal = 1 / float(constant);
  divideEach(src, dst, length, [=](T x, int64_t) { return scaled(x * reciprocal); });
}
inline void divCScaled_16s(const int16_t* src, int16_t constant, int16_t* dst, int32_t length, int32_t scaleFactor) {
  divCScaled(src, constant, dst, length, scaleFactor);
}
inline void divCScaled_8u(const uint8_t* src, uint8_t constant, uint8_t* dst, int32_t length, int32_t scaleFactor) {
  divCScaled(src, constant, dst, length, scaleFactor);
}

// A constant by integers. A divisor of 0 gives 65535, or 0 where the constant is 0 as well.
inline int32_t divCRev_16u(const uint16_t* src, uint16_t constant, uint16_t* dst, int32_t length) {
  const uint16_t ofZero = constant ? 65535 : 0;
  return divideEach(src, dst, length,
                    [=](uint16_t x, int64_t) { return x ? roundTo<uint16_t>(constant / float(x)) : ofZero; });
}
inline StatusCode qimsDivCRev_16u(const uint16_t* src, uint16_t constant, uint16_t* dst, int32_t length) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  return divCRev_16u(src, constant, dst, length) ? qimStsDivByZero : qimStsNoErr;
}
inline StatusCode qimsDivCRev_16u_I(uint16_t constant, uint16_t* srcDst, int32_t length) {
  return qimsDivCRev_16u(srcDst, constant, srcDst, length);
}

// Floats. A divisor of -0 counts as +0: the quotient by either is an infinity of the dividend's sign, or NaN where the
// dividend is 0 or NaN.
template <class T>
inline T unsignedZero(T x) {
  return x == 0 ? 0 : x;
}
template <class T>
inline int32_t divFloats(const T* divisors, const T* dividends, T* dst, int32_t length) {
  return divideEach(divisors, dst, length, [=](T x, int64_t i) { return load<T>(dividends + i) / unsignedZero(x); });
}
inline int32_t div_32f(const float* divisors, const float* dividends, float* dst, int32_t length) {
  return divFloats(divisors, dividends, dst, length);
}
inline int32_t div_64f(const double* divisors, const double* dividends, double* dst, int32_t length) {
  return divFloats(divisors, dividends, dst, length);
}
inline int32_t divCRev_32f(const float* src, const float* constant, float* dst, int32_t length) {
  const float dividend = load<float>(constant);
  return divideEach(src, dst, length, [=](float x, int64_t) { return dividend / unsignedZero(x); });
}

// Complex numbers are divided as a * conj b / |b|^2. This is a * conj b * factor.
inline Complex64f timesConjugate(Complex64f a, Complex64f b, double factor) {
  return {(a.re * b.re + a.im * b.im) * factor, (a.im * b.re - a.re * b.im) * factor};
}

// Complex integers. A zero divisor gives 0.
inline int32_t divScaled_16sc(const Complex16s* divisors, const Complex16s* dividends, Complex16s* dst, int32_t length,
                              int32_t scaleFactor) {
  const Scaling<int16_t, double> scaled(scaleFactor);
  int32_t zeros = 0;
  for (int64_t i = 0; i < length; i++) {
    const Complex64f divisor = wide(load<Complex16s>(divisors + i));
    const double square = squaredModulus(divisor);
    zeros |= square == 0;
    const Complex64f quotient = timesConjugate(wide(load<Complex16s>(dividends + i)), divisor, 1 / max(square, 1.0));
    store(dst + i, Complex16s{scaled(quotient.re), scaled(quotient.im)});
  }
  return zeros;
}
inline void divCScaled_16sc(const Complex16s* src, Complex16s constant, Complex16s* dst, int32_t length,
                            int32_t scaleFactor) {
  const Scaling<int16_t, double> scaled(scaleFactor);
  const Complex64f divisor = wide(constant);
  const double reciprocal = 1 / squaredModulus(divisor);
  for (int64_t i = 0; i < length; i++) {
    const Complex64f quotient = timesConjugate(wide(load<Complex16s>(src + i)), divisor, reciprocal);
    store(dst + i, Complex16s{scaled(quotient.re), scaled(quotient.im)});
  }
}

// Complex floats. A divisor whose squared modulus is 0 in the precision of T gives NaN in both parts.
template <class T>
inline int32_t divComplexFloats(const Complex<T>* divisors, const Complex<T>* dividends, Complex<T>* dst,
                                int32_t length) {
  int32_t zeros = 0;
  for (int64_t i = 0; i < length; i++) {
    const Complex64f divisor = wide(load<Complex<T>>(divisors + i));
    const double square = squaredModulus(divisor);
    const bool zero = T(square) == 0;
    zeros |= zero;
    const double reciprocal = zero ? __builtin_nan("") : 1 / square;
    const Complex64f quotient = timesConjugate(wide(load<Complex<T>>(dividends + i)), divisor, reciprocal);
    store(dst + i, Complex<T>{T(quotient.re), T(quotient.im)});
  }
  return zeros;
}
inline int32_t div_32fc(const Complex32f* divisors, const Complex32f* dividends, Complex32f* dst, int32_t length) {
  return divComplexFloats(divisors, dividends, dst, length);
}
inline int32_t div_64fc(const Complex64f* divisors, const Complex64f* dividends, Complex64f* dst, int32_t length) {
  return divComplexFloats(divisors, dividends, dst, length);
}

}  // namespace qim::QIM_CLASS
