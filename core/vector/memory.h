// Vectors from and to memory at any address. None is put together in memory: a load that follows two narrower stores
// waits for them.
#pragma once
#include "core/vector/arithmetic.h"
#include "core/vector/lanes.h"

namespace qim::QIM_CLASS {

template <class V>
QIM_INLINE inline V load(const void* from) {
  V v;
  memcpy(&v, from, sizeof v);
  return v;
}
template <class V>
QIM_INLINE inline void store(void* to, V v) {
  memcpy(to, &v, sizeof v);
}

// The lower half of a vector; loaded, the upper half is zero.
template <class V>
QIM_INLINE inline V loadHalf(const void* from) {
  if constexpr (sizeof(V) == 32) return (V)_mm256_zextsi128_si256(load<__m128i>(from));
  else return (V)_mm_loadl_epi64(static_cast<const __m128i*>(from));
}
template <class V>
QIM_INLINE inline void storeHalf(void* to, V v) {
  if constexpr (sizeof(V) == 32) store(to, lowHalf(v));
  else _mm_storel_epi64(static_cast<__m128i*>(to), (__m128i)v);
}

// 16 bytes each from and to two places; a vector of 16 bytes uses just the first. With these, a kernel for one row or
// one pixel in 16 bytes is written once for all classes.
template <class V>
QIM_INLINE inline V loadBlocks(const void* low, const void* high) {
  if constexpr (sizeof(V) == 32) return join(load<Half<V>>(low), load<Half<V>>(high));
  else return load<V>(low);
}
template <class V>
QIM_INLINE inline void storeBlocks(void* low, void* high, V v) {
  if constexpr (sizeof(V) == 32) {
    store(low, lowHalf(v));
    store(high, highHalf(v));
  } else {
    store(low, v);
  }
}

// The same 16 bytes, over and over.
template <class V>
QIM_INLINE inline V loadBlock(const void* from) {
  if constexpr (sizeof(V) == 32) return (V)_mm256_broadcast_ps(static_cast<const __m128*>(from));
  else return load<V>(from);
}

// Two floats, over and over.
template <class V>
QIM_INLINE inline V loadRepeated(const float* two) {
  const double both = load<double>(two);
  return (V)broadcast<Vector<double, sizeof(V) / 8>>(both);
}

// Fewer than 8 bytes, with zeros above. Where pieces overlap, they agree.
QIM_INLINE inline uint64_t loadFewBytes(const uint8_t* from, int64_t count) {
  if (count >= 4) return load<uint32_t>(from) | uint64_t(load<uint32_t>(from + count - 4)) << (8 * count - 32);
  if (count >= 2) return load<uint16_t>(from) | uint64_t(load<uint16_t>(from + count - 2)) << (8 * count - 16);
  return count ? *from : 0;
}
// The first `count` lanes, with zeros behind them. A count beyond the vector means all of its lanes.
template <class V>
QIM_INLINE inline V loadFirst(const void* from, int64_t count) {
  const uint8_t* const bytes = static_cast<const uint8_t*>(from);
  count *= sizeof(Element<V>);
  if (count >= int64_t(sizeof(V))) return load<V>(from);
  if constexpr (sizeof(V) == 32) {
    using Bytes = Vector<uint8_t, 16>;
    if (count < 16) return (V)_mm256_zextsi128_si256((__m128i)loadFirst<Bytes>(bytes, count));
    return (V)join(load<Bytes>(bytes), loadFirst<Bytes>(bytes + 16, count - 16));
  } else {
    if (count < 8) return (V)U64x2{loadFewBytes(bytes, count), 0};
    const uint64_t last = load<uint64_t>(bytes + count - 8);
    return (V)U64x2{load<uint64_t>(bytes), count == 8 ? 0 : last >> (128 - 8 * count)};
  }
}
template <class V>
QIM_INLINE inline void storeFirst(void* to, V v, int64_t count) {
  uint8_t* bytes = static_cast<uint8_t*>(to);
  count *= sizeof(Element<V>);
  if (count >= int64_t(sizeof(V))) return store(to, v);
  Vector<uint8_t, 16> rest;
  if constexpr (sizeof(V) == 32) {
    rest = (U8x16)lowHalf(v);
    if (count & 16) {
      store(bytes, rest);
      bytes += 16;
      rest = (U8x16)highHalf(v);
    }
  } else {
    rest = (U8x16)v;
  }
  if (count & 8) {
    storeHalf(bytes, rest);
    bytes += 8;
    rest = shiftDown<8>(rest);
  }
  uint64_t few = ((U64x2)rest)[0];
  if (count & 4) {
    store(bytes, uint32_t(few));
    bytes += 4;
    few >>= 32;
  }
  if (count & 2) {
    store(bytes, uint16_t(few));
    bytes += 2;
    few >>= 16;
  }
  if (count & 1) *bytes = uint8_t(few);
}

// As many samples as V has lanes, widened to its elements: bytes to integers and floats, floats to doubles.
template <class V, class Sample>
QIM_INLINE inline V loadAs(const void* from) {
  if constexpr (std::is_same_v<Sample, Element<V>>) {
    return load<V>(from);
  } else if constexpr (std::is_same_v<Sample, float>) {
    static_assert(std::is_same_v<Element<V>, double>);
    if constexpr (sizeof(V) == 32) return (V)_mm256_cvtps_pd(load<__m128>(from));
    else return (V)_mm_cvtps_pd((__m128)_mm_loadl_epi64(static_cast<const __m128i*>(from)));
  } else {
    static_assert(std::is_same_v<Sample, uint8_t>);
    if constexpr (lanes<V> == 4) return widen<V>((U8x16)_mm_cvtsi32_si128(load<int32_t>(from)));
    else if constexpr (lanes<V> == 8) return widen<V>(loadHalf<U8x16>(from));
    else return widen<V>(load<U8x16>(from));
  }
}

// The same for the first count samples, with zeros in the other lanes. Nothing is read behind these samples.
template <class V, class Sample>
QIM_INLINE inline V loadFirstAs(const void* from, int64_t count) {
  constexpr int block = 16 / sizeof(Sample), held = block > lanes<V> ? block : lanes<V>;
  const auto first = loadFirst<Vector<Sample, held>>(from, count);
  return loadAs<V, Sample>(&first);
}

// Stores that bypass the caches, at addresses that are a multiple of the vector's size. A run of them ends with
// a fence, without which another thread that is told "done" may still read the old bytes.
template <class V>
QIM_INLINE inline void stream(void* to, V v) {
  if constexpr (sizeof v == 32) _mm256_stream_si256(static_cast<__m256i*>(to), (__m256i)v);
  else _mm_stream_si128(static_cast<__m128i*>(to), (__m128i)v);
}
QIM_INLINE inline void fence() { _mm_sfence(); }

}  // namespace qim::QIM_CLASS
