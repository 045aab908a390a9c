// What the platform calls when a host loads the library.
#include "core/cpu.h"

namespace qim {

constexpr uint32_t processAttach = 1;

static int libraryDllMain(void* /*module*/, uint32_t reason, void* /*reserved*/) {
  if (reason == processAttach) initLibrary();  // a processor of any kind may load the library
  return 1;
}

__attribute__((constructor)) static void attach() { libraryDllMain(nullptr, processAttach, nullptr); }

}  // namespace qim
