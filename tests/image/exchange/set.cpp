/*
 * Checks the functions that fill a region with one value, for whole pixels and for a single
 * channel of four. Each test copies the destination, sets the region in the copy pixel by pixel
 * and compares it with what the function made. Null pointers must be reported before impossible
 * sizes, and a row's length in bytes must be counted in more than 32 bits.
 */
#include "tests/frame.h"

namespace qim::QIM_CLASS {

template <class Pixel>
static void setsJustTheRegion(StatusCode (*set)(Pixel, Pixel*, int32_t, ImageSize), Pixel value) {
  const auto sets = [set, value](ImageSize size, Layout layout) {
    Image<Pixel> dst(size, layout), expected = dst;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) expected.set(x, y, value);
    EXPECT_EQ(set(value, dst.data(), dst.step(), size), qimStsNoErr);
    EXPECT_TRUE(same(dst, expected));
  };
  forEachImage(widths, heights, sets);
  sets({1100, 1000}, {});  // a run of more than a megabyte
  EXPECT_EQ(set(value, nullptr, 1, {0, 0}), qimStsNullPtrErr);
  // &value has room for one pixel, so a size must be refused before anything is written.
  for (ImageSize size : impossibleSizes) EXPECT_EQ(set(value, &value, 1, size), qimStsSizeErr) << size;
}

TEST(Set, SetsJustTheRegion) {
  setsJustTheRegion<uint8_t>(qimiSet_8u_C1R, 0xA5);
  setsJustTheRegion<uint16_t>(qimiSet_16u_C1R, 0x1234);
  setsJustTheRegion<int32_t>(qimiSet_32s_C1R, 0x12345678);
  // Minus zero equals 0 as a float, but its top bit is set.
  setsJustTheRegion<float>(qimiSet_32f_C1R, -0.0f);
}

TEST(Set, OneChannelOfFour) {
  using Rgba16 = std::array<uint16_t, 4>;
  forEachImage(widths, heights, [](ImageSize size, Layout layout) {
    for (int channel : {0, 3}) {
      Image<Rgba16> dst(size, layout), expected = dst;
      for (int y = 0; y < size.height; y++)
        for (int x = 0; x < size.width; x++) {
          Rgba16 pixel = expected.get(x, y);
          pixel[channel] = 0x1234;
          expected.set(x, y, pixel);
        }
      // The pointer already stands on the channel; from there the function writes one element out
      // of four.
      EXPECT_EQ(qimiSet_16u_C4CR(0x1234, dst.data<uint16_t>() + channel, dst.step(), size), qimStsNoErr);
      EXPECT_TRUE(same(dst, expected));
    }
  });
  uint16_t pixel[4];
  EXPECT_EQ(qimiSet_16u_C4CR(1, nullptr, 8, {0, 0}), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes) EXPECT_EQ(qimiSet_16u_C4CR(1, pixel, 8, size), qimStsSizeErr) << size;
}

// Of a row of 2^32 + 4 bytes, a count of 32 bits would leave 4. The true one gets to the forbidden page.
TEST(SetDeathTest, CountsBeyond32Bits) {
  const Image<int32_t> dst({100, 1}, {});
  // The call dies in a child process, so this one goes on.
  EXPECT_DEATH(qimiSet_32s_C1R(7, dst.data(), 4, {(1 << 30) + 1, 1}), "");
}

}  // namespace qim::QIM_CLASS
