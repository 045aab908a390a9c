// One-dimensional transforms aren't exported: each class's are timed by their own name.
#pragma once
#include <stdint.h>

struct Line {
  void* memory;  // of alignedMalloc: the transform, its tables and its work memory
  void (*run)(const void* memory, const float* src, float* dst);
};
enum LineKind { complexForward, complexInverse, realForward, realInverse };

#define QIM_PREPARE_LINE(class) Line prepareLine_##class(LineKind kind, int64_t length)
QIM_PREPARE_LINE(k3);
QIM_PREPARE_LINE(k4);
QIM_PREPARE_LINE(k5);
QIM_PREPARE_LINE(k6);
QIM_PREPARE_LINE(k7);
