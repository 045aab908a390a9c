// Fourier transforms of 2^order numbers, as those in dft.h, with contexts that may also lie in the caller's memory.
// There they stay where they were built.
#pragma once
#include "transform/dft/context.h"

namespace qim::QIM_CLASS {

template <class C>
inline StatusCode getFftSize(int32_t order, int32_t flag, int32_t* contextBytes, int32_t* initBytes,
                             int32_t* workBytes) {
  if (order < 0 || order > 30) return qimStsFftOrderErr;
  if (!contextBytes || !initBytes || !workBytes) return qimStsNullPtrErr;
  const int64_t length = int64_t(1) << order;
  Normalisation normalisation;
  if (!normalisation.choose(flag, length)) return qimStsFftFlagErr;
  if (order > C::mostOrder) return qimStsFftOrderErr;
  typename C::Transform transform;
  transform.choose(length);
  const int64_t context = bytesWithMargin(build<C>(nullptr, length, normalisation, 0, false));
  const int64_t work = bytesWithMargin(transform.workFloats() * int64_t(sizeof(float)));
  if (context > INT32_MAX || work > INT32_MAX) return qimStsFftOrderErr;  // only the library's own memory is so large
  *contextBytes = int32_t(context);
  *initBytes = 0;
  *workBytes = int32_t(work);
  return qimStsNoErr;
}

template <class C>
inline StatusCode initFft(C** context, int32_t order, int32_t flag, int32_t hint, uint8_t* memory) {
  if (!context) return qimStsNullPtrErr;
  if (order < 0 || order > C::mostOrder) return qimStsFftOrderErr;
  if (!memory) return qimStsNullPtrErr;
  C* const place = reinterpret_cast<C*>(alignUp(memory, 64));
  const int64_t length = int64_t(1) << order;
  Normalisation normalisation;
  place->tag = 0;
  if (!normalisation.choose(flag, length)) return qimStsFftFlagErr;
  build<C>(place, length, normalisation, hint, false);
  *context = place;
  return qimStsNoErr;
}

template <class C>
inline StatusCode initAllocatedFft(C** context, int32_t order, int32_t flag, int32_t hint) {
  if (!context) return qimStsNullPtrErr;
  if (order < 0 || order > 30) return qimStsFftOrderErr;
  const int64_t length = int64_t(1) << order;
  Normalisation normalisation;
  if (!normalisation.choose(flag, length)) return qimStsFftFlagErr;
  if (order > C::mostOrder) return qimStsFftOrderErr;
  return buildAllocated(context, length, normalisation, hint);
}

// The bytes that a context, its initialisation (none) and one transform need. The hint is never read.
inline StatusCode qimsFFTGetSize_C_32fc(int32_t order, int32_t flag, int32_t, int32_t* contextBytes, int32_t* initBytes,
                                        int32_t* workBytes) {
  return getFftSize<QimsFFTContext_C_32fc>(order, flag, contextBytes, initBytes, workBytes);
}
inline StatusCode qimsFFTGetSize_R_32f(int32_t order, int32_t flag, int32_t, int32_t* contextBytes, int32_t* initBytes,
                                       int32_t* workBytes) {
  return getFftSize<QimsFFTContext_R_32f>(order, flag, contextBytes, initBytes, workBytes);
}
inline StatusCode qimsFFTInit_C_32fc(QimsFFTContext_C_32fc** context, int32_t order, int32_t flag, int32_t hint,
                                     uint8_t* memory, uint8_t*) {
  return initFft(context, order, flag, hint, memory);
}
inline StatusCode qimsFFTInit_R_32f(QimsFFTContext_R_32f** context, int32_t order, int32_t flag, int32_t hint,
                                    uint8_t* memory, uint8_t*) {
  return initFft(context, order, flag, hint, memory);
}
inline StatusCode qimsFFTInitAlloc_C_32fc(QimsFFTContext_C_32fc** context, int32_t order, int32_t flag, int32_t hint) {
  return initAllocatedFft(context, order, flag, hint);
}
inline StatusCode qimsFFTInitAlloc_R_32f(QimsFFTContext_R_32f** context, int32_t order, int32_t flag, int32_t hint) {
  return initAllocatedFft(context, order, flag, hint);
}
inline StatusCode qimsFFTGetBufSize_C_32fc(const QimsFFTContext_C_32fc* context, int32_t* size) {
  return getBufferSize(context, size);
}
inline StatusCode qimsFFTGetBufSize_R_32f(const QimsFFTContext_R_32f* context, int32_t* size) {
  return getBufferSize(context, size);
}
inline StatusCode qimsFFTFree_C_32fc(QimsFFTContext_C_32fc* context) { return release(context); }
inline StatusCode qimsFFTFree_R_32f(QimsFFTContext_R_32f* context) { return release(context); }

inline StatusCode qimsFFTFwd_CToC_32fc(const Complex32f* src, Complex32f* dst, const QimsFFTContext_C_32fc* context,
                                       uint8_t* buffer) {
  return run<false>(src, dst, context, buffer);
}
inline StatusCode qimsFFTInv_CToC_32fc(const Complex32f* src, Complex32f* dst, const QimsFFTContext_C_32fc* context,
                                       uint8_t* buffer) {
  return run<true>(src, dst, context, buffer);
}
inline StatusCode qimsFFTFwd_RToPack_32f(const float* src, float* dst, const QimsFFTContext_R_32f* context,
                                         uint8_t* buffer) {
  return run<false>(src, dst, context, buffer);
}
inline StatusCode qimsFFTInv_PackToR_32f(const float* src, float* dst, const QimsFFTContext_R_32f* context,
                                         uint8_t* buffer) {
  return run<true>(src, dst, context, buffer);
}

// Real and imaginary parts in vectors of their own, unscaled and unchecked. work holds 4 * 2^order floats on a 64-byte
// boundary.
template <bool inverse>
inline void transformSplit(const float* srcRe, const float* srcIm, float* dstRe, float* dstIm,
                           const QimsFFTContext_C_32fc* context, float* work) {
  interleave(srcRe, srcIm, work, context->length);
  context->transform.line<inverse>(work, work, work + 2 * context->length);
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

}  // namespace qim::QIM_CLASS
