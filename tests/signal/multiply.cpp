#include "signal/multiply.h"

#include <cmath>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

TEST(Multiply, ByAConstant) {
  forEachImage(widths, {1}, [](ImageSize size, Layout layout) {
    Image<float> vector(size, layout), expected = vector;
    for (int x = 0; x < size.width; x++) {
      vector.set(x, 0, float(x) - 3.3f);
      expected.set(x, 0, (float(x) - 3.3f) * -1.7f);
    }
    EXPECT_EQ(qimsMulC_32f_I(-1.7f, vector.data(), size.width), qimStsNoErr);
    EXPECT_TRUE(same(vector, expected));
  });
  const uint32_t bits[] = {0xBF800000, 0x7F800001, 0x7F800000};  // -1, a signalling NaN, infinity
  float values[3];
  memcpy(values, bits, sizeof bits);
  const volatile float one = 1;  // The compiler would leave out a multiplication by a constant 1.
  EXPECT_EQ(qimsMulC_32f_I(one, values, 3), qimStsNoErr);
  EXPECT_EQ(memcmp(values, bits, sizeof bits), 0);
  EXPECT_EQ(qimsMulC_32f_I(-0.0f, values, 3), qimStsNoErr);
  for (float value : values) EXPECT_TRUE(value == 0 && !std::signbit(value));
  EXPECT_EQ(qimsMulC_32f_I(2, nullptr, 0), qimStsNullPtrErr);
  for (int length : {0, -1}) EXPECT_EQ(qimsMulC_32f_I(2, values, length), qimStsSizeErr);
}

TEST(Multiply, ComplexVectors) {
  // Small whole numbers, whose products are exact. The longest vectors bypass the caches in one class, in pieces of
  // 512.
  const auto number = [](int x, int seed) {
    return Complex32f{float((x + seed) % 17 - 8), float((x * seed) % 13 - 6)};
  };
  forEachImage({1, 2, 7, 8, 9, 100, 98 * 512 + 1}, {1}, [number](ImageSize size, Layout layout) {
    Image<Complex32f> a(size, layout), b = a, dst = a, expected = a;
    for (int x = 0; x < size.width; x++) {
      const Complex32f p = number(x, 3), q = number(x, 5);
      a.set(x, 0, p);
      b.set(x, 0, q);
      expected.set(x, 0, {p.re * q.re - p.im * q.im, p.re * q.im + p.im * q.re});
    }
    mulComplex_32fc(a.data(), b.data(), dst.data(), size.width);
    EXPECT_TRUE(same(dst, expected));
    Image<Complex32f> mirrored = b;
    for (int x = 0; x < size.width; x++) mirrored.set(x, 0, {b.get(x, 0).re, -b.get(x, 0).im});
    multiplyComplex<true>(a.data(), mirrored.data(), mirrored.data(), size.width);
    EXPECT_TRUE(same(mirrored, expected));
    mulComplexInPlace_32fc(a.data(), b.data(), size.width);
    EXPECT_TRUE(same(b, expected));
  });
  Complex32f x = {1, 2}, y = {3, 4};
  EXPECT_EQ(qimsMul_32fc(nullptr, &x, &y, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsMul_32fc(&x, nullptr, &y, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsMul_32fc(&x, &x, nullptr, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsMul_32fc(&x, &y, &y, 1), qimStsNoErr);
  EXPECT_TRUE(y.re == -5 && y.im == 10);
  EXPECT_EQ(qimsMul_32fc_I(nullptr, &y, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsMul_32fc_I(&x, nullptr, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsMul_32fc_I(&x, &y, 1), qimStsNoErr);
  EXPECT_TRUE(y.re == -25 && y.im == 0);
  for (int length : {0, -1}) {
    EXPECT_EQ(qimsMul_32fc(&x, &x, &y, length), qimStsSizeErr);
    EXPECT_EQ(qimsMul_32fc_I(&x, &y, length), qimStsSizeErr);
  }
}

}  // namespace qim::QIM_CLASS
