#include "signal/sum.h"

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Whole numbers, whose sums are exact in any order.
template <class T>
static void fill(Image<T>& image, ImageSize size) {
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) image.set(x, y, T((x * 37 + y * 11) % 201 - 100));
}

// Each kernel, over vectors of many lengths and addresses.
template <class T, class Sum, class SumComplex>
static void addsUp(Sum sum, SumComplex sumComplex) {
  forEachImage(widths, {1}, [=](ImageSize size, Layout layout) {
    Image<T> src({2 * size.width, 1}, layout);
    fill(src, {2 * size.width, 1});
    double parts[2] = {0, 0};
    for (int x = 0; x < 2 * size.width; x++) parts[x % 2] += src.get(x, 0);
    const Complex64f result = sumComplex(src.data(), size.width);
    EXPECT_EQ(result.re, parts[0]);
    EXPECT_EQ(result.im, parts[1]);
    EXPECT_EQ(sum(src.data(), 2 * size.width), parts[0] + parts[1]);
    EXPECT_EQ(sum(src.data(), 2 * size.width - 1), parts[0] + parts[1] - src.get(2 * size.width - 1, 0));
  });
}

TEST(Sum, OfAllTypes) {
  addsUp<float>(sumFast_32f, sumFast_32fc);
  addsUp<float>(sumAccurate_32f, sumAccurate_32fc);
  addsUp<double>(sum_64f, sum_64fc);
  addsUp<int16_t>(sum_16s, sum_16sc);
  const std::vector<Complex16s> low(65539, {-32767, -32767});
  EXPECT_EQ(sum_16s(partsOf(low.data()), 65539), -2147516413.);
  EXPECT_EQ(sum_16sc(low.data(), 65539).re, -2147516413.);
  EXPECT_EQ(sum_16sc(low.data(), 65539).im, -2147516413.);
}

// 2^24 + 1 is no float: ones are lost where they are added to 2^24 in single precision, one by one.
TEST(Sum, AsPreciseAsTheHintSays) {
  std::vector<float> src(40001);
  src[0] = 1 << 24;
  for (size_t i = 32; i < src.size(); i += 32) src[i] = 1;
  float sum;
  for (QimsHint hint : {noPreference, preferAccuracy, QimsHint(3)}) {
    EXPECT_EQ(qimsSum_32f(src.data(), int(src.size()), &sum, hint), qimStsNoErr);
    EXPECT_EQ(sum, float((1 << 24) + 1250));
  }
  EXPECT_EQ(qimsSum_32f(src.data(), 1, &sum, preferSpeed), qimStsNoErr);
  EXPECT_EQ(sum, 1 << 24);
  EXPECT_EQ(qimsSum_32f(src.data(), 8000, &sum, preferSpeed), qimStsNoErr);
  EXPECT_EQ(sum, 1 << 24);
  EXPECT_EQ(qimsSum_32f(src.data(), int(src.size()), &sum, preferSpeed), qimStsNoErr);
  EXPECT_EQ(sum, float((1 << 24) + (level < AVX ? 227 : 995)));  // the ones behind the first block

  EXPECT_EQ(qimsSum_32f(nullptr, 0, &sum, preferSpeed), qimStsNullPtrErr);
  EXPECT_EQ(qimsSum_32f(src.data(), 0, nullptr, preferSpeed), qimStsNullPtrErr);
  for (int length : {0, -1}) EXPECT_EQ(qimsSum_32f(src.data(), length, &sum, preferSpeed), qimStsSizeErr);
}

TEST(Sum, ScaledToIntegers) {
  EXPECT_EQ(scaleRound_64f32s(5, 1), 2);
  EXPECT_EQ(scaleRound_64f32s(-3, 1), -2);
  EXPECT_EQ(scaleRound_64f32s(1e10, 0), INT32_MAX);
  EXPECT_EQ(scaleRound_64f32s(1e30, 90), 808);
  EXPECT_EQ(scaleRound_64f32s(-3e-30, -100), -4);
  EXPECT_EQ(scaleRound_64f32s(1, INT32_MIN), INT32_MAX);
  const Complex<int32_t> z = scaleRound_64fc32sc({3, -5}, -2);
  EXPECT_EQ(z.re, 12);
  EXPECT_EQ(z.im, -20);
}

}  // namespace qim::QIM_CLASS
