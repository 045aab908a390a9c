// Discrete Fourier transforms of any length: forward X[k] = sum of x[n] exp(-2 pi i n k / N), in place or not. Spectra
// of real numbers are packed: the real part of number 0, then both parts of numbers 1, 2 …, for an even N then the real
// part of number N / 2.
#pragma once
#include "transform/dft/context.h"

namespace qim::QIM_CLASS {

// Whether the library transforms lines of this length: all below 2^26 numbers, and every even number of real ones.
// Others must have prime factors below 50, but for one below 150 in multiples of 4.
template <class C>
inline bool isTaken(int32_t length) {
  if (length < 1 << 26 || (C::floats == 1 && length % 2 == 0)) return true;
  int32_t rest = length;
  for (int factor = 2; factor < 50; factor++)
    while (rest % factor == 0) rest /= factor;
  return rest < (length % 4 ? 50 : 150);
}

template <class C>
inline StatusCode initDft(C** context, int32_t length, int32_t flag, int32_t hint) {
  if (!context) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  Normalisation normalisation;
  if (!normalisation.choose(flag, length)) return qimStsFftFlagErr;
  if ((length & (length - 1)) == 0) {
    if (length > 1 << C::mostOrder) return qimStsFftOrderErr;
  } else if (length >= 1 << 27 || !isTaken<C>(length)) {
    return qimStsSizeErr;
  }
  return buildAllocated(context, length, normalisation, hint);
}

inline StatusCode qimsDFTInitAlloc_C_32fc(QimsDFTContext_C_32fc** context, int32_t length, int32_t flag, int32_t hint) {
  return initDft(context, length, flag, hint);
}
inline StatusCode qimsDFTInitAlloc_R_32f(QimsDFTContext_R_32f** context, int32_t length, int32_t flag, int32_t hint) {
  return initDft(context, length, flag, hint);
}
inline StatusCode qimsDFTGetBufSize_C_32fc(const QimsDFTContext_C_32fc* context, int32_t* size) {
  return getBufferSize(context, size);
}
inline StatusCode qimsDFTGetBufSize_R_32f(const QimsDFTContext_R_32f* context, int32_t* size) {
  return getBufferSize(context, size);
}
inline StatusCode qimsDFTFree_C_32fc(QimsDFTContext_C_32fc* context) { return release(context); }
inline StatusCode qimsDFTFree_R_32f(QimsDFTContext_R_32f* context) { return release(context); }

inline StatusCode qimsDFTFwd_CToC_32fc(const Complex32f* src, Complex32f* dst, const QimsDFTContext_C_32fc* context,
                                       uint8_t* buffer) {
  return run<false>(src, dst, context, buffer);
}
inline StatusCode qimsDFTInv_CToC_32fc(const Complex32f* src, Complex32f* dst, const QimsDFTContext_C_32fc* context,
                                       uint8_t* buffer) {
  return run<true>(src, dst, context, buffer);
}
inline StatusCode qimsDFTFwd_RToPack_32f(const float* src, float* dst, const QimsDFTContext_R_32f* context,
                                         uint8_t* buffer) {
  return run<false>(src, dst, context, buffer);
}

}  // namespace qim::QIM_CLASS
