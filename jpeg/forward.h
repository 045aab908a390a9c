// The forward transform of 8 x 8 blocks, and quantisation: step by step, and all steps in one. Every step is exact, in
// all classes.
#pragma once
#include "jpeg/cosines.h"
#include "signal/divide.h"

namespace qim::QIM_CLASS {

struct ForwardFactors {
  // The factors of each vector of rows, as mulAddPairs() takes them: for the coefficients of the frequencies 0 to 3 or
  // 4 to 7, and for the samples of the left or of the right half of a row. Each 16 bytes are for the columns 0 1 0 1 2
  // 3 2 3 of that half.
  alignas(64) int16_t of[blockVectors][2][2][lanes<S16>] = {};
  constexpr ForwardFactors() {
    for (int v = 0; v < blockVectors; v++)
      for (int upper = 0; upper < 2; upper++)
        for (int right = 0; right < 2; right++)
          for (int k = 0; k < lanes<S16>; k++)
            of[v][upper][right][k] = rowFactor(v, 4 * upper + k % 8 / 2, 4 * right + k % 8 / 4 * 2 + k % 2);
  }
};
inline constexpr ForwardFactors forwardFactors;

// Cosines of even frequency are the same at both ends of a row, those of odd frequency change their sign: so the former
// multiply sums of two samples, the latter differences.
constexpr int otherEnd(int k) { return k ^ 7; }
inline S16 forwardRows(S16 row, const int16_t (&factors)[2][2][lanes<S16>]) {
  const S16 mirrored = lanes<S16> == 8 ? reverse(row) : shuffle<otherEnd>(row, row);
  const S32 sums = (S32)(row + mirrored), differences = (S32)(row - mirrored);
  const S16 left = (S16)interleaveLow(sums, differences), right = (S16)interleaveHigh(sums, differences);
  const auto coefficients = [&](int upper) {
    const S32 sum = mulAddPairs(left, load<S16>(factors[upper][0])) + mulAddPairs(right, load<S16>(factors[upper][1]));
    return (sum + (1 << 19)) >> 20;  // 2^4 is from the columns, 2^16 from the factors, which are twice the transform's
  };
  return clampBlocksToS16(coefficients(0), coefficients(1));
}

// Transforms the columns of samples less the level, side by side: z[v] is row v of the result. It is 16 times as large
// as the transform's, and still to be multiplied by the row's cosine. mulHigh() rounds down; the lowest bits that are
// set make up for it.
template <class Row>
inline void forwardColumns(Row row, int16_t level, S16x8 (&z)[8]) {
  S16x8 sum[4], difference[4];
  for (int y = 0; y < 4; y++) {
    const S16x8 a = row(y), b = row(7 - y);
    sum[y] = a + b;
    difference[y] = a - b;
  }
  const S16x8 outer = 8 * (sum[0] + sum[3]), inner = 8 * (sum[1] + sum[2]);
  z[0] = outer + inner - int16_t(8 * 8 * level);  // all other results are made of differences, where it cancels out
  z[4] = outer - inner;
  const S16x8 even0 = 8 * (sum[0] - sum[3]), even1 = 8 * (sum[1] - sum[2]);
  z[2] = (even0 + mulHigh(even1, broadcast<S16x8>(tan2))) | 1;
  z[6] = (mulHigh(even0, broadcast<S16x8>(tan2)) - even1) | 1;

  const auto times8Cos4 = [](S16x8 x) { return mulHigh(16 * x, broadcast<S16x8>(23170)); };  // 2^15 cos(4 pi / 16)
  const auto timesTan3 = [](S16x8 x) { return x + mulHigh(x, broadcast<S16x8>(tan3)); };
  const S16x8 across = times8Cos4(difference[1] + difference[2]) | 1, along = times8Cos4(difference[1] - difference[2]);
  const S16x8 a = 8 * difference[0] + across, b = 8 * difference[0] - across;
  const S16x8 c = 8 * difference[3] + along, d = 8 * difference[3] - along;
  z[1] = (a + mulHigh(c, broadcast<S16x8>(tan1))) | 1;
  z[7] = mulHigh(a, broadcast<S16x8>(tan1)) - c;
  z[3] = b - timesTan3(d);
  z[5] = timesTan3(b) + d;
}

// Transforms the samples of row(0) to row(7), which lie no further than 128 from the level. The coefficients lie
// between -1024 and 1024.
template <class Row>
QIM_INLINE inline void forwardDct(Row row, int16_t level, Block8x8& coefficients) {
  S16x8 z[8];
  forwardColumns(row, level, z);
  unroll<blockVectors>([&](auto v) QIM_INLINE {
    S16 rows;
    if constexpr (blockVectors == 4) rows = join(z[v], z[rowBeside(v)]);
    else rows = z[v];
    coefficients[v] = forwardRows(rows, forwardFactors.of[v]);
  });
  orderRows(coefficients);
}

// The transform by itself, of samples from -128 to 127. dst may be src.
inline void dctFwd8x8_16s(const int16_t* src, int16_t* dst) {
  Block8x8 coefficients;
  forwardDct([=](int y) { return load<S16x8>(src + 8 * y); }, 0, coefficients);
  storeBlock8x8(dst, coefficients);
}

// Quantisation by itself: src[i] * multipliers[i] * 2^-scaleFactor, rounded to nearest, halves to even, and clamped.
// dst may be src.
inline void quantFwdMul_16s(const uint16_t* multipliers, const int16_t* src, int16_t* dst, int32_t count,
                            int32_t scaleFactor) {
  const Scaling<int16_t, double> scaled(scaleFactor);
  for (int64_t i = 0; i < count; i++)
    store(dst + i, scaled(double(load<int16_t>(src + i)) * load<uint16_t>(multipliers + i)));
}

// The same for a scale factor of 15 and coefficients between -2^14 and 2^14, for which 16 bits are enough.
inline S16 quantise(S16 coefficients, S16 multipliers) {
  const S16 twice = 2 * coefficients;
  // mulHigh() takes multipliers from 2^15 on as 2^16 less than they are.
  const S16 whole = mulHigh(twice, multipliers) + (twice & (multipliers >> 15));
  const S16 fraction = (S16)((U16)twice * (U16)multipliers), beyondHalf = fraction ^ INT16_MIN;
  return whole - (beyondHalf + (whole & 1) > 0);  // a comparison gives -1 where it is true
}

// Level shift, transform and quantisation, by reciprocals of the quantisers times 2^15.
QIM_INLINE inline void dctQuantFwd8x8Fused_8u16s(const uint8_t* src, ptrdiff_t step, int16_t* dst,
                                                 const uint16_t* reciprocals) {
  Block8x8 coefficients;
  forwardDct([=](int y) { return loadAs<S16x8, uint8_t>(src + y * step); }, 128, coefficients);
  for (int i = 0; i < blockVectors; i++)
    coefficients[i] = quantise(coefficients[i], load<S16>(reciprocals + i * lanes<S16>));
  storeBlock8x8(dst, coefficients);
}

}  // namespace qim::QIM_CLASS
