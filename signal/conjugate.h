// Complex conjugates. Each function accepts one vector as source and destination.
#pragma once
#include "signal/complex.h"
#include "signal/each.h"

namespace qim::QIM_CLASS {

// Negates the imaginary parts. Among 16-bit integers, -32768 has no negative, and becomes 32767.
template <class V>
QIM_INLINE inline V conjugate(V v) {
  if constexpr (std::is_integral_v<Element<V>>) {
    const V imaginary = interleaveLow(V{}, ~V{});  // all bits of the imaginary parts: -x is ~x + 1
    return addClamped(v ^ imaginary, imaginary & 1);
  } else {
    return (V)((Bits<V>)v ^ (Bits<V>)interleaveLow(V{}, -V{}));
  }
}

template <class Part>
inline void conjugate(const Complex<Part>* src, Complex<Part>* dst, int64_t length) {
  forEach(partsOf(src), partsOf(dst), 2 * length, [](auto v) QIM_INLINE { return conjugate(v); });
}

inline StatusCode qimsConj_32fc(const Complex32f* src, Complex32f* dst, int32_t length) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  conjugate(src, dst, length);
  return qimStsNoErr;
}

// Copies src to dst, and its conjugates in reverse order to mirror.
inline void conjMirrorCopy_16sc(const Complex16s* src, Complex16s* dst, Complex16s* mirror, int64_t length) {
  for (int64_t i = 0; i < length; i++) {
    const Complex16s value = load<Complex16s>(src + i);
    store(dst + i, value);
    store(mirror + length - 1 - i, value);
  }
  conjugate(mirror, mirror, length);
}

}  // namespace qim::QIM_CLASS
