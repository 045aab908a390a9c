// The discrete Fourier transform of real numbers, of any length N, and its inverse. The spectrum is packed into N
// floats: the real part of its first number, then whole numbers, and for an even N the real part of number N / 2.
#pragma once
#include "signal/run.h"
#include "transform/dft/complex.h"

namespace qim::QIM_CLASS {

class RealTransform {
 public:
  static constexpr int floats = 1;  // in a number

  // For lines of n numbers, or for whole images that are n wide, without gaps between their rows. False where a side of
  // such an image has too large a prime factor.
  bool choose(int64_t n, int64_t rows = 1) {
    width = n == 1 ? rows : n;  // a column without gaps is a line
    height = n == 1 ? 1 : rows;
    return complex.choose(isHalved() ? width / 2 : width, height);
  }
  void layOut(BlockLayout& layout);
  int64_t size() const { return width * height; }
  int64_t workFloats() const { return complexFloats() + complex.workFloats(); }

  // From real numbers to their packed spectrum, or back. dst may be src.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    if (isHalved()) half<inverse>(src, dst, work);
    else if (isSmall()) small<inverse>(src, dst, work);
    else two<inverse>(src, src, dst, dst, work);
  }

  // Two lines; those of an odd length take the time of one.
  template <bool inverse>
  void two(const float* a, const float* b, float* toA, float* toB, float* work) const;

 private:
  bool isHalved() const { return width % 2 == 0 && width >= 8; }
  bool isSmall() const { return !isHalved() && (height > 1 || width < 16); }
  int64_t complexFloats() const { return roundUp(isHalved() ? size() : 2 * size(), 16); }

  template <bool inverse>
  void small(const float* src, float* dst, float* work) const;
  template <bool inverse>
  void half(const float* src, float* dst, float* work) const;

  int64_t width, height;     // a height of 1 for lines
  ComplexTransform complex;  // of half the width for longer lines where that is even
  const float* angles;       // i exp(2 pi i k / N), as passes keep them
};

// Copies a short row.
inline void copyFloats(const float* src, float* dst, int64_t count) {
  constexpr int n = lanes<F32>;
  if (count < n) copyShort(reinterpret_cast<const uint8_t*>(src), reinterpret_cast<uint8_t*>(dst), 4 * count);
  else forEachPiece<n>(count, [=](int64_t i) QIM_INLINE { store(dst + i, load<F32>(src + i)); });
}

// Two vectors as the real and the imaginary parts of one, and back. Either may be missing: the imaginary parts are
// zeros then, or get lost.
inline void interleave(const float* re, const float* im, float* to, int64_t length) {
  constexpr int64_t n = lanes<F32>;
  for (; length > 0; length -= n, re += n, to += 2 * n) {
    F32 a = loadFirst<F32>(re, length), b = im ? loadFirst<F32>(im, length) : F32{};
    interleave(a, b);
    storeFirst(to, a, 2 * length);
    if (2 * length > n) storeFirst(to + n, b, 2 * length - n);
    if (im) im += n;
  }
}
inline void separate(const float* from, float* re, float* im, int64_t length) {
  constexpr int64_t n = lanes<F32>;
  for (; length > 0; length -= n, from += 2 * n, re += n) {
    F32 a = loadFirst<F32>(from, 2 * length), b = 2 * length > n ? loadFirst<F32>(from + n, 2 * length - n) : F32{};
    separate(a, b);
    storeFirst(re, a, length);
    if (im) storeFirst(im, b, length), im += n;
  }
}

}  // namespace qim::QIM_CLASS
