/*
 * Times one-dimensional transforms, complex and real, in both directions, beside those of FFTW
 * where it is installed. The length is the width of the picture, which has one row. Both sides are
 * prepared alike: tables or plans are made first, and the returned call only runs them.
 */
#include "bench/transform/lines.h"

#include <string.h>

#include <memory>

#include "bench/frame.h"
#include "core/memory.h"
#ifdef QIM_FFTW
#include <fftw3.h>
#endif

template <LineKind kind>
static Timing::Call prepare(const Pictures& p) {
  // The exports report which class is in use; the transform is taken from the same one, so that
  // choosing a class on the command line applies here too.
  const char* const name = qimiGetLibVersion()->targetCpu;
  const auto is = [name](const char* other) { return strcmp(name, other) == 0; };
  const Line line = (is("k7")   ? prepareLine_k7
                     : is("k6") ? prepareLine_k6
                     : is("k5") ? prepareLine_k5
                     : is("k4") ? prepareLine_k4
                                : prepareLine_k3)(kind, p.size.width);
  // Owns the memory of the line, and each copy of the call shares it.
  const std::shared_ptr<void> owner(line.memory, qim::alignedFree);
  const float* const src = reinterpret_cast<const float*>(p.src);
  float* const dst = reinterpret_cast<float*>(p.dst);
  return [=] { line.run(owner.get(), src, dst); };
}

#ifdef QIM_FFTW
// Has the same LineKind as the transform it is compared with, so the two entries of a timing can't
// differ in direction or type.
template <LineKind kind>
static Timing::Call prepareOther(const Pictures& p) {
  const int n = p.size.width;
  float *const src = reinterpret_cast<float*>(p.src), *const dst = reinterpret_cast<float*>(p.dst);
  auto *const from = reinterpret_cast<fftwf_complex*>(src), *const to = reinterpret_cast<fftwf_complex*>(dst);
  const unsigned how = FFTW_MEASURE;
  // Real transforms have half a spectrum on their complex side, n / 2 + 1 numbers: 5 for a length
  // of 8.
  const fftwf_plan plan = kind == complexForward   ? fftwf_plan_dft_1d(n, from, to, FFTW_FORWARD, how)
                          : kind == complexInverse ? fftwf_plan_dft_1d(n, from, to, FFTW_BACKWARD, how)
                          : kind == realForward    ? fftwf_plan_dft_r2c_1d(n, src, to, how)
                                                   : fftwf_plan_dft_c2r_1d(n, from, dst, how);
  const std::shared_ptr<std::remove_pointer_t<fftwf_plan>> owner(plan, fftwf_destroy_plan);
  // As many floats as n complex numbers have, which also covers the n + 2 that a real inverse
  // reads for an even n: 10 of 16 for a length of 8.
  for (int i = 0; i < 2 * n; i++) src[i] = 0.747f;  // measuring has written there
  return [owner] { fftwf_execute(owner.get()); };
}
#else
// Lets the table below stay the same without FFTW: a null pointer means no comparison.
template <LineKind>
constexpr std::nullptr_t prepareOther = nullptr;
#endif

static const std::vector<int32_t> lengths = {8,    16,   32,      64,      128,  256, 512,  1024, 2048,
                                             4096, 8192, 1 << 16, 1 << 20, 24,   360, 640,  1000, 1080,
                                             1920, 3000, 3264,    1125,    2187, 509, 1009, 4099};
// Bytes in the plain copy are 8 for a complex number and 4 for a real one, so the ratios to a copy
// of both kinds relate to their own data.
static const Timing timings[] = {
    {"ComplexLine", 8, lengths, prepare<complexForward>, prepareOther<complexForward>},
    {"ComplexLineInverse", 8, lengths, prepare<complexInverse>, prepareOther<complexInverse>},
    {"RealLine", 4, lengths, prepare<realForward>, prepareOther<realForward>},
    {"RealLineInverse", 4, lengths, prepare<realInverse>, prepareOther<realInverse>},
};
