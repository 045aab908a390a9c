// The discrete Fourier transform of complex numbers, of any length, along a line and down the columns of an image.
// Nothing is scaled.
#pragma once
#include "signal/complex.h"
#include "transform/dft/plan.h"

namespace qim::QIM_CLASS {

// Built by choose and layOut, then only read: threads may share it, each with its own work memory on a 64-byte
// boundary.
class ComplexTransform {
 public:
  void choose(int64_t n);
  // Takes the tables' places in a block, and fills them, or only counts their bytes.
  void layOut(Memory& memory);

  int64_t workFloats() const { return chirps ? 2 * chirpFloats() : plan.workFloats(); }
  int64_t columnsWorkFloats() const {
    if (chirps) return stripColumns * lineFloats() + workFloats();
    return plan.strips() * plan.stripWorkBytes() / int64_t(sizeof(float));
  }

  // dst may be src.
  template <bool inverse>
  void line(const float* src, float* dst, float* work) const {
    if (chirps) chirp<inverse>(src, dst, work);
    else plan.line<inverse>(src, dst, work);
  }

  // Transforms that many columns, eight to a strip. Where they don't fill the last strip, all strips must lie side by
  // side, as in an image. dst may be src.
  template <bool inverse>
  void columns(Strips src, Strips dst, int64_t count, float* work) const;

 private:
  int64_t chirpFloats() const { return 2 * plan.size(); }
  int64_t lineFloats() const { return roundUp(2 * length, 16); }

  template <bool inverse>
  void chirp(const float* src, float* dst, float* work) const;
  template <bool inverse>
  void chirpColumns(Strips src, Strips dst, int64_t count, float* work) const;  // as lines, eight at a time

  int64_t length;
  bool chirps;
  Plan plan;  // of the length, or of the longer one that a chirp takes
  const Complex32f *turns, *filter;
};

}  // namespace qim::QIM_CLASS
