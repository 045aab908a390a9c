#include "signal/divide.h"

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <complex>
#include <limits>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Compares a kernel with a formula for one element, over vectors of many lengths and addresses, apart and in place.
template <class D, class N, class T, class Kernel, class Formula>
static void followsFormula(Kernel divide, Formula formula) {
  forEachImage(widths, {1}, [=](ImageSize size, Layout layout) {
    Image<D> divisors(size, layout);
    Image<N> dividends(size, layout);
    Image<T> dst(size, layout), expected = dst;
    bool zero = false;
    // Among the floats are zeros of both signs, among the integers 0 / 0.
    for (int x = 0; x < size.width; x++) {
      if (std::is_floating_point_v<D>) divisors.set(x, 0, D(x % 11 - 3) / (x % 2 ? 7 : -7));
      else if (x % 5 == 1) divisors.set(x, 0, D(x % 3));  // the others stay random
      if (std::is_floating_point_v<N>) dividends.set(x, 0, N(x % 17 - 8) / 3);
      else if (x % 30 == 6) dividends.set(x, 0, 0);
      zero |= divisors.get(x, 0) == 0;
      expected.set(x, 0, formula(divisors.get(x, 0), dividends.get(x, 0)));
    }
    const D* const by = divisors.data();
    EXPECT_EQ(divide(by, dividends.data(), dst.data(), size.width) != 0, zero);
    EXPECT_TRUE(same(dst, expected));
    if constexpr (std::is_same_v<N, T>) {
      Image<T> inPlace = dividends;
      for (int x = 0; x < size.width; x++) dividends.set(x, 0, expected.get(x, 0));
      divide(by, inPlace.data(), inPlace.data(), size.width);
      EXPECT_TRUE(same(inPlace, dividends));
    }
  });
}

template <class T>
static T rounded(long double x) {
  using Limits = std::numeric_limits<T>;
  return T(std::nearbyint(std::min<long double>(std::max<long double>(x, Limits::min()), Limits::max())));
}

template <class D, class N, class T>
static void dividesIntegers(int32_t (*divide)(const D*, const N*, T*, int32_t, int32_t)) {
  for (int32_t scaleFactor : {0, 2, -3, 70, -2000})
    followsFormula<D, N, T>(
        [=](const D* by, const N* src, T* dst, int32_t length) { return divide(by, src, dst, length, scaleFactor); },
        [=](D d, N n) { return rounded<T>(d ? std::ldexp((long double)n / d, -scaleFactor) : n * 1e10L); });
}

TEST(Divide, IntegersByIntegers) {
  dividesIntegers(divScaled_32s);
  dividesIntegers(divScaled_32s16s);
  dividesIntegers(divScaled_16s);
  dividesIntegers(divScaled_8u);
}

template <class T>
static void dividesByConstant(void (*divide)(const T*, T, T*, int32_t, int32_t), T constant) {
  for (int32_t scaleFactor : {0, -20}) {
    const float factor = std::ldexp(1.f, -scaleFactor) / constant;
    followsFormula<T, T, T>(
        [=](const T* by, const T* src, T* dst, int32_t length) {
          divide(src, constant, dst, length, scaleFactor);
          bool zero = false;
          for (int32_t i = 0; i < length; i++) zero |= load<T>(by + i) == 0;
          return zero;
        },
        [=](T, T n) { return rounded<T>(n * factor); });
  }
}

TEST(Divide, IntegersByAConstant) {
  for (int16_t constant : {-32768, -1, 30}) dividesByConstant(divCScaled_16s, constant);
  for (uint8_t constant : {1, 30}) dividesByConstant(divCScaled_8u, constant);
}

// Exact halves go to the even integer, except those by a constant: there its rounded reciprocal decides.
TEST(Divide, RoundsHalvesAndAsTheHostSays) {
  const std::vector<int16_t> dividends = {75, -75, 3, 7}, divisors = {30, 30, 2, 3};
  std::vector<int16_t> dst(4);
  divScaled_16s(divisors.data(), dividends.data(), dst.data(), 4, 0);
  EXPECT_EQ(dst, (std::vector<int16_t>{2, -2, 2, 2}));
  divCScaled_16s(dividends.data(), 30, dst.data(), 4, 0);
  EXPECT_EQ(dst, (std::vector<int16_t>{3, -3, 0, 0}));
  const struct {
    int rounding;
    std::vector<int16_t> quotients;
  } cases[] = {{FE_UPWARD, {3, -2, 2, 3}}, {FE_DOWNWARD, {2, -3, 1, 2}}, {FE_TOWARDZERO, {2, -2, 1, 2}}};
  for (const auto& c : cases) {
    fesetround(c.rounding);
    divScaled_16s(divisors.data(), dividends.data(), dst.data(), 4, 0);
    fesetround(FE_TONEAREST);
    EXPECT_EQ(dst, c.quotients);
  }

  const int16_t divisor = 515, dividend = 16566;  // 16469.499
  divScaled_16s(&divisor, &dividend, dst.data(), 1, -9);
  EXPECT_EQ(dst[0], 16469);

  uint16_t thirty = 30;
  divCRev_16u(&thirty, 75, &thirty, 1);
  EXPECT_EQ(thirty, 2);
}

TEST(Divide, ComplexIntegers) {
  const auto quotient = [](Complex16s d, Complex16s n, int32_t scaleFactor) {
    if (!d.re && !d.im) return Complex16s{0, 0};
    const auto q = std::complex<long double>(n.re, n.im) / std::complex<long double>(d.re, d.im);
    return Complex16s{rounded<int16_t>(std::ldexp(q.real(), -scaleFactor)),
                      rounded<int16_t>(std::ldexp(q.imag(), -scaleFactor))};
  };
  const int16_t least = -32768;
  const std::vector<Complex16s> numbers = {{3, 4},     {1, 2},         {0, 1},  {32767, 32767}, {5, least},
                                           {least, 0}, {least, least}, {-9, 7}, {0, 0}};
  for (int32_t scaleFactor : {0, -3, -13, -40})
    for (Complex16s divisor : numbers) {
      const std::vector<Complex16s> divisors(numbers.size(), divisor);
      std::vector<Complex16s> dst(numbers.size()), expected;
      for (Complex16s n : numbers) expected.push_back(quotient(divisor, n, scaleFactor));
      const auto check = [&](const char* kernel) {
        for (size_t i = 0; i < dst.size(); i++)
          EXPECT_TRUE(dst[i].re == expected[i].re && dst[i].im == expected[i].im)
              << kernel << ": (" << numbers[i].re << ", " << numbers[i].im << ") / (" << divisor.re << ", "
              << divisor.im << ") at " << scaleFactor << " gives (" << dst[i].re << ", " << dst[i].im << ")";
      };
      const bool zero = !divisor.re && !divisor.im;
      EXPECT_EQ(divScaled_16sc(divisors.data(), numbers.data(), dst.data(), int(dst.size()), scaleFactor) != 0, zero);
      check("divScaled_16sc");
      if (zero) continue;
      divCScaled_16sc(numbers.data(), divisor, dst.data(), int(dst.size()), scaleFactor);
      check("divCScaled_16sc");
    }
  const Complex16s zeroFirst[] = {{0, 0}, {1, 1}};
  Complex16s dst[3] = {};
  EXPECT_NE(divScaled_16sc(zeroFirst, numbers.data(), dst, 2, 0), 0);
  divCScaled_16sc(numbers.data() + 3, numbers[0], dst, 2, 0);
  EXPECT_EQ(dst[2].im, 0);
}

TEST(Divide, AConstantByIntegers) {
  for (uint16_t constant : {0, 1, 32768, 65535})
    followsFormula<uint16_t, uint16_t, uint16_t>(
        [=](auto by, auto, auto dst, int32_t length) { return qimsDivCRev_16u(by, constant, dst, length); },
        [=](uint16_t d, uint16_t) { return constant ? rounded<uint16_t>(d ? constant / (long double)d : 65535) : 0; });

  std::vector<uint16_t> table(256), expected = {65535};
  for (int i = 0; i < 256; i++) table[i] = uint16_t(i);
  for (int i = 1; i < 256; i++) expected.push_back(uint16_t(std::nearbyint(32768. / i)));
  EXPECT_EQ(qimsDivCRev_16u_I(32768, table.data() + 1, 255), qimStsNoErr);
  EXPECT_EQ(qimsDivCRev_16u_I(32768, table.data(), 1), qimStsDivByZero);
  EXPECT_EQ(table, expected);

  EXPECT_EQ(qimsDivCRev_16u(nullptr, 1, table.data(), 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsDivCRev_16u(table.data(), 1, nullptr, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsDivCRev_16u_I(1, nullptr, 0), qimStsNullPtrErr);
  for (int length : {0, -1}) EXPECT_EQ(qimsDivCRev_16u_I(1, table.data(), length), qimStsSizeErr);
  EXPECT_EQ(table, expected);
}

template <class T>
static void dividesFloats(int32_t (*divide)(const T*, const T*, T*, int32_t)) {
  followsFormula<T, T, T>(divide, [](T d, T n) { return d == 0 ? n / T(0) : n / d; });

  constexpr T infinity = std::numeric_limits<T>::infinity();
  const std::vector<T> dividends = {1, -1, 3, -2, T(2e-39), T(1e38), 0, NAN},
                       divisors = {0, -T(0), -T(0), 0, T(1e-39), T(2e38), -T(0), 0};
  std::vector<T> dst(8);
  EXPECT_NE(divide(divisors.data(), dividends.data(), dst.data(), 8), 0);
  EXPECT_EQ(std::vector<T>(dst.begin(), dst.begin() + 6),
            (std::vector<T>{infinity, -infinity, infinity, -infinity, 2, 0.5}));
  EXPECT_TRUE(std::isnan(dst[6]) && std::isnan(dst[7]));
}

TEST(Divide, Floats) {
  dividesFloats(div_32f);
  dividesFloats(div_64f);
  const float constant = -2;
  followsFormula<float, float, float>(
      [=](auto by, auto, auto dst, int32_t length) { return divCRev_32f(by, &constant, dst, length); },
      [=](float d, float) { return d == 0 ? -INFINITY : constant / d; });
}

// Divisors of all magnitudes, whose squared moduli single precision couldn't hold and whose products double couldn't.
template <class T>
static void dividesComplexFloats(int32_t (*divide)(const Complex<T>*, const Complex<T>*, Complex<T>*, int32_t),
                                 std::vector<T> magnitudes) {
  std::vector<Complex<T>> divisors, dividends, dst(38);
  for (int i = 0; i < 37; i++) {
    const T magnitude = magnitudes[i % magnitudes.size()];
    divisors.push_back({T(i % 7 - 2) * magnitude, T(i % 5 + 1) * magnitude});
    dividends.push_back({T(i) * magnitude, T(9 - i) * magnitude});
  }
  EXPECT_EQ(divide(divisors.data(), dividends.data(), dst.data(), 37), 0);
  for (int i = 0; i < 37; i++) {
    const std::complex<T> d(divisors[i].re, divisors[i].im), n(dividends[i].re, dividends[i].im);
    EXPECT_LT(std::abs(std::complex<T>(dst[i].re, dst[i].im) - n / d), 50 * std::numeric_limits<T>::epsilon()) << i;
  }
  for (T tiny : {T(0), std::numeric_limits<T>::min()}) {
    divisors[5] = {tiny, 0};
    EXPECT_NE(divide(divisors.data(), dividends.data(), dst.data(), 37), 0);
    EXPECT_TRUE(std::isnan(dst[5].re) && std::isnan(dst[5].im));
    EXPECT_FALSE(std::isnan(dst[4].re) || std::isnan(dst[6].re));
  }
  EXPECT_EQ(dst[37].re, 0);
}

TEST(Divide, ComplexFloats) {
  dividesComplexFloats<float>(div_32fc, {1, 1e-20f, 1e30f});
  dividesComplexFloats<double>(div_64fc, {1, 1e-120, 1e120});
}

}  // namespace qim::QIM_CLASS
