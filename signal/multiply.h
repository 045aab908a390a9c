// Products: of a vector and a constant, and of complex vectors.
#pragma once
#include "signal/complex.h"
#include "signal/each.h"
#include "signal/zero.h"

namespace qim::QIM_CLASS {

// Multiplies the vector by the value, in place. Times 1, nothing is written, so that NaNs keep their bits. Times 0,
// every element becomes +0: negative numbers, infinities and NaNs, too.
inline StatusCode qimsMulC_32f_I(float value, float* srcDst, int32_t length) {
  if (!srcDst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  if (value == 1) return qimStsNoErr;
  if (value == 0) return qimsZero_32f(srcDst, length);
  forEach(srcDst, srcDst, length, [=](F32 x) QIM_INLINE { return x * value; });
  return qimStsNoErr;
}

// dst[i] = a[i] * b[i], or a[i] * conj b[i]. dst may be a or b.
template <bool conjugate = false>
inline void multiplyComplex(const Complex32f* a, const Complex32f* b, Complex32f* dst, int64_t length) {
  forEach(partsOf(dst), 2 * length,
          [=](auto at) QIM_INLINE { return product<conjugate>(at(partsOf(a)), at(partsOf(b))); });
}

inline void mulComplexInPlace_32fc(const Complex32f* src, Complex32f* srcDst, int64_t length) {
  multiplyComplex(srcDst, src, srcDst, length);
}

// In the oldest class, the results of long products bypass the caches: a piece at a time is computed in a buffer, which
// stays in the first cache, and streamed from there.
inline void mulComplex_32fc(const Complex32f* src1, const Complex32f* src2, Complex32f* dst, int64_t length) {
  constexpr int64_t leastStreamed = 43692;  // dst and both sources take just above 1 MiB
  if (level != SSE3 || length < leastStreamed) return multiplyComplex(src1, src2, dst, length);
  constexpr int64_t piece = 512;
  alignas(64) Complex32f product[piece];
  for (int64_t i = 0; i < length; i += piece) {
    const int64_t count = min(piece, length - i);
    multiplyComplex(src1 + i, src2 + i, product, count);
    copyRun(reinterpret_cast<uint8_t*>(product), reinterpret_cast<uint8_t*>(dst + i), count * int64_t(sizeof *dst),
            true);
  }
  fence();
}

inline StatusCode qimsMul_32fc(const Complex32f* src1, const Complex32f* src2, Complex32f* dst, int32_t length) {
  if (!src1 || !src2 || !dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  mulComplex_32fc(src1, src2, dst, length);
  return qimStsNoErr;
}
inline StatusCode qimsMul_32fc_I(const Complex32f* src, Complex32f* srcDst, int32_t length) {
  if (!src || !srcDst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  mulComplexInPlace_32fc(src, srcDst, length);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
