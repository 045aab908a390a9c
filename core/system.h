// What the library asks of the operating system. core/linux.cpp and core/windows.cpp have these functions. Both
// files also call initLibrary() when a host loads the library.
#pragma once
#include <stddef.h>
#include <stdint.h>
#include <string.h>

namespace qim {

// Stands before each block that the library hands out: the memory that the block lies in.
struct alignas(64) Origin {
  void* memory;
  size_t mapped;  // its size where the system mapped it, 0 where it is the heap's
};

// Blocks of this size and larger ones are mapped by mapBlock(), smaller ones come from the heap.
extern const int64_t largeBlock;

// A block of at least `size` bytes with its origin before it, or null. Tests put a function of their own in its place.
extern "C" void* mapBlock(int64_t size);
// `origin` lies in the memory that is released: it can't be read afterwards.
void unmapBlock(const Origin& origin);

// Copies a long run of bytes by the processor's quickest way. `dst` may be `src`, but not overlap it otherwise.
#ifdef _WIN32
void copyLong(void* dst, const void* src, size_t count);
#else
static inline void copyLong(void* dst, const void* src, size_t count) { memmove(dst, src, count); }
#endif

}  // namespace qim
