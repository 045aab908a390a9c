// The words in which kernels speak of vectors. The types are the compiler's own: + - * < ?: and [] work on them, and
// __builtin_convertvector widens and converts. This file has the rest, for 16 and 32 bytes alike, and grows when a
// family needs a word.
#pragma once
#include <immintrin.h>

#include <type_traits>
#include <utility>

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

template <class V>
using Element = std::decay_t<decltype(V{}[0])>;
template <class V>
constexpr int lanes = sizeof(V) / sizeof(Element<V>);
template <class V>
using Half = Vector<Element<V>, lanes<V> / 2>;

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

// The lower half of a vector; loaded, the upper half is zero.
template <class V>
inline V loadHalf(const void* from) {
  V v = {};
  memcpy(&v, from, sizeof v / 2);
  return v;
}
template <class V>
inline void storeHalf(void* to, V v) {
  memcpy(to, &v, sizeof v / 2);
}

// Stores that bypass the caches, at addresses that are a multiple of the vector's size. A run of them ends with
// a fence, without which another thread that is told "done" may still read the old bytes.
template <class V>
inline void stream(void* to, V v) {
  if constexpr (sizeof v == 32) _mm256_stream_si256(static_cast<__m256i*>(to), (__m256i)v);
  else _mm_stream_si128(static_cast<__m128i*>(to), (__m128i)v);
}
inline void fence() { _mm_sfence(); }

// The lesser and the greater; b where either is NaN.
template <class V>
inline V min(V a, V b) {
  return a < b ? a : b;
}
template <class V>
inline V max(V a, V b) {
  return a > b ? a : b;
}

// a * b + c and c - a * b, for floats and doubles alone or in vectors: rounded once in k7, twice elsewhere.
template <class V>
inline V mulAdd(V a, V b, V c) {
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
inline V mulSubFrom(V a, V b, V c) {
#if defined __FMA__
  return mulAdd(-a, b, c);
#else
  return c - a * b;
#endif
}

// The vector of count lanes whose lane k is lane from(k) of a and b, which are numbered through as one vector.
template <int (*from)(int), class V, int... k>
inline auto shuffle(V a, V b, std::integer_sequence<int, k...>) {
  return __builtin_shufflevector(a, b, from(k)...);
}
template <int (*from)(int), class V, int count = lanes<V>>
inline Vector<Element<V>, count> shuffle(V a, V b) {
  return shuffle<from>(a, b, std::make_integer_sequence<int, count>());
}

template <class V>
constexpr int backwards(int k) {
  return lanes<V> - 1 - k;
}
template <class V>
inline V reverse(V v) {
  return shuffle<backwards<V>>(v, v);
}

// a0 b0 a1 b1 …, from the lower or the upper half of a and b. 32 bytes count as two vectors of 16, side by side,
// which is what processors do in one step.
template <class V, int upper>
constexpr int interleaved(int k) {
  constexpr int block = 16 / sizeof(Element<V>);
  return k / block * block + upper * block / 2 + k % block / 2 + k % 2 * lanes<V>;
}
template <class V>
inline V interleaveLow(V a, V b) {
  return shuffle<interleaved<V, 0>>(a, b);
}
template <class V>
inline V interleaveHigh(V a, V b) {
  return shuffle<interleaved<V, 1>>(a, b);
}

// Moves the bytes of each 16 up or down by that many places, with zeros after them.
template <int places, class V>
inline V shiftUp(V v) {
  if constexpr (sizeof v == 32) return (V)_mm256_slli_si256((__m256i)v, places);
  else return (V)_mm_slli_si128((__m128i)v, places);
}
template <int places, class V>
inline V shiftDown(V v) {
  if constexpr (sizeof v == 32) return (V)_mm256_srli_si256((__m256i)v, places);
  else return (V)_mm_srli_si128((__m128i)v, places);
}

// The halves of a vector, and two such halves as one.
template <int start>
constexpr int inOrder(int k) {
  return start + k;
}
template <class V>
inline Half<V> lowHalf(V v) {
  return shuffle<inOrder<0>, V, lanes<V> / 2>(v, v);
}
template <class V>
inline Half<V> highHalf(V v) {
  return shuffle<inOrder<lanes<V> / 2>, V, lanes<V> / 2>(v, v);
}
template <class V>
inline Vector<Element<V>, 2 * lanes<V>> join(V low, V high) {
  return shuffle<inOrder<0>, V, 2 * lanes<V>>(low, high);
}

// Transposes a square of as many vectors as each has lanes: 4 x 4 and 8 x 8 floats, 8 x 8 shorts, 16 x 16 bytes.
// Of vectors of 32 bytes it also takes half as many, as two squares side by side.
template <class V, int upper>
constexpr int halves(int k) {
  return k < lanes<V> / 2 ? k + upper * lanes<V> / 2 : k + (1 + upper) * lanes<V> / 2;
}
template <class V, int n>
inline void transpose(V (&row)[n]) {
  constexpr int block = 16 / sizeof(Element<V>);
  static_assert(n == lanes<V> || n == block);
  if constexpr (n > block)
    for (int i = 0; i < block; i++) {
      const V top = row[i], bottom = row[i + block];
      row[i] = shuffle<halves<V, 0>>(top, bottom);
      row[i + block] = shuffle<halves<V, 1>>(top, bottom);
    }
  // Each 16 bytes by itself: interleaving the upper half of the rows with the lower, over and over, transposes.
  for (int first = 0; first < n; first += block)
    for (int round = 1; round < block; round *= 2) {
      V next[block];
      for (int i = 0; i < block / 2; i++) {
        next[2 * i] = interleaveLow(row[first + i], row[first + i + block / 2]);
        next[2 * i + 1] = interleaveHigh(row[first + i], row[first + i + block / 2]);
      }
      for (int i = 0; i < block; i++) row[first + i] = next[i];
    }
}

// Floats as integers, rounded as the processor is set: to nearest, halves to even, unless the host changed that.
inline S32x4 roundToInt(F32x4 v) { return (S32x4)_mm_cvtps_epi32(v); }

// A bit for each lane: its sign, or what a comparison said.
inline uint32_t signBits(Vector<int8_t, 16> v) { return uint32_t(_mm_movemask_epi8((__m128i)v)); }

// Narrower integers, a's before b's, each clamped to what the type holds.
inline S16x8 clampToS16(S32x4 a, S32x4 b) { return (S16x8)_mm_packs_epi32((__m128i)a, (__m128i)b); }
inline U8x16 clampToU8(S16x8 a, S16x8 b) { return (U8x16)_mm_packus_epi16((__m128i)a, (__m128i)b); }
#if defined __AVX__
inline Vector<int32_t, 8> roundToInt(F32 v) { return (Vector<int32_t, 8>)_mm256_cvtps_epi32(v); }
#endif
#if defined __AVX2__
// The instructions pack each 16 bytes by itself; the permutation puts the four parts in order.
inline S16 clampToS16(S32 a, S32 b) {
  return (S16)_mm256_permute4x64_epi64(_mm256_packs_epi32((__m256i)a, (__m256i)b), 0xD8);
}
inline U8 clampToU8(S16 a, S16 b) {
  return (U8)_mm256_permute4x64_epi64(_mm256_packus_epi16((__m256i)a, (__m256i)b), 0xD8);
}
#endif

}  // namespace qim::QIM_CLASS
