/*
 * Defines the shared version texts; the header's extern gives them external linkage.
 */
#include "core/version.h"

namespace qim {

const char versionText[] = "7.1.1 (r37466)";
const char buildDateText[] = "Sep 24 2012";

}  // namespace qim
