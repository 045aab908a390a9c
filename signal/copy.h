// Vectors copied.
#pragma once
#include "image/exchange/copy.h"

namespace qim::QIM_CLASS {

inline StatusCode qimsCopy_8u(const void* src, void* dst, int32_t length) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  copyImage<1>(src, length, dst, length, length, 1);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
