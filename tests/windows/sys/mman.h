// The functions by which tests ask Linux for memory, made of those of Windows.
#pragma once
#include <windows.h>
#undef near
#undef far

enum { PROT_NONE = PAGE_NOACCESS, PROT_READ = PAGE_READWRITE, PROT_WRITE = PAGE_READWRITE };
enum { MAP_PRIVATE, MAP_ANONYMOUS, MAP_NORESERVE };
static void* const MAP_FAILED = nullptr;

// Windows counts committed pages as used, touched or not. Memory with MAP_NORESERVE is only reserved at first, and this
// function commits each of its pages when it is touched. PAGE_NOACCESS tells it from other reserved memory, like that
// below a stack.
inline LONG WINAPI commitTouchedPage(EXCEPTION_POINTERS* error) {
  const EXCEPTION_RECORD& record = *error->ExceptionRecord;
  void* const address = reinterpret_cast<void*>(record.ExceptionInformation[1]);
  MEMORY_BASIC_INFORMATION memory;
  const bool uncommitted = record.ExceptionCode == EXCEPTION_ACCESS_VIOLATION &&
                           VirtualQuery(address, &memory, sizeof memory) && memory.State == MEM_RESERVE &&
                           memory.AllocationProtect == PAGE_NOACCESS;
  return uncommitted && VirtualAlloc(address, 1, MEM_COMMIT, PAGE_READWRITE) ? EXCEPTION_CONTINUE_EXECUTION
                                                                             : EXCEPTION_CONTINUE_SEARCH;
}
inline void* const pageHandler = AddVectoredExceptionHandler(1, commitTouchedPage);

static inline void* mmap(void* address, size_t size, int access, int flags, int /*file*/, int /*offset*/) {
  if (flags & MAP_NORESERVE) return VirtualAlloc(address, size, MEM_RESERVE, PAGE_NOACCESS);
  return VirtualAlloc(address, size, MEM_RESERVE | MEM_COMMIT, DWORD(access));
}
static inline void munmap(void* address, size_t /*size*/) { VirtualFree(address, 0, MEM_RELEASE); }
static inline void mprotect(void* address, size_t size, int access) {
  DWORD before;
  VirtualProtect(address, size, DWORD(access), &before);
}
