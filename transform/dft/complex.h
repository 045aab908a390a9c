// The discrete Fourier transform of complex numbers, of any length: along a line, down the columns of an image, or of a
// small image as a whole. Nothing is scaled.
#pragma once
#include "signal/complex.h"
#include "transform/dft/plan.h"

namespace qim::QIM_CLASS {

// Whether a length has no other prime factors.
template <int... factors>
constexpr bool isProductOf(int64_t length) {
  const auto divide = [&](auto factor) {  // which the compiler knows: several times as fast
    while (length % factor == 0) length /= factor;
  };
  (divide(Index<factors>()), ...);
  return length == 1;
}

// Built by choose and layOut, then only read: threads may share it, each with its own work memory on a 64-byte
// boundary.
class ComplexTransform {
 public:
  static constexpr int floats = 2;  // in a number

  // For lines of n numbers, or for whole images that are n wide, without gaps between their rows. False where a side of
  // such an image has too large a prime factor.
  bool choose(int64_t n, int64_t rows = 1);
  // Takes the tables' places in a block, and fills them, or only counts their bytes.
  void layOut(BlockLayout& layout);

  int64_t size() const { return length * height; }
  int64_t workFloats() const {
    if (height > 1) return lineFloats() + max(down.workFloats(), plan.workFloats());
    return chirps ? 2 * chirpFloats() : plan.workFloats();
  }
  int64_t columnsWorkFloats() const {
    const int64_t asLines = stripColumns * lineFloats() + workFloats();
    return chirps ? asLines : max(asLines, plan.strips() * plan.stripWorkBytes() / int64_t(sizeof(float)));
  }

  // The line, or the whole image. dst may be src.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    if (chirps) return chirp<inverse>(src, dst, work);
    if (height == 1) return plan.line<inverse>(src, dst, work);
    float* const more = work + lineFloats();
    down.line<inverse>(src, work, more);  // which makes rows of the columns
    plan.line<inverse>(work, dst, more);  // and columns again
  }

  // Transforms that many columns, eight to a strip. Where they don't fill the last strip, all strips must lie side by
  // side, as in an image. dst may be src.
  template <bool inverse>
  void columns(Strips src, Strips dst, int64_t count, float* work) const;

 private:
  int64_t chirpFloats() const { return 2 * plan.size(); }
  int64_t lineFloats() const { return roundUp(2 * size(), 16); }

  template <bool inverse>
  void chirp(const float* src, float* dst, float* work) const;
  template <bool inverse>
  void columnsAsLines(Strips src, Strips dst, int64_t count, float* work) const;  // eight at a time

  int64_t length, height;  // a height of 1 for lines
  bool chirps;
  Plan plan;  // of the length, or of the longer one that a chirp takes
  Plan down;  // of the height
  const Complex32f *turns, *filter;
};

}  // namespace qim::QIM_CLASS
