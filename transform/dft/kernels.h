// The kernels of which all transforms are made, by direction and radix. They are compiled once, in kernels.cpp.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

constexpr int numbers = lanes<F32> / 2;  // complex ones in a vector

// There are kernels for each radix up to 16, which also is the longest transform in one step, and one for all greater
// primes up to 97, of which the first pass takes those up to 37. Beyond that the way round by a longer transform is
// faster.
constexpr int mostFixedRadix = 16, mostFirstRadix = 37, mostRadix = 97;

// The first pass turns columns of numbers into rows, and takes a vector of them at a time.
struct FirstPass {
  int radix;
  int64_t apart;               // the numbers of a column are; as many columns are there
  const int32_t *order, *end;  // the columns with which each vector begins
  const int32_t* place;        // the number of the result at which the row of each column begins
  const float* roots;          // for a radix above 16
};

// Every later pass joins rows of numbers, radix of them to one, each number times its angle.
struct Pass {
  int radix;
  int64_t rowLength, count;  // it takes so many numbers of each row, from where it begins
  const float *angles, *roots;
};

// Neighbouring strips of an image or of work memory, whose rows and strips are so many bytes apart.
struct Strips {
  uint8_t* first;
  int64_t rowStep, stripStep;
  QIM_INLINE uint8_t* at(int64_t row, int64_t strip) const { return first + row * rowStep + strip * stripStep; }
  Strips startingAt(int64_t row, int64_t strip) const { return {at(row, strip), rowStep, stripStep}; }
};
constexpr int stripBytes = 64, stripColumns = 8;  // a line of the cache

struct Kernels {
  // For a single column, for vectors of two, and for whole vectors.
  void (*first[3])(const float* src, float* dst, const FirstPass& pass);
  void (*next)(const float* src, float* dst, int64_t n, const Pass& pass);
  void (*firstColumns)(Strips src, Strips dst, int64_t count, const FirstPass& pass);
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
  void (*run[2])(const float* src, float* between, float* dst, const FirstPass& first, const Pass* next);
};
constexpr int64_t leastFixed = 32, mostFixed = 4096;
extern const FixedLine fixedLines[8];

}  // namespace qim::QIM_CLASS
