// The discrete Fourier transform of complex numbers, of any length: along a line, down the columns of an image, or of a
// small image as a whole. Nothing is scaled.
#pragma once
#include "signal/complex.h"
#include "transform/dft/plan.h"

namespace qim::QIM_CLASS {

// Whether a length has no prime factors but these.
template <int... factors>
constexpr bool isProductOf(int64_t length) {
  const auto divide = [&](auto factor) {  // Dividing by a constant is several times as fast.
    while (length % factor == 0) length /= factor;
  };
  (divide(Index<factors>()), ...);
  return length == 1;
}

// choose and layOut build a transform. After that it is only read, so threads may share it. Each needs work memory of
// its own, which begins on a 64-byte boundary.
class ComplexTransform {
 public:
  static constexpr int floats = 2;  // in a number

  // For lines of n numbers, or for whole images of n columns, which have no gaps between their rows. False where a side
  // of such an image has too large a prime factor; lines may have any.
  bool choose(int64_t n, int64_t rows = 1);
  // Puts the tables in a block (see BlockLayout).
  void layOut(BlockLayout& layout);

  int64_t size() const { return length * height; }
  int64_t workFloats() const {
    if (height > 1) return lineFloats() + max(down.workFloats(), plan.workFloats());
    return chirps ? 2 * chirpFloats() : plan.workFloats();
  }
  // For up to `count` columns at a time. Strips take more than the few columns that pass as lines beside them.
  int64_t columnsWorkFloats(int64_t count = INT64_MAX) const {
    if (chirps || count < stripColumns) return min(count, int64_t(stripColumns)) * lineFloats() + workFloats();
    return plan.strips() * plan.stripWorkBytes() / int64_t(sizeof(float));
  }

  // Transforms a line, or a whole image. dst may be src.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    if (chirps) return chirp<inverse>(src, dst, work);
    if (height == 1) return plan.line<inverse>(src, dst, work);
    float* const more = work + lineFloats();
    down.line<inverse>(src, work, more);  // This makes rows of the columns,
    plan.line<inverse>(work, dst, more);  // and this makes columns of them again.
  }

  // See RealTransform.
  int64_t linesTogether() const { return 1; }
  template <bool inverse>
  void lines(const float* src, int64_t, float* dst, int64_t, int64_t, float* work) const {
    line<inverse>(src, dst, work);
  }

  // Transforms `count` columns of an image, in strips of eight. If the last strip isn't full, all strips must lie side
  // by side. dst may be src.
  template <bool inverse>
  void columns(Strips src, Strips dst, int64_t count, float* work) const;

 private:
  int64_t chirpFloats() const { return 2 * plan.size(); }
  int64_t lineFloats() const { return roundUp(2 * size(), 16); }

  template <bool inverse>
  void chirp(const float* src, float* dst, float* work) const;
  template <bool inverse>
  void columnsAsLines(Strips src, Strips dst, int64_t count, float* work) const;

  int64_t length, height;  // Lines have a height of 1.
  bool chirps;             // The length has a large prime factor: see chirp.
  Plan plan;               // for the length, or for the longer transforms of a chirp
  Plan down;               // for the columns of a whole image
  const Complex32f *turns, *filter;
};

}  // namespace qim::QIM_CLASS
