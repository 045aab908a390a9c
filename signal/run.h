// Runs of bytes, copied and filled. A run may be written past the caches (streaming); whoever asks for that ends
// with a fence().
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// The widest vector that moves bytes without looking at them.
using Bytes = Vector<uint8_t, level >= AVX ? 32 : 16>;
constexpr int cacheLine = 64;

template <class V>
inline void put(void* to, V v, bool streaming) {
  if (streaming) stream(to, v);
  else store(to, v);
}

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

// The first and the last vector lie where the run does, all others on boundaries of the destination, and streaming
// begins with a whole line of the cache. Asking for the destination's lines ahead makes copies beyond the first
// caches a tenth faster.
inline void copyRun(const uint8_t* src, uint8_t* dst, int64_t count, bool streaming) {
  constexpr int64_t n = sizeof(Bytes);
  if (count < n) return copyShort(src, dst, count);
  const Bytes last = load<Bytes>(src + count - n);
  uint8_t* const lastPlace = dst + count - n;
  store(dst, load<Bytes>(src));
  const int64_t toBoundary = n - int64_t(uintptr_t(dst) % n);
  src += toBoundary;
  dst += toBoundary;
  for (; streaming && uintptr_t(dst) % cacheLine && dst < lastPlace; src += n, dst += n) store(dst, load<Bytes>(src));
  for (; lastPlace - dst >= 3 * n; src += 4 * n, dst += 4 * n) {
    if (!streaming)
      for (int64_t i = 0; i < 4 * n; i += cacheLine) __builtin_prefetch(dst + 1024 + i);
    for (int64_t i = 0; i < 4 * n; i += n) put(dst + i, load<Bytes>(src + i), streaming);
  }
  for (; dst < lastPlace; src += n, dst += n) store(dst, load<Bytes>(src));
  store(lastPlace, last);
}

// A pixel, repeated over a whole number of vectors: one, or three where the pixel has 3, 6 or 12 bytes.
template <class Pixel>
struct Pattern {
  static constexpr int period = (sizeof(Pixel) % 3 ? 1 : 3) * sizeof(Bytes);
  alignas(64) uint8_t bytes[period + sizeof(Bytes)];  // so that a vector can start anywhere in the period

  explicit Pattern(Pixel pixel) {
    for (size_t i = 0; i < period; i += sizeof pixel) memcpy(bytes + i, &pixel, sizeof pixel);
    memcpy(bytes + period, bytes, sizeof(Bytes));
  }
  // The vector that stands so many bytes from the start of a run.
  Bytes at(int64_t offset) const { return load<Bytes>(bytes + offset % period); }
};

// Fills a run of count bytes with whole pixels.
template <class Pixel>
inline void fillRun(const Pattern<Pixel>& pattern, uint8_t* run, int64_t count, bool streaming) {
  constexpr int64_t n = sizeof(Bytes), block = Pattern<Pixel>::period == n ? 4 : 3;
  if (count < n) return copyShort(pattern.bytes, run, count);
  uint8_t* const lastPlace = run + count - n;
  store(run, pattern.at(0));
  uint8_t* dst = run + n - int64_t(uintptr_t(run) % n);
  Bytes part[block];
  for (int i = 0; i < block; i++) part[i] = pattern.at(dst - run + i * n);
  for (; lastPlace - dst >= (block - 1) * n; dst += block * n)
    for (int i = 0; i < block; i++) put(dst + i * n, part[i], streaming);
  for (; dst < lastPlace; dst += n) store(dst, pattern.at(dst - run));
  store(lastPlace, pattern.at(count - n));
}

// Asks for a row that is needed soon.
QIM_INLINE inline void prefetchRow(const void* row, int64_t bytes) {
  for (int64_t i = 0; i < bytes; i += cacheLine) __builtin_prefetch(static_cast<const char*>(row) + i);
}

}  // namespace qim::QIM_CLASS
