// The discrete Fourier transform of real numbers, of any length N, and its inverse. The spectrum is packed into N
// floats: the real part of number 0, then both parts of numbers 1, 2 …, and for an even N the real part of the last
// number, N / 2. Those of images are packed as include/uQIM.h describes.
#pragma once
#include "transform/dft/complex.h"

namespace qim::QIM_CLASS {

// Lines of up to 16 real numbers have a function for each length: a single line, and as many as a vector has lanes.
struct ShortLinesTable {
  void (*of[2][2][mostFixedRadix])(const float* src, int64_t srcStep, float* dst, int64_t dstStep, int64_t count);
};
extern const ShortLinesTable shortLines;  // [inverse][count > 1][length - 1]

class RealTransform {
 public:
  static constexpr int floats = 1;  // in a number

  // See ComplexTransform.
  bool choose(int64_t n, int64_t rows = 1) {
    width = n == 1 ? rows : n;  // A column without gaps is a line.
    height = n == 1 ? 1 : rows;
    return complex.choose(halvesWidth() ? width / 2 : width, height);
  }
  void layOut(BlockLayout& layout);
  int64_t size() const { return width * height; }
  int64_t workFloats() const { return isShort() ? 0 : complexFloats() + complex.workFloats(); }

  // Transforms real numbers to their packed spectrum, or back: a line, or a whole image. dst may be src.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    lines<inverse>(src, 0, dst, 0, 1, work);
  }
  // The same for up to linesTogether() lines, which take less time together than one by one. Steps are in bytes.
  int64_t linesTogether() const { return isShort() ? lanes<F32> : halvesWidth() ? 1 : 2; }
  template <bool inverse>
  void lines(const float* src, int64_t srcStep, float* dst, int64_t dstStep, int64_t count, float* work) const {
    if (isShort()) shortLines.of[inverse][count > 1][width - 1](src, srcStep, dst, dstStep, count);
    else if (halvesWidth()) withHalfWidth<inverse>(src, dst, work);
    else if (height > 1) asComplex<inverse>(src, dst, work);
    else linePair<inverse>(src, rowAt(src, count - 1, srcStep), dst, rowAt(dst, count - 1, dstStep), work);
  }

 private:
  bool isShort() const { return height == 1 && width <= mostFixedRadix; }
  // In rows of an even width, neighbours pass as one complex number. In narrower ones, these would fill no vector.
  bool halvesWidth() const { return width % 2 == 0 && width >= 8; }
  int64_t complexFloats() const { return roundUp(halvesWidth() ? size() : 2 * size(), 16); }

  template <bool inverse>
  void asComplex(const float* src, float* dst, float* work) const;
  template <bool inverse>
  void withHalfWidth(const float* src, float* dst, float* work) const;
  // Two lines of an odd length take the time of one. They may be the same.
  template <bool inverse>
  void linePair(const float* a, const float* b, float* toA, float* toB, float* work) const;

  int64_t width, height;     // Lines have a height of 1.
  ComplexTransform complex;  // of half the width, if halvesWidth()
  const float* angles;       // for exchangePair, if halvesWidth()
};

// Puts real and imaginary parts together to complex numbers, and takes them apart again. Without `im`, the imaginary
// parts are zeros, or aren't stored.
inline void interleave(const float* re, const float* im, float* to, int64_t length) {
  constexpr int64_t n = lanes<F32>;
  for (; length >= n; length -= n, re += n, to += 2 * n) {
    F32 a = load<F32>(re), b = im ? load<F32>(im) : F32{};
    interleave(a, b);
    store(to, a);
    store(to + n, b);
    if (im) im += n;
  }
  if (length == 0) return;
  F32 a = loadFirst<F32>(re, length), b = im ? loadFirst<F32>(im, length) : F32{};
  interleave(a, b);
  storeFirst(to, a, 2 * length);
  if (2 * length > n) storeFirst(to + n, b, 2 * length - n);
}
inline void separate(const float* from, float* re, float* im, int64_t length) {
  constexpr int64_t n = lanes<F32>;
  for (; length >= n; length -= n, from += 2 * n, re += n) {
    F32 a = load<F32>(from), b = load<F32>(from + n);
    separate(a, b);
    store(re, a);
    if (im) store(im, b), im += n;
  }
  if (length == 0) return;
  F32 a = loadFirst<F32>(from, 2 * length), b = 2 * length > n ? loadFirst<F32>(from + n, 2 * length - n) : F32{};
  separate(a, b);
  storeFirst(re, a, length);
  if (im) storeFirst(im, b, length);
}

}  // namespace qim::QIM_CLASS
