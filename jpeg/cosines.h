// What the forward and the inverse transform of 8 x 8 blocks have in common.
//
// Both go over the block twice. Its columns are transformed by rotations, whose only factor is the tangent of an angle:
// it fits into 16 bits. What a rotation leaves out, the angle's cosine, is the same for a whole row. The rows are
// transformed by sums of exact products, and their factors include that cosine.
//
// A sample stands in column x and row y, the coefficient of a frequency across and one down in column u and row v.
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

// Rows v and 8 - v are multiplied by the same factors, and so are rows 0 and 4. Where a vector holds two rows, these
// pairs share one while the rows are transformed.
constexpr int rowBeside(int v) { return v ? 8 - v : 4; }
QIM_INLINE inline void pairRows(Block8x8& rows) {  // 01 23 45 67 to 04 17 26 35
  if constexpr (blockVectors == 4) {
    const S16 rows04 = lowHalves(rows[0], rows[2]), rows17 = highHalves(rows[0], rows[3]);
    const S16 rows26 = lowHalves(rows[1], rows[3]), rows35 = highHalves(rows[1], rows[2]);
    rows[0] = rows04, rows[1] = rows17, rows[2] = rows26, rows[3] = rows35;
  }
}
QIM_INLINE inline void orderRows(Block8x8& rows) {  // 04 17 26 35 to 01 23 45 67
  if constexpr (blockVectors == 4) {
    const S16 rows01 = lowHalves(rows[0], rows[1]), rows23 = lowHalves(rows[2], rows[3]);
    const S16 rows45 = highHalves(rows[0], rows[3]), rows67 = highHalves(rows[2], rows[1]);
    rows[0] = rows01, rows[1] = rows23, rows[2] = rows45, rows[3] = rows67;
  }
}

// The factor between the sample in column x of row v and that row's coefficient of frequency u, times 2^15.
constexpr int16_t rowFactor(int v, int u, int x) {
  const double factor = 32768 * cosine(v % 4 ? v < 4 ? v : 8 - v : 4) * (u ? cosine((2 * x + 1) * u) : cosine(4));
  return int16_t(factor < 0 ? factor - 0.5 : factor + 0.5);
}

// tan(n pi / 16) and cos(4 pi / 16), times 2^16, as factors of mulHigh(). From 0.5 on they don't fit and wrap to the
// factor less 1: there x has to be added to its product.
constexpr int16_t tan1 = 13036, tan2 = 27146, tan3 = int16_t(43790), cos4 = int16_t(46341);

}  // namespace qim::QIM_CLASS
