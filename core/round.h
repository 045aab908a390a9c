// Sizes and addresses rounded up.
#pragma once
#include "core/class.h"

namespace qim::QIM_CLASS {

constexpr int64_t roundUp(int64_t size, int64_t multiple) { return (size + multiple - 1) / multiple * multiple; }

// An address rounded up to a multiple of `bytes`, a power of two.
template <class T>
inline T* alignUp(T* address, int64_t bytes) {
  return reinterpret_cast<T*>((uintptr_t(address) + uintptr_t(bytes - 1)) & -uintptr_t(bytes));
}

}  // namespace qim::QIM_CLASS
