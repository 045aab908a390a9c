#include "core/memory.h"

#include <stdlib.h>
#include <string.h>

#include "core/export.h"
#include "uQIM.h"

namespace qim {

constexpr int64_t alignment = 64;

// The heap's own address stands in the eight bytes before the block.
void* alignedMalloc(int64_t size) {
  if (size <= 0 || size > INT32_MAX) return nullptr;
  void* const heapBlock = malloc(size_t(size + sizeof(void*) + alignment));
  if (!heapBlock) return nullptr;
  const uintptr_t start = (uintptr_t(heapBlock) + sizeof(void*) + alignment - 1) & -alignment;
  memcpy(reinterpret_cast<void*>(start - sizeof(void*)), &heapBlock, sizeof heapBlock);
  return reinterpret_cast<void*>(start);
}

void alignedFree(void* block) {
  if (!block) return;
  void* heapBlock;
  memcpy(&heapBlock, static_cast<char*>(block) - sizeof heapBlock, sizeof heapBlock);
  free(heapBlock);
}

template <class T>
static T* mallocImage(int32_t width, int32_t height, int channels, int32_t* step) {
  if (!step) return nullptr;
  *step = 0;
  if (width <= 0 || height <= 0) return nullptr;
  const int64_t rowBytes = int64_t(width) * channels * int64_t(sizeof(T));
  const int64_t padded = (rowBytes + alignment - 1) & -alignment;
  if (padded > INT32_MAX) return nullptr;
  *step = int32_t(padded);
  return static_cast<T*>(alignedMalloc(padded * height));
}

}  // namespace qim

using namespace qim;

QIM_EXPORTED uint8_t* qimiMalloc_8u_C1(int32_t width, int32_t height, int32_t* step) {
  return mallocImage<uint8_t>(width, height, 1, step);
}
QIM_EXPORTED uint8_t* qimiMalloc_8u_C3(int32_t width, int32_t height, int32_t* step) {
  return mallocImage<uint8_t>(width, height, 3, step);
}
QIM_EXPORTED uint16_t* qimiMalloc_16u_C1(int32_t width, int32_t height, int32_t* step) {
  return mallocImage<uint16_t>(width, height, 1, step);
}
QIM_EXPORTED uint16_t* qimiMalloc_16u_C3(int32_t width, int32_t height, int32_t* step) {
  return mallocImage<uint16_t>(width, height, 3, step);
}
QIM_EXPORTED int32_t* qimiMalloc_32s_C1(int32_t width, int32_t height, int32_t* step) {
  return mallocImage<int32_t>(width, height, 1, step);
}
QIM_EXPORTED float* qimiMalloc_32f_C1(int32_t width, int32_t height, int32_t* step) {
  return mallocImage<float>(width, height, 1, step);
}
QIM_EXPORTED void qimiFree(void* block) { alignedFree(block); }

QIM_EXPORTED uint8_t* qimsMalloc_8u(int32_t length) { return static_cast<uint8_t*>(alignedMalloc(length)); }
QIM_EXPORTED float* qimsMalloc_32f(int32_t length) {
  return static_cast<float*>(alignedMalloc(int64_t(length) * int64_t(sizeof(float))));
}
QIM_EXPORTED void qimsFree(void* block) { alignedFree(block); }
