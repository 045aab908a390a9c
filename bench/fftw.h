// FFTW, where it is installed, beside which Fourier transforms of lines and of images are timed.
#pragma once
#include "bench/frame.h"
#ifdef QIM_FFTW
#include <fftw3.h>

#include <memory>

// Planning happens here, before the timing, and only fftwf_execute is left in the returned call.
// Rows are taken as lying without gaps, since imageWidth isn't passed on.
template <bool real, bool inverse>
static Timing::Call prepareFftw(const Pictures &p) {
  const int width = p.size.width, height = p.size.height;
  float *const src = reinterpret_cast<float *>(p.src), *const dst = reinterpret_cast<float *>(p.dst);
  auto *const from = reinterpret_cast<fftwf_complex *>(src), *const to = reinterpret_cast<fftwf_complex *>(dst);
  // FFTW wants the slowest dimension first, so height precedes width.
  const fftwf_plan plan =
      !real     ? fftwf_plan_dft_2d(height, width, from, to, inverse ? FFTW_BACKWARD : FFTW_FORWARD, FFTW_MEASURE)
      : inverse ? fftwf_plan_dft_c2r_2d(height, width, from, dst, FFTW_MEASURE)
                : fftwf_plan_dft_r2c_2d(height, width, src, to, FFTW_MEASURE);
  // std::function needs a callable that can be copied, so the copies share the plan and the last
  // one destroys it.
  const std::shared_ptr<std::remove_pointer_t<fftwf_plan>> owner(plan, fftwf_destroy_plan);
  // Covers the complex image as well as the half spectrum of a real inverse: for 8 x 8 that is 5 x
  // 8 complex numbers, 80 floats, of the 160 written.
  for (int64_t i = 0; i < int64_t(2) * (width + 2) * height; i++) src[i] = 0.747f;  // measuring has written there
  return [owner] { fftwf_execute(owner.get()); };
}
#else
// A null pointer makes Timing's other empty, and no comparison is run.
template <bool, bool>
constexpr std::nullptr_t prepareFftw = nullptr;
#endif
