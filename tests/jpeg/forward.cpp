/*
 * Checks the forward half of JPEG coding: level shift, 8 x 8 cosine transform, quantisation by
 * 16-bit multipliers, and the making of those multipliers from quantisers in zigzag order. An
 * integer model of the transform has to agree exactly with the library, and is itself held to
 * within 1 of the cosine sum in floating point. The combined call and its separate steps get the
 * same input and have to give the same numbers.
 */
#include "jpeg/forward.h"

#include <cfenv>

#include "jpeg/levels.h"
#include "jpeg/zigzag.h"
#include "tests/jpeg/frame.h"

namespace qim::QIM_CLASS {

// The transform in plain integers, step by step.
static void transform(const Image<uint8_t>& src, int (&out)[8][8]) {
  // z[v][x] is frequency v of column x, scaled by 8 and still without the cosine that
  // rowFactor15() brings in. A flat block of 136 gives a[y] = 8, z[0][x] = 8 * 64 = 512 and
  // out[0][0] = (8 * 512 * 16384 + 2^19) >> 20 = 64.
  int z[8][8];
  for (int x = 0; x < 8; x++) {
    int a[8];
    for (int y = 0; y < 8; y++) a[y] = src.get(x, y) - 128;
    const int s07 = a[0] + a[7], s16 = a[1] + a[6], s25 = a[2] + a[5], s34 = a[3] + a[4];
    const int d07 = a[0] - a[7], d16 = a[1] - a[6], d25 = a[2] - a[5], d34 = a[3] - a[4];
    const int even0 = 8 * (s07 - s34), even1 = 8 * (s16 - s25);
    // high() rounds down, and | 1 then makes the number odd. The test wants equal numbers, not
    // close ones, so neither the | 1 nor the grouping of the sums may be simplified.
    const int t5 = high(16 * (d16 + d25), 23170) | 1, t6 = high(16 * (d16 - d25), 23170);
    const int p4 = 8 * d34 + t6, n4 = 8 * d34 - t6, p7 = 8 * d07 + t5, n7 = 8 * d07 - t5;
    z[0][x] = 8 * (s07 + s34 + s16 + s25);
    z[1][x] = (p7 + high(p4, 13036)) | 1;
    z[2][x] = (even0 + high(even1, 27146)) | 1;
    z[3][x] = n7 - high(n4, 43790);
    z[4][x] = 8 * (s07 + s34 - s16 - s25);
    z[5][x] = high(n7, 43790) + n4;
    z[6][x] = (high(even0, 27146) - even1) | 1;
    z[7][x] = high(p7, 13036) - p4;
  }
  for (int v = 0; v < 8; v++)
    for (int u = 0; u < 8; u++) {
      int sum = 1 << 19;
      for (int x = 0; x < 8; x++) sum += z[v][x] * rowFactor15(v, u, x);
      out[v][u] = sum >> 20;
    }
}

// Blocks of noise, of extremes, of dim noise, and flat ones.
static uint8_t sample(int kind, uint8_t random) {
  switch (kind % 4) {
    case 0: return random;
    case 1: return uint8_t(random % 2 * 255);
    case 2: return random / 8;
    // This wraps at 256: kinds 3, 7 and 31 give 24, 56 and 248, and kind 35 gives 24 again.
    default: return uint8_t(kind * 8);
  }
}

TEST(JpegForward, GivesTheTransformQuantised) {
  for (int kind = 0; kind < 200; kind++)
    for (const Layout& layout : layouts) {
      Image<uint8_t> src({8, 8}, layout);
      Image<int16_t> dst = block<int16_t>(layout), expected = dst;
      Image<uint16_t> table = block<uint16_t>(layout);
      for (int i = 0; i < 64; i++) {
        // Where rows overlap, a later set() changes earlier samples, so the model may read src
        // only after the whole loop.
        src.set(i % 8, i / 8, sample(kind, src.get(i % 8, i / 8)));
        // A third of the tables stay random, a third change nothing, a third give many halves.
        if (kind % 3 == 1) table.set(i, 0, 0x8000);
        if (kind % 3 == 2) table.set(i, 0, uint16_t(0x8000 >> i % 16));
      }
      int coefficients[8][8];
      transform(src, coefficients);
      for (int v = 0; v < 8; v++)
        for (int u = 0; u < 8; u++) {
          const int c = coefficients[v][u];
          double exact = 0;
          for (int y = 0; y < 8; y++)
            for (int x = 0; x < 8; x++) exact += (src.get(x, y) - 128) * basis(v, y) * basis(u, x);
          EXPECT_LE(std::abs(c - exact), 1);
          // Multipliers have 15 fraction bits: 0x8000 stands for 1. Halves go to the even
          // neighbour: with 0x4000, a coefficient of 3 gives 1.5 and then 2, and 5 gives 2.5 and
          // then 2 as well.
          expected.set(8 * v + u, 0, int16_t(std::nearbyint(c * table.get(8 * v + u, 0) / 32768.)));
        }
      EXPECT_EQ(qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(src.data(), src.step(), dst.data(), table.data()), qimStsNoErr);
      ASSERT_TRUE(same(dst, expected)) << "kind " << kind;

      // The same step by step.
      Image<int16_t> steps = block<int16_t>(layout);
      int16_t* const data = steps.data();
      // Each step overwrites data, the memory of steps, so the coefficients have to be compared
      // before they are quantised.
      levelShiftLoad8x8_8u16s(src.data(), src.step(), data);
      dctFwd8x8_16s(data, data);
      for (int i = 0; i < 64; i++) ASSERT_EQ(steps.get(i, 0), coefficients[i / 8][i % 8]) << "kind " << kind;
      quantFwdMul_16s(table.data(), data, data, 64, 15);
      for (int i = 0; i < 64; i++) ASSERT_EQ(steps.get(i, 0), expected.get(i, 0)) << "kind " << kind;
    }
}

TEST(JpegForward, QuantisesAnyNumbers) {
  // The product is divided by 2^scaleFactor. At -65 even a product of 1 goes beyond the limit, at
  // 31 the largest ones still round to 1 or -1, and at 65 nothing but 0 is left.
  for (int scaleFactor : {-65, -1, 0, 1, 2, 15, 16, 31, 65})
    forEachImage({1, 7, 8, 15, 16, 17, 100}, {1}, [scaleFactor](ImageSize size, Layout layout) {
      Image<int16_t> src(size, layout);
      Image<uint16_t> multipliers(size, layout);
      src.set(0, 0, 1);  // the least product, which reaches the limit last
      multipliers.set(0, 0, 1);
      Image<int16_t> dst(size, layout), expected = dst;
      // Has to come before fesetround(), since nearbyint() follows the rounding mode. For the same
      // reason the mode is set back before the next image.
      for (int x = 0; x < size.width; x++) {
        const double scaled = std::ldexp(double(src.get(x, 0)) * multipliers.get(x, 0), -scaleFactor);
        expected.set(x, 0, int16_t(std::nearbyint(std::min(std::max(scaled, -32768.), 32767.))));
      }
      fesetround(FE_UPWARD);  // makes no difference to integers
      quantFwdMul_16s(multipliers.data(), src.data(), dst.data(), size.width, scaleFactor);
      fesetround(FE_TONEAREST);
      EXPECT_TRUE(same(dst, expected)) << "scale factor " << scaleFactor;
    });
}

TEST(JpegForward, TableOfReciprocals) {
  for (const Layout& layout : layouts) {
    Image<uint8_t> raw = block<uint8_t>(layout);
    Image<uint16_t> zigzag = block<uint16_t>(layout), table = zigzag, natural = zigzag, expected = zigzag;
    // Along the diagonals, up and down in turn.
    for (int diagonal = 0, k = 0; diagonal < 15; diagonal++)
      for (int i = 0; i <= diagonal; i++) {
        // Even diagonals run upwards and odd ones downwards: k = 0 to 5 land on places 0, 1, 8,
        // 16, 9 and 2.
        const int row = diagonal % 2 ? i : diagonal - i, column = diagonal - row;
        if (row > 7 || column > 7) continue;
        const int quantiser = k * 4 + 1, place = 8 * row + column;
        raw.set(k, 0, uint8_t(quantiser));
        expected.set(place, 0, uint16_t(std::lround(32768. / quantiser)));
        // Times 257 puts the quantiser into both bytes, at most 253 * 257 = 65021, so that a lost
        // upper byte would show.
        zigzag.set(k, 0, uint16_t(quantiser * 257));
        natural.set(place, 0, uint16_t(quantiser * 257));
        k++;
      }
    EXPECT_EQ(zigzagToNatural_16u(zigzag.data(), table.data()), qimStsNoErr);
    EXPECT_TRUE(same(table, natural));

    const auto init = [&] { return qimiQuantFwdTableInit_JPEG_8u16u(raw.data(), table.data()); };
    EXPECT_EQ(init(), qimStsNoErr);
    EXPECT_TRUE(same(table, expected));
    // Number 5 in zigzag order belongs to place 2. The zero is reported, yet the table has to be
    // complete, with the largest multiplier at that place.
    raw.set(5, 0, 0);
    expected.set(2, 0, 65535);
    EXPECT_EQ(init(), qimStsDivByZero);
    EXPECT_TRUE(same(table, expected));
  }
  uint8_t raw;
  uint16_t table;
  EXPECT_EQ(qimiQuantFwdTableInit_JPEG_8u16u(nullptr, &table), qimStsNullPtrErr);
  EXPECT_EQ(qimiQuantFwdTableInit_JPEG_8u16u(&raw, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(zigzagToNatural_16u(nullptr, &table), qimStsNullPtrErr);
  EXPECT_EQ(zigzagToNatural_16u(&table, nullptr), qimStsNullPtrErr);
}

TEST(JpegForward, RefusesBadArguments) {
  const uint8_t src = 1;
  const uint16_t table = 1;
  int16_t dst = 7;
  EXPECT_EQ(qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(nullptr, 0, &dst, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(&src, 0, nullptr, nullptr), qimStsNullPtrErr);
  // Step and table are both wrong here, and the step is what must be reported. The table's turn
  // comes once the step is positive.
  EXPECT_EQ(qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(&src, 0, &dst, nullptr), qimStsStepErr);
  EXPECT_EQ(qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(&src, -8, &dst, &table), qimStsStepErr);
  EXPECT_EQ(qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(&src, 1, &dst, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(dst, 7);
}

}  // namespace qim::QIM_CLASS
