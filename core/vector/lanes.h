// Lanes put in another order. Many words treat 32 bytes as two vectors of 16, side by side ("in each 16 bytes"): that
// is what processors do in one step.
#pragma once
#include "core/vector/types.h"

namespace qim::QIM_CLASS {

// The vector of count lanes whose lane k is lane from(k) of a and b, which are numbered through as one vector.
template <int (*from)(int), class V, int... k>
QIM_INLINE inline auto shuffle(V a, V b, std::integer_sequence<int, k...>) {
  return __builtin_shufflevector(a, b, from(k)...);
}
template <int (*from)(int), class V, int count = lanes<V>>
QIM_INLINE inline Vector<Element<V>, count> shuffle(V a, V b) {
  return shuffle<from>(a, b, std::make_integer_sequence<int, count>());
}

// The lanes in 16 bytes.
template <class V>
constexpr int blockLanes = 16 / sizeof(Element<V>);

template <class V>
constexpr int backwards(int k) {
  return lanes<V> - 1 - k;
}
template <class V>
QIM_INLINE inline V reverse(V v) {
  if constexpr (sizeof(Element<V>) <= 2 && level == SSE3) {  // where other shuffles of bytes are scalar code
    __m128i pairs = _mm_shuffle_epi32((__m128i)v, 0x4E);
    pairs = _mm_shufflehi_epi16(_mm_shufflelo_epi16(pairs, 0x1B), 0x1B);
    if constexpr (sizeof(Element<V>) == 2) return (V)pairs;
    else return (V)((U16x8)pairs << 8 | (U16x8)pairs >> 8);
  } else {
    return shuffle<backwards<V>>(v, v);
  }
}

// a0 b0 a1 b1 …, from the lower or the upper half of each 16 bytes of a and b.
template <class V, int upper>
constexpr int interleaved(int k) {
  constexpr int block = blockLanes<V>;
  return k / block * block + upper * block / 2 + k % block / 2 + k % 2 * lanes<V>;
}
template <class V>
QIM_INLINE inline V interleaveLow(V a, V b) {
  return shuffle<interleaved<V, 0>>(a, b);
}
template <class V>
QIM_INLINE inline V interleaveHigh(V a, V b) {
  return shuffle<interleaved<V, 1>>(a, b);
}

// The way back: in each 16 bytes, evens() has the even lanes of a, then the even lanes of b; odds() has the odd ones.
template <class V, int odd>
constexpr int everyOther(int k) {
  constexpr int block = blockLanes<V>;
  return k / block * block + 2 * (k % (block / 2)) + odd + k % block / (block / 2) * lanes<V>;
}
template <class V>
QIM_INLINE inline V evens(V a, V b) {
  if constexpr (sizeof(Element<V>) == 1) {
    const auto low = [](V v) QIM_INLINE { return (Vector<uint16_t, lanes<V> / 2>)v & 0xFF; };
    if constexpr (sizeof(V) == 32) return (V)_mm256_packus_epi16((__m256i)low(a), (__m256i)low(b));
    else return (V)_mm_packus_epi16((__m128i)low(a), (__m128i)low(b));
  } else if constexpr (sizeof(Element<V>) == 2 && level == SSE3) {
    const auto wide = [](V v) QIM_INLINE { return _mm_srai_epi32(_mm_slli_epi32((__m128i)v, 16), 16); };
    return (V)_mm_packs_epi32(wide(a), wide(b));
  } else {
    return shuffle<everyOther<V, 0>>(a, b);
  }
}
template <class V>
QIM_INLINE inline V odds(V a, V b) {
  if constexpr (sizeof(Element<V>) == 1) {
    const auto high = [](V v) QIM_INLINE { return (Vector<uint16_t, lanes<V> / 2>)v >> 8; };
    if constexpr (sizeof(V) == 32) return (V)_mm256_packus_epi16((__m256i)high(a), (__m256i)high(b));
    else return (V)_mm_packus_epi16((__m128i)high(a), (__m128i)high(b));
  } else if constexpr (sizeof(Element<V>) == 2 && level == SSE3) {
    const auto wide = [](V v) QIM_INLINE { return _mm_srai_epi32((__m128i)v, 16); };
    return (V)_mm_packs_epi32(wide(a), wide(b));
  } else {
    return shuffle<everyOther<V, 1>>(a, b);
  }
}

// In each 16 bytes, one lane repeated in all of them.
template <class V, int lane>
constexpr int spreading(int k) {
  return k / blockLanes<V> * blockLanes<V> + lane;
}
template <int lane, class V>
QIM_INLINE inline V spread(V v) {
  return shuffle<spreading<V, lane>>(v, v);
}

// In each 16 bytes, moves all bytes up or down by `places`, and puts zeros where they were.
template <int places, class V>
QIM_INLINE inline V shiftUp(V v) {
  if constexpr (sizeof v == 32) return (V)_mm256_slli_si256((__m256i)v, places);
  else return (V)_mm_slli_si128((__m128i)v, places);
}
template <int places, class V>
QIM_INLINE inline V shiftDown(V v) {
  if constexpr (sizeof v == 32) return (V)_mm256_srli_si256((__m256i)v, places);
  else return (V)_mm_srli_si128((__m128i)v, places);
}

// As many lanes as a vector has, from lane k of a on, with b behind it.
template <int start>
constexpr int inOrder(int k) {
  return start + k;
}
template <int k, class V>
QIM_INLINE inline V window(V a, V b) {
  constexpr int bytes = k * sizeof(Element<V>);
  if constexpr (level == SSE3 && bytes > 0 && bytes < 16)
    return (V)((U8x16)shiftDown<bytes>(a) | (U8x16)shiftUp<16 - bytes>(b));
  else return shuffle<inOrder<k>>(a, b);
}

// The halves of a vector, and two such halves as one.
template <class V>
QIM_INLINE inline Half<V> lowHalf(V v) {
  return shuffle<inOrder<0>, V, lanes<V> / 2>(v, v);
}
template <class V>
QIM_INLINE inline Half<V> highHalf(V v) {
  return shuffle<inOrder<lanes<V> / 2>, V, lanes<V> / 2>(v, v);
}
template <class V>
QIM_INLINE inline Vector<Element<V>, 2 * lanes<V>> join(V low, V high) {
#if defined __AVX__  // g++ 12 needs three instructions for the shuffle
  if constexpr (sizeof(V) == 16) return (Vector<Element<V>, 2 * lanes<V>>)_mm256_set_m128i((__m128i)high, (__m128i)low);
  else
#endif
    return shuffle<inOrder<0>, V, 2 * lanes<V>>(low, high);
}

// The lower halves of two vectors as one, and the upper ones.
template <class V, int upper>
constexpr int halves(int k) {
  return k < lanes<V> / 2 ? k + upper * lanes<V> / 2 : k + (1 + upper) * lanes<V> / 2;
}
template <class V>
QIM_INLINE inline V lowHalves(V a, V b) {
  return shuffle<halves<V, 0>>(a, b);
}
template <class V>
QIM_INLINE inline V highHalves(V a, V b) {
  return shuffle<halves<V, 1>>(a, b);
}

// Transposes a square of as many vectors as each has lanes: 4 x 4 and 8 x 8 floats, 8 x 8 shorts, 16 x 16 bytes.
// Of vectors of 32 bytes it also takes half as many, as two squares side by side.
template <class V, int n>
QIM_INLINE inline void transpose(V (&row)[n]) {
  constexpr int block = blockLanes<V>;
  static_assert(n == lanes<V> || n == block);
  if constexpr (n > block)
    for (int i = 0; i < block; i++) {
      const V top = row[i], bottom = row[i + block];
      row[i] = lowHalves(top, bottom);
      row[i + block] = highHalves(top, bottom);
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

// Shuffles whose places are known only at run time. Of bytes, from SSSE3 on, in each 16 by itself; a place with its
// highest bit set gives 0. Of lanes of 4 bytes, in AVX2, across the vector.
#if defined __SSSE3__
template <class V>
QIM_INLINE inline V pickBytes(V v, V places) {
  if constexpr (sizeof v == 32) return (V)_mm256_shuffle_epi8((__m256i)v, (__m256i)places);
  else return (V)_mm_shuffle_epi8((__m128i)v, (__m128i)places);
}
#endif
#if defined __AVX2__
template <class V>
QIM_INLINE inline V pickLanes(V v, S32 places) {
  return (V)_mm256_permutevar8x32_epi32((__m256i)v, (__m256i)places);
}
#endif

// Three vectors of three-channel pixels to a vector of each channel, and back. 32 bytes count as two vectors of 16:
// loadBlocks(from + 16 * i, from + 48 + 16 * i) and storeBlocks keep the pixels in order.
//
// In any one lane the three vectors hold three different channels. So two selections gather a channel, and one more
// shuffle orders it.
template <class V, int channel, int i>
constexpr bool holdsChannel(int k) {  // whether lane k of vector i does
  return (blockLanes<V> * i + k % blockLanes<V>) % 3 == channel;
}
template <class V, int channel>
constexpr int orderOfPlane(int k) {
  return k / blockLanes<V> * blockLanes<V> + (3 * k + channel) % blockLanes<V>;
}
template <class V, int channel>
constexpr int orderOfPixels(int k) {  // where orderOfPlane<V, channel> has lane k
  int p = 0;
  while ((3 * p + channel) % blockLanes<V> != k % blockLanes<V>) p++;
  return k / blockLanes<V> * blockLanes<V> + p;
}
template <class V, int channel, int i>
constexpr int choosing(int k) {
  return holdsChannel<V, channel, i>(k) ? lanes<V> + k : k;
}
template <class V>
QIM_INLINE inline void toPlanes(V (&v)[3]) {
  if constexpr (sizeof(Element<V>) <= 2 && level == SSE3) {
    // Interleaving the first half of n elements with the second takes element k to 2k modulo n - 1. Repeated until
    // that is lanes<V> * k, element 3p + c has come to lane p of vector c.
    for (int factor = 1; factor < lanes<V>; factor *= 2) {
      const V second = window<lanes<V> / 2>(v[1], v[2]);
      const V low = interleaveLow(v[0], second), high = interleaveHigh(v[0], second);
      v[2] = interleaveLow(v[1], shiftDown<8>(v[2]));
      v[0] = low;
      v[1] = high;
    }
  } else {
    V plane[3];
    unroll<3>([&](auto c) QIM_INLINE {
      const V two = shuffle<choosing<V, c, 1>>(v[0], v[1]), all = shuffle<choosing<V, c, 2>>(two, v[2]);
      plane[c] = shuffle<orderOfPlane<V, c>>(all, all);
    });
    for (int c = 0; c < 3; c++) v[c] = plane[c];
  }
}
template <class V>
QIM_INLINE inline void toPixels(V (&v)[3]) {
  if constexpr (sizeof(Element<V>) <= 2 && level == SSE3) {
    for (int factor = 1; factor < lanes<V>; factor *= 2) {
      const V first = evens(v[0], v[1]), third = odds(v[1], v[2]);
      const V last = evens(v[2], v[2]), start = odds(v[0], v[0]);
      v[0] = first;
      v[1] = (V)lowHalves((U64x2)last, (U64x2)start);
      v[2] = third;
    }
  } else {
    V ordered[3];
    unroll<3>([&](auto c) QIM_INLINE { ordered[c] = shuffle<orderOfPixels<V, c>>(v[c], v[c]); });
    unroll<3>([&](auto i) QIM_INLINE {
      v[i] = shuffle<choosing<V, 2, i>>(shuffle<choosing<V, 1, i>>(ordered[0], ordered[1]), ordered[2]);
    });
  }
}

}  // namespace qim::QIM_CLASS
