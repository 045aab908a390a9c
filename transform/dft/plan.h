// Which passes a length takes, and how they follow each other. A transform of n = r0 * r1 * … numbers is a pass for
// each factor: the first turns columns of r0 numbers, n / r0 apart, into rows, and every later one joins r rows of s
// numbers to one of r * s.
#pragma once
#include <math.h>

#include "transform/dft/kernels.h"

namespace qim::QIM_CLASS {

// A block of memory that is laid out twice: first without an address, to count its bytes, then in earnest.
class Memory {
 public:
  explicit Memory(void* start = nullptr) : start(static_cast<char*>(start)) {}
  template <class T>
  T* take(int64_t count) {
    const int64_t at = used;
    used += (count * int64_t(sizeof(T)) + 63) & -64;
    return start ? reinterpret_cast<T*>(start + at) : nullptr;
  }
  bool counts() const { return !start; }
  int64_t bytes() const { return used; }

 private:
  char* start;
  int64_t used = 0;
};

// An angle as the kernels read it: c c … s -s …, for each number of a vector. to is the place of one.
inline void storeAngle(float* to, double cosine, double sine) {
  to[0] = to[1] = float(cosine);
  to[lanes<F32>] = float(sine);
  to[lanes<F32> + 1] = -float(sine);
}

class Plan {
 public:
  // False where the length has a prime factor above the greatest radix, or no factor to begin with. Then nothing else
  // works.
  bool choose(int64_t n);
  void layOut(Memory& memory);

  int64_t size() const { return length; }
  bool isOnePass() const { return passes == 1; }  // from src to dst
  int64_t workFloats() const { return passes > 1 ? 2 * length : 0; }

  // dst may be src.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const;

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

  bool isFixed() const { return length >= leastFixed && length <= mostFixed && (length & (length - 1)) == 0; }
  const FixedLine& fixedLine() const { return fixedLines[__builtin_ctzll(uint64_t(length / leastFixed))]; }
  int64_t apart() const { return length / pass[0].radix; }
  bool inPlace(int k) const { return pass[k].rows % numbers == 0; }
  int32_t columnOf(int64_t row) const;
  static void layOutPass(Pass& pass, Memory& memory);
  void chooseNext(int64_t rest, int count, int (&tried)[mostPasses], float cost, float& least);

  // Calls run(pass, at, count) for all passes after the first up to number last: those whose rows fit in the cache
  // follow each other there.
  template <class Run>
  void follow(int last, int64_t at, int64_t count, int64_t mostCached, Run run) const {
    if (last == 0) return;
    const int64_t rows = pass[last].rows, part = count <= mostCached ? count : rows;
    for (int64_t i = 0; i < count; i += part) follow(last - 1, at + i, part, mostCached, run);
    run(pass[last], at, count);
  }

  int64_t length;
  int passes;
  Pass pass[mostPasses];
  Columns places;
};

inline bool isPrime(int n) {
  for (int i = 2; i * i <= n; i++)
    if (n % i == 0) return false;
  return true;
}

// What a pass costs for n numbers, measured in tenths of a cycle for a vector. It is about the same in every class.
inline float costOfPass(int radix, int64_t n, int64_t rows) {
  constexpr float perVector[] = {0, 0, 18, 17, 19, 22, 21, 27, 22, 34, 28, 43, 26, 52, 36, 37, 33};
  const int64_t joined = radix * rows;
  float cost = radix <= mostFixedRadix ? perVector[radix] : 15 + 3 * float(radix);
  if (rows > 1) cost += 170.f / joined;
  if (rows > 1 && radix > 8 && rows % 64 == 0) cost += 10;  // its inputs share sets of the cache
  const int64_t row = rows > 1 ? rows : n / radix;
  return cost * (n / row) * ((row + numbers - 1) / numbers);
}

// Tries all passes for what is left of the length, the later ones in falling order.
inline void Plan::chooseNext(int64_t rest, int count, int (&tried)[mostPasses], float cost, float& least) {
  if (cost >= least) return;
  if (rest == 1) {
    least = cost;
    passes = count;
    for (int k = 0; k < count; k++) pass[k].radix = tried[k];
    return;
  }
  if (count == mostPasses) return;
  const int most = count == 0 ? mostFixedRadix : count == 1 ? mostRadix : tried[count - 1];
  for (int r = most; r >= (count ? 2 : numbers); r--)
    if (rest % r == 0 && (r <= mostFixedRadix || isPrime(r))) {
      tried[count] = r;
      chooseNext(rest / r, count + 1, tried, cost + costOfPass(r, length, length / rest), least);
    }
}

inline bool Plan::choose(int64_t n) {
  length = n;
  passes = 0;
  if (n <= mostFixedRadix) {
    pass[passes++].radix = int(n);
  } else if (isFixed()) {
    for (; passes < 4 && fixedLine().radix[passes]; passes++) pass[passes].radix = fixedLine().radix[passes];
  } else {
    int tried[mostPasses];
    float least = __builtin_inff();
    chooseNext(n, 0, tried, 0, least);
  }
  int64_t joined = 1;
  for (int k = 0; k < passes; joined *= pass[k++].radix) pass[k].rows = joined;
  return passes > 0;
}

// The column that the first pass turns into the given row: its digits, with the radices as bases, are reversed.
inline int32_t Plan::columnOf(int64_t row) const {
  int64_t column = 0;
  for (int k = 1; k < passes; row /= pass[k++].radix) column = column * pass[k].radix + row % pass[k].radix;
  return int32_t(column);
}

inline void Plan::layOut(Memory& memory) {
  const int64_t columns = apart();
  const int piece = columns < numbers ? 2 : numbers;
  int32_t* const place = memory.take<int32_t>(columns);
  int32_t* order = memory.take<int32_t>((columns + piece - 1) / piece);
  places = {order, order, place};
  if (!memory.counts()) {
    for (int64_t row = 0; row < columns; row++) {
      const int32_t column = columnOf(row);
      place[column] = int32_t(row * pass[0].radix);
      // In the order of their rows, but by whole lines of the cache: in the order of columns, long transforms take
      // three times as long here.
      if (column % stripColumns == 0)
        for (int64_t x = column; x < column + stripColumns && x < columns; x += piece)
          *order++ = int32_t(x + piece <= columns ? x : columns - piece);
    }
    places.end = order;
  }
  for (int k = 1; k < passes; k++) layOutPass(pass[k], memory);
}

inline void Plan::layOutPass(Pass& pass, Memory& memory) {
  const int radix = pass.radix, pairs = radix > mostFixedRadix ? radix / 2 : 0;
  const int64_t s = pass.rows, pieces = (s + numbers - 1) / numbers;
  const int pieceFloats = (radix - 1) * 2 * lanes<F32>;
  float* angle = memory.take<float>(pieces * pieceFloats);
  float* root = memory.take<float>(2 * pairs * pairs);
  pass.angles = angle;
  pass.roots = root;
  if (memory.counts()) return;
  for (int64_t i = 0; i < pieces; i++, angle += pieceFloats)
    for (int l = 0; l < numbers; l++) {
      const int64_t q = l + min(i * numbers, s - numbers);
      const double turn = 2 * M_PI * double(q) / double(s * radix), c = cos(turn), d = sin(turn);
      double re = c, im = d;
      for (int j = 0; j < radix - 1; j++) {  // one turn, two turns, …
        storeAngle(angle + j * 2 * lanes<F32> + 2 * l, re, im);
        const double next = re * c - im * d;
        im = re * d + im * c;
        re = next;
      }
    }
  for (int k = 1; k <= pairs; k++)
    for (int j = 1; j <= pairs; j++) {
      const double turn = 2 * M_PI * (j * k % radix) / radix;
      *root++ = float(cos(turn));
      *root++ = float(sin(turn));
    }
}

template <bool inverse>
inline void Plan::line(const float* src, float* dst, float* work) const {
  if (passes == 1) return kernelsOf(inverse, length).whole(src, dst);
  if (isFixed()) return fixedLine().run[inverse](src, src == dst ? work : dst, dst, places, pass + 1);

  // Where each pass writes, so that the last one ends in dst. Passes that can't work in place go to and fro.
  float* to[mostPasses];
  const auto other = [=](float* place) { return place == dst ? work : dst; };
  to[passes - 1] = dst;
  for (int k = passes - 1; k > 0; k--) to[k - 1] = inPlace(k) ? to[k] : other(to[k]);
  if (src == dst && to[0] == dst) {  // The first pass can't. So another one goes to and fro, too, or src is copied.
    int k = passes - 1;
    while (k > 0 && !inPlace(k)) k--;
    if (k == 0) {
      memcpy(work, src, size_t(length) * 8);
      src = work;
    }
    while (k > 0) k--, to[k] = other(to[k]);
  }
  const Kernels& first = kernelsOf(inverse, pass[0].radix);
  (apart() < numbers ? first.firstOfFew : first.first)(src, to[0], apart(), places);
  follow(passes - 1, 0, length, 4096, [&](const Pass& next, int64_t at, int64_t count) {
    const int64_t k = &next - pass;
    kernelsOf(inverse, next.radix).next(to[k - 1] + 2 * at, to[k] + 2 * at, count, next);
  });
}

template <bool inverse>
inline void Plan::columns(Strips src, Strips dst, int64_t count, float* work) const {
  const Kernels& first = kernelsOf(inverse, pass[0].radix);
  if (passes == 1) return first.firstColumns(src, dst, count, 1, places.place);
  const Strips between = {reinterpret_cast<char*>(work), stripBytes, stripWorkBytes()};
  first.firstColumns(src, between, count, apart(), places.place);
  const Pass& last = pass[passes - 1];
  for (int64_t i = 0; i < count; i++)
    for (int64_t at = 0; at < length; at += last.rows)
      follow(passes - 2, at, last.rows, 512, [&](const Pass& next, int64_t row, int64_t rows) {
        const Strips here = {between.at(row, i), stripBytes, 0};
        kernelsOf(inverse, next.radix).nextColumns(here, here, 1, rows, next);
      });
  kernelsOf(inverse, last.radix).nextColumns(between, dst, count, length, last);
}

}  // namespace qim::QIM_CLASS
