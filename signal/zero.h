// Vectors cleared.
#pragma once
#include "core/cpu.h"
#include "signal/complex.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Whether clearing that many bytes bypasses the caches.
inline bool zeroStreams(int64_t count) {
  constexpr int64_t mostCached = level >= AVX ? 2 << 20 : 512 << 10;
  if (count <= mostCached) return false;
  if (level < AVX) return count >= leaf2CacheSize();
  int32_t cache;
  // Where the cache size can't be found out, the answer is no and the stores stay ordinary.
  // `cache` is read only after the call has succeeded.
  return getLargestCacheSize(&cache) == qimStsNoErr && count > cache;
}

inline void zeroBytes_8u(void* dst, int64_t count) {
  const bool streaming = zeroStreams(count);
  fillRun(Pattern<uint8_t>(0), static_cast<uint8_t*>(dst), count, streaming);
  // Streamed stores are weakly ordered: without the fence, another thread could see a later write
  // before the zeros.
  if (streaming) fence();
}

template <class T>
inline StatusCode zeroVector(T* dst, int32_t length) {
  if (!dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  // Widened before multiplying: INT32_MAX elements of Complex32f take almost 16 GiB, more than an
  // int32_t can count.
  zeroBytes_8u(dst, int64_t(length) * int64_t(sizeof(T)));
  return qimStsNoErr;
}
inline StatusCode qimsZero_8u(uint8_t* dst, int32_t length) { return zeroVector(dst, length); }
inline StatusCode qimsZero_16u(uint16_t* dst, int32_t length) { return zeroVector(dst, length); }
inline StatusCode qimsZero_32f(float* dst, int32_t length) { return zeroVector(dst, length); }
inline StatusCode qimsZero_32fc(Complex32f* dst, int32_t length) { return zeroVector(dst, length); }

}  // namespace qim::QIM_CLASS
