// Fourier transforms of 2^order numbers: the same as in dft.h, but a context may also lie in the caller's memory. It
// can't be moved from there, since it points to tables in that memory.
//
// Callers know the sequence in which arguments are checked. That is why some functions check the order twice: up to 30,
// an order that is too great for its kind of context is reported after a wrong flag.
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
  if (context > INT32_MAX || work > INT32_MAX) return qimStsFftOrderErr;  // InitAlloc takes such orders, too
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
  place->tag = 0;  // also where the flag is wrong, nothing is left of an older context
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

// How many bytes the caller provides for a context, for its initialisation (0) and for the work buffer of a transform.
// The unnamed hint changes nothing.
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

}  // namespace qim::QIM_CLASS
