#include "core/memory.h"

#include <algorithm>

#include "tests/frame.h"

extern bool watching, heapIsFull;  // see tests/main.cpp

namespace qim::QIM_CLASS {

TEST(Memory, ImagesHavePaddedRows) {
  int32_t step = 0;
  constexpr int height = 1000;
  const auto expect = [&step](void* block, int expectedStep) {
    EXPECT_NE(block, nullptr);
    EXPECT_EQ(uintptr_t(block) % 64, 0u);
    EXPECT_EQ(step, expectedStep);
    memset(block, 1, size_t(step) * height);
    qimsFree(block);  // either domain's free takes any block
  };
  expect(qimiMalloc_8u_C1(64, height, &step), 64);
  expect(qimiMalloc_8u_C1(65, height, &step), 128);
  expect(qimiMalloc_8u_C3(33, height, &step), 128);
  expect(qimiMalloc_16u_C1(33, height, &step), 128);
  expect(qimiMalloc_16u_C3(17, height, &step), 128);
  expect(qimiMalloc_32s_C1(17, height, &step), 128);
  expect(qimiMalloc_32f_C1(17, height, &step), 128);
}

// Blocks that are too short lie over each other, small ones and those in large pages. The smallest come from the heap
// itself, as in a host: each of those that tests watch has pages of its own.
TEST(Memory, BlocksHoldWhatWasAskedFor) {
  for (int length : {112, 100000, 8 << 20, 17 << 19}) {
    watching = length > 112;
    std::vector<float*> blocks;
    for (int i = 0; i < 4; i++) blocks.push_back(std::fill_n(qimsMalloc_32f(length), length, float(i)) - length);
    for (int i = 0; i < 4; i++) {
      EXPECT_EQ(std::count(blocks[i], blocks[i] + length, float(i)), length);
      qimsFree(blocks[i]);
    }
  }
  // Callers' blocks end at 2147483647 bytes, work memory doesn't. Next to nothing of these two is touched.
  uint8_t* const longest = qimsMalloc_8u(INT32_MAX);
  EXPECT_NE(longest, nullptr);
  qimsFree(longest);
  constexpr int64_t size = int64_t(5) << 30;
  uint8_t* const work = static_cast<uint8_t*>(alignedMalloc(size));
  if (work) work[size - 1] = 1;
  alignedFree(work);
}

// On Windows, the heap may be full because the library keeps released blocks. mapBlock() gives them back.
TEST(Memory, MapsSmallBlocksWhenTheHeapIsFull) {
  constexpr int length = 1000;
  heapIsFull = true;
  uint8_t* const block = qimsMalloc_8u(length);
  heapIsFull = false;
  ASSERT_NE(block, nullptr);
  memset(block, 1, length);
  qimsFree(block);
}

TEST(Memory, RefusesWhatDoesNotFit) {
  int32_t step;
  for (ImageSize size : {ImageSize{0, 10}, {10, 0}, {-100, 10}, {10, -100}, {-100, -100}}) {
    step = 7;
    EXPECT_EQ(qimiMalloc_32f_C1(size.width, size.height, &step), nullptr) << size;
    EXPECT_EQ(step, 0) << size;
  }
  EXPECT_EQ(qimiMalloc_32f_C1(10, 10, nullptr), nullptr);
  EXPECT_EQ(qimiMalloc_8u_C1(65536, 65537, &step), nullptr);  // 2^32 bytes and a few
  EXPECT_EQ(step, 65536);
  EXPECT_EQ(qimiMalloc_32f_C1(0x40000010, 4, &step), nullptr);  // a row of 2^32 bytes and a few
  EXPECT_EQ(qimiMalloc_8u_C3(0x55555560, 4, &step), nullptr);   // another
  EXPECT_EQ(qimiMalloc_8u_C1(INT32_MAX, 1, &step), nullptr);
  EXPECT_EQ(step, 0);
  for (int length : {0x40000010, 0x20000000, -1}) EXPECT_EQ(qimsMalloc_32f(length), nullptr);
  for (int64_t size : {INT64_MAX, int64_t(1) << 47}) EXPECT_EQ(alignedMalloc(size), nullptr);  // more than addresses
  EXPECT_EQ(qimsMalloc_8u(0), nullptr);
  for (int length : {1, 40 << 20}) {
    mallocsUntilRefusal = 0;
    EXPECT_EQ(qimsMalloc_8u(length), nullptr);
  }
  qimiFree(nullptr);
  uint8_t* const byte = qimsMalloc_8u(1);
  ASSERT_NE(byte, nullptr);
  EXPECT_EQ(uintptr_t(byte) % 64, 0u);
  qimiFree(byte);
}

}  // namespace qim::QIM_CLASS
