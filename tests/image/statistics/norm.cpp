/*
 * Compares the sum of absolute differences of two float images with one added up in doubles, under
 * each of three hints, then checks how exact the hints make it and which status bad arguments
 * give.
 */
#include <cmath>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Whole numbers, whose sums are exact in any order.
TEST(NormDiff, OfManySizes) {
  forEachImage(widths, heights, [](ImageSize size, Layout layout) {
    Image<float> a(size, layout), b(size, layout.other());
    double expected = 0;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) {
        a.set(x, y, float((x * 7 + y) % 23));
        b.set(x, y, float((x * 5 + y) % 19));
        expected += std::abs(a.get(x, y) - b.get(x, y));
      }
    for (QimsHint hint : {noPreference, preferSpeed, preferAccuracy}) {
      double norm = -1;
      const StatusCode status = qimiNormDiff_L1_32f_C1R(a.data(), a.step(), b.data(), b.step(), size, &norm, hint);
      EXPECT_EQ(status, layout.upwards ? qimStsStepErr : qimStsNoErr);
      // A refused call leaves the result alone, hence the -1.
      EXPECT_EQ(norm, layout.upwards ? -1 : expected);
    }
  });
}

TEST(NormDiff, AsPreciseAsTheHintSays) {
  // Just below 1, floats lie about 6e-8 apart, so 1 - 1e-8 rounds to 1 in single precision, while
  // doubles keep the difference.
  const float one = 1, tiny = 1e-8f;
  double norm;
  const auto of = [&](const float* a, const float* b, ImageSize size, QimsHint hint) {
    return qimiNormDiff_L1_32f_C1R(a, size.width * 4, b, size.width * 4, size, &norm, hint);
  };
  for (QimsHint hint : {noPreference, preferSpeed}) {
    of(&one, &tiny, {1, 1}, hint);
    EXPECT_EQ(norm, 1);
  }
  of(&one, &tiny, {1, 1}, preferAccuracy);
  EXPECT_EQ(norm, 1 - double(tiny));
  // However large the image, single precision is enough for a part of a row.
  const std::vector<float> a(1 << 22, 100.1f), b(1 << 22);
  // The same 2^22 samples, first as 2048 rows and then as one. Their sum is about 4.2e8, where
  // floats lie 32 apart: a single running total in floats would end up adding 96 for each 100.1.
  for (int width : {1 << 11, 1 << 22}) {
    of(a.data(), b.data(), {width, (1 << 22) / width}, preferSpeed);
    EXPECT_NEAR(norm / (1 << 22), double(100.1f), 3e-3);
  }

  EXPECT_EQ(qimiNormDiff_L1_32f_C1R(nullptr, 0, &one, 0, {0, 0}, &norm, preferSpeed), qimStsNullPtrErr);
  EXPECT_EQ(qimiNormDiff_L1_32f_C1R(&one, 0, nullptr, 0, {0, 0}, &norm, preferSpeed), qimStsNullPtrErr);
  EXPECT_EQ(qimiNormDiff_L1_32f_C1R(&one, 0, &one, 0, {0, 0}, nullptr, preferSpeed), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes)
    EXPECT_EQ(qimiNormDiff_L1_32f_C1R(&one, 0, &one, 0, size, &norm, preferSpeed), qimStsSizeErr) << size;
  // A step of 0 or less is refused for either image, even where there is just one row.
  for (int step : {0, -4}) {
    EXPECT_EQ(qimiNormDiff_L1_32f_C1R(&one, step, &one, 4, {1, 1}, &norm, preferSpeed), qimStsStepErr);
    EXPECT_EQ(qimiNormDiff_L1_32f_C1R(&one, 4, &one, step, {1, 1}, &norm, preferSpeed), qimStsStepErr);
  }
}

}  // namespace qim::QIM_CLASS
