// The version exports, whose records name the class in use.
#include "core/version.h"

#include "core/class.h"
#include "core/cpu.h"

#define RECORD(domain, variant, targetCpu) \
  { 7, 1, 1, 37466, targetCpu, 0, domain " " variant, versionText, buildDateText }
#define RECORDS(variant, targetCpu) \
  { RECORD("qimIP", variant, targetCpu), RECORD("qimSP", variant, targetCpu) }

namespace qim::QIM_CLASS {

struct Records {
  LibraryVersionRecord image, signal;
};

// In the order of the levels.
static const Records records[] = {
    RECORDS("SSE3 (k3)", "k3"),       RECORDS("SSSE3 (k4)", "k4"), RECORDS("Nebu (j4)", "j4"),
    RECORDS("SSE4.1/4.2 (k5)", "k5"), RECORDS("AVX (k6)", "k6"),   RECORDS("AVX2 (k7)", "k7"),
};
static const Records sse42Records = RECORDS("SSE4.1/4.2 (k5)+", "k5");

static const Records& current() {
  return level == SSE41 && testEnabledFeatures(featureSse42) ? sse42Records : records[level];
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" const LibraryVersionRecord* QIM_BODY(qimiGetLibVersion)() { return &current().image; }
extern "C" const LibraryVersionRecord* QIM_BODY(qimsGetLibVersion)() { return &current().signal; }
