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

// Classes that serve two kinds of processors have two records: k4 also those with MOVBE, k5 those without SSE4.2.
static const Records& current() {
  static const Records k3 = RECORDS("SSE3 (k3)", "k3"), k4 = RECORDS("SSSE3 (k4)", "k4"),
                       j4 = RECORDS("Nebu (j4)", "j4"), k5 = RECORDS("SSE4.1/4.2 (k5)", "k5"),
                       k5WithSse42 = RECORDS("SSE4.1/4.2 (k5)+", "k5"), k6 = RECORDS("AVX (k6)", "k6"),
                       k7 = RECORDS("AVX2 (k7)", "k7");
  switch (level) {
    case SSE3: return k3;
    case SSSE3: return testEnabledFeatures(featureMovbe) ? j4 : k4;
    case SSE41: return testEnabledFeatures(featureSse42) ? k5WithSse42 : k5;
    case AVX: return k6;
    default: return k7;
  }
}

const LibraryVersionRecord* qimiGetLibVersion() { return &current().image; }
const LibraryVersionRecord* qimsGetLibVersion() { return &current().signal; }

}  // namespace qim::QIM_CLASS
