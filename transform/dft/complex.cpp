#include "transform/dft/complex.h"

#include "signal/multiply.h"

namespace qim::QIM_CLASS {

bool ComplexTransform::choose(int64_t n, int64_t rows) {
  if (n == 1) n = rows, rows = 1;  // A column without gaps is a line.
  length = n;
  height = rows;
  const bool hasPasses = plan.choose(n, height);
  chirps = !hasPasses && height == 1;
  if (!chirps) return hasPasses && (height == 1 || down.choose(height, n));
  int64_t m = roundUp(2 * n - 1, 16);  // room for the convolution of n numbers with 2 * n - 1
  while (!isProductOf<2, 3, 5, 7>(m)) m += 16;
  return plan.choose(m);
}

void ComplexTransform::layOut(BlockLayout& layout) {
  plan.layOut(layout);
  if (height > 1) down.layOut(layout);
  if (!chirps) return;
  const int64_t m = plan.size();
  Complex32f* const turn = layout.take<Complex32f>(length);
  Complex32f* const spectrum = layout.take<Complex32f>(m);
  float* const work = layout.borrow<float>(plan.workFloats());
  turns = turn;
  filter = spectrum;
  if (layout.counts()) return;
  memset(spectrum, 0, size_t(m) * sizeof *spectrum);
  for (int64_t k = 0, square = 0; k < length; k++) {  // square: k * k modulo 2 * length
    const double angle = M_PI * double(square) / double(length);
    const float re = float(cos(angle)), im = float(sin(angle));
    turn[k] = {re, -im};
    spectrum[k] = spectrum[k ? m - k : 0] = {re / float(m), im / float(m)};
    square = (square + 2 * k + 1) % (2 * length);
  }
  float* const line = reinterpret_cast<float*>(spectrum);
  plan.line<false>(line, line, work);
}

// A transform by way of longer ones, for lengths with a large prime factor. The sum of x[n] exp(-2 pi i n k / N) is a
// convolution, since 2 n k = n^2 + k^2 - (k - n)^2: x[n] is multiplied by exp(-pi i n^2 / N), convolved with exp(pi i
// n^2 / N), and the result multiplied by exp(-pi i k^2 / N).
template <bool inverse>
void ComplexTransform::chirp(const float* src, float* dst, float* work) const {
  const int64_t m = plan.size();
  Complex32f* const x = reinterpret_cast<Complex32f*>(work);
  float* const more = work + 2 * m;
  multiplyComplex<inverse>(reinterpret_cast<const Complex32f*>(src), turns, x, length);
  memset(static_cast<void*>(x + length), 0, size_t(m - length) * sizeof *x);
  plan.line<false>(work, work, more);
  multiplyComplex<inverse>(x, filter, x, m);
  plan.line<true>(work, work, more);
  multiplyComplex<inverse>(x, turns, reinterpret_cast<Complex32f*>(dst), length);
}

// Copies eight columns at a time to work memory, where each is a line.
template <bool inverse>
void ComplexTransform::columnsAsLines(Strips src, Strips dst, int64_t count, float* work) const {
  const int64_t lineFloats = this->lineFloats();
  float* const more = work + min(count, int64_t(stripColumns)) * lineFloats;
  for (int64_t i = 0; count > 0; i++, count -= stripColumns) {
    const int64_t here = min(count, int64_t(stripColumns));
    for (int64_t row = 0; row < length; row++)
      for (int64_t x = 0; x < here; x++) memcpy(work + x * lineFloats + 2 * row, src.at(row, i) + 8 * x, 8);
    for (int64_t x = 0; x < here; x++) line<inverse>(work + x * lineFloats, work + x * lineFloats, more);
    for (int64_t row = 0; row < length; row++)
      for (int64_t x = 0; x < here; x++) memcpy(dst.at(row, i) + 8 * x, work + x * lineFloats + 2 * row, 8);
  }
}

template <bool inverse>
void ComplexTransform::columns(Strips src, Strips dst, int64_t count, float* work) const {
  if (chirps) return columnsAsLines<inverse>(src, dst, count, work);
  const int64_t strips = count / stripColumns, rest = count % stripColumns, most = plan.strips();
  // What fills no strip goes into one that overlaps the strip before: both are read before either is written. Where
  // that can't be, it passes as lines.
  const bool overlaps = rest && strips && !plan.isOnePass();
  const int64_t alone = strips - overlaps;
  for (int64_t i = 0; i < alone; i += most)
    plan.columns<inverse>(src.startingAt(0, i), dst.startingAt(0, i), min(most, alone - i), work);
  if (overlaps) {
    Strips from = src.startingAt(0, alone), to = dst.startingAt(0, alone);
    from.stripStep = to.stripStep = 8 * rest;
    plan.columns<inverse>(from, to, 2, work);
  } else if (rest) {
    columnsAsLines<inverse>(src.startingAt(0, strips), dst.startingAt(0, strips), rest, work);
  }
}

template void ComplexTransform::chirp<false>(const float*, float*, float*) const;
template void ComplexTransform::chirp<true>(const float*, float*, float*) const;
template void ComplexTransform::columns<false>(Strips, Strips, int64_t, float*) const;
template void ComplexTransform::columns<true>(Strips, Strips, int64_t, float*) const;

}  // namespace qim::QIM_CLASS
