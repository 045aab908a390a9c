/*
 * Checks the conversions between bytes and 16-bit numbers: plain widening, taking off or adding a
 * level, and clamping to limits on the way back to bytes. Expected values are mostly written out,
 * with inputs on both sides of the points where clamping starts. The last test makes sure that
 * lengths count as unsigned.
 */
#include "jpeg/levels.h"

#include "tests/frame.h"

namespace qim::QIM_CLASS {

TEST(JpegLevels, ConvertSamples) {
  forEachImage({1, 8, 33}, {1, 8}, [](ImageSize size, Layout layout) {
    const Image<uint8_t> src(size, layout);
    Image<uint16_t> dst(size, layout.other()), expected = dst;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) expected.set(x, y, src.get(x, y));
    const StatusCode status = qimiConvert_8u16u_C1R(src.data(), src.step(), dst.data(), dst.step(), size);
    EXPECT_EQ(status, layout.upwards ? qimStsStepErr : qimStsNoErr);
    if (!layout.upwards) {
      EXPECT_TRUE(same(dst, expected));
    }
  });
  uint8_t byte = 0;
  uint16_t word = 7;
  // Steps and size are zero as well, but the null pointer must be reported first. In the loop
  // below, the size comes before the step.
  EXPECT_EQ(qimiConvert_8u16u_C1R(nullptr, 0, &word, 0, {0, 0}), qimStsNullPtrErr);
  EXPECT_EQ(qimiConvert_8u16u_C1R(&byte, 0, nullptr, 0, {0, 0}), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes) EXPECT_EQ(qimiConvert_8u16u_C1R(&byte, 0, &word, 0, size), qimStsSizeErr);
  for (int step : {0, -2}) {
    EXPECT_EQ(qimiConvert_8u16u_C1R(&byte, step, &word, 2, {1, 1}), qimStsStepErr);
    EXPECT_EQ(qimiConvert_8u16u_C1R(&byte, 1, &word, step, {1, 1}), qimStsStepErr);
  }
  EXPECT_EQ(word, 7);
}

TEST(JpegLevels, Shift) {
  const std::vector<uint8_t> samples = {0, 128, 255};
  std::vector<int16_t> shifted(3);
  levelShiftVec_8u16s(samples.data(), shifted.data(), 3);
  EXPECT_EQ(shifted, (std::vector<int16_t>{-128, 0, 127}));

  int16_t values[64] = {-32768, -129, -128, 0, 127, 128, 32767, 1};
  std::vector<uint8_t> row(8), expected = {0, 0, 0, 128, 255, 255, 255, 129};
  // 32767 + 128 exceeds 16 bits and must still end at 255, not wrap round to 0.
  levelShiftVec_16s8u(values, row.data(), 8);
  EXPECT_EQ(row, expected);
  std::vector<uint8_t> rows(8 * 10, 7);
  levelShiftStore8x8_16s8u(values, rows.data(), 10);
  EXPECT_EQ(std::vector<uint8_t>(rows.begin(), rows.begin() + 8), expected);
  EXPECT_EQ(rows[8], 7);
  // Index 77 = 7 * 10 + 7 is the last sample of the last row, while index 8 lies in the gap
  // between rows.
  EXPECT_EQ(rows[77], 128);
  // Level and lower limit count by their low 16 bits, as 128 and -5. Limits of -5 and 300 lie
  // outside a byte, so the results still end at 0 and 255.
  storeShift128Clamp_16s8u(values, rows.data(), 10, 65536 + 128, 65536 - 5, 300);
  EXPECT_EQ(std::vector<uint8_t>(rows.begin(), rows.begin() + 8), expected);
  storeShift128Clamp_16s8u(values, rows.data(), 10, 128, 235, 16);
  EXPECT_EQ(rows[0], 16);  // of limits that are the wrong way round, the upper one counts
  storeShift128Clamp_16s8u(values, rows.data(), 10, 128, 16, 235);
  EXPECT_EQ(rows[0], 16);
  EXPECT_EQ(rows[5], 235);
  EXPECT_EQ(rows[7], 129);

  int16_t block[64];
  // Reads what the last store left in rows: 235 - 16 = 219 and 128 - 16 = 112.
  loadAddLevel8x8_8u16s(rows.data(), 10, block, -16);
  EXPECT_EQ(block[5], 219);
  EXPECT_EQ(block[63], 112);
}

// Lengths have no sign: one of 2^31 leads beyond the samples that exist, and so to the forbidden page.
TEST(JpegLevelsDeathTest, ShiftBeyond31Bits) {
  const Image<uint8_t> samples({64, 1}, {});
  const Image<int16_t> numbers({64, 1}, {});
  // As a signed int this length would be negative, and a loop up to it could end at once without
  // touching anything.
  EXPECT_DEATH(levelShiftVec_8u16s(samples.data(), numbers.data(), 1u << 31), "");
  EXPECT_DEATH(levelShiftVec_16s8u(numbers.data(), samples.data(), 1u << 31), "");
}

}  // namespace qim::QIM_CLASS
