// What callers hold of a transform: the transform itself with its tag and its normalisation, in one block of memory
// with all its tables. Lines of any length (dft.h), lines of 2^order numbers (fft.h) and images share it. Once built, a
// context is only read.
#pragma once
#include "signal/multiply.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

// The factor of a transform's results.
struct Normalisation {
  bool scaled[2];  // whether forward results are multiplied by it, and inverse ones
  float factor;

  // Flag 1: forward by 1 / n; 2: inverse by 1 / n; 4: both by 1 / sqrt(n); 8: neither. False for any other.
  bool choose(int32_t flag, int64_t n) {
    scaled[0] = flag == 1 || flag == 4;
    scaled[1] = flag == 2 || flag == 4;
    factor = flag == 4 ? float(1 / sqrt(double(n))) : flag == 8 ? 0 : 1 / float(n);
    return flag == 1 || flag == 2 || flag == 4 || flag == 8;
  }

  template <bool inverse>
  void scale(float* result, int64_t floats) const {
    if (scaled[inverse]) forEach(result, result, floats, [f = factor](F32 x) QIM_INLINE { return x * f; });
  }
};

template <class T, int32_t tagOfKind>
struct Context {
  using Transform = T;
  static constexpr int32_t itsTag = tagOfKind;
  static constexpr int floats = T::floats;          // in a number
  static constexpr int mostOrder = 30 - T::floats;  // Lines of up to 2^mostOrder numbers are taken: 2 GiB.

  int32_t tag;     // itsTag, or 0 once the context is released
  bool allocated;  // Whether the library allocated the block, or the caller did.
  int32_t hint;    // kept, but without effect
  int64_t length;  // of a line, or the number of all pixels of an image
  Normalisation normalisation;
  int64_t workBytes;  // the size of a transform's work memory
  Transform transform;

  // Still without tables. `size` is the length of a line, or the size of an image.
  template <class Size>
  Context(Size size, const Normalisation& normalisation, int32_t hint, bool allocated)
      : tag(itsTag), allocated(allocated), hint(hint), normalisation(normalisation) {
    transform.choose(size);
    length = transform.size();
    workBytes = transform.workFloats() * int64_t(sizeof(float));
  }
  // Puts the context in a block, with its tables behind it.
  void layOut(BlockLayout& layout) {
    Context* const place = layout.take<Context>(1);
    transform.layOut(layout);
    if (place) *place = *this;
  }
};
using QimsFFTContext_C_32fc = Context<ComplexTransform, 4>;
using QimsFFTContext_R_32f = Context<RealTransform, 6>;
using QimsDFTContext_C_32fc = Context<ComplexTransform, 13>;
using QimsDFTContext_R_32f = Context<RealTransform, 15>;

// The size of callers' memory, in which the library looks for a 64-byte boundary.
inline int64_t bytesWithMargin(int64_t bytes) { return bytes ? bytes + 64 : 0; }

// Builds a context at start, a 64-byte boundary in the caller's memory. Without a start it only counts the bytes.
template <class C>
inline int64_t build(void* start, int64_t length, const Normalisation& normalisation, int32_t hint, bool allocated) {
  C context(length, normalisation, hint, allocated);
  BlockLayout layout(start);
  context.layOut(layout);
  return layout.bytes();
}

template <class C, class Size>
inline StatusCode buildAllocated(C** out, Size size, const Normalisation& normalisation, int32_t hint) {
  C context(size, normalisation, hint, true);
  void* const block = allocateLaidOut([&](BlockLayout& layout) { context.layOut(layout); });
  if (!block) return qimStsMemAllocErr;
  *out = static_cast<C*>(block);
  return qimStsNoErr;
}

template <class C>
inline StatusCode release(C* context) {
  if (!context) return qimStsNullPtrErr;
  if (context->tag != C::itsTag) return qimStsContextMatchErr;
  context->tag = 0;
  if (context->allocated) alignedFree(context);
  return qimStsNoErr;
}

template <class C>
inline StatusCode getBufferSize(const C* context, int32_t* size) {
  if (!size || !context) return qimStsNullPtrErr;
  if (context->tag != C::itsTag) return qimStsContextMatchErr;
  const int64_t bytes = bytesWithMargin(context->workBytes);
  if (bytes > INT32_MAX) return qimStsSizeErr;  // the transforms allocate such a buffer by themselves
  *size = int32_t(bytes);
  return qimStsNoErr;
}

// Calls run(work) with `bytes` of work memory. Up to 16 KiB lie on the stack: asking the heap takes as long as a
// transform of 8 x 8 numbers. `run` is a reference: copying it would take half of that time.
template <class Run>
inline StatusCode runWithMemory(int64_t bytes, const Run& run) {
  alignas(64) uint8_t few[16 << 10];
  if (bytes <= int64_t(sizeof few)) {
    run(reinterpret_cast<float*>(few));
    return qimStsNoErr;
  }
  const WorkMemory work(bytes);
  if (!work.start) return qimStsMemAllocErr;
  run(static_cast<float*>(work.start));
  return qimStsNoErr;
}

// Checks the arguments of a transform of a line, and runs it. dst may be src. `buffer` is the caller's work memory, or
// null.
template <bool inverse, class C>
inline StatusCode run(const void* src, void* dst, const C* context, uint8_t* buffer) {
  if (!context) return qimStsNullPtrErr;
  if (context->tag != C::itsTag) return qimStsContextMatchErr;
  if (!src || !dst) return qimStsNullPtrErr;
  const auto transform = [=](float* work) {
    float* const to = static_cast<float*>(dst);
    context->transform.template line<inverse>(static_cast<const float*>(src), to, work);
    context->normalisation.template scale<inverse>(to, C::floats * context->length);
  };
  if (!buffer) return runWithMemory(context->workBytes, transform);
  transform(reinterpret_cast<float*>(alignUp(buffer, 64)));
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
