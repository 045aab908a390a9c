// Fourier transforms of complex numbers whose real and imaginary parts lie in vectors of their own: of any length,
// neither scaled nor checked. The results may overwrite the numbers.
#pragma once
#include "transform/dft/context.h"

namespace qim::QIM_CLASS {

template <class Context>
inline int64_t interleavedFloats(const Context* context) {
  return roundUp(2 * context->length, 16);
}

// The floats in the work memory of these transforms, which begins on a 64-byte boundary.
template <class Context>
inline int64_t splitWorkFloats(const Context* context) {
  return interleavedFloats(context) + context->transform.workFloats();
}

template <bool inverse, class Context>
inline void transformSplit(const float* srcRe, const float* srcIm, float* dstRe, float* dstIm, const Context* context,
                           float* work) {
  interleave(srcRe, srcIm, work, context->length);
  context->transform.template line<inverse>(work, work, work + interleavedFloats(context));
  separate(work, dstRe, dstIm, context->length);
}

inline void fftInCacheFwdSplit_32f(const float* srcRe, const float* srcIm, float* dstRe, float* dstIm,
                                   const QimsFFTContext_C_32fc* context, float* work) {
  transformSplit<false>(srcRe, srcIm, dstRe, dstIm, context, work);
}
inline void fftInCacheInvSplit_32f(const float* srcRe, const float* srcIm, float* dstRe, float* dstIm,
                                   const QimsFFTContext_C_32fc* context, float* work) {
  transformSplit<true>(srcRe, srcIm, dstRe, dstIm, context, work);
}
inline void dftDirectSplit_32f(const float* srcRe, const float* srcIm, float* dstRe, float* dstIm, bool forward,
                               const QimsDFTContext_C_32fc* context, float* work) {
  if (forward) transformSplit<false>(srcRe, srcIm, dstRe, dstIm, context, work);
  else transformSplit<true>(srcRe, srcIm, dstRe, dstIm, context, work);
}

}  // namespace qim::QIM_CLASS
