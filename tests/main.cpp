// The program of one processor class, or that of core/ with all of them.
#include <gtest/gtest.h>
#include <signal.h>
#include <stdio.h>
#include <sys/mman.h>
#include <unistd.h>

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

// The library's calls of malloc and mmap come here: the linker puts these functions in their place.
int mallocsUntilRefusal = -1;
static bool refused() {
  const bool now = mallocsUntilRefusal == 0;
  if (mallocsUntilRefusal >= 0) mallocsUntilRefusal--;
  return now;
}
extern "C" void* __real_malloc(size_t size);
extern "C" void* __wrap_malloc(size_t size) { return refused() ? nullptr : __real_malloc(size); }
extern "C" void* __real_mmap(void* address, size_t size, int access, int flags, int file, off_t offset);
extern "C" void* __wrap_mmap(void* address, size_t size, int access, int flags, int file, off_t offset) {
  const bool image = access == PROT_NONE;  // of a test, see tests/frame.h
  return !image && refused() ? MAP_FAILED : __real_mmap(address, size, access, flags, file, offset);
}

// Says where a test was when it touched memory that it may not touch, then leaves the signal to whoever had it before.
static struct sigaction before;
static void reportStrayAccess(int signal, siginfo_t* info, void*) {
  const testing::TestInfo* const test = testing::UnitTest::GetInstance()->current_test_info();
  ADD_FAILURE() << (test ? std::string(test->test_suite_name()) + "." + test->name() : "no test") << " touched address "
                << info->si_addr;
  fflush(stdout);
  sigaction(signal, &before, nullptr);
}

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  struct sigaction report = {};
  report.sa_sigaction = reportStrayAccess;
  report.sa_flags = SA_SIGINFO;
  sigaction(SIGSEGV, &report, &before);
  return RUN_ALL_TESTS();
}
