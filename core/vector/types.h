// Vectors, by their elements and the class's width.
#pragma once
#include <immintrin.h>

#include <type_traits>
#include <utility>

#include "core/class.h"
#include "core/loops.h"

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
using U32 = Vector<uint32_t, integerBytes / 4>;
using U64 = Vector<uint64_t, integerBytes / 8>;
using S16 = Vector<int16_t, integerBytes / 2>;
using S32 = Vector<int32_t, integerBytes / 4>;

template <class V>
using Element = std::decay_t<decltype(V{}[0])>;
template <class V>
constexpr int lanes = sizeof(V) / sizeof(Element<V>);
template <class V>
using Half = Vector<Element<V>, lanes<V> / 2>;
// Signed integers as wide as the elements. Comparisons give them, and floats are cast to them to change single bits.
template <class V>
using Bits = decltype(V{} == V{});

// A value in every lane. Zeros are subtracted, not added: -0 + 0 would be +0.
template <class V>
QIM_INLINE inline V broadcast(Element<V> x) {
  return x - V{};
}

// The vector whose lane k is f(k).
template <class V, class F, int... k>
QIM_INLINE inline V collect(F f, std::integer_sequence<int, k...>) {
  return V{f(k)...};
}
template <class V, class F>
QIM_INLINE inline V collect(F f) {
  return collect<V>(f, std::make_integer_sequence<int, lanes<V>>());
}

}  // namespace qim::QIM_CLASS
