#pragma once

namespace qim {

// Common to all version records.
extern const char versionText[];
extern const char buildDateText[];

}  // namespace qim
