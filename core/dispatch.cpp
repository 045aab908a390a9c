// The exports with a body for each processor class: each is a load of the class and a jump through its row.
// A row has the type of the public prototype, so a body with another signature does not build.
#include "core/cpu.h"
#include "core/export.h"
#include "uQIM.h"

#define EXPORT(slot3, result, name, parameters, arguments)                                  \
  extern "C" {                                                                              \
  decltype(name) name##_k3, name##_k4, name##_##slot3, name##_k5, name##_k6, name##_k7;     \
  QIM_EXPORTED result name parameters {                                                     \
    static decltype(name)* const row[7] = {name##_k3, name##_k3, name##_k4, name##_##slot3, \
                                           name##_k5, name##_k6, name##_k7};                \
    return row[qim::processorClass] arguments;                                              \
  }                                                                                         \
  }
#include "core/exports.def"
