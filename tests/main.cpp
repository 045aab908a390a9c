// The program of one processor class, or that of core/ with all of them.
#include <gtest/gtest.h>
#include <stdio.h>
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

// The library's calls of malloc come here: the linker puts __wrap_malloc in its place.
int mallocsUntilRefusal = -1;
extern "C" void* __real_malloc(size_t size);
extern "C" void* __wrap_malloc(size_t size) {
  const bool refused = mallocsUntilRefusal == 0;
  if (mallocsUntilRefusal >= 0) mallocsUntilRefusal--;
  return refused ? nullptr : __real_malloc(size);
}

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
