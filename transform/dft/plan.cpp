#include "transform/dft/plan.h"

namespace qim::QIM_CLASS {

static bool isPrime(int n) {
  for (int i = 2; i * i <= n; i++)
    if (n % i == 0) return false;
  return true;
}

// The time of a pass, in nanoseconds as measured on an AVX2 processor: each call, and each vector of columns, by radix.
// Other processors and classes need other times, but rank the passes alike.
static float costOfPass(int radix, int64_t n, int64_t rowLength) {
  constexpr float call = 6,
                  first[] = {0, 0, .3f, 1, .2f, 1.5f, 1.4f, 3.3f, 1, 5.2f, 3.4f, 9.8f, 2.9f, 14.2f, 7.3f, 10.6f, 7.4f},
                  next[] = {0,     0,    .8f,   1.6f,  2.3f,  3.8f,  4.4f,  6.3f, 6.3f,
                            10.6f, 9.9f, 15.3f, 11.4f, 22.7f, 16.9f, 19.8f, 19};
  const int64_t row = rowLength > 1 ? rowLength : n / radix;
  const float vectors =
      float(row < complexLanes ? (row + 1) / 2 : (row + complexLanes - 1) / complexLanes) * float(n / (radix * row));
  if (radix > mostFixedRadix) return call + vectors * float(radix) * (0.5f + 0.1f * float(radix));
  return call + vectors * (rowLength > 1 ? next : first)[radix];
}

// Tries all radices for pass number `count`, where `rest` is what the passes before it leave of the length. From the
// second pass on no radix is greater than the one before, which leaves fewer to try.
void Plan::chooseNext(int64_t rest, int count, int (&tried)[mostPasses], float cost, float& least) {
  if (cost >= least) return;
  if (rest == 1) {
    least = cost;
    passes = count;
    first.radix = tried[0];
    for (int k = 1; k < count; k++) pass[k].radix = tried[k];
    return;
  }
  if (count == mostPasses) return;
  const int most = count == 0 ? mostFirstRadix : count == 1 ? mostRadix : tried[count - 1];
  for (int r = most; r >= (count ? 2 : complexLanes); r--)
    if (rest % r == 0 && (r <= mostFixedRadix || isPrime(r))) {
      tried[count] = r;
      chooseNext(rest / r, count + 1, tried, cost + costOfPass(r, length * lines, length / rest), least);
    }
}

bool Plan::choose(int64_t n, int64_t count) {
  length = n;
  lines = count;
  passes = 0;
  if (n <= mostFixedRadix) {
    first.radix = int(n);
    passes = 1;
  } else if (isFixed()) {
    const FixedLine& line = fixedLine();
    first.radix = line.radix[0];
    for (passes = 1; passes < 4 && line.radix[passes]; passes++) pass[passes].radix = line.radix[passes];
  } else {
    int tried[mostPasses];
    float least = __builtin_inff();
    chooseNext(n, 0, tried, 0, least);
  }
  for (int64_t k = 1, joined = first.radix; k < passes; k++) {
    pass[k].rowLength = pass[k].count = joined;
    joined *= pass[k].radix;
  }
  return passes > 0;
}

// The column that the first pass writes as the given row: the row's number with its digits reversed, where the radices
// are the bases of the digits.
int32_t Plan::columnOf(int64_t row) const {
  int64_t column = 0;
  for (int k = 1; k < passes; row /= pass[k++].radix) column = column * pass[k].radix + row % pass[k].radix;
  return int32_t(column);
}

// The cosines and sines that dftOfPrime reads.
static const float* layOutRoots(int radix, BlockLayout& layout) {
  const int pairs = radix > mostFixedRadix ? radix / 2 : 0;
  float* const roots = layout.take<float>(2 * pairs * pairs);
  if (layout.counts()) return nullptr;
  for (int i = 0; i < pairs * pairs; i++) {
    const double angle = 2 * M_PI * ((i / pairs + 1) * (i % pairs + 1) % radix) / radix;
    roots[2 * i] = float(cos(angle));
    roots[2 * i + 1] = float(sin(angle));
  }
  return roots;
}

void Plan::layOutFirst(BlockLayout& layout) {
  const int64_t rows = length / first.radix, columns = rows * lines;
  const int piece = columns == 1 ? 1 : columns < complexLanes ? 2 : complexLanes;
  int32_t* const place = layout.take<int32_t>(columns);
  int32_t* order = layout.take<int32_t>((columns + piece - 1) / piece);
  first = {first.radix, columns, order, order, place, layOutRoots(first.radix, layout)};
  if (layout.counts()) return;
  // Vectors are taken in the order of the rows they become, but those of one line of the cache together. In the order
  // of columns, long transforms take three times as long here. Lines that lie a multiple of 1024 bytes apart are
  // written 16 at a time: the first cache has no room for more.
  const int64_t together = length % 128 ? lines : 16;
  for (int64_t start = 0; start < lines; start += together)
    for (int64_t row = 0; row < rows; row++)
      for (int64_t i = start, column = columnOf(row) * lines + i; i < min(start + together, lines); i++, column++) {
        place[column] = int32_t(i * length + row * first.radix);
        if (column % stripColumns == 0)
          for (int64_t x = column; x < column + stripColumns && x < columns; x += piece)
            *order++ = int32_t(x + piece <= columns ? x : columns - piece);
      }
  first.end = order;
}

// Rows of more than 4096 numbers have a table of angles for their first 64 numbers only. The angles of every other part
// are these, turned by the angle at which the part begins. A whole table would be twice as large as the numbers
// themselves, and take as long to read.
constexpr int64_t longRow = 4096, partLength = 64;

void Plan::layOutNext(int k, BlockLayout& layout) {
  Pass& p = pass[k];
  const int radix = p.radix;
  const bool inParts = p.rowLength > longRow && inPlace(k) && radix <= mostFixedRadix;
  if (inParts) p.count = partLength;
  const int64_t pieces = (p.count + complexLanes - 1) / complexLanes,
                parts = inParts ? (p.rowLength - 1) / partLength + 1 : 0;
  const int pieceFloats = (radix - 1) * 2 * lanes<F32>, partFloats = (radix - 1) * 4;
  float* const angles = layout.take<float>(pieces * pieceFloats);
  float* const turn = layout.take<float>(parts * partFloats);
  p.angles = angles;
  p.roots = layOutRoots(radix, layout);
  turns[k] = inParts ? turn : nullptr;
  if (layout.counts()) return;
  const double angle = 2 * M_PI / double(p.rowLength * radix);
  for (int64_t i = 0; i < pieces; i++)
    for (int l = 0; l < complexLanes; l++)
      storeMultiples(angles + i * pieceFloats + 2 * l, lanes<F32>, radix,
                     angle * double(min(i * complexLanes, p.count - complexLanes) + l));
  for (int64_t i = 0; i < parts; i++) storeMultiples(turn + i * partFloats, 2, radix, angle * double(i * partLength));
}

void Plan::layOut(BlockLayout& layout) {
  layOutFirst(layout);
  for (int k = 1; k < passes; k++) layOutNext(k, layout);
}

template <class Join>
void Plan::forEachPart(int k, Join join) const {
  if (!turns[k]) return join(pass[k], 0);
  alignas(64) float angles[(mostFixedRadix - 1) * 4 * partLength];
  Pass part = pass[k];
  part.angles = angles;
  const float* turn = turns[k];
  for (int64_t q = 0; q < part.rowLength; q += partLength, turn += 4 * (part.radix - 1)) {
    part.count = min(partLength, part.rowLength - q);
    const float* from = pass[k].angles;
    float* to = angles;
    for (int64_t i = 0; i < part.count; i += complexLanes)
      for (int j = 0; j < part.radix - 1; j++, from += 2 * lanes<F32>, to += 2 * lanes<F32>) {
        const F32 c = load<F32>(from), s = load<F32>(from + lanes<F32>);
        const F32 cosine = loadRepeated<F32>(turn + 4 * j), sine = loadRepeated<F32>(turn + 4 * j + 2);
        store(to, mulSubFrom(s, sine, c * cosine));
        store(to + lanes<F32>, mulAdd(c, sine, s * cosine));
      }
    join(part, q);
  }
}

template <bool inverse>
void Plan::inPasses(const float* src, float* dst, float* work) const {
  if (isFixed()) return fixedLine().run[inverse](src, src == dst ? work : dst, dst, first, pass + 1);
  const auto begin = firstKernel<inverse>();
  if (passes == 2) {  // short ones, a quarter faster without all that follows
    float* const between = src != dst && inPlace(1) ? dst : work;
    begin(src, between, first);
    return kernelsOf(inverse, pass[1].radix).next(between, dst, length * lines, pass[1]);
  }

  // Where each pass writes, so that the last one ends in dst. Passes that can't work in place go to and fro.
  float* to[mostPasses];
  const auto other = [=](float* place) { return place == dst ? work : dst; };
  to[passes - 1] = dst;
  for (int k = passes - 1; k > 0; k--) to[k - 1] = inPlace(k) ? to[k] : other(to[k]);
  if (src == dst && to[0] == dst) {
    // The first pass can't work in place. So the last of those that can goes to and fro, too. Without any, src is
    // copied.
    int k = passes - 1;
    while (k > 0 && !inPlace(k)) k--;
    if (k == 0) {
      memcpy(work, src, size_t(length) * 8);
      src = work;
    }
    while (k > 0) k--, to[k] = other(to[k]);
  }
  begin(src, to[0], first);
  // As many whole lines together as fit in the cache.
  const int64_t all = length * lines, together = max(4096 / length, int64_t(1)) * length;
  for (int64_t line = 0; line < all; line += together)
    follow(passes - 1, line, min(together, all - line), 4096, [&](int k, int64_t at, int64_t count) {
      forEachPart(k, [&](const Pass& part, int64_t q) {
        kernelsOf(inverse, part.radix).next(to[k - 1] + 2 * (at + q), to[k] + 2 * (at + q), count, part);
      });
    });
}

template <bool inverse>
void Plan::columns(Strips src, Strips dst, int64_t count, float* work) const {
  const auto begin = kernelsOf(inverse, first.radix).firstColumns;
  if (passes == 1) return begin(src, dst, count, first);
  const Strips between = {reinterpret_cast<uint8_t*>(work), stripBytes, stripWorkBytes()};
  begin(src, between, count, first);
  const auto join = [&](int k, Strips from, Strips to, int64_t strips, int64_t rows) {
    forEachPart(k, [&](const Pass& part, int64_t q) {
      kernelsOf(inverse, part.radix).nextColumns(from.startingAt(q, 0), to.startingAt(q, 0), strips, rows, part);
    });
  };
  const int last = passes - 1;
  for (int64_t i = 0; i < count; i++)
    for (int64_t at = 0; at < length; at += pass[last].rowLength)
      follow(last - 1, at, pass[last].rowLength, 512, [&](int k, int64_t row, int64_t rows) {
        const Strips here = {between.at(row, i), stripBytes, 0};
        join(k, here, here, 1, rows);
      });
  join(last, between, dst, count, length);
}

template void Plan::inPasses<false>(const float*, float*, float*) const;
template void Plan::inPasses<true>(const float*, float*, float*) const;
template void Plan::columns<false>(Strips, Strips, int64_t, float*) const;
template void Plan::columns<true>(Strips, Strips, int64_t, float*) const;

}  // namespace qim::QIM_CLASS
