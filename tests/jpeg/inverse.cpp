/*
 * Checks the way back from quantised coefficients to samples: multiply by the table, transform,
 * add a level and clamp to bytes. An integer model does the rows first and then the columns, and
 * the library has to match it exactly, both in one call and step by step. Small coefficients are
 * also compared with the cosine sum, while large ones show where numbers wrap and where they are
 * clamped.
 */
#include "jpeg/inverse.h"

#include <algorithm>

#include "tests/jpeg/frame.h"

namespace qim::QIM_CLASS {

static int clamped(int64_t x) { return int(std::min<int64_t>(std::max<int64_t>(x, -32768), 32767)); }

// The transform in plain integers, step by step. Sums of the rows wrap, and those of the columns are clamped.
static void transform(const int16_t (&coefficients)[8][8], int (&out)[8][8]) {
  // Added to the sums of row v before the shift by 11. That of row 0 becomes 65536 >> 11 = 32,
  // half of the 64 that the columns' last shift divides by. A lone first coefficient of 64 gives
  // (64 * 16384 + 65536) >> 11 = 544 in row 0, and samples of 544 >> 6 = 8.
  constexpr int rounders[8] = {65536, 2901, 2260, 1704, 1024, 455, 512, 373};
  int rows[8][8];
  for (int v = 0; v < 8; v++)
    for (int x = 0; x < 8; x++) {
      int64_t sum = rounders[v];
      for (int u = 0; u < 8; u++) sum += coefficients[v][u] * rowFactor15(v, u, x);
      // The way through uint32_t keeps the low 32 bits, so a sum of 2^31 turns negative. The shift
      // can leave 21 bits, hence the clamp to 16.
      rows[v][x] = clamped(int32_t(uint32_t(sum)) >> 11);
    }
  for (int x = 0; x < 8; x++) {
    int r[8];
    for (int v = 0; v < 8; v++) r[v] = rows[v][x];
    const auto times = [](int a, int factor) {
      // A factor of 32768 or more doesn't fit in a signed 16-bit number, so 65536 is taken off and
      // a is added back: 100 times 46341 is 100 + high(100, -19195) = 100 - 30 = 70.
      return factor < 32768 ? high(a, factor) : clamped(a + high(a, factor - 65536));
    };
    const int tan1 = 13036, tan2 = 27146, tan3 = 43790, cos4 = 46341;
    // The sums are clamped one by one, so regrouping them would change the results for large
    // coefficients.
    const int p17 = clamped(r[1] + times(r[7], tan1)), m17 = clamped(times(r[1], tan1) - r[7]);
    const int p35 = clamped(times(r[5], tan3) + r[3]), m35 = clamped(r[5] - times(r[3], tan3));
    const int u = clamped(p17 - p35), w = clamped(m17 - m35);
    const int odd[4] = {clamped(p35 + p17), times(clamped(u + w), cos4), times(clamped(u - w), cos4),
                        clamped(m17 + m35)};
    const int p26 = clamped(r[2] + times(r[6], tan2)), m26 = clamped(times(r[2], tan2) - r[6]);
    const int p04 = clamped(r[0] + r[4]), m04 = clamped(r[0] - r[4]);
    const int even[4] = {clamped(p04 + p26), clamped(m04 + m26), clamped(m04 - m26), clamped(p04 - p26)};
    for (int y = 0; y < 4; y++) {
      out[y][x] = clamped(even[y] + odd[y]) >> 6;
      out[7 - y][x] = clamped(even[y] - odd[y]) >> 6;
    }
  }
}

TEST(JpegInverse, GivesTheSamples) {
  for (const Layout& layout : layouts) {
    Image<int16_t> src = block<int16_t>(layout), steps = src;
    Image<uint16_t> table = block<uint16_t>(layout);
    Image<uint8_t> dst({8, 8}, layout), expected = dst;
    int16_t* const data = steps.data();
    // So many blocks that some of them tell each rounder from the next number.
    for (int kind = 0; kind < 6000; kind++) {
      // Coefficients as pictures have them, some that are so large that sums are clamped, and any.
      const int range = kind % 3 == 0 ? 64 : kind % 3 == 1 ? 4096 : 32768;
      int16_t coefficients[8][8];
      for (int i = 0; i < 64; i++) {
        src.set(i, 0, int16_t(randomNumber() * (range >> i % 4)));
        table.set(i, 0, uint16_t(randomBits() >> (range == 32768 ? 8 : 22)));  // 16 bits or 2
        // The product fits in an int, but only its low 16 bits are kept: 300 * 300 = 90000 becomes
        // 24464.
        coefficients[i / 8][i % 8] = int16_t(src.get(i, 0) * table.get(i, 0));
      }
      int samples[8][8];
      transform(coefficients, samples);
      for (int y = 0; y < 8; y++)
        for (int x = 0; x < 8; x++) {
          // The cosine sum neither wraps nor clamps, so only the small range can be held against
          // it.
          if (range == 64) {
            double exact = 0;
            for (int v = 0; v < 8; v++)
              for (int u = 0; u < 8; u++) exact += coefficients[v][u] * basis(v, y) * basis(u, x);
            EXPECT_LE(std::abs(samples[y][x] - exact), 1);
          }
          expected.set(x, y, uint8_t(std::min(std::max(samples[y][x] + 128, 0), 255)));
        }
      EXPECT_EQ(qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(src.data(), dst.data(), dst.step(), table.data()), qimStsNoErr);
      ASSERT_TRUE(same(dst, expected)) << "kind " << kind;

      // The same step by step, with another level and limits.
      dequant8x8_16s(src.data(), data, table.data());
      for (int y = 0; y < 8; y++)
        for (int x = 0; x < 8; x++) expected.set(x, y, uint8_t(std::min(std::max(samples[y][x] + 100, 16), 235)));
      EXPECT_EQ(qimiDCT8x8Inv_16s8u_C1R(data, dst.data(), dst.step(), 100, 16, 235), qimStsNoErr);
      ASSERT_TRUE(same(dst, expected)) << "kind " << kind;
      // Overwrites the coefficients that the call above still needs, so it comes last. It has to
      // give the result of both passes, before a level is added.
      idctRows8x8_16s(data, data);
      for (int i = 0; i < 64; i++) ASSERT_EQ(steps.get(i, 0), samples[i / 8][i % 8]) << "kind " << kind;
    }
  }
}

TEST(JpegInverse, Dequantises) {
  int16_t block[64] = {-32768, -129, -128, 5};
  const uint16_t quantisers[64] = {2, 3, 1000};
  // Products keep their low 16 bits: -65536 becomes 0 and -128000 becomes 3072. Quantisers that
  // aren't listed are 0, which clears block[3].
  dequant8x8InPlace_16s(block, quantisers);
  EXPECT_EQ(block[0], 0);
  EXPECT_EQ(block[1], -387);
  EXPECT_EQ(block[2], int16_t(-128000));
  EXPECT_EQ(block[3], 0);
}

TEST(JpegInverse, RefusesBadArguments) {
  const int16_t src = 1;
  const uint16_t table = 1;
  uint8_t dst = 7;
  EXPECT_EQ(qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(nullptr, &dst, 0, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(&src, nullptr, 0, nullptr), qimStsNullPtrErr);
  // With step and table both wrong, the step must be reported.
  EXPECT_EQ(qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(&src, &dst, 0, nullptr), qimStsStepErr);
  EXPECT_EQ(qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(&src, &dst, -8, &table), qimStsStepErr);
  EXPECT_EQ(qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(&src, &dst, 1, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiDCT8x8Inv_16s8u_C1R(nullptr, &dst, 0, 128, 0, 255), qimStsNullPtrErr);
  EXPECT_EQ(qimiDCT8x8Inv_16s8u_C1R(&src, nullptr, 0, 128, 0, 255), qimStsNullPtrErr);
  for (int step : {0, -8}) EXPECT_EQ(qimiDCT8x8Inv_16s8u_C1R(&src, &dst, step, 128, 0, 255), qimStsStepErr);
  EXPECT_EQ(dst, 7);
}

}  // namespace qim::QIM_CLASS
