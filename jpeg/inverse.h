// Dequantisation, and the inverse transform of 8 x 8 blocks: step by step, and all steps in one. All classes give
// the same samples, also of blocks that no picture gives: what overflows there wraps or is clamped, as each step says.
#pragma once
#include "jpeg/cosines.h"
#include "jpeg/levels.h"

namespace qim::QIM_CLASS {

struct InverseFactors {
  // For each vector of rows, a vector of factors for the coefficients 0 and 2, one for 1 and 3, for 4 and 6, and for 5
  // and 7. In each 16 bytes, two factors belong to one of the four samples on the left.
  alignas(64) int16_t of[blockVectors][4][lanes<S16>] = {};
  // Added to each row before its lowest 11 bits are cut off. Row 0 is part of all samples: what it gets, 32 after that
  // cut, is the half that rounds the columns' results as their lowest 6 bits are cut off. The others bring more
  // samples to their nearest value than 1024, the half of 2^11, would: of random blocks, 1.0 % miss it, not 1.6 %.
  alignas(64) int32_t rounders[blockVectors][lanes<S32>] = {};
  constexpr InverseFactors() {
    constexpr int32_t rounderOf[8] = {65536, 2901, 2260, 1704, 1024, 455, 512, 373};
    for (int i = 0; i < blockVectors; i++) {
      for (int pair = 0; pair < 4; pair++)
        for (int k = 0; k < lanes<S16>; k++)
          of[i][pair][k] = rowFactor((i * lanes<S16> + k) / 8, pair / 2 * 4 + pair % 2 + k % 2 * 2, k % 8 / 2);
      for (int k = 0; k < lanes<S32>; k++) rounders[i][k] = rounderOf[(i * lanes<S32> + k) / 4];
    }
  }
};
inline constexpr InverseFactors inverseFactors;

// Cosines of even frequency are the same at both ends of a row, those of odd frequency change their sign: so the sum
// and the difference of both kinds are the samples on the left and, in reverse, those on the right. Sums wrap.
constexpr int evensFirst(int k) { return (k & ~3) | (k & 1) << 1 | (k & 2) >> 1; }  // 0 2 1 3, 4 6 5 7
constexpr int rightReversed(int k) { return k & 4 ? k ^ 3 : k; }                    // 0 1 2 3, 7 6 5 4
inline S16 inverseRows(S16 coefficients, const int16_t (&factors)[4][lanes<S16>], U32 rounder) {
  const S32 pairs = (S32)shuffle<evensFirst>(coefficients, coefficients);
  const auto part = [&](auto i) QIM_INLINE { return (U32)mulAddPairs((S16)spread<i>(pairs), load<S16>(factors[i])); };
  const U32 even = rounder + part(Index<0>()) + part(Index<2>()), odd = part(Index<1>()) + part(Index<3>());
  const S16 samples = clampBlocksToS16((S32)(even + odd) >> 11, (S32)(even - odd) >> 11);
  return shuffle<rightReversed>(samples, samples);
}

// Transforms the columns, side by side, in place. Every sum is clamped.
inline void inverseColumns(S16x8 (&r)[8]) {
  const auto add = [](S16x8 a, S16x8 b) { return addClamped(a, b); };
  const auto sub = [](S16x8 a, S16x8 b) { return subClamped(a, b); };
  const auto times = [](S16x8 x, int16_t factor) { return mulHigh(x, broadcast<S16x8>(factor)); };
  const auto timesWhole = [=](S16x8 x, int16_t factor) { return add(x, times(x, factor)); };  // for tan3 and cos4

  const S16x8 sum17 = add(r[1], times(r[7], tan1)), difference17 = sub(times(r[1], tan1), r[7]);
  const S16x8 sum35 = add(timesWhole(r[5], tan3), r[3]), difference35 = sub(r[5], timesWhole(r[3], tan3));
  const S16x8 p = sub(sum17, sum35), q = sub(difference17, difference35);
  const S16x8 odd[4] = {add(sum35, sum17), timesWhole(add(p, q), cos4), timesWhole(sub(p, q), cos4),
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

// Transforms a block to eight rows of samples about zero.
QIM_INLINE inline void inverseDct(const Block8x8& coefficients, S16x8 (&samples)[8]) {
  unroll<blockVectors>([&](auto i) QIM_INLINE {
    const S16 rows = inverseRows(coefficients[i], inverseFactors.of[i], load<U32>(inverseFactors.rounders[i]));
    if constexpr (blockVectors == 4) {
      samples[2 * i] = lowHalf(rows);
      samples[2 * i + 1] = highHalf(rows);
    } else {
      samples[i] = rows;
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
    // Eight bytes in each lane: as doubles, which are stored straight from a vector's upper half.
    const F64x2 rows = (F64x2)clampToU8(samples[y] + 128, samples[y + 1] + 128);
    store(dst + y * step, rows[0]);
    store(dst + (y + 1) * step, rows[1]);
  }
}

}  // namespace qim::QIM_CLASS
