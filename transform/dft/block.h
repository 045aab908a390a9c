// One block of memory for an object, its tables and its buffers.
#pragma once
#include "core/memory.h"
#include "core/round.h"
#include "core/vector.h"

namespace qim::QIM_CLASS {

// Finds a place in a block for one thing after the other. What is laid out passes through it twice: first without an
// address, to count the bytes, then with the block's, to fill it.
class BlockLayout {
 public:
  explicit BlockLayout(void* start = nullptr, void* scratch = nullptr)
      : start(static_cast<uint8_t*>(start)), scratch(scratch) {}
  template <class T>
  T* take(int64_t count) {
    const int64_t at = used;
    used += roundUp(count * int64_t(sizeof(T)), 64);
    return start ? reinterpret_cast<T*>(start + at) : nullptr;
  }
  // Memory that is needed only while the block is filled, beside it. Whoever borrows next gets the same.
  template <class T>
  T* borrow(int64_t count) {
    borrowed = max(borrowed, count * int64_t(sizeof(T)));
    return static_cast<T*>(scratch);
  }
  bool counts() const { return !start; }
  int64_t bytes() const { return used; }
  int64_t scratchBytes() const { return borrowed; }

 private:
  uint8_t* start;
  void* scratch;
  int64_t used = 0, borrowed = 0;
};

// Calls layOut(layout) twice and returns the block, for alignedFree. Null where memory is refused.
template <class LayOut>
inline void* allocateLaidOut(LayOut layOut) {
  BlockLayout counted;
  layOut(counted);
  const int64_t scratchBytes = counted.scratchBytes();
  const WorkMemory scratch(scratchBytes);
  void* const block = scratchBytes && !scratch.start ? nullptr : alignedMalloc(counted.bytes());
  if (!block) return nullptr;
  BlockLayout layout(block, scratch.start);
  layOut(layout);
  return block;
}

}  // namespace qim::QIM_CLASS
