// Complex conjugates. Each function accepts one vector as source and destination.
#pragma once
#include "signal/complex.h"

namespace qim::QIM_CLASS {

inline StatusCode qimsConj_32fc(const Complex32f* src, Complex32f* dst, int32_t length) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  const Unaligned<uint64_t>* const from = reinterpret_cast<const Unaligned<uint64_t>*>(src);
  Unaligned<uint64_t>* const to = reinterpret_cast<Unaligned<uint64_t>*>(dst);
#pragma GCC ivdep
  for (int64_t i = 0; i < length; i++) to[i] = from[i] ^ 1ull << 63;  // the imaginary part's sign
  return qimStsNoErr;
}

// Copies the vector, and writes its conjugates in reverse order to mirror. The one value without a negative becomes
// the largest.
inline void conjMirrorCopy_16sc(const Complex16s* src, Complex16s* dst, Complex16s* mirror, int64_t length) {
  for (int64_t i = 0; i < length; i++) {
    Complex16s value = load<Complex16s>(src + i);
    store(dst + i, value);
    value.im = int16_t(value.im == INT16_MIN ? INT16_MAX : -value.im);
    store(mirror + length - 1 - i, value);
  }
}

}  // namespace qim::QIM_CLASS
