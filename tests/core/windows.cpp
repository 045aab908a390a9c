#include <algorithm>
#include <thread>

#include "core/cpu.h"
#include "core/memory.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// uQIM.dll as a host loads it.
struct Dll {
  const HMODULE module = LoadLibraryA("uQIM.dll");
  ~Dll() { FreeLibrary(module); }
  template <class Function>
  Function* find(const char* name) const {
    return reinterpret_cast<Function*>(reinterpret_cast<void*>(GetProcAddress(module, name)));
  }
};

TEST(Windows, LoadingChoosesTheClass) {
  const char* const names[] = {"k3", "k3", "k4", "j4", "k5", "k6", "k7"};
  const Dll dll;
  EXPECT_STREQ(dll.find<decltype(qimiGetLibVersion)>("qimiGetLibVersion")()->targetCpu,
               names[chooseClass(featureMask(Cpu())).processorClass]);
}

static size_t memoryInUse() {
  size_t bytes = 0;
  MEMORY_BASIC_INFORMATION region;
  for (char* at = nullptr; VirtualQuery(at, &region, sizeof region); at += region.RegionSize)
    if (region.State != MEM_FREE) bytes += region.RegionSize;
  return bytes;
}

TEST(Windows, UnloadingLeavesNoMemoryBehind) {
  size_t before = 0;
  for (int i = 0; i < 10; i++) {
    const Dll dll;
    int32_t step;
    dll.find<decltype(qimiFree)>("qimiFree")(
        dll.find<decltype(qimiMalloc_8u_C1)>("qimiMalloc_8u_C1")(4096, 4096, &step));
    if (i == 1) before = memoryInUse();
  }
  EXPECT_LT(memoryInUse(), before + (1 << 20));
}

// Blocks that were released serve the next requests: the last 32, but together they hold no more than 128 MiB.
TEST(Windows, KeepsTheLastBlocks) {
  alignedFree(alignedMalloc(127 << 20));  // takes the place of what other tests have left
  const size_t before = memoryInUse() - (127 << 20);
  for (int64_t megabytes : {1, 16, 40, 100}) {
    void* blocks[160] = {};  // more than 128 MiB, and more than 32 small ones
    for (int64_t i = 0; i < 160; i += megabytes) blocks[i] = alignedMalloc(megabytes << 20);
    for (void* block : blocks) alignedFree(block);
    const size_t kept = memoryInUse();
    EXPECT_LE(kept, before + (128 << 20));
    EXPECT_GE(kept, before + (std::min<size_t>(32 * megabytes, 90) << 20));  // as many of these sizes as fit
    for (int i = 0; i < 130; i++) {
      void* const again = alignedMalloc((megabytes << 20) * (3 + i % 2) / 4);
      ASSERT_EQ(memoryInUse(), kept) << megabytes << " MiB, request " << i;
      alignedFree(again);
    }
    void* const muchSmaller = alignedMalloc((megabytes << 20) / 4);
    EXPECT_GT(memoryInUse(), kept);
    alignedFree(muchSmaller);
  }
  const size_t kept = memoryInUse();
  alignedFree(alignedMalloc(200 << 20));
  EXPECT_EQ(memoryInUse(), kept);
}

// No block serves two threads at the same time.
TEST(Windows, ThreadsShareKeptBlocks) {
  std::vector<std::thread> threads;
  for (uint8_t name = 0; name < 8; name++)
    threads.emplace_back([name] {
      for (int64_t i = 0; i < 20000; i++) {
        const int64_t size = (150 + i * (name + 1) % 7 * 100) << 10;
        uint8_t* const block = static_cast<uint8_t*>(alignedMalloc(size));
        block[0] = block[size - 1] = name;
        std::this_thread::yield();
        if (block[0] != name || block[size - 1] != name) ADD_FAILURE() << "block " << i;
        alignedFree(block);
      }
    });
  for (std::thread& thread : threads) thread.join();
}

}  // namespace qim::QIM_CLASS
