// The words in which kernels speak of vectors. The types are the compiler's own, so + - * < and [] work on them;
// this file has the rest. It grows when a family needs a word.
#pragma once
#include <immintrin.h>

#include "core/class.h"

namespace qim::QIM_CLASS {

template <class T, int count>
struct VectorOf {
  typedef T Type __attribute__((vector_size(count * sizeof(T))));
};
template <class T, int count>
using Vector = typename VectorOf<T, count>::Type;

using U8x16 = Vector<uint8_t, 16>;
using U16x8 = Vector<uint16_t, 8>;
using U32x4 = Vector<uint32_t, 4>;
using U64x2 = Vector<uint64_t, 2>;
using S16x8 = Vector<int16_t, 8>;
using S32x4 = Vector<int32_t, 4>;
using F32x4 = Vector<float, 4>;
using F64x2 = Vector<double, 2>;

// The class's full width: AVX brings 32 bytes for floats, AVX2 for integers too.
constexpr int floatBytes = level >= AVX ? 32 : 16;
constexpr int integerBytes = level >= AVX2 ? 32 : 16;
using F32 = Vector<float, floatBytes / 4>;
using F64 = Vector<double, floatBytes / 8>;
using U8 = Vector<uint8_t, integerBytes>;
using U16 = Vector<uint16_t, integerBytes / 2>;
using S16 = Vector<int16_t, integerBytes / 2>;
using S32 = Vector<int32_t, integerBytes / 4>;

// Values at any address.
template <class V>
inline V load(const void* from) {
  V v;
  memcpy(&v, from, sizeof v);
  return v;
}
template <class V>
inline void store(void* to, V v) {
  memcpy(to, &v, sizeof v);
}

// Stores that bypass the caches, at addresses that are a multiple of the vector's size. A run of them ends with
// a fence, without which another thread that is told "done" may still read the old bytes.
template <class V>
inline void stream(void* to, V v) {
  if constexpr (sizeof v == 32)
    _mm256_stream_si256(static_cast<__m256i*>(to), (__m256i)v);
  else
    _mm_stream_si128(static_cast<__m128i*>(to), (__m128i)v);
}
inline void fence() { _mm_sfence(); }

// a * b + c and c - a * b for floats and doubles, alone or in vectors: rounded once in k7, twice elsewhere.
template <class V>
inline V mulAdd(V a, V b, V c) {
#if defined __FMA__
  if constexpr (sizeof(V) == 4) return __builtin_fmaf(a, b, c);
  else if constexpr (sizeof(V) == 8) return __builtin_fma(a, b, c);
  else if constexpr (sizeof(V) == 16 && sizeof(V{}[0]) == 4) return V(_mm_fmadd_ps(a, b, c));
  else if constexpr (sizeof(V) == 16) return V(_mm_fmadd_pd(a, b, c));
  else if constexpr (sizeof(V{}[0]) == 4) return V(_mm256_fmadd_ps(a, b, c));
  else return V(_mm256_fmadd_pd(a, b, c));
#else
  return a * b + c;
#endif
}
template <class V>
inline V mulSubFrom(V a, V b, V c) {
  return mulAdd(-a, b, c);
}

}  // namespace qim::QIM_CLASS
