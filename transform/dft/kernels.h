// The kernels of which all transforms are made, by direction and radix. They are compiled once, in kernels.cpp.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

constexpr int complexLanes = lanes<F32> / 2;  // complex numbers in a vector

// There are kernels for each radix up to 16, which also is the longest transform in one pass, and one for all greater
// primes up to 97. The first pass takes primes up to 37. Lengths with a greater prime factor are faster by way of a
// longer transform (ComplexTransform::chirp).
constexpr int mostFixedRadix = 16, mostFirstRadix = 37, mostRadix = 97;

// The first pass transforms columns of `radix` complex numbers, as many side by side as a vector holds, and writes each
// as a row.
struct FirstPass {
  int radix;
  int64_t apart;               // distance between the numbers of a column, and the number of columns
  const int32_t *order, *end;  // the first column of each vector, in the order in which vectors are taken
  const int32_t* place;        // for each column, the number of the result at which its row begins
  const float* roots;          // for a radix above 16: the factors that dftOfPrime reads
};

// Every later pass joins each `radix` rows to one: it multiplies every number by its angle, then transforms the
// columns.
struct Pass {
  int radix;
  int64_t rowLength, count;  // the pass takes the first `count` of each row's `rowLength` numbers
  const float* angles;       // as storeMultiples writes them, for one vector of a row after the other
  const float* roots;        // as in FirstPass
};

// Eight columns of complex numbers are a strip, as wide as a line of the cache. This is a row of strips, in an image or
// in work memory.
struct Strips {
  uint8_t* first;
  int64_t rowStep, stripStep;  // in bytes
  QIM_INLINE uint8_t* at(int64_t row, int64_t strip) const { return first + row * rowStep + strip * stripStep; }
  Strips startingAt(int64_t row, int64_t strip) const { return {at(row, strip), rowStep, stripStep}; }
};
constexpr int stripBytes = 64, stripColumns = 8;

struct Kernels {
  // The first pass along a line: of a single column, of 2 or 3 columns, and of at least a vector of them.
  void (*first[3])(const float* src, float* dst, const FirstPass& pass);
  void (*next)(const float* src, float* dst, int64_t n, const Pass& pass);
  // The same down the columns of `count` strips; a later pass takes n rows of them.
  void (*firstColumns)(Strips src, Strips dst, int64_t count, const FirstPass& pass);
  void (*nextColumns)(Strips src, Strips dst, int64_t count, int64_t n, const Pass& pass);
};
struct KernelTable {
  Kernels of[2][mostFixedRadix + 1];  // [inverse][radix], with all radices above 16 at number 0
};
extern const KernelTable kernels;
inline const Kernels& kernelsOf(bool inverse, int64_t radix) {
  return kernels.of[inverse][radix <= mostFixedRadix ? radix : 0];
}

// Lines of 32, 64 … 4096 numbers have a function each with all their passes, in which every length is a constant.
struct FixedLine {
  int radix[4];
  void (*run[2])(const float* src, float* between, float* dst, const FirstPass& first, const Pass* next);
};
constexpr int64_t leastFixed = 32, mostFixed = 4096;
extern const FixedLine fixedLines[8];

}  // namespace qim::QIM_CLASS
