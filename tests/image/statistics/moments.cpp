/*
 * Compares the spatial moments that the library finds in float images with plain sums of x^m times
 * y^n times the sample, then passes bad arguments. Each test allocates one state, has the moments
 * of an image computed into it, reads them out by order and offset, and frees it at the end. One
 * state serves image after image, so each computation must replace what the last one left.
 */
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// n mustn't be negative, as the recursion ends at 0. Zero to the power 0 gives 1, so that row and
// column 0 count in moment (0, 0).
static double power(double x, int n) { return n ? x * power(x, n - 1) : 1; }

static double moment(const MomentState* state, int m, int n, ImagePoint offset = {0, 0}) {
  double value = -1;
  EXPECT_EQ(qimiGetSpatialMoment_64f(state, m, n, 0, offset, &value), qimStsNoErr);
  return value;
}

// Whole numbers, whose moments are exact in any order.
TEST(Moments, OfManySizes) {
  MomentState* state;
  ASSERT_EQ(qimiMomentInitAlloc_64f(&state, noPreference), qimStsNoErr);
  forEachImage(widths, heights, [=](ImageSize size, Layout layout) {
    Image<float> src(size, layout);
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) src.set(x, y, float((x * 7 + y * 5) % 23 - 9));
    const StatusCode status = qimiMoments64f_32f_C1R(src.data(), src.step(), size, state);
    EXPECT_EQ(status, layout.upwards ? qimStsStepErr : qimStsNoErr);
    if (layout.upwards) return;
    // The offset is added to a pixel's place before the powers are taken: with (-3, 11), pixel (2,
    // 1) counts as (-1, 12).
    for (ImagePoint offset : {ImagePoint{0, 0}, ImagePoint{-3, 11}})
      for (int m = 0; m <= 3; m++)
        for (int n = 0; m + n <= 3; n++) {
          double expected = 0;
          for (int y = 0; y < size.height; y++)
            for (int x = 0; x < size.width; x++)
              expected += power(x + offset.x, m) * power(y + offset.y, n) * double(src.get(x, y));
          EXPECT_EQ(moment(state, m, n, offset), expected) << m << ", " << n;
        }
  });
  EXPECT_EQ(qimiMomentFree_64f(state), qimStsNoErr);
}

TEST(Moments, RefuseBadArguments) {
  MomentState* state;
  double value = 7;
  const float pixels[4] = {1, 2, 3, 4};
  ASSERT_EQ(qimiMomentInitAlloc_64f(&state, preferSpeed), qimStsNoErr);
  int32_t other[128] = {32};
  const auto wrong = reinterpret_cast<MomentState*>(other);

  const auto get = [&](const MomentState* from, int m, int n, int channel = 0) {
    return qimiGetSpatialMoment_64f(from, m, n, channel, {0, 0}, &value);
  };
  EXPECT_EQ(get(state, 0, 0), qimStsChannelErr);  // no image yet
  ASSERT_EQ(qimiMoments64f_32f_C1R(pixels, 8, {2, 2}, state), qimStsNoErr);
  // Where a case has several faults, its status tells which check comes first: null pointers, then
  // the state, then a step of 0. In the last case a row takes 2^32 bytes, which is 0 in 32 bits,
  // so that a step of 12 would seem enough.
  const struct {
    const float* src;
    int32_t step;
    ImageSize size;
    MomentState* state;
    StatusCode status;
  } cases[] = {{nullptr, 0, {0, 0}, wrong, qimStsNullPtrErr},     {pixels, 0, {0, 0}, nullptr, qimStsNullPtrErr},
               {pixels, 0, {0, 0}, wrong, qimStsContextMatchErr}, {pixels, 0, {0, 1}, state, qimStsStepErr},
               {pixels, 1, {2, 1}, state, qimStsStrideErr},       {pixels, 12, {1 << 30, 1}, state, qimStsStrideErr}};
  for (const auto& c : cases) EXPECT_EQ(qimiMoments64f_32f_C1R(c.src, c.step, c.size, c.state), c.status);
  for (ImageSize size : impossibleSizes) EXPECT_EQ(qimiMoments64f_32f_C1R(pixels, 7, size, state), qimStsSizeErr);
  EXPECT_EQ(moment(state, 0, 0), 10);  // still those of the last image

  value = 7;
  EXPECT_EQ(get(nullptr, 0, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimiGetSpatialMoment_64f(wrong, 0, 0, 0, {0, 0}, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(get(wrong, 9, 9), qimStsContextMatchErr);
  // The channel is bad too, but the order is checked first. In 32 bits the last two sums overflow
  // to -2 and 0, which a check of m + n alone would let through.
  for (ImagePoint order : {ImagePoint{2, 2}, {4, 0}, {-1, 0}, {0, -1}, {INT32_MAX, INT32_MAX}, {INT32_MIN, INT32_MIN}})
    EXPECT_EQ(get(state, order.x, order.y, 5), qimStsSizeErr);
  EXPECT_EQ(get(state, 0, 0, 1), qimStsChannelErr);
  EXPECT_EQ(get(state, 0, 0, -1), qimStsChannelErr);
  EXPECT_EQ(value, 7);

  EXPECT_EQ(qimiMomentInitAlloc_64f(nullptr, noPreference), qimStsNullPtrErr);
  EXPECT_EQ(qimiMomentFree_64f(nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiMomentFree_64f(wrong), qimStsContextMatchErr);
  EXPECT_EQ(qimiMomentFree_64f(state), qimStsNoErr);
  refuseMemory([&] {
    const StatusCode status = qimiMomentInitAlloc_64f(&state, noPreference);
    if (status == qimStsNoErr) qimiMomentFree_64f(state);
    return status;
  });
}

}  // namespace qim::QIM_CLASS
