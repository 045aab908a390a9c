/*
 * Compares conversions to gray with grayOf, which computes one pixel in plain integers.
 * convertsJustTheRegion fills images of many sizes, predicts each pixel by the rounding rule that
 * holds in its column, then runs the conversion that it was given. The tests pass it the public
 * function and grayImage with other weights, and check conversion in place and the order of the
 * error checks separately.
 */
#include "image/color/gray.h"

#include <algorithm>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// A gray level: rounded to nearest, as the last few pixels of a row are, or with products cut to whole 256ths.
template <class Pixel>
static uint8_t grayOf(Pixel p, GrayWeights w, bool cut) {
  // A weight of 32768 stands for 1.
  const int products[] = {w.red * p[0], w.green * p[1], w.blue * p[2]};
  // Cutting can only lower the result. For 0, 3, 217 with weights 19235 and 3736 the products are
  // 57705 and 810712: cut, they give (225 + 3166 + 64) / 128 = 26, while their full sum gives 27.
  const int rounded = cut ? (products[0] / 256 + products[1] / 256 + products[2] / 256 + 64) / 128
                          : (products[0] + products[1] + products[2] + 16384) / 32768;
  return uint8_t(std::min(rounded, 255));
}

template <class Pixel, class Convert>
static void convertsJustTheRegion(GrayWeights weights, int unit, Convert convert) {
  forEachImage(widths, heights, [=](ImageSize size, Layout layout) {
    Image<Pixel> src(size, layout);
    Image<uint8_t> dst(size, layout.other()), expected = dst;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) {
        if (x % 3 == 0) src.set(x, y, Pixel{0, 3, 217});  // 26 by the one rule, 27 by the other
        if (x % 17 == 5) src.set(x, y, Pixel{255, 255, 255});
        // Whole units of pixels are cut, the rest of the row is rounded: with a width of 37 and
        // units of 16, columns 0 to 31 and 32 to 36.
        expected.set(x, y, grayOf(src.get(x, y), weights, x < size.width / unit * unit));
      }
    convert(src, dst, size);
    EXPECT_TRUE(same(dst, expected));
  });
}

TEST(Gray, ConvertsJustTheRegion) {
  convertsJustTheRegion<Rgb8>(
      grayWeights(0.299f, 0.587f, 0.114f), level >= AVX2 ? 16 : 4, [](auto& src, auto& dst, ImageSize size) {
        EXPECT_EQ(qimiRGBToGray_8u_C3C1R(src.data(), src.step(), dst.data(), dst.step(), size), qimStsNoErr);
      });
}

TEST(Gray, OtherWeightsAndFourChannels) {
  volatile float beyond[] = {-1, 3};  // volatile, since the compiler's own conversions clamp
  // Weights are clamped to 16 bits: -1 becomes 0, and 3, which would be 98304, becomes 65535. 0.2
  // is 6553.6, rounded up.
  const GrayWeights limits = grayWeights(beyond[0], beyond[1], 0.2f);
  EXPECT_EQ(limits.red, 0);
  EXPECT_EQ(limits.green, 65535);
  EXPECT_EQ(limits.blue, 6554);
  // White would be 561 and 256 by the last two.
  for (GrayWeights weights : {luminance, grayWeights(1.2f, 0.6f, 0.4f), GrayWeights{9728, 19200, 3905}}) {
    convertsJustTheRegion<Rgb8>(weights, level >= AVX2 ? 16 : 4, [=](auto& src, auto& dst, ImageSize size) {
      grayImage<3>(src.data(), src.step(), dst.data(), dst.step(), size, weights);
    });
    // The fourth channel must not matter, as grayOf reads only the first three.
    convertsJustTheRegion<std::array<uint8_t, 4>>(weights, 8, [=](auto& src, auto& dst, ImageSize size) {
      grayImage<4>(src.data(), src.step(), dst.data(), dst.step(), size, weights);
    });
  }
}

TEST(Gray, InPlace) {
  for (int width : {1, 20, 32, 33, 47, 64, 100}) {
    const Image<Rgb8> src({width, 3}, {});
    const Image<uint8_t> dst({width, 3}, {});
    const Image<Rgb8> inPlace = src;
    qimiRGBToGray_8u_C3C1R(src.data(), src.step(), dst.data(), dst.step(), {width, 3});
    uint8_t* const pixels = inPlace.data();
    qimiRGBToGray_8u_C3C1R(pixels, inPlace.step(), pixels, inPlace.step(), {width, 3});
    // The rows of dst are taken to be width bytes apart, which needs its gapless layout.
    for (int y = 0; y < 3; y++)
      EXPECT_EQ(memcmp(pixels + y * inPlace.step(), dst.data<uint8_t>() + y * width, width), 0);
  }
}

TEST(Gray, ChecksPointersThenSize) {
  const uint8_t src[3] = {255, 255, 255};
  uint8_t dst = 7;
  EXPECT_EQ(qimiRGBToGray_8u_C3C1R(nullptr, 3, &dst, 1, {0, 1}), qimStsNullPtrErr);
  EXPECT_EQ(qimiRGBToGray_8u_C3C1R(src, 3, nullptr, 1, {0, 1}), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes)
    EXPECT_EQ(qimiRGBToGray_8u_C3C1R(src, 3, &dst, 1, size), qimStsSizeErr) << size;
  EXPECT_EQ(dst, 7);
}

}  // namespace qim::QIM_CLASS
