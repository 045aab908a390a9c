#include "signal/run.h"

#include <algorithm>

#include "signal/copy.h"
#include "signal/zero.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Runs are images of one row. Streaming or not, they hold the same bytes. Those of 384 bytes and more are streamed.
// Behind the whole lines, the one of 442 bytes may have one byte less than a vector.
static const std::vector<int> lengths = {1,  3,   7,   15,  16,  17,  31,   32,   33,   64,
                                         65, 100, 128, 200, 384, 442, 1000, 5000, 40001};

TEST(Run, CopiesAndFills) {
  for (const bool streaming : {false, true}) {
    SCOPED_TRACE(streaming ? "streaming" : "");
    forEachImage(lengths, {1}, [streaming](ImageSize size, Layout layout) {
      const Image<uint8_t> src(size, layout);
      Image<uint8_t> dst(size, {0, false, layout.slack + 5, layout.atStart}), expected = dst;
      for (int x = 0; x < size.width; x++) expected.set(x, 0, src.get(x, 0));
      copyRun(src.data(), dst.data(), size.width, streaming);
      fence();
      EXPECT_TRUE(same(dst, expected));
    });
  }
}

template <class Pixel>
class Fill : public testing::Test {};
using Pixels = testing::Types<uint8_t, uint16_t, Rgb8, uint32_t, Rgb16, uint64_t, std::array<uint32_t, 3>,
                              std::array<uint32_t, 4>>;
TYPED_TEST_SUITE(Fill, Pixels);

TYPED_TEST(Fill, RepeatsThePixel) {
  for (const bool streaming : {false, true})
    forEachImage(widths, {1}, [streaming](ImageSize size, Layout layout) {
      Image<TypeParam> dst(size, layout), expected = dst;
      TypeParam pixel;
      for (size_t i = 0; i < sizeof pixel; i++) reinterpret_cast<uint8_t*>(&pixel)[i] = uint8_t(0x81 + i);
      for (int x = 0; x < size.width; x++) expected.set(x, 0, pixel);
      fillRun(Pattern<TypeParam>(pixel), dst.data(), size.width * sizeof pixel, streaming);
      fence();
      EXPECT_TRUE(same(dst, expected));
    });
}

TEST(Zero, ChecksThenClears) {
  float values[5] = {1, 2, 3, 4, 5};
  EXPECT_EQ(qimsZero_32f(nullptr, 0), qimStsNullPtrErr);
  for (int length : {0, -1}) EXPECT_EQ(qimsZero_32f(values, length), qimStsSizeErr);
  EXPECT_EQ(qimsZero_32f(values + 1, 3), qimStsNoErr);
  EXPECT_EQ(std::vector<float>(values, values + 5), (std::vector<float>{1, 0, 0, 0, 5}));
  std::vector<uint8_t> large((4 << 20) + 1, 1);
  EXPECT_EQ(qimsZero_8u(large.data(), (4 << 20) - 1), qimStsNoErr);
  EXPECT_EQ(std::count(large.begin(), large.end(), 0), (4 << 20) - 1);
  uint16_t shorts[2] = {1, 2};
  EXPECT_EQ(qimsZero_16u(shorts, 1), qimStsNoErr);
  EXPECT_TRUE(shorts[0] == 0 && shorts[1] == 2);
  Complex32f numbers[3] = {{1, 2}, {3, 4}, {5, 6}};
  EXPECT_EQ(qimsZero_32fc(numbers, 2), qimStsNoErr);
  EXPECT_TRUE(numbers[0].re == 0 && numbers[1].im == 0 && numbers[2].re == 5);
}

// Of 2^32 bytes, a count of 32 bits would leave none.
TEST(ZeroDeathTest, CountsBeyond32Bits) {
  const Image<Complex32f> numbers({8, 1}, {});
  EXPECT_DEATH(qimsZero_32fc(numbers.data(), 1 << 29), "");
}

TEST(Copy, ChecksThenCopies) {
  std::vector<uint8_t> src((4 << 20) + 1), dst(src.size());
  for (size_t i = 0; i < src.size(); i++) src[i] = uint8_t(i * 7 + i / 251);
  EXPECT_EQ(qimsCopy_8u(nullptr, dst.data(), 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsCopy_8u(src.data(), nullptr, 0), qimStsNullPtrErr);
  for (int length : {0, -1}) EXPECT_EQ(qimsCopy_8u(src.data(), dst.data(), length), qimStsSizeErr);
  EXPECT_EQ(qimsCopy_8u(src.data(), dst.data(), 4 << 20), qimStsNoErr);
  src.back() = 0;
  EXPECT_EQ(dst, src);
  EXPECT_EQ(qimsCopy_8u(&src[9], &dst[0], 1), qimStsNoErr);
  EXPECT_TRUE(dst[0] == src[9] && dst[1] == src[1]);
}

}  // namespace qim::QIM_CLASS
