// The allocator behind every block that the library hands out or uses as scratch.
#pragma once
#include <stdint.h>

namespace qim {

// A block of at least size bytes on a 64-byte boundary, not cleared. Null when size isn't positive or the heap refuses.
void* alignedMalloc(int64_t size);
void alignedFree(void* block);

}  // namespace qim
