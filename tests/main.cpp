// The program of one processor class, or that of core/ with all of them.
#include <gtest/gtest.h>
#include <signal.h>
#include <stdint.h>
#include <stdio.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <map>

#include "core/system.h"
#include "tests/classes.h"

#ifdef QIM_CLASS_NAME
// Before anything else runs: the tests' own set-up is compiled for the class, too.
__attribute__((constructor(101))) static void leaveOutWhatTheProcessorLacks() {
  if (useClass(QIM_CLASS_NAME)) return;
  puts("This processor can't run " QIM_CLASS_NAME "; its tests are left out.");
  fflush(stdout);
  _exit(77);
}
#endif

// The library's calls of malloc, free and mapBlock come here: the linker puts these functions in their place. Every
// block of the heap's ends less than 16 bytes before a page that may not be touched. All bytes of its pages are 0xFF at
// first: floats that the library reads before it has written them are NaN, and free sees what was written before the
// block.
int mallocsUntilRefusal = -1;
static bool refused() {
  const bool now = mallocsUntilRefusal == 0;
  if (mallocsUntilRefusal >= 0) mallocsUntilRefusal--;
  return now;
}
extern "C" void* __real_mapBlock(int64_t size);
bool heapIsFull = false;  // the library then asks mapBlock() for small blocks, too
extern "C" void* __wrap_mapBlock(int64_t size) {
  const bool refusedByMalloc = size < qim::largeBlock && !heapIsFull;
  return refusedByMalloc || refused() ? nullptr : __real_mapBlock(size);
}

constexpr size_t page = 4096;
static std::map<void*, size_t> blocks;  // with the size of the memory that was mapped for each
bool watching = false;                  // from main() on: the runtime of C keeps blocks that it has asked for before
extern "C" void* __real_malloc(size_t size);
extern "C" void* __wrap_malloc(size_t size) {
  if (!watching) return __real_malloc(size);
  if (heapIsFull || refused()) return nullptr;
#ifdef __SANITIZE_ADDRESS__  // the sanitizer watches blocks of its own better
  return __real_malloc(size);
#endif
  const size_t bytes = (size + page - 1) & -page;
  void* const start = mmap(nullptr, bytes + page, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (start == MAP_FAILED) return nullptr;
  mprotect(start, bytes, PROT_READ | PROT_WRITE);
  memset(start, 0xFF, bytes);
  void* const block = static_cast<char*>(start) + ((bytes - size) & -size_t(16));
  blocks[block] = bytes + page;
  return block;
}
extern "C" void __real_free(void* block);
extern "C" void __wrap_free(void* block) {
  const auto found = blocks.find(block);
  if (found == blocks.end()) return __real_free(block);  // the C library's, which Google Test releases
  uint8_t* const start = reinterpret_cast<uint8_t*>(uintptr_t(block) & -page);
  EXPECT_EQ(std::count(start, static_cast<uint8_t*>(block), 0xFF), static_cast<uint8_t*>(block) - start);
  munmap(start, found->second);
  blocks.erase(found);
}

// Says where a test was when it touched memory that it may not touch, then leaves the error to whoever had it before.
static void reportStrayAccess(const void* address) {
  const testing::TestInfo* const test = testing::UnitTest::GetInstance()->current_test_info();
  ADD_FAILURE() << (test ? std::string(test->test_suite_name()) + "." + test->name() : "no test") << " touched address "
                << address;
  fflush(stdout);
}
#ifdef _WIN32
static void watchAccesses() {
  SetUnhandledExceptionFilter([](EXCEPTION_POINTERS* error) -> LONG {
    const EXCEPTION_RECORD& record = *error->ExceptionRecord;
    if (record.ExceptionCode == EXCEPTION_ACCESS_VIOLATION)
      reportStrayAccess(reinterpret_cast<void*>(record.ExceptionInformation[1]));
    return EXCEPTION_EXECUTE_HANDLER;
  });
}
#else
static void watchAccesses() {
  static struct sigaction before;
  struct sigaction report = {};
  report.sa_sigaction = [](int signal, siginfo_t* info, void*) {
    reportStrayAccess(info->si_addr);
    sigaction(signal, &before, nullptr);
  };
  report.sa_flags = SA_SIGINFO;
  sigaction(SIGSEGV, &report, &before);
}
#endif

int main(int argc, char** argv) {
  watching = true;
  testing::InitGoogleTest(&argc, argv);
  watchAccesses();
  const int result = RUN_ALL_TESTS();
  if (blocks.empty()) return result;
  printf("%zu blocks of memory were never released.\n", blocks.size());
  return 1;
}
