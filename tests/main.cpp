// Runs the tests of one processor class, with the exports switched to that class too.
#include <gtest/gtest.h>
#include <stdio.h>
#include <unistd.h>

#include "core/cpu.h"

enum { k3 = 66, k4 = 67, k5 = 71, k6 = 73, k7 = 74 };  // the classes' processor-type codes

// Before anything else runs: the tests' own set-up is compiled for the class, too.
__attribute__((constructor(101))) static void leaveOutWhatTheProcessorLacks() {
  const int32_t here = qim::chooseClass(qim::featureMask(qim::Cpu())).processorClass;
  initCpuByType(QIM_CLASS);
  if (qim::processorClass <= here) return;
  puts("This processor can't run the class; its tests are left out.");
  fflush(stdout);
  _exit(77);
}

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
