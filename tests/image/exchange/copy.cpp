#include "tests/frame.h"

namespace qim::QIM_CLASS {

template <class Pixel, class Element>
static void copiesJustTheRegion(StatusCode (*copy)(const Element*, int32_t, Element*, int32_t, ImageSize)) {
  forEachImage(widths, heights, [copy](ImageSize size, Layout layout) {
    const Image<Pixel> src(size, layout);
    Image<Pixel> dst(size, layout.other()), expected = dst;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) expected.set(x, y, src.get(x, y));
    EXPECT_EQ(copy(src.data(), src.step(), dst.data(), dst.step(), size), 0);
    EXPECT_TRUE(same(dst, expected));
  });
}

TEST(Copy, CopiesJustTheRegion) {
  copiesJustTheRegion<uint8_t>(qimiCopy_8u_C1R);
  copiesJustTheRegion<Rgb8>(qimiCopy_8u_C3R);
  copiesJustTheRegion<uint16_t>(qimiCopy_16u_C1R);
  copiesJustTheRegion<Rgb16>(qimiCopy_16u_C3R);
  copiesJustTheRegion<int32_t>(qimiCopy_32s_C1R);
}

TEST(Copy, ChecksPointersThenSizeAndNoStep) {
  uint8_t src[3] = {1, 2, 3}, dst[6] = {};
  EXPECT_EQ(qimiCopy_8u_C1R(nullptr, 1, dst, 1, {0, 0}), qimStsNullPtrErr);
  EXPECT_EQ(qimiCopy_8u_C1R(src, 1, nullptr, 1, {0, 0}), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes) EXPECT_EQ(qimiCopy_8u_C1R(src, 1, dst, 1, size), qimStsSizeErr) << size;
  EXPECT_EQ(qimiCopy_8u_C1R(src, 0, dst, 3, {3, 2}), qimStsNoErr);  // the first row, twice
  EXPECT_EQ(std::vector<uint8_t>(dst, dst + 6), (std::vector<uint8_t>{1, 2, 3, 1, 2, 3}));
}

// 65537 gapless rows of 65536 bytes: a count of 32 bits would stop after one of them. The true one gets beyond the
// four that exist, and so to the forbidden page.
TEST(CopyDeathTest, CountsBeyond32Bits) {
  const Image<uint8_t> src({65536, 4}, {}), dst({65536, 4}, {});
  EXPECT_DEATH(qimiCopy_8u_C1R(src.data(), 65536, dst.data(), 65536, {65536, 65537}), "");
  EXPECT_DEATH(qimiCopy_32s_C1R(src.data(), 4, dst.data(), 4, {(1 << 30) + 1, 1}), "");  // the same with a single row
}

}  // namespace qim::QIM_CLASS
