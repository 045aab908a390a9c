/*
 * Gives out aligned blocks, to the library as scratch memory and to callers as vectors and images.
 * An Origin record directly before each block keeps the address and mapped size of the memory it
 * was cut from, so that alignedFree() needs nothing but the block's address. The exported
 * functions add a limit for 32-bit sizes and, for images, pad each row to the alignment.
 */
#include "core/memory.h"

#include <stdlib.h>

#include "core/export.h"
#include "core/round.h"
#include "core/system.h"
#include "uQIM.h"

namespace qim {

constexpr int64_t alignment = alignof(Origin);

void* alignedMalloc(int64_t size) noexcept {
  // Half the range is left free so that the record and the rounding added below can't overflow.
  if (size <= 0 || size > INT64_MAX / 2) return nullptr;
  if (size >= largeBlock) return mapBlock(size);
  // What malloc() returns begins at a multiple of 16 already.
  void* const memory = malloc(size_t(int64_t(sizeof(Origin)) + alignment - 16 + roundUp(size, alignment)));
  if (!memory) return mapBlock(size);  // on Windows, mapBlock() gives kept blocks back if it must
  Origin* const block = alignUp(static_cast<Origin*>(memory) + 1, alignment);
  // A mapped size of 0 tells alignedFree() that the memory belongs to free() and not to
  // unmapBlock().
  block[-1] = {memory, 0};
  return block;
}

void alignedFree(void* block) noexcept {
  if (!block) return;
  const Origin& origin = static_cast<Origin*>(block)[-1];
  if (origin.mapped) unmapBlock(origin);
  else free(origin.memory);
}

// When memory runs out, start is null, and the destructor can still run because alignedFree()
// ignores null.
WorkMemory::WorkMemory(int64_t size) noexcept : start(alignedMalloc(size)) {}
WorkMemory::~WorkMemory() { alignedFree(start); }

// Blocks for callers end at 2147483647 bytes: the functions that take them have 32-bit sizes.
static void* mallocForCaller(int64_t size) { return size > INT32_MAX ? nullptr : alignedMalloc(size); }

template <class T>
static T* mallocImage(int32_t width, int32_t height, int channels, int32_t* step) {
  if (!step) return nullptr;
  *step = 0;
  if (width <= 0 || height <= 0) return nullptr;
  const int64_t rowBytes = int64_t(width) * channels * int64_t(sizeof(T));
  // At an alignment of 64, a row of 100 three-channel 8-bit pixels has 300 bytes and takes up 320.
  // The limit on padded below also keeps padded * height within 64 bits.
  const int64_t padded = roundUp(rowBytes, alignment);
  if (padded > INT32_MAX) return nullptr;
  *step = int32_t(padded);
  return static_cast<T*>(mallocForCaller(padded * height));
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

QIM_EXPORTED uint8_t* qimsMalloc_8u(int32_t length) { return static_cast<uint8_t*>(mallocForCaller(length)); }
// The size is computed in 64 bits so that 536870912 elements give 2147483648 bytes, one more than
// the limit, and are refused instead of overflowing.
QIM_EXPORTED float* qimsMalloc_32f(int32_t length) {
  return static_cast<float*>(mallocForCaller(int64_t(length) * int64_t(sizeof(float))));
}
QIM_EXPORTED void qimsFree(void* block) { alignedFree(block); }
