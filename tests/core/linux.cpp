#include <fstream>

#include "core/cpu.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

TEST(Linux, LoadingChoosesTheClass) { EXPECT_EQ(processorClass, chooseClass(featureMask(Cpu())).processorClass); }

// What is marked for large pages (hg) is unmapped when it is freed. The heap, which is the host's, might keep the mark.
TEST(Linux, LargeBlocksLeaveNothingBehind) {
  qimsFree(qimsMalloc_8u(40 << 20));
  std::ifstream maps("/proc/self/smaps");
  const std::string text(std::istreambuf_iterator<char>(maps), {});
  EXPECT_EQ(text.find(" hg"), text.npos);
}

}  // namespace qim::QIM_CLASS
