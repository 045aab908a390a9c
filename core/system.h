// What the library asks of the operating system. core/linux.cpp and core/windows.cpp have these functions. Both
// files also call initLibrary() when a host loads the library.
#pragma once
#include <stddef.h>
#include <stdint.h>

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

// Whether memmove() is the quickest way to copy long runs. On Linux, the C library knows how each processor copies
// best. On Windows, hosts bring different C libraries, some of them slow. The instruction `rep movsb` is no way out:
// processors of family 19h report that it is quick, but copy 4 GB/s with it where the destination doesn't begin on a
// line of the cache.
#ifdef _WIN32
constexpr bool quickMemmove = false;
#else
constexpr bool quickMemmove = true;
#endif

}  // namespace qim
