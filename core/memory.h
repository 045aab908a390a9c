// The allocator behind every block that the library hands out or uses as scratch.
#pragma once
#include <stdint.h>

namespace qim {

// A block of at least size bytes on a 64-byte boundary, not cleared. Null when size isn't positive or the heap refuses.
void* alignedMalloc(int64_t size) noexcept;
void alignedFree(void* block) noexcept;

// Memory for the length of a scope: const WorkMemory work(bytes); if (!work.start) return qimStsMemAllocErr;
struct WorkMemory {
  explicit WorkMemory(int64_t size) noexcept;
  ~WorkMemory();
  WorkMemory(const WorkMemory&) = delete;
  void* const start;
};

}  // namespace qim
