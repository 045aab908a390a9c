// The forward transform of 8 x 8 blocks, and quantisation: step by step, and all steps in one. All classes give the
// same coefficients, to the last bit.
#pragma once
#include "jpeg/cosines.h"

namespace qim::QIM_CLASS {

struct ForwardFactors {
  // For each vector of rows, two vectors of factors for the coefficients of the frequencies 0 to 3, and two for 4 to 7:
  // one for the left half of a row, one for the right half. In each 16 bytes, two factors belong to one frequency, and
  // to the columns 0 1, 0 1, 2 3, 2 3 of that half.
  alignas(64) int16_t of[blockVectors][2][2][lanes<S16>] = {};
  constexpr ForwardFactors() {
    for (int i = 0; i < blockVectors; i++)
      for (int upper = 0; upper < 2; upper++)
        for (int right = 0; right < 2; right++)
          for (int k = 0; k < lanes<S16>; k++)
            of[i][upper][right][k] =
                rowFactor((i * lanes<S16> + k) / 8, 4 * upper + k % 8 / 2, 4 * right + k % 8 / 4 * 2 + k % 2);
  }
};
inline constexpr ForwardFactors forwardFactors;

// Cosines of even frequency are the same at both ends of a row, those of odd frequency change their sign: so the former
// multiply sums of two samples, the latter differences.
constexpr int otherEnd(int k) { return k ^ 7; }
inline S16 forwardRows(S16 row, const int16_t (&factors)[2][2][lanes<S16>]) {
  const S16 mirrored = lanes<S16> == 8 ? reverse(row) : shuffle<otherEnd>(row, row);  // reverse() is fast in SSE3, too
  const S32 sums = (S32)(row + mirrored), differences = (S32)(row - mirrored);
  // Of the sums s0 to s3 and the differences d0 to d3, left is s0 s1 d0 d1 s2 s3 d2 d3, and right s3 s2 -d3 -d2 s1 s0
  // -d1 -d0. So the first pairs of both hold all that frequency 0 or 4 needs, the second pairs all for 1 or 5.
  const S16 left = (S16)interleaveLow(sums, differences), right = (S16)interleaveHigh(sums, differences);
  const auto coefficients = [&](int upper) {
    const S32 sum = mulAddPairs(left, load<S16>(factors[upper][0])) + mulAddPairs(right, load<S16>(factors[upper][1]));
    return (sum + (1 << 19)) >> 20;  // 2^4 is from the columns, 2^16 from the factors
  };
  return clampBlocksToS16(coefficients(0), coefficients(1));
}

// Subtracts the level from the samples and transforms their columns, side by side. z[v] is row v of the result, 16
// times as large as it should be, and without the cosine that rowFactor() includes. mulHigh() rounds down: `| 1` makes
// up for that on average.
template <class Row>
inline void forwardColumns(Row row, int16_t level, S16x8 (&z)[8]) {
  S16x8 sum[4], difference[4];
  for (int y = 0; y < 4; y++) {
    const S16x8 a = row(y), b = row(7 - y);
    sum[y] = a + b;
    difference[y] = a - b;
  }

  const auto times8Cos4 = [](S16x8 x) { return mulHigh(16 * x, broadcast<S16x8>(23170)); };  // 2^15 cos(4 pi / 16)
  const auto timesTan3 = [](S16x8 x) { return x + mulHigh(x, broadcast<S16x8>(tan3)); };
  const S16x8 sum12 = times8Cos4(difference[1] + difference[2]) | 1;
  const S16x8 difference12 = times8Cos4(difference[1] - difference[2]);
  const S16x8 a = 8 * difference[0] + sum12, b = 8 * difference[0] - sum12;
  const S16x8 c = 8 * difference[3] + difference12, d = 8 * difference[3] - difference12;
  z[1] = (a + mulHigh(c, broadcast<S16x8>(tan1))) | 1;
  z[7] = mulHigh(a, broadcast<S16x8>(tan1)) - c;
  z[3] = b - timesTan3(d);
  z[5] = timesTan3(b) + d;

  const S16x8 outer = 8 * (sum[0] + sum[3]), inner = 8 * (sum[1] + sum[2]);
  z[0] = outer + inner - int16_t(8 * 8 * level);  // all other results are made of differences, where it cancels out
  z[4] = outer - inner;
  const S16x8 even0 = 8 * (sum[0] - sum[3]), even1 = 8 * (sum[1] - sum[2]);
  z[2] = (even0 + mulHigh(even1, broadcast<S16x8>(tan2))) | 1;
  z[6] = (mulHigh(even0, broadcast<S16x8>(tan2)) - even1) | 1;
}

// Transforms the samples of row(0) to row(7), which lie no further than 128 from the level. The coefficients lie
// between -1024 and 1024.
template <class Row>
QIM_INLINE inline void forwardDct(Row row, int16_t level, Block8x8& coefficients) {
  S16x8 z[8];
  forwardColumns(row, level, z);
  unroll<blockVectors>([&](auto i) QIM_INLINE {
    S16 rows;
    if constexpr (blockVectors == 4) rows = join(z[2 * i], z[2 * i + 1]);
    else rows = z[i];
    coefficients[i] = forwardRows(rows, forwardFactors.of[i]);
  });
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
  // Products get 16 more bits, which makes every shift positive. Scale factors beyond -15 and 32 give what these give:
  // nothing but 0 and the limits of the results.
  const int shift = min(max(scaleFactor, -15), 32) + 16;
  const int64_t belowHalf = (int64_t(1) << (shift - 1)) - 1;
  for (int64_t i = 0; i < count; i++) {
    const int64_t product = int64_t(load<int16_t>(src + i)) * load<uint16_t>(multipliers + i) * (1 << 16);
    const int64_t rounded = (product + belowHalf + (product >> shift & 1)) >> shift;
    store(dst + i, int16_t(min(max(rounded, int64_t(INT16_MIN)), int64_t(INT16_MAX))));
  }
}

// The same for a scale factor of 15 and coefficients between -2^14 and 2^14, for which 16 bits are enough.
inline S16 quantise(S16 coefficients, S16 multipliers) {
  const S16 twice = 2 * coefficients;
  // mulHigh() takes multipliers from 2^15 on as 2^16 less than they are.
  const S16 whole = mulHigh(twice, multipliers) + (twice & (multipliers >> 15));
  // The lower halves of the products, less a half. They are even, so that adding 1 can't overflow.
  const S16 beyondHalf = (S16)((U16)twice * (U16)multipliers) ^ INT16_MIN;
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
