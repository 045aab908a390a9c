// Which passes a length takes, and how they follow each other. 90 is done as 15 * 6: the first pass transforms the 6
// columns of 15 numbers that lie 6 apart, and writes them as rows. The second joins these 6 rows to one of 90. Longer
// lines take more passes: 1000 is 8 * 5 * 5 * 5.
#pragma once
#include <math.h>

#include "transform/dft/block.h"
#include "transform/dft/kernels.h"

namespace qim::QIM_CLASS {

// Cosines and sines of once, twice … radix - 1 times an angle, for one number of a vector. Kernels read them as two
// vectors each, c c c c … and s -s s -s …, of `floats` floats. `to` is where the number stands in the first.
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
  // Chooses the passes that take the least time, for lines of n numbers; first.radix, pass[1].radix … hold them.
  // Several lines lie side by side, as the columns of an image without gaps between its rows, and come out as rows.
  //
  // False where a prime factor of n is above 97, or where no factor from complexLanes to 37 can begin (82 = 2 * 41):
  // then no other member may be called.
  bool choose(int64_t n, int64_t lines = 1);
  void layOut(BlockLayout& layout);

  int64_t size() const { return length; }
  bool isOnePass() const { return passes == 1; }
  int64_t workFloats() const { return passes > 1 ? 2 * length * lines : 0; }

  // Transforms all lines. dst may be src where there is only one.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    if (isOnePass()) firstKernel<inverse>()(src, dst, first);
    else inPasses<inverse>(src, dst, work);
  }

  // How many strips of columns are transformed together: up to 8, while their work memory takes no more than a MiB, but
  // at least 2, which ComplexTransform::columns needs where strips overlap.
  int64_t strips() const {
    const int64_t fitting = (1 << 20) / stripWorkBytes();
    return fitting < 2 ? 2 : fitting > 8 ? 8 : fitting;
  }
  // A row more than needed: without it, equal rows of all strips would push each other out of the cache.
  int64_t stripWorkBytes() const { return (length + 1) * stripBytes; }
  // Transforms the columns of `count` strips, at most strips(). dst may be src.
  template <bool inverse>
  void columns(Strips src, Strips dst, int64_t count, float* work) const;

 private:
  static constexpr int mostPasses = 12;  // 5^12 takes as many

  // Whether a function of its own transforms this length (see FixedLine).
  bool isFixed() const {
    return lines == 1 && length >= leastFixed && length <= mostFixed && (length & (length - 1)) == 0;
  }
  const FixedLine& fixedLine() const { return fixedLines[__builtin_ctzll(uint64_t(length / leastFixed))]; }
  // Whether pass k may overwrite what it reads: only where its rows are whole vectors, for else vectors overlap.
  bool inPlace(int k) const { return pass[k].rowLength % complexLanes == 0; }
  template <bool inverse>
  auto firstKernel() const {
    return kernelsOf(inverse, first.radix).first[first.apart == 1 ? 0 : first.apart < complexLanes ? 1 : 2];
  }
  template <bool inverse>
  void inPasses(const float* src, float* dst, float* work) const;
  int32_t columnOf(int64_t row) const;
  void layOutFirst(BlockLayout& layout);
  void layOutNext(int k, BlockLayout& layout);
  void chooseNext(int64_t rest, int count, int (&tried)[mostPasses], float cost, float& least);

  // Calls run(k, at, count) for passes 1 to `last`, on `count` numbers from number `at` on. What fits in the cache (at
  // most `mostCached` numbers) goes through all its passes before the next numbers are loaded.
  template <class Run>
  void follow(int last, int64_t at, int64_t count, int64_t mostCached, Run run) const {
    if (count > mostCached) return followInParts(last, at, count, mostCached, run);
    for (int k = 1; k <= last; k++) run(k, at, count);
  }
  template <class Run>  // not inlined into itself, which would make many times the code
  __attribute__((noinline)) void followInParts(int last, int64_t at, int64_t count, int64_t mostCached, Run run) const {
    const int64_t row = pass[last].rowLength;
    for (int64_t i = 0; i < count; i += row) follow(last - 1, at + i, row, mostCached, run);
    run(last, at, count);
  }

  // Calls join(pass, q) for pass k, or for each part of its rows where only the first part has a table of angles: the
  // part begins at number q of each row, and its own angles are in pass.angles.
  template <class Join>
  void forEachPart(int k, Join join) const;

  int64_t length, lines;
  int passes;
  FirstPass first;
  Pass pass[mostPasses];           // number 0 isn't used
  const float* turns[mostPasses];  // for rows in parts, the angles between the first part and each other one; else null
};

}  // namespace qim::QIM_CLASS
