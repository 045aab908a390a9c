// The kernels of which all transforms are made, by direction and radix. They are compiled once, in kernels.cpp.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

constexpr int numbers = lanes<F32> / 2;  // complex ones in a vector

// There are kernels for each radix up to 16, which also is the longest transform in one step, and one for all primes up
// to 97. Above that the way round by a longer transform is faster.
constexpr int mostFixedRadix = 16, mostRadix = 97;

// A pass that joins rows of numbers, radix of them to one, each number times its angle.
struct Pass {
  int radix;
  int64_t rowLength, count;     // it takes so many numbers of each row, from where it begins
  const float *angles, *roots;  // roots for a radix above 16
};

// The columns that the first pass takes, in that order, and the number of the result at which the row of each begins.
struct Columns {
  const int32_t *order, *end, *place;
};

// Neighbouring strips of an image or of work memory, whose rows and strips are so many bytes apart.
struct Strips {
  char* first;
  int64_t rowStep, stripStep;
  QIM_INLINE char* at(int64_t row, int64_t strip) const { return first + row * rowStep + strip * stripStep; }
  Strips below(int64_t rows) const { return {first + rows * rowStep, rowStep, stripStep}; }
};
constexpr int stripBytes = 64, stripColumns = 8;  // a line of the cache

struct Kernels {
  void (*whole)(const float* src, float* dst);
  void (*oddReal)(const float* src, float* dst);   // between radix real numbers and their packed spectrum
  void (*evenReal)(const float* src, float* dst);  // the same for 2 * radix
  void (*first)(const float* src, float* dst, int64_t apart, const Columns& columns);
  void (*firstOfFew)(const float* src, float* dst, int64_t apart, const Columns& columns);  // fewer than a vector has
  void (*next)(const float* src, float* dst, int64_t n, const Pass& pass);
  void (*firstColumns)(Strips src, Strips dst, int64_t count, int64_t apart, const int32_t* place);
  void (*nextColumns)(Strips src, Strips dst, int64_t count, int64_t n, const Pass& pass);
};
struct KernelTable {
  Kernels of[2][mostFixedRadix + 1];  // the inverse ones second; number 0 is for the greater radices
};
extern const KernelTable kernels;
inline const Kernels& kernelsOf(bool inverse, int64_t radix) {
  return kernels.of[inverse][radix <= mostFixedRadix ? radix : 0];
}

// The powers of two from 32 to 4096 have all their passes in one function, to which the compiler gives every number.
struct FixedLine {
  int radix[4];
  void (*run[2])(const float* src, float* between, float* dst, const Columns& columns, const Pass* next);
};
constexpr int64_t leastFixed = 32, mostFixed = 4096;
extern const FixedLine fixedLines[8];

}  // namespace qim::QIM_CLASS
