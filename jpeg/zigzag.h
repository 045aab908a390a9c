// The zigzag: the order in which JPEG files hold coefficients and quantisers. It runs along a block's diagonals, up and
// down in turn.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// Where the coefficient in a row and a column of the block stands in the zigzag, whose second half mirrors the first.
constexpr int zigzagPlace(int row, int column) {
  const int diagonal = row + column;
  if (diagonal > 7) return 63 - zigzagPlace(7 - row, 7 - column);
  return diagonal * (diagonal + 1) / 2 + (diagonal % 2 ? row : column);
}

// 64 quantisers, from the zigzag to natural order, row by row.
inline StatusCode zigzagToNatural_16u(const uint16_t* src, uint16_t* dst) {
  if (!src || !dst) return qimStsNullPtrErr;
  unroll<8>([=](auto row) QIM_INLINE {
    const auto quantiser = [=](int column) QIM_INLINE { return load<uint16_t>(src + zigzagPlace(row, column)); };
    store(dst + 8 * row, collect<U16x8>(quantiser));
  });
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
