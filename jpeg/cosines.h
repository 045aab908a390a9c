// What the forward and the inverse transform of 8 x 8 blocks have in common.
//
// Both go over the block twice: the forward transform over its columns, then over its rows, the inverse transform the
// other way round. Columns are transformed by rotations. One by the angle a is computed as x + y tan a and y - x tan a,
// which takes one factor in place of two. What that leaves out, a factor of cos a, is the same for a whole row: the
// factors by which rows are transformed include it.
//
// A sample stands in column x and row y; a coefficient in column u and row v, its frequencies across and down.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// cos(n pi / 16)
constexpr double cosine(int n) {
  constexpr double quadrant[] = {1,
                                 0.98078528040323044913,
                                 0.92387953251128675613,
                                 0.83146961230254523708,
                                 0.70710678118654752440,
                                 0.55557023301960222474,
                                 0.38268343236508977173,
                                 0.19509032201612826785,
                                 0};
  n %= 32;
  if (n > 16) n = 32 - n;
  return n > 8 ? -quadrant[16 - n] : quadrant[n];
}

// A block of 8 x 8 in vectors of the class's full width, each of one row or two.
constexpr int blockVectors = 64 / lanes<S16>;
using Block8x8 = S16[blockVectors];

inline void storeBlock8x8(int16_t* to, const Block8x8& block) {
  for (int i = 0; i < blockVectors; i++) store(to + i * lanes<S16>, block[i]);
}

// The factor between the number in column x of row v and the row's coefficient of frequency u, times 2^16.
constexpr int16_t rowFactor(int v, int u, int x) {
  constexpr int leftOut[8] = {4, 1, 2, 3, 4, 3, 2, 1};  // the columns' transform leaves out cos(n pi / 16) in each row
  const double factor = 65536 * cosine(leftOut[v]) * cosine(u ? (2 * x + 1) * u : 4) / 2;
  return int16_t(factor < 0 ? factor - 0.5 : factor + 0.5);
}

// tan(n pi / 16) and cos(4 pi / 16), times 2^16, as factors of mulHigh(). From 0.5 on they don't fit and wrap to the
// factor less 1: there x has to be added to its product.
constexpr int16_t tan1 = 13036, tan2 = 27146, tan3 = int16_t(43790), cos4 = int16_t(46341);

}  // namespace qim::QIM_CLASS
