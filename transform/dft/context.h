// A transform with its tag and its normalisation, in one block of memory with all its tables: what the functions share
// that are named by length (dft.h) and by order (fft.h). Once built, a context is only read.
#pragma once
#include "core/memory.h"
#include "signal/multiply.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

// By which factor forward and inverse results are multiplied.
struct Normalisation {
  bool scaled[2];
  float factor;

  // Flag 1: forward by 1 / n; 2: inverse by 1 / n; 4: both by 1 / sqrt(n); 8: neither. False for any other.
  bool choose(int32_t flag, int64_t n) {
    scaled[0] = flag == 1 || flag == 4;
    scaled[1] = flag == 2 || flag == 4;
    factor = flag == 4 ? float(1 / sqrt(double(n))) : flag == 8 ? 0 : 1 / float(n);
    return flag == 1 || flag == 2 || flag == 4 || flag == 8;
  }
};

template <class T, int32_t itsTag, int itsMostOrder>
struct Context {
  using Transform = T;
  static constexpr int32_t tag = itsTag;
  static constexpr int mostOrder = itsMostOrder;                              // the longest power of two that is taken
  static constexpr int floats = std::is_same_v<T, ComplexTransform> ? 2 : 1;  // in a number

  int32_t id;      // the tag, or 0 in what is no context
  bool allocated;  // by the function that built it, not by its caller
  int32_t hint;    // kept for the caller; no choice depends on it
  int64_t length;
  Normalisation normalisation;
  Transform transform;

  int64_t workBytes() const { return transform.workFloats() * int64_t(sizeof(float)); }
};
using QimsFFTContext_C_32fc = Context<ComplexTransform, 4, 28>;
using QimsFFTContext_R_32f = Context<RealTransform, 6, 29>;
using QimsDFTContext_C_32fc = Context<ComplexTransform, 13, 28>;
using QimsDFTContext_R_32f = Context<RealTransform, 15, 29>;

inline int64_t bytesWithMargin(int64_t bytes) { return bytes ? bytes + 64 : 0; }  // for callers' unaligned memory

// Builds a context of that length at start, a 64-byte boundary, or without one only counts its bytes.
template <class C>
inline int64_t build(void* start, int64_t length, const Normalisation& normalisation, int32_t hint, bool allocated) {
  Memory memory(start);
  C counted, *const place = memory.take<C>(1), *const context = place ? place : &counted;
  context->transform.choose(length);
  context->transform.layOut(memory);
  context->allocated = allocated;
  context->hint = hint;
  context->length = length;
  context->normalisation = normalisation;
  context->id = C::tag;
  return memory.bytes();
}

template <class C>
inline StatusCode buildAllocated(C** context, int64_t length, const Normalisation& normalisation, int32_t hint) {
  void* const block = alignedMalloc(build<C>(nullptr, length, normalisation, hint, true));
  if (!block) return qimStsMemAllocErr;
  build<C>(block, length, normalisation, hint, true);
  *context = static_cast<C*>(block);
  return qimStsNoErr;
}

template <class C>
inline StatusCode release(C* context) {
  if (!context) return qimStsNullPtrErr;
  if (context->id != C::tag) return qimStsContextMatchErr;
  context->id = 0;
  if (context->allocated) alignedFree(context);
  return qimStsNoErr;
}

template <class C>
inline StatusCode getBufferSize(const C* context, int32_t* size) {
  if (!size || !context) return qimStsNullPtrErr;
  if (context->id != C::tag) return qimStsContextMatchErr;
  const int64_t bytes = bytesWithMargin(context->workBytes());
  if (bytes > INT32_MAX) return qimStsSizeErr;  // the transforms allocate such a buffer by themselves
  *size = int32_t(bytes);
  return qimStsNoErr;
}

// The transform from src to dst, which may be the same. Without a buffer it allocates its own.
template <bool inverse, class C>
inline StatusCode run(const void* src, void* dst, const C* context, uint8_t* buffer) {
  if (!context) return qimStsNullPtrErr;
  if (context->id != C::tag) return qimStsContextMatchErr;
  if (!src || !dst) return qimStsNullPtrErr;
  const int64_t bytes = context->workBytes();
  if (bytes && !buffer) {
    const WorkMemory work(bytes);
    return work.start ? run<inverse>(src, dst, context, static_cast<uint8_t*>(work.start)) : qimStsMemAllocErr;
  }
  float* const to = static_cast<float*>(dst);
  context->transform.template line<inverse>(static_cast<const float*>(src), to,
                                            reinterpret_cast<float*>(alignUp(buffer, 64)));
  if (context->normalisation.scaled[inverse])
    qimsMulC_32f_I(context->normalisation.factor, to, int32_t(C::floats * context->length));
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
