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

// The factor between the sample at place x of a row and the coefficient of frequency u, times 2^15. The row itself is
// that of frequency v or of 8 - v; 0 goes with 4.
constexpr int16_t rowFactor(int v, int u, int x) {
  const double factor = 32768 * cosine(v) * (u ? cosine((2 * x + 1) * u) : cosine(4));
  return int16_t(factor < 0 ? factor - 0.5 : factor + 0.5);
}

// Calls f with the numbers of two rows that share their factors, for each such pair.
template <class F>
QIM_INLINE inline void forEachPairOfRows(F f) {
  f(Index<4>(), Index<0>());
  f(Index<1>(), Index<7>());
  f(Index<2>(), Index<6>());
  f(Index<3>(), Index<5>());
}

// Tangents and cosines as factors of mulHigh(), times 2^16. Those of a half and more are negative there: x is added to
// the product.
constexpr int16_t tan1 = 13036, tan2 = 27146, tan3 = int16_t(43790), cos4 = int16_t(46341);
inline S16x8 timesTan3(S16x8 x) { return x + mulHigh(x, broadcast<S16x8>(tan3)); }

}  // namespace qim::QIM_CLASS
