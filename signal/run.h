// Runs of bytes, copied and filled.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// The widest vector that moves bytes without looking at them.
using Bytes = Vector<uint8_t, level >= AVX ? 32 : 16>;
constexpr int cacheLine = 64;

// Copies fewer bytes than a vector holds, as two pieces that may overlap.
template <int piece = sizeof(Bytes) / 2>
inline void copyShort(const uint8_t* src, uint8_t* dst, int64_t count) {
  if (count >= piece) {
    const auto first = load<Vector<uint8_t, piece>>(src);
    const auto last = load<Vector<uint8_t, piece>>(src + count - piece);
    store(dst, first);
    store(dst + count - piece, last);
  } else if constexpr (piece > 1) {
    copyShort<piece / 2>(src, dst, count);
  }
}

// Copies a run. Streaming, its whole cache lines bypass the caches, and the caller ends with a fence().
inline void copyRun(const uint8_t* src, uint8_t* dst, int64_t count, bool streaming) {
  constexpr int64_t n = sizeof(Bytes);
  if (count < n) return copyShort(src, dst, count);
  const Bytes last = load<Bytes>(src + count - n);
  uint8_t* const lastPlace = dst + count - n;
  if (count >= 2 * cacheLine) {
    for (int64_t i = 0; i < cacheLine; i += n) store(dst + i, load<Bytes>(src + i));
    const int64_t toLine = cacheLine - int64_t(uintptr_t(dst) % cacheLine);
    src += toLine;
    dst += toLine;
    if (streaming) {
      for (; lastPlace - dst >= cacheLine - n; src += cacheLine, dst += cacheLine)
        for (int64_t i = 0; i < cacheLine; i += n) stream(dst + i, load<Bytes>(src + i));
    }
    for (; lastPlace - dst >= 3 * n; src += 4 * n, dst += 4 * n)
      for (int64_t i = 0; i < 4 * n; i += n) store(dst + i, load<Bytes>(src + i));
  }
  for (; dst < lastPlace; src += n, dst += n) store(dst, load<Bytes>(src));
  store(lastPlace, last);
}

}  // namespace qim::QIM_CLASS
