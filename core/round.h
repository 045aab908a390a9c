// Sizes and addresses rounded up. The functions are static, so that no processor class shares code with another.
#pragma once
#include <stdint.h>

namespace qim {

// How many pieces of that size it takes to hold a count.
static constexpr int64_t divideUp(int64_t count, int64_t piece) { return (count + piece - 1) / piece; }

static constexpr int64_t roundUp(int64_t size, int64_t multiple) { return divideUp(size, multiple) * multiple; }

// The first address from `address` on that is a multiple of `bytes`, a power of two.
template <class T>
static inline T* alignUp(T* address, int64_t bytes) {
  return reinterpret_cast<T*>((uintptr_t(address) + uintptr_t(bytes - 1)) & -uintptr_t(bytes));
}

}  // namespace qim
