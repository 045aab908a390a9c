// The forward transform of 8 x 8 blocks, with quantisation. Every step is exact, in all classes.
#pragma once
#include "jpeg/cosines.h"

namespace qim::QIM_CLASS {

// For each vector of rows the operands of mulAddPairs(): for the coefficients u = 0 ... 3 or 4 ... 7, and samples of
// the left or of the right half. Each 16 bytes hold the places 0 1 0 1 2 3 2 3.
struct ForwardFactors {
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

// Cosines of even frequency are the same at both ends of a row, those of odd frequency change their sign: so the ones
// multiply sums, the others differences.
constexpr int otherEnd(int k) { return k ^ 7; }
inline S16 transformRows(S16 row, const int16_t (&factors)[2][2][lanes<S16>]) {
  const S16 mirrored = lanes<S16> == 8 ? reverse(row) : shuffle<otherEnd>(row, row);
  const S32 sums = (S32)(row + mirrored), differences = (S32)(row - mirrored);
  const S16 left = (S16)interleaveLow(sums, differences), right = (S16)interleaveHigh(sums, differences);
  const auto coefficients = [&](int upper) {
    const S32 sum = mulAddPairs(left, load<S16>(factors[upper][0])) + mulAddPairs(right, load<S16>(factors[upper][1]));
    return (sum + (1 << 19)) >> 20;
  };
  return clampBlocksToS16(coefficients(0), coefficients(1));
}

// The columns, side by side: 16 times as large as the transform's, over the cosine that comes in with the rows. That
// some of their lowest bits are set makes up for what mulHigh() cuts off.
inline void transformColumns(const uint8_t* src, ptrdiff_t step, S16x8 (&z)[8]) {
  S16x8 sum[4], difference[4];
  for (int y = 0; y < 4; y++) {
    const auto a = loadAs<S16x8, uint8_t>(src + y * step), b = loadAs<S16x8, uint8_t>(src + (7 - y) * step);
    sum[y] = a + b;
    difference[y] = a - b;
  }
  const S16x8 outer = 8 * (sum[0] + sum[3]), inner = 8 * (sum[1] + sum[2]);
  z[0] = outer + inner - 8 * 8 * 128;  // the level shift: all else is made of differences
  z[4] = outer - inner;
  const S16x8 even0 = 8 * (sum[0] - sum[3]), even1 = 8 * (sum[1] - sum[2]);
  z[2] = (even0 + mulHigh(even1, broadcast<S16x8>(tan2))) | 1;
  z[6] = (mulHigh(even0, broadcast<S16x8>(tan2)) - even1) | 1;

  const auto times8Cos4 = [](S16x8 x) { return mulHigh(16 * x, broadcast<S16x8>(23170)); };
  const auto timesTan3 = [](S16x8 x) { return x + mulHigh(x, broadcast<S16x8>(tan3)); };
  const S16x8 across = times8Cos4(difference[1] + difference[2]) | 1, along = times8Cos4(difference[1] - difference[2]);
  const S16x8 a = 8 * difference[0] + across, b = 8 * difference[0] - across;
  const S16x8 c = 8 * difference[3] + along, d = 8 * difference[3] - along;
  z[1] = (a + mulHigh(c, broadcast<S16x8>(tan1))) | 1;
  z[7] = mulHigh(a, broadcast<S16x8>(tan1)) - c;
  z[3] = b - timesTan3(d);
  z[5] = timesTan3(b) + d;
}

// Coefficients between -2^14 and 2^14 times reciprocals, which have 15 bits behind the point and no sign. Rounded to
// nearest, halves to even.
inline S16 quantise(S16 coefficients, S16 reciprocals) {
  const S16 twice = 2 * coefficients;
  const S16 whole = mulHigh(twice, reciprocals) + (twice & (reciprocals >> 15));
  const S16 fraction = (S16)((U16)twice * (U16)reciprocals);
  return whole - ((fraction ^ INT16_MIN) + (whole & 1) > 0);
}

QIM_INLINE inline void transformAndQuantise(const uint8_t* src, ptrdiff_t step, int16_t* dst,
                                            const uint16_t* reciprocals) {
  S16x8 z[8];
  transformColumns(src, step, z);
  Block rows;
  unroll<blockVectors>([&](auto v) QIM_INLINE {
    if constexpr (blockVectors == 4) rows[v] = join(z[v], z[rowBeside(v)]);
    else rows[v] = z[v];
    rows[v] = transformRows(rows[v], forwardFactors.of[v]);
  });
  orderRows(rows);
  for (int i = 0; i < blockVectors; i++)
    store(dst + i * lanes<S16>, quantise(rows[i], load<S16>(reciprocals + i * lanes<S16>)));
}

}  // namespace qim::QIM_CLASS
