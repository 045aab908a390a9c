// The functions by which tests ask Linux for memory, made of those of Windows.
#pragma once
#include <windows.h>
#undef near
#undef far

enum { PROT_NONE = PAGE_NOACCESS, PROT_READ = PAGE_READWRITE, PROT_WRITE = PAGE_READWRITE };
enum { MAP_PRIVATE, MAP_ANONYMOUS, MAP_NORESERVE };
static void* const MAP_FAILED = nullptr;

static inline void* mmap(void* address, size_t size, int access, int /*flags*/, int /*file*/, int /*offset*/) {
  return VirtualAlloc(address, size, MEM_RESERVE | MEM_COMMIT, DWORD(access));
}
static inline void munmap(void* address, size_t /*size*/) { VirtualFree(address, 0, MEM_RELEASE); }
static inline void mprotect(void* address, size_t size, int access) {
  DWORD before;
  VirtualProtect(address, size, DWORD(access), &before);
}
