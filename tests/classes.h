// Any processor class on one machine.
#pragma once
#include <string.h>

#include <initializer_list>

#include "core/cpu.h"

// Switches the exports to a class by its name (k3 … k7, j4). False where this processor can't run it. Each source has
// its own copy: the linker would keep one of any class, and an older processor would die of it.
static bool useClass(const char* name) {
  for (int type : {66, 67, 36, 71, 73, 74}) {
    initCpuByType(type);
    if (strcmp(qimiGetLibVersion()->targetCpu, name)) continue;
    const uint64_t features = qim::featureMask(qim::Cpu());
    return qim::chooseClass(features).processorClass >= qim::processorClass &&
           (strcmp(name, "j4") || features & qim::featureMovbe);
  }
  return false;
}
