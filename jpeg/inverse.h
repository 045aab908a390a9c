// Dequantisation, and the inverse transform of 8 x 8 blocks: step by step, and all steps in one. Every step is exact,
// in all classes: what overflows in blocks that no picture gives wraps or is clamped, as the step says.
#pragma once
#include "jpeg/cosines.h"
#include "jpeg/levels.h"

namespace qim::QIM_CLASS {

struct InverseFactors {
  // The factors of each vector of rows, as mulAddPairs() takes them: for the four samples on the left, and the
  // coefficients 0 and 2, 4 and 6, 1 and 3, 5 and 7.
  alignas(64) int16_t of[blockVectors][4][lanes<S16>] = {};
  // Added to each row before its lowest 11 bits are cut off. Row 0 goes into all samples. It brings along the half that
  // rounds the columns' results: 32 of 64.
  alignas(64) int32_t rounders[blockVectors][lanes<S32>] = {};
  constexpr InverseFactors() {
    constexpr int32_t rounderOf[8] = {65536, 2901, 2260, 1704, 1024, 455, 512, 373};
    for (int v = 0; v < blockVectors; v++) {
      for (int pair = 0; pair < 4; pair++)
        for (int k = 0; k < lanes<S16>; k++)
          of[v][pair][k] = rowFactor(v, pair % 2 * 4 + pair / 2 + k % 2 * 2, k % 8 / 2);
      for (int k = 0; k < lanes<S32>; k++) rounders[v][k] = rounderOf[k < 4 ? v : rowBeside(v)];
    }
  }
};
inline constexpr InverseFactors inverseFactors;

// Cosines of even frequency are the same at both ends of a row, those of odd frequency change their sign. Sums wrap.
constexpr int evensFirst(int k) { return (k & ~3) | (k & 1) << 1 | (k & 2) >> 1; }  // 0 2 1 3, 4 6 5 7
constexpr int rightReversed(int k) { return k & 4 ? k ^ 3 : k; }
inline S16 inverseRows(S16 coefficients, const int16_t (&factors)[4][lanes<S16>], U32 rounder) {
  const S32 pairs = (S32)shuffle<evensFirst>(coefficients, coefficients);
  const auto product = [&](S32 pair, int i) { return (U32)mulAddPairs((S16)pair, load<S16>(factors[i])); };
  const U32 even = rounder + product(spread<0>(pairs), 0) + product(spread<2>(pairs), 1);
  const U32 odd = product(spread<1>(pairs), 2) + product(spread<3>(pairs), 3);
  const S16 samples = clampBlocksToS16((S32)(even + odd) >> 11, (S32)(even - odd) >> 11);
  return shuffle<rightReversed>(samples, samples);
}

// Transforms the columns, side by side, in place. Every sum is clamped.
inline void inverseColumns(S16x8 (&r)[8]) {
  const auto add = [](S16x8 a, S16x8 b) { return addClamped(a, b); };
  const auto sub = [](S16x8 a, S16x8 b) { return subClamped(a, b); };
  const auto times = [](S16x8 x, int16_t factor) { return mulHigh(x, broadcast<S16x8>(factor)); };
  const auto timesWhole = [=](S16x8 x, int16_t factor) { return add(x, times(x, factor)); };

  const S16x8 sum17 = add(r[1], times(r[7], tan1)), difference17 = sub(times(r[1], tan1), r[7]);
  const S16x8 sum35 = add(timesWhole(r[5], tan3), r[3]), difference35 = sub(r[5], timesWhole(r[3], tan3));
  const S16x8 u = sub(sum17, sum35), w = sub(difference17, difference35);
  const S16x8 odd[4] = {add(sum35, sum17), timesWhole(add(u, w), cos4), timesWhole(sub(u, w), cos4),
                        add(difference17, difference35)};

  const S16x8 sum26 = add(r[2], times(r[6], tan2)), difference26 = sub(times(r[2], tan2), r[6]);
  const S16x8 sum04 = add(r[4], r[0]), difference04 = sub(r[0], r[4]);
  const S16x8 even[4] = {add(sum04, sum26), add(difference04, difference26), sub(difference04, difference26),
                         sub(sum04, sum26)};
  for (int y = 0; y < 4; y++) {
    r[y] = add(even[y], odd[y]) >> 6;
    r[7 - y] = sub(even[y], odd[y]) >> 6;
  }
}

// Transforms a block to eight rows of samples about zero, and leaves its own rows in another order.
QIM_INLINE inline void inverseDct(Block8x8& coefficients, S16x8 (&samples)[8]) {
  pairRows(coefficients);
  unroll<blockVectors>([&](auto v) QIM_INLINE {
    const S16 rows = inverseRows(coefficients[v], inverseFactors.of[v], load<U32>(inverseFactors.rounders[v]));
    if constexpr (blockVectors == 4) {
      samples[v] = lowHalf(rows);
      samples[rowBeside(v)] = highHalf(rows);
    } else {
      samples[v] = rows;
    }
  });
  inverseColumns(samples);
}

// The transform by itself, of rows and columns. dst may be src.
inline void idctRows8x8_16s(const int16_t* src, int16_t* dst) {
  Block8x8 coefficients;
  for (int i = 0; i < blockVectors; i++) coefficients[i] = load<S16>(src + i * lanes<S16>);
  S16x8 samples[8];
  inverseDct(coefficients, samples);
  for (int y = 0; y < 8; y++) store(dst + 8 * y, samples[y]);
}

// The transform to rows of an image, with a level added to the samples, and limits for them.
inline StatusCode qimiDCT8x8Inv_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStep, int16_t level, uint8_t low,
                                          uint8_t high) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (dstStep <= 0) return qimStsStepErr;
  int16_t samples[64];
  idctRows8x8_16s(src, samples);
  storeShift128Clamp_16s8u(samples, dst, dstStep, level, low, high);
  return qimStsNoErr;
}

// Dequantisation by itself. Products wrap.
inline void dequantise(const int16_t* src, const uint16_t* quantisers, Block8x8& coefficients) {
  for (int i = 0; i < blockVectors; i++)
    coefficients[i] = (S16)(load<U16>(src + i * lanes<S16>) * load<U16>(quantisers + i * lanes<S16>));
}
inline void dequant8x8_16s(const int16_t* src, int16_t* dst, const uint16_t* quantisers) {
  Block8x8 coefficients;
  dequantise(src, quantisers, coefficients);
  storeBlock8x8(dst, coefficients);
}
inline void dequant8x8InPlace_16s(int16_t* block, const uint16_t* quantisers) {
  dequant8x8_16s(block, block, quantisers);
}

// Dequantisation, transform and level shift.
QIM_INLINE inline void dctQuantInv8x8Fused_16s8u(const int16_t* src, uint8_t* dst, ptrdiff_t step,
                                                 const uint16_t* quantisers) {
  Block8x8 coefficients;
  dequantise(src, quantisers, coefficients);
  S16x8 samples[8];
  inverseDct(coefficients, samples);
  for (int y = 0; y < 8; y += 2) {
    const F64x2 rows = (F64x2)clampToU8(samples[y] + 128, samples[y + 1] + 128);  // eight bytes in each lane
    store(dst + y * step, rows[0]);
    store(dst + (y + 1) * step, rows[1]);
  }
}

}  // namespace qim::QIM_CLASS
