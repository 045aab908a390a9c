// Any processor class on one machine.
#pragma once
#include <string.h>

#include "core/cpu.h"

// Switches the exports to a class by its name. False where this processor can't run it. Each source has its own copy:
// the linker would keep one of any class, and an older processor would die of it.
[[maybe_unused]] static bool useClass(const char* name) {
  const struct {
    const char* name;
    int processorType;
  } classes[] = {{"k3", 66}, {"k4", 67}, {"k5", 71}, {"k6", 73}, {"k7", 74}};
  for (const auto& c : classes)
    if (strcmp(c.name, name) == 0) {
      initCpuByType(c.processorType);
      return qim::chooseClass(qim::featureMask(qim::Cpu())).processorClass >= qim::processorClass;
    }
  return false;
}
