// Arithmetic beyond the compiler's own, and lanes that become wider or narrower.
#pragma once
#include "core/vector/lanes.h"

namespace qim::QIM_CLASS {

// The lesser and the greater; b where either is NaN.
template <class V>
QIM_INLINE inline V min(V a, V b) {
  return a < b ? a : b;
}
template <class V>
QIM_INLINE inline V max(V a, V b) {
  return a > b ? a : b;
}

// Floats without their signs. -V{} is -0: nothing but the sign bit.
template <class V>
QIM_INLINE inline V magnitude(V v) {
  return (V)((Bits<V>)v & ~(Bits<V>)-V{});
}

// a * b + c and c - a * b, for floats and doubles alone or in vectors: rounded once in k7, twice elsewhere.
template <class V>
QIM_INLINE inline V mulAdd(V a, V b, V c) {
#if defined __FMA__
  if constexpr (std::is_same_v<V, float>) return __builtin_fmaf(a, b, c);
  else if constexpr (std::is_same_v<V, double>) return __builtin_fma(a, b, c);
  else if constexpr (std::is_same_v<V, F32x4>) return _mm_fmadd_ps(a, b, c);
  else if constexpr (std::is_same_v<V, F64x2>) return _mm_fmadd_pd(a, b, c);
  else if constexpr (std::is_same_v<V, F32>) return _mm256_fmadd_ps(a, b, c);
  else return _mm256_fmadd_pd(a, b, c);
#else
  return a * b + c;
#endif
}
template <class V>
QIM_INLINE inline V mulSubFrom(V a, V b, V c) {
#if defined __FMA__
  return mulAdd(-a, b, c);
#else
  return c - a * b;
#endif
}

// a - b in even lanes, a + b in odd ones: what products of complex numbers end with.
template <class V>
QIM_INLINE inline V subAdd(V a, V b) {
  if constexpr (std::is_same_v<V, F32x4>) return _mm_addsub_ps(a, b);
  else if constexpr (std::is_same_v<V, F64x2>) return _mm_addsub_pd(a, b);
  else if constexpr (std::is_same_v<Element<V>, float>) return _mm256_addsub_ps(a, b);
  else return _mm256_addsub_pd(a, b);
}

// The same with a product: a * b - c in even lanes, a * b + c in odd ones. And the other way round.
template <class V>
QIM_INLINE inline V mulSubAdd(V a, V b, V c) {
#if defined __FMA__
  if constexpr (std::is_same_v<V, F32x4>) return _mm_fmaddsub_ps(a, b, c);
  else if constexpr (std::is_same_v<V, F64x2>) return _mm_fmaddsub_pd(a, b, c);
  else if constexpr (std::is_same_v<V, F32>) return _mm256_fmaddsub_ps(a, b, c);
  else return _mm256_fmaddsub_pd(a, b, c);
#else
  return subAdd(a * b, c);
#endif
}
template <class V>
QIM_INLINE inline V mulAddSub(V a, V b, V c) {
#if defined __FMA__
  if constexpr (std::is_same_v<V, F32x4>) return _mm_fmsubadd_ps(a, b, c);
  else if constexpr (std::is_same_v<V, F64x2>) return _mm_fmsubadd_pd(a, b, c);
  else if constexpr (std::is_same_v<V, F32>) return _mm256_fmsubadd_ps(a, b, c);
  else return _mm256_fmsubadd_pd(a, b, c);
#else
  return subAdd(a * b, -c);
#endif
}

// Integers. All words exist for 16 bytes, and in AVX2 for 32.

// The mean, rounded up.
QIM_INLINE inline U16x8 average(U16x8 a, U16x8 b) { return (U16x8)_mm_avg_epu16((__m128i)a, (__m128i)b); }

// Sum and difference, clamped to what the type holds.
QIM_INLINE inline S16x8 addClamped(S16x8 a, S16x8 b) { return (S16x8)_mm_adds_epi16((__m128i)a, (__m128i)b); }
QIM_INLINE inline S16x8 subClamped(S16x8 a, S16x8 b) { return (S16x8)_mm_subs_epi16((__m128i)a, (__m128i)b); }

// The upper half of each product.
QIM_INLINE inline S16x8 mulHigh(S16x8 a, S16x8 b) { return (S16x8)_mm_mulhi_epi16((__m128i)a, (__m128i)b); }
QIM_INLINE inline U16x8 mulHigh(U16x8 a, U16x8 b) { return (U16x8)_mm_mulhi_epu16((__m128i)a, (__m128i)b); }

// a0 * b0 + a1 * b1 and so on, in 32 bits.
QIM_INLINE inline S32x4 mulAddPairs(S16x8 a, S16x8 b) { return (S32x4)_mm_madd_epi16((__m128i)a, (__m128i)b); }

// v0 + v1 and so on, of unsigned bytes, in 16 bits.
template <class V>
QIM_INLINE inline Vector<uint16_t, lanes<V> / 2> addPairs(V v) {
  using Sums = Vector<uint16_t, lanes<V> / 2>;
#if defined __AVX2__
  if constexpr (sizeof v == 32) return (Sums)_mm256_maddubs_epi16((__m256i)v, _mm256_set1_epi8(1));
  else
#endif
#if defined __SSSE3__
    return (Sums)_mm_maddubs_epi16((__m128i)v, _mm_set1_epi8(1));
#else
  return ((Sums)v & 0xFF) + ((Sums)v >> 8);
#endif
}

// The products of the even lanes, in 64 bits.
QIM_INLINE inline U64x2 mulEvens(U32x4 a, U32x4 b) { return (U64x2)_mm_mul_epu32((__m128i)a, (__m128i)b); }

// Narrower, a's lanes before b's in each 16 bytes, clamped to what the type holds.
QIM_INLINE inline S16x8 clampBlocksToS16(S32x4 a, S32x4 b) { return (S16x8)_mm_packs_epi32((__m128i)a, (__m128i)b); }

// Narrower, a's lanes before b's, clamped to what the type holds.
QIM_INLINE inline S16x8 clampToS16(S32x4 a, S32x4 b) { return clampBlocksToS16(a, b); }
QIM_INLINE inline U8x16 clampToU8(S16x8 a, S16x8 b) { return (U8x16)_mm_packus_epi16((__m128i)a, (__m128i)b); }
QIM_INLINE inline U8x16 clampToU8(S32x4 a, S32x4 b, S32x4 c, S32x4 d) {
  return clampToU8(clampToS16(a, b), clampToS16(c, d));
}
QIM_INLINE inline U16x8 clampToU16(S32x4 a, S32x4 b) {
#if defined __SSE4_1__
  return (U16x8)_mm_packus_epi32((__m128i)a, (__m128i)b);
#else  // not below 0, then by way of signed numbers
  const auto lowered = [](S32x4 v) QIM_INLINE { return (v & ~(v >> 31)) - 0x8000; };
  return (U16x8)clampToS16(lowered(a), lowered(b)) ^ 0x8000;
#endif
}

#if defined __AVX2__
QIM_INLINE inline U16 average(U16 a, U16 b) { return (U16)_mm256_avg_epu16((__m256i)a, (__m256i)b); }
QIM_INLINE inline S16 addClamped(S16 a, S16 b) { return (S16)_mm256_adds_epi16((__m256i)a, (__m256i)b); }
QIM_INLINE inline S16 subClamped(S16 a, S16 b) { return (S16)_mm256_subs_epi16((__m256i)a, (__m256i)b); }
QIM_INLINE inline S16 mulHigh(S16 a, S16 b) { return (S16)_mm256_mulhi_epi16((__m256i)a, (__m256i)b); }
QIM_INLINE inline U16 mulHigh(U16 a, U16 b) { return (U16)_mm256_mulhi_epu16((__m256i)a, (__m256i)b); }
QIM_INLINE inline S32 mulAddPairs(S16 a, S16 b) { return (S32)_mm256_madd_epi16((__m256i)a, (__m256i)b); }
QIM_INLINE inline U64 mulEvens(U32 a, U32 b) { return (U64)_mm256_mul_epu32((__m256i)a, (__m256i)b); }
QIM_INLINE inline S16 clampBlocksToS16(S32 a, S32 b) { return (S16)_mm256_packs_epi32((__m256i)a, (__m256i)b); }
// The instructions pack each 16 bytes by itself; one permutation puts the parts in order.
QIM_INLINE inline S16 clampToS16(S32 a, S32 b) {
  return (S16)_mm256_permute4x64_epi64((__m256i)clampBlocksToS16(a, b), 0xD8);
}
QIM_INLINE inline U16 clampToU16(S32 a, S32 b) {
  return (U16)_mm256_permute4x64_epi64(_mm256_packus_epi32((__m256i)a, (__m256i)b), 0xD8);
}
QIM_INLINE inline U8 clampToU8(S16 a, S16 b) {
  return (U8)_mm256_permute4x64_epi64(_mm256_packus_epi16((__m256i)a, (__m256i)b), 0xD8);
}
QIM_INLINE inline U8 clampToU8(S32 a, S32 b, S32 c, S32 d) {
  const __m256i blocks = _mm256_packus_epi16((__m256i)clampBlocksToS16(a, b), (__m256i)clampBlocksToS16(c, d));
  return (U8)_mm256_permutevar8x32_epi32(blocks, _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7));
}
#endif

// Floats as integers, rounded as the processor is set: to nearest, halves to even, unless the host changed that.
QIM_INLINE inline S32x4 roundToInt(F32x4 v) { return (S32x4)_mm_cvtps_epi32(v); }
#if defined __AVX__
QIM_INLINE inline Vector<int32_t, 8> roundToInt(F32 v) { return (Vector<int32_t, 8>)_mm256_cvtps_epi32(v); }
#endif

// 32-bit lanes as floats; unsigned ones are taken as signed, for which there is an instruction.
template <class V>
QIM_INLINE inline Vector<float, lanes<V>> toFloats(V v) {
  if constexpr (sizeof(V) == 32) return _mm256_cvtepi32_ps((__m256i)v);
  else return _mm_cvtepi32_ps((__m128i)v);
}

// As many of the 16 bytes as V has lanes, the first ones, widened to its elements: integers or floats.
template <class V>
QIM_INLINE inline V widen(U8x16 bytes) {
  constexpr bool toShorts = sizeof(Element<V>) == 2;
  const __m128i v = (__m128i)bytes;
  if constexpr (std::is_same_v<Element<V>, float>) {
    using Integers = Vector<int32_t, lanes<V>>;
    if constexpr (sizeof(V) == 32 && level < AVX2)
      return toFloats((Integers)join(widen<S32x4>(bytes), widen<S32x4>(shiftDown<4>(bytes))));
    else return toFloats(widen<Integers>(bytes));
  } else if constexpr (sizeof(V) == 32) {
    return (V)(toShorts ? _mm256_cvtepu8_epi16(v) : _mm256_cvtepu8_epi32(v));
  } else if constexpr (level >= SSE41) {
    return (V)(toShorts ? _mm_cvtepu8_epi16(v) : _mm_cvtepu8_epi32(v));
  } else {
    const __m128i zero = _mm_setzero_si128(), shorts = _mm_unpacklo_epi8(v, zero);
    return (V)(toShorts ? shorts : _mm_unpacklo_epi16(shorts, zero));
  }
}

// A bit for each lane: its sign, or what a comparison said.
QIM_INLINE inline uint32_t signBits(Vector<int8_t, 16> v) { return uint32_t(_mm_movemask_epi8((__m128i)v)); }

}  // namespace qim::QIM_CLASS
