// Loops that the compiler unrolls, and loops over the pieces of a row.
#pragma once
#include <stdint.h>

#include <utility>

#include "core/class.h"

// Kernels are made of many small functions and lambdas. Where one isn't inlined, everything goes through memory.
#define QIM_INLINE __attribute__((always_inline))

namespace qim::QIM_CLASS {

// A number that the compiler knows.
template <int i>
struct Index {
  static constexpr int value = i;
  constexpr operator int() const { return i; }
};

// Calls f with Index<0>, Index<1> … Index<n - 1>.
template <class F, int... i>
QIM_INLINE inline void unroll([[maybe_unused]] F f, std::integer_sequence<int, i...>) {
  (f(Index<i>()), ...);
}
template <int n, class F>
QIM_INLINE inline void unroll(F f) {
  unroll(f, std::make_integer_sequence<int, n>());
}

// Divides a row of count elements, at least `length`, into pieces of that length, and calls f with the start of each.
// The last piece may overlap the one before.
template <int length, class F>
QIM_INLINE inline void forEachPiece(int64_t count, F f) {
  int64_t x = 0;
  for (; x + length <= count; x += length) f(x);
  if (x < count) f(count - length);
}

}  // namespace qim::QIM_CLASS
