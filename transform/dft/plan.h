// Which passes a length takes, and how they follow each other. A transform of n = r0 * r1 * … numbers is a pass for
// each factor: the first turns columns of r0 numbers, n / r0 apart, into rows, and every later one joins r rows of s
// numbers to one of r * s.
#pragma once
#include <math.h>

#include "transform/dft/block.h"
#include "transform/dft/kernels.h"

namespace qim::QIM_CLASS {

// Once, twice … radix - 1 times an angle, as the kernels read them: c c … s -s …, for each number of a vector of so
// many floats. to is the place of one number.
inline void storeMultiples(float* to, int floats, int radix, double angle) {
  const double c = cos(angle), s = sin(angle);
  double re = c, im = s;
  for (int j = 1; j < radix; j++, to += 2 * floats) {
    to[0] = to[1] = float(re);
    to[floats] = float(im);
    to[floats + 1] = -float(im);
    const double next = re * c - im * s;
    im = re * s + im * c;
    re = next;
  }
}

class Plan {
 public:
  // Lines of n numbers, side by side: the columns of an image without gaps between its rows. Each becomes a row of the
  // result. False where a prime factor of n is above 97, or none from a vector's complex numbers to 37 can begin: then
  // nothing else works.
  bool choose(int64_t n, int64_t lines = 1);
  void layOut(BlockLayout& layout);

  int64_t size() const { return length; }         // of a line
  bool isOnePass() const { return passes == 1; }  // from src to dst
  int64_t workFloats() const { return passes > 1 ? 2 * length * lines : 0; }

  // dst may be src, but for several lines.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    if (isOnePass()) firstKernel<inverse>()(src, dst, first);
    else inPasses<inverse>(src, dst, work);
  }

  // Strips of eight columns, at most as many as their work memory holds.
  int64_t strips() const {
    const int64_t fitting = (1 << 20) / stripWorkBytes();
    return fitting < 2 ? 2 : fitting > 8 ? 8 : fitting;
  }
  int64_t stripWorkBytes() const { return (length + 1) * stripBytes; }  // a row more: strips share no sets of the cache
  template <bool inverse>
  void columns(Strips src, Strips dst, int64_t count, float* work) const;

 private:
  static constexpr int mostPasses = 12;  // what 5^12 takes

  bool isFixed() const {
    return lines == 1 && length >= leastFixed && length <= mostFixed && (length & (length - 1)) == 0;
  }
  const FixedLine& fixedLine() const { return fixedLines[__builtin_ctzll(uint64_t(length / leastFixed))]; }
  bool inPlace(int k) const { return pass[k].rowLength % numbers == 0; }
  template <bool inverse>
  auto firstKernel() const {
    return kernelsOf(inverse, first.radix).first[first.apart == 1 ? 0 : first.apart < numbers ? 1 : 2];
  }
  template <bool inverse>
  void inPasses(const float* src, float* dst, float* work) const;
  int32_t columnOf(int64_t row) const;
  void layOutFirst(BlockLayout& layout);
  void layOutNext(int k, BlockLayout& layout);
  void chooseNext(int64_t rest, int count, int (&tried)[mostPasses], float cost, float& least);

  // Calls run(k, at, count) for all passes k after the first, up to the last given one. Those whose rows fit in the
  // cache follow each other there.
  template <class Run>
  void follow(int last, int64_t at, int64_t count, int64_t mostCached, Run run) const {
    if (count > mostCached) return followInParts(last, at, count, mostCached, run);
    for (int k = 1; k <= last; k++) run(k, at, count);
  }
  template <class Run>  // not inlined into itself, which would make many times the code
  __attribute__((noinline)) void followInParts(int last, int64_t at, int64_t count, int64_t mostCached, Run run) const {
    const int64_t rows = pass[last].rowLength;
    for (int64_t i = 0; i < count; i += rows) follow(last - 1, at + i, rows, mostCached, run);
    run(last, at, count);
  }

  // Calls join(pass, q) for all parts of a row whose angles are kept together, which begin at number q.
  template <class Join>
  void forEachPart(int k, Join join) const;

  int64_t length, lines;
  int passes;
  FirstPass first;
  Pass pass[mostPasses];           // from number 1 on
  const float* turns[mostPasses];  // for long rows, how far each part is turned on from the first; else null
};

}  // namespace qim::QIM_CLASS
