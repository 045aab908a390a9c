/*
 * Checks the conversion of 16-bit, 32-bit and float samples to bytes against plain reference
 * formulas. accurate() and fast() give the byte expected for each hint, and the tests hold them
 * against both the public image calls and the row functions. Expected images start as copies of
 * the destination, so whatever surrounds the region is expected to stay. Further tests convert
 * samples in their own memory and pin down the order in which arguments are checked.
 */
#include "image/exchange/scale.h"

#include <math.h>

#include "core/registers.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// What the samples become: the nearest integer to v / 257 or v / 0x1010101. The fast conversion of 16 bits gives one
// more where v lies just below the middle between two bytes, and below 32768.
static uint8_t accurate(uint16_t v) { return uint8_t(lround(v / 257.0)); }
// The top value 0xFFFFFFFF is 255 * 16843009 and gives 255; the divisor is odd, so no sample lies
// exactly between two bytes.
static uint8_t accurate(uint32_t v) { return uint8_t(lround(v / 16843009.0)); }
// 385 is 257 + 128: accurate() rounds 1.498 to 1, and this gives 2.
static uint8_t fast(uint16_t v) { return uint8_t(accurate(v) + (v < 32768 && v % 257 == 128)); }
// Takes off a 256th, adds half of 2^24 and keeps the top byte: 0xFFFFFFFF becomes 0xFF000000, then
// 0xFF800000, then 255.
static uint8_t fast(uint32_t v) { return uint8_t((int64_t(v) - (v >> 8) + (1 << 23)) >> 24); }

// All 16-bit samples, and the 32-bit ones around every step from one byte to the next.
TEST(Scale, EveryStep) {
  std::vector<uint16_t> samples(65536);
  std::vector<uint8_t> bytes(samples.size());
  for (size_t v = 0; v < samples.size(); v++) samples[v] = uint16_t(v);
  for (int hint : {0, 1, 2, 3}) {
    const uint32_t mxcsr = mxcsrSetRounding(0x6000);  // towards zero, which must make no difference
    EXPECT_EQ(qimiScale_16u8u_C1R(samples.data(), 131072, bytes.data(), 65536, {65536, 1}, QimsHint(hint)), 0);
    // Restored before anything is compared, as accurate() divides in doubles and a failed ASSERT
    // leaves the function at once.
    mxcsrRestore(mxcsr);
    // Each sample equals its index, so bytes[v] is what v became.
    for (uint16_t v : samples) ASSERT_EQ(bytes[v], hint == 2 ? accurate(v) : fast(v)) << v << ", hint " << hint;
  }

  std::vector<int32_t> wide = {INT32_MIN, INT32_MAX};
  // k * 16843009 + 8421504 is the last value that rounds to k, and one more gives k + 1. INT32_MIN
  // moves these unsigned values into the signed range, and the 64-bit k keeps the product from
  // overflowing.
  for (int64_t k = 0; k < 255; k++)
    for (int past : {0, 1, 2}) wide.push_back(int32_t(k * 16843009 + 8421504 + past + INT32_MIN));
  scaleRow(reinterpret_cast<uint8_t*>(wide.data()), bytes.data(), int64_t(wide.size()), ScaleAccurate<int32_t>(),
           false);
  // The shift binds tighter than the xor, so this flips the top bit and undoes the offset:
  // INT32_MIN becomes 0.
  for (size_t i = 0; i < wide.size(); i++) ASSERT_EQ(bytes[i], accurate(uint32_t(wide[i]) ^ 1u << 31)) << wide[i];
}

template <class Pixel16, class Pixel8>
static void scalesJustTheRegion(decltype(qimiScale_16u8u_C1R) scale) {
  const auto scales = [scale](ImageSize size, Layout layout) {
    if (layout.upwards) return;  // steps must be positive
    const Image<Pixel16> src(size, layout);
    for (QimsHint hint : {preferSpeed, preferAccuracy}) {
      Image<Pixel8> dst(size, layout.other()), expected = dst;
      for (int y = 0; y < size.height; y++)
        for (int x = 0; x < size.width; x++) {
          const Pixel16 from = src.get(x, y);
          Pixel8 to;
          for (size_t c = 0; c < to.size(); c++) to[c] = hint == preferAccuracy ? accurate(from[c]) : fast(from[c]);
          expected.set(x, y, to);
        }
      EXPECT_EQ(scale(src.data(), src.step(), dst.data(), dst.step(), size, hint), 0);
      EXPECT_TRUE(same(dst, expected));
    }
  };
  forEachImage(widths, heights, scales);
  // Large enough to bypass the caches; the rows of both images have a gap of as many samples.
  if (sizeof(Pixel8) == 3) scales({1900, 1000}, {8, false, 0, false, 4});
}

TEST(Scale, ScalesJustTheRegion) {
  scalesJustTheRegion<std::array<uint16_t, 1>, std::array<uint8_t, 1>>(qimiScale_16u8u_C1R);
  scalesJustTheRegion<Rgb16, Rgb8>(qimiScale_16u8u_C3R);
}

TEST(Scale, InPlace) {
  for (const auto& [length, streaming] : {std::pair(100, false), {1003, false}, {1003, true}}) {
    std::vector<uint16_t> samples(length);
    // 65535 is 255 * 257, so sample i is 257 * (i % 255) and byte i should be i % 255.
    for (size_t i = 0; i < samples.size(); i++) samples[i] = uint16_t(i * 257 % 65535);
    // Byte i lands inside sample i / 2, so the expected values need a copy of the samples.
    const std::vector<uint16_t> before = samples;
    uint8_t* const bytes = reinterpret_cast<uint8_t*>(samples.data());
    scaleRow(bytes, bytes, int64_t(samples.size()), ScaleFast<uint16_t>(), streaming);
    for (size_t i = 0; i < samples.size(); i++) ASSERT_EQ(bytes[i], fast(before[i])) << i;
  }
}

// Cases break later rules too, which proves the order: null pointers come with an empty size and
// steps of 0, impossible sizes with steps of 0.
TEST(Scale, ChecksPointersThenSizeThenSteps) {
  // The two conversions differ for both values: 128 gives 0 or 1, and 385 gives 1 or 2.
  const uint16_t src[2] = {128, 385};
  uint8_t dst[2] = {7, 7};
  const struct {
    const uint16_t* src;
    int srcStep;
    uint8_t* dst;
    int dstStep;
    ImageSize size;
    StatusCode status;
  } cases[] = {
      {nullptr, 0, dst, 0, {0, 0}, qimStsNullPtrErr}, {src, 0, nullptr, 0, {0, 0}, qimStsNullPtrErr},
      {src, 0, dst, 0, {0, 1}, qimStsSizeErr},        {src, 0, dst, 0, {-1, 1}, qimStsSizeErr},
      {src, 0, dst, 0, {1, 0}, qimStsSizeErr},        {src, 0, dst, 0, {1, -1}, qimStsSizeErr},
      {src, 0, dst, 1, {1, 2}, qimStsStepErr},        {src, -2, dst, 1, {1, 2}, qimStsStepErr},
      {src, 2, dst, 0, {1, 2}, qimStsStepErr},        {src, 2, dst, -1, {1, 2}, qimStsStepErr},
  };
  for (const auto& c : cases)
    for (const auto scale : {qimiScale_16u8u_C1R, qimiScale_16u8u_C3R})
      EXPECT_EQ(scale(c.src, c.srcStep, c.dst, c.dstStep, c.size, preferAccuracy), c.status);
  EXPECT_EQ(dst[0], 7);
  EXPECT_EQ(qimiScale_16u8u_C1R(src, 1, dst, 1, {2, 1}, preferAccuracy),
            qimStsNoErr);  // steps just have to be positive
  EXPECT_EQ(dst[1], 1);
}

// Runs of samples, and runs of pixels whose alpha stays.
template <class Scale>
static void scalesRows(const Scale& scale, uint8_t (*expected)(typename Scale::Sample)) {
  using Sample = typename Scale::Sample;
  forEachImage(widths, {1}, [&](ImageSize size, Layout layout) {
    const Image<Sample> src(size, layout);
    Image<uint8_t> dst(size, layout), wanted = dst;
    for (int x = 0; x < size.width; x++) wanted.set(x, 0, expected(src.get(x, 0)));
    scaleRow(src.data(), dst.data(), size.width, scale, false);
    EXPECT_TRUE(same(dst, wanted));

    const Image<std::array<Sample, 4>> colour(size, layout);
    Image<std::array<uint8_t, 4>> opaque(size, layout), kept = opaque;
    for (int x = 0; x < size.width; x++) {
      const auto from = colour.get(x, 0);
      kept.set(x, 0, {expected(from[0]), expected(from[1]), expected(from[2]), kept.get(x, 0)[3]});
    }
    scaleRowAC4(colour.data(), opaque.data(), size.width, scale);
    EXPECT_TRUE(same(opaque, kept));
  });
}

TEST(Scale, RowsOfOtherSamples) {
  // The second parameter's type follows from Scale alone, so it picks the right overload of fast
  // and accurate and lets lambdas become function pointers.
  scalesRows(ScaleFast<uint16_t>(), fast);
  scalesRows(ScaleAccurate<uint16_t>(), accurate);
  // Adding 32768 moves -32768 to 0 and 32767 to 65535, where the unsigned formula applies.
  scalesRows(ScaleFast<int16_t>(), [](int16_t v) { return fast(uint16_t(v + 32768)); });
  scalesRows(ScaleAccurate<int16_t>(), [](int16_t v) { return accurate(uint16_t(v + 32768)); });
  scalesRows(ScaleFast<int32_t>(), [](int32_t v) { return fast(uint32_t(v) ^ 1u << 31); });
  scalesRows(ScaleAccurate<int32_t>(), [](int32_t v) { return accurate(uint32_t(v) ^ 1u << 31); });
  // A NaN fails v < 200 and so takes the upper bound. Halves go to the even integer in the default
  // rounding mode: 1 gives 40.5 and then 40, 3 gives 41.5 and then 42.
  scalesRows(ScaleRange32f{-60, 200, 40, 0.5f}, [](float v) {  // from 10 to 140, which NaNs become, too
    return uint8_t(nearbyintf((v < 200 ? v > -60 ? v : -60 : 200) * 0.5f + 40));
  });
}

}  // namespace qim::QIM_CLASS
