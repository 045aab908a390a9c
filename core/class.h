// What a source that is compiled once for each processor class includes first.
//
// The build gives QIM_CLASS: k3 (SSE3), k4 (SSSE3), k5 (SSE4.1), k6 (AVX) or k7 (AVX2, FMA, BMI1 and BMI2), with
// exactly these instructions. All code lives in namespace qim::QIM_CLASS, so that every class calls its own copies and
// the linker can't merge them.
#pragma once
#include <stddef.h>
#include <stdint.h>
#include <string.h>

#include "uQIM.h"

namespace qim {

enum Level { SSE3, SSSE3, SSE41, AVX, AVX2 };

namespace QIM_CLASS {

// What this class may use. Constants that differ between classes are chosen by it.
constexpr Level level =
#if defined __AVX2__
    AVX2;
#elif defined __AVX__
    AVX;
#elif defined __SSE4_1__
    SSE41;
#elif defined __SSSE3__
    SSSE3;
#else
    SSE3;
#endif

// An element of a caller's memory, which may lie at any address: what plain loops point to. Write the pointer's type
// out, Unaligned<float>* const x = …: auto and template parameters drop what is special about it.
template <class T>
struct UnalignedElement {
  typedef T Type __attribute__((aligned(1), may_alias));
};
template <class T>
using Unaligned = typename UnalignedElement<T>::Type;

// Row y of an image. Given another element than the image's first, the element y rows below it. Steps are in bytes.
template <class T>
inline T* rowAt(T* image, int64_t y, ptrdiff_t step) {
  return (T*)((uint8_t*)image + y * step);
}

}  // namespace QIM_CLASS
}  // namespace qim
