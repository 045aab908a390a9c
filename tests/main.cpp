// Runs the tests of one processor class, with the exports switched to that class too.
#include <gtest/gtest.h>
#include <stdio.h>
#include <unistd.h>

#include "tests/classes.h"

// Before anything else runs: the tests' own set-up is compiled for the class, too.
__attribute__((constructor(101))) static void leaveOutWhatTheProcessorLacks() {
  if (useClass(QIM_CLASS_NAME)) return;
  puts("This processor can't run " QIM_CLASS_NAME "; its tests are left out.");
  fflush(stdout);
  _exit(77);
}

int main(int argc, char** argv) {
  if (!useClass(QIM_CLASS_NAME)) return 1;  // again: the library's own start-up has run since
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
