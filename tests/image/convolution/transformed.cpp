#include "image/convolution/transformed.h"

#include "tests/transform/frame.h"

namespace qim::QIM_CLASS {

static Image<float> randomImage(ImageSize size, Layout layout) {
  Image<float> image(size, layout);
  const Numbers numbers = randomNumbers(size_t(size.width) * size_t(size.height));
  for (int y = 0, i = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++, i++) image.set(x, y, float(numbers[size_t(i)].real()));
  return image;
}

TEST(Convolution, ByTransforms) {
  // One tile and many, one below another and side by side, kernels higher than the image or its tiles, and as large as
  // it. The last pair takes transforms as wide as high, whose rows and columns share their tables.
  const ImageSize pairs[][2] = {{{40, 40}, {20, 20}},   {{50, 50}, {11, 11}},   {{301, 257}, {11, 11}},
                                {{37, 53}, {11, 11}},   {{64, 64}, {64, 64}},   {{100, 100}, {1, 200}},
                                {{1, 1962}, {1, 1000}}, {{2000, 1}, {1000, 1}}, {{20, 7}, {15, 180}},
                                {{13, 90}, {200, 20}},  {{640, 40}, {31, 17}},  {{60, 700}, {13, 10}},
                                {{20, 55}, {19, 26}}};
  for (const auto& pair : pairs) {
    const ImageSize size1 = pair[0], size2 = pair[1];
    SCOPED_TRACE(testing::Message() << size1 << " by " << size2);
    const Image<float> src1 = randomImage(size1, {3, false, 1, false}), src2 = randomImage(size2, {0, false, 0, false});
    const ImageSize size = {size1.width + size2.width - 1, size1.height + size2.height - 1};
    const Image<float> dst(size, {5, false, 2, false});
    Image<float> expected = dst;
    std::vector<double> sums(size_t(size.width) * size_t(size.height));
    for (int y = 0; y < size1.height; y++)
      for (int x = 0; x < size1.width; x++)
        for (int v = 0; v < size2.height; v++)
          for (int u = 0; u < size2.width; u++)
            sums[size_t((y + v) * size.width + x + u)] += double(src1.get(x, y)) * src2.get(u, v);
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) expected.set(x, y, float(sums[size_t(y * size.width + x)]));
    EXPECT_EQ(
        qimiConvFull_32f_C1R(src1.data(), src1.step(), size1, src2.data(), src2.step(), size2, dst.data(), dst.step()),
        0);
    EXPECT_TRUE(near(dst, expected, 1e-6 * sqrt(double(size2.width * size2.height)) * 3));
  }
}

// More lengths than the list holds: the transforms of long signals are chosen from the shorter ones.
TEST(Convolution, ListsNoMoreLengthsThanItHolds) {
  Side sides[Side::most];
  EXPECT_EQ(Side::list(1 << 24, 200, 8, sides), Side::most);
}

// The smallest images that need transforms, and columns: for these the first request, for rows, may be refused.
TEST(Convolution, MemoryMayBeRefused) {
  const struct {
    ImageSize size1, size2;
    int granted;
  } cases[] = {{{37, 53}, {11, 11}, 0}, {{1, 2000}, {1, 1000}, 1}};
  for (const auto& c : cases) {
    const Image<float> src1(c.size1, {}), src2(c.size2, {});
    const Image<float> dst({c.size1.width + c.size2.width - 1, c.size1.height + c.size2.height - 1}, {}), before = dst;
    mallocsUntilRefusal = c.granted;
    EXPECT_EQ(qimiConvFull_32f_C1R(src1.data(), src1.step(), c.size1, src2.data(), src2.step(), c.size2, dst.data(),
                                   dst.step()),
              qimStsMemAllocErr);
    EXPECT_TRUE(same(dst, before));
  }
}

}  // namespace qim::QIM_CLASS
