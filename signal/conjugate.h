// Complex conjugates. Each function accepts one vector as source and destination.
#pragma once
#include "signal/complex.h"

namespace qim::QIM_CLASS {

// -v; the one value without a negative becomes the largest.
inline int16_t negative(int16_t v) { return int16_t(v == INT16_MIN ? INT16_MAX : -v); }
inline float negative(float v) { return -v; }
inline double negative(double v) { return -v; }

template <class Part>
inline void conjugate(const Complex<Part>* src, Complex<Part>* dst, int64_t length) {
  const auto* const from = reinterpret_cast<const Unaligned<Part>*>(src);
  auto* const to = reinterpret_cast<Unaligned<Part>*>(dst);
#pragma GCC ivdep
  for (int64_t i = 0; i < 2 * length; i += 2) {
    to[i] = from[i];
    to[i + 1] = negative(Part(from[i + 1]));
  }
}

inline StatusCode qimsConj_32fc(const Complex32f* src, Complex32f* dst, int32_t length) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  conjugate(src, dst, length);
  return qimStsNoErr;
}

// Copies the vector, and writes its conjugates in reverse order to mirror.
inline void conjMirrorCopy_16sc(const Complex16s* src, Complex16s* dst, Complex16s* mirror, int64_t length) {
  const auto* const from = reinterpret_cast<const Unaligned<uint32_t>*>(src);
  auto* const copy = reinterpret_cast<Unaligned<uint32_t>*>(dst);
  auto* const reversed = reinterpret_cast<Unaligned<uint32_t>*>(mirror);
  for (int64_t i = 0; i < length; i++) reversed[length - 1 - i] = copy[i] = from[i];
  conjugate(mirror, mirror, length);
}

}  // namespace qim::QIM_CLASS
