// Runs of bytes, copied and filled. A run may be written past the caches (streaming); whoever asks for that ends
// with a fence().
#pragma once
#include "core/cpu.h"
#include "core/vector.h"

namespace qim::QIM_CLASS {

// The widest vector that moves bytes without looking at them.
using Bytes = Vector<uint8_t, level >= AVX ? 32 : 16>;
constexpr int cacheLine = 64;

// Whether a transfer that reads and writes so many bytes bypasses the caches, of which it would leave nothing.
inline bool bypassesCaches(int64_t bytes) {
  constexpr int64_t mostCached = 1 << 20;
  return bytes > mostCached && bytes >= assumedCacheSize();
}

// Copies up to 2 * piece bytes, as two pieces that may overlap.
template <int piece = sizeof(Bytes)>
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

// Writes a run of at least one vector. part(i) is the vector that stands i bytes from its start, for any i that leaves
// it inside the run.
//
// Streaming, whole lines of the cache are written past it, and the ends of the run ordinarily. A line that is written
// both ways waits for memory, and with it every row of an image.
//
// The run may overwrite what part reads, if that lies no further back than i: vectors that overlap others are made
// before and stored after them.
template <class Part>
QIM_INLINE inline void writeRun(uint8_t* dst, int64_t count, bool streaming, Part part) {
  using V = decltype(part(int64_t(0)));
  constexpr int64_t n = sizeof(V), leastStreamed = 384;
  const bool wholeLines = (uintptr_t(dst) | uintptr_t(count)) % cacheLine == 0;
  if (streaming && (wholeLines || count >= leastStreamed)) {
    const auto storeEnd = [=](int64_t from, int64_t to) {
      for (; to - from >= n; from += n) store(dst + from, part(from));
      if (from == to) return;
      const int64_t start = min(from, count - n);
      uint8_t bytes[n];
      store(bytes, part(start));
      copyShort<n / 2>(bytes + from - start, dst + from, to - from);
    };
    const int64_t first = -uintptr_t(dst) % cacheLine, end = count - int64_t(uintptr_t(dst + count) % cacheLine);
    storeEnd(0, first);
    for (int64_t i = first; i < end; i += cacheLine)
      for (int64_t k = 0; k < cacheLine; k += n) stream(dst + i + k, part(i + k));
    storeEnd(end, count);
    return;
  }
  // Four vectors at a time: the first, those on boundaries, and the last four wherever they lie.
  const int64_t last = count - n;
  const auto fromEnd = [=](int k) { return max(last - k * n, int64_t(0)); };
  const V first = part(0), ends[4] = {part(fromEnd(0)), part(fromEnd(1)), part(fromEnd(2)), part(fromEnd(3))};
  for (int64_t i = n - int64_t(uintptr_t(dst) % n); i < fromEnd(3); i += 4 * n) {
    const V next[4] = {part(i), part(i + n), part(i + 2 * n), part(i + 3 * n)};
    for (int k = 0; k < 4; k++) store(dst + i + k * n, next[k]);
  }
  store(dst, first);
  for (int k = 0; k < 4; k++) store(dst + fromEnd(k), ends[k]);
}

// How far ahead of its use the source of a streamed run is best fetched, where rows of that many bytes lie a step
// apart. The processor doesn't do so early enough by itself, least of all where a row ends. A long row would have left
// the first caches again before it is used.
inline ptrdiff_t fetchDistance(int64_t rowBytes, ptrdiff_t step, int64_t height) {
  constexpr int64_t early = 4096, longRow = 32 << 10;
  return height == 1 || rowBytes > longRow ? early : (early / rowBytes + 1) * step;
}

// Streaming, it fetches the source so many bytes ahead.
inline void copyRun(const uint8_t* src, uint8_t* dst, int64_t count, bool streaming, ptrdiff_t ahead = 0) {
  if (count < int64_t(sizeof(Bytes))) return copyShort(src, dst, count);
  writeRun(dst, count, streaming, [=](int64_t i) {
    if (streaming) __builtin_prefetch(src + i + ahead);
    return load<Bytes>(src + i);
  });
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
  Bytes at(int64_t offset) const { return load<Bytes>(bytes + uint64_t(offset) % period); }
};

// Whether a fill bypasses the caches. Ordinary stores that follow each other without a gap keep up with the memory for
// longer.
inline bool fillStreams(int64_t bytes, bool gaps) { return bypassesCaches(gaps ? bytes : bytes / 2); }

// Fills a run of count bytes with whole pixels.
template <class Pixel>
inline void fillRun(const Pattern<Pixel>& pattern, uint8_t* run, int64_t count, bool streaming) {
  constexpr int64_t n = sizeof(Bytes), block = Pattern<Pixel>::period == n ? 4 : 3;
  if (count < n) return copyShort(pattern.bytes, run, count);
  if (streaming) return writeRun(run, count, true, [&](int64_t i) { return pattern.at(i); });
  // From there on the C library has the processor fill whole lines without reading them first. It does so for bytes.
  constexpr int64_t longRun = 1 << 20;
  if (sizeof(Pixel) == 1 && count >= longRun) {
    memset(run, pattern.bytes[0], size_t(count));
    return;
  }
  // As writeRun does it, but with the vectors in between made once.
  const int64_t boundary = n - int64_t(uintptr_t(run) % n), last = count - n;
  Bytes part[block];
  for (int64_t k = 0; k < block; k++) part[k] = pattern.at(boundary + k * n);
  store(run, pattern.at(0));
  for (int64_t i = boundary; i < last - (block - 1) * n; i += block * n)
    for (int64_t k = 0; k < block; k++) store(run + i + k * n, part[k]);
  for (int64_t k = 0; k < block; k++) {
    const int64_t place = max(last - k * n, int64_t(0));
    store(run + place, pattern.at(place));
  }
}

// Asks for a row that is needed soon.
QIM_INLINE inline void prefetchRow(const void* row, int64_t bytes) {
  for (int64_t i = 0; i < bytes; i += cacheLine) __builtin_prefetch(static_cast<const char*>(row) + i);
}

// The same for a row of which the processor itself fetches the rest once it is begun, unless it is short: with gaps
// between such rows it never gets ahead.
QIM_INLINE inline void prefetchShortRow(const void* row, int64_t bytes) {
  if (bytes <= 4096) prefetchRow(row, bytes);
}

}  // namespace qim::QIM_CLASS
