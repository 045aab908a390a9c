// One-dimensional transforms aren't exported: each class's are timed by their own name.
#pragma once
#include <stdint.h>

struct Line {
  void* memory;  // of alignedMalloc: the transform, its tables and its work memory
  void (*run)(const void* memory, const float* src, float* dst);
};
enum LineKind { complexForward, complexInverse, realForward, realInverse };

#define PREPARE_LINE(processorClass)               \
  namespace qim::processorClass {                  \
  Line prepareLine(LineKind kind, int64_t length); \
  }
PREPARE_LINE(k3)
PREPARE_LINE(k4)
PREPARE_LINE(k5)
PREPARE_LINE(k6)
PREPARE_LINE(k7)
