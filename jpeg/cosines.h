// What the forward and the inverse transform of 8 x 8 blocks have in common.
//
// Both take columns and rows one after the other: the columns by rotations, whose tangents fit into 16 bits, the rows
// by sums of exact products. The cosine that a rotation leaves out differs from row to row, and comes in with the
// factors of the rows.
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

// The rows of a block, in as many vectors as they fill.
constexpr int blockVectors = 64 / lanes<S16>;
using Block = S16[blockVectors];

// Rows v and 8 - v share their factors, and so do 0 and 4. Where a vector holds two rows, those come side by side.
constexpr int rowBeside(int v) { return v ? 8 - v : 4; }
QIM_INLINE inline void pairRows(Block& rows) {  // 01 23 45 67 to 04 17 26 35
  if constexpr (blockVectors == 4) {
    const S16 rows04 = lowHalves(rows[0], rows[2]), rows17 = highHalves(rows[0], rows[3]);
    const S16 rows26 = lowHalves(rows[1], rows[3]), rows35 = highHalves(rows[1], rows[2]);
    rows[0] = rows04, rows[1] = rows17, rows[2] = rows26, rows[3] = rows35;
  }
}
QIM_INLINE inline void orderRows(Block& rows) {  // and back
  if constexpr (blockVectors == 4) {
    const S16 rows01 = lowHalves(rows[0], rows[1]), rows23 = lowHalves(rows[2], rows[3]);
    const S16 rows45 = highHalves(rows[0], rows[3]), rows67 = highHalves(rows[2], rows[1]);
    rows[0] = rows01, rows[1] = rows23, rows[2] = rows45, rows[3] = rows67;
  }
}

// The factor between the sample at place x of row v and the coefficient of frequency u, times 2^15.
constexpr int16_t rowFactor(int v, int u, int x) {
  const double factor = 32768 * cosine(v % 4 ? v < 4 ? v : 8 - v : 4) * (u ? cosine((2 * x + 1) * u) : cosine(4));
  return int16_t(factor < 0 ? factor - 0.5 : factor + 0.5);
}

// Tangents and cosines as factors of mulHigh(), times 2^16. Those of a half and more are negative there: x is added to
// the product.
constexpr int16_t tan1 = 13036, tan2 = 27146, tan3 = int16_t(43790), cos4 = int16_t(46341);

}  // namespace qim::QIM_CLASS
