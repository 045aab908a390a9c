// Runs of bytes, copied and filled: vectors, rows of images, and images without gaps between their rows.
//
// With `streaming` set, a run is written past the caches. Whoever asks for that calls fence() after the last run.
#pragma once
#include "core/cpu.h"
#include "core/system.h"
#include "core/vector.h"

namespace qim::QIM_CLASS {

// The widest vector that moves bytes without looking at them.
using Bytes = Vector<uint8_t, level >= AVX ? 32 : 16>;
constexpr int cacheLine = 64;

// Whether a transfer bypasses the caches, because it would evict everything else from them. `bytes` counts those that
// are read and those that are written.
inline bool bypassesCaches(int64_t bytes) {
  constexpr int64_t mostCached = 1 << 20;
  return bytes > mostCached && bytes >= assumedCacheSize();
}

// Makes one long row of images without gaps between their rows. `length` is that of a row, in any unit; `gaps` are, for
// each image that takes part, the bytes from the end of a row to the next one.
template <class... Gap>
inline void joinRows(int64_t& length, int64_t& height, Gap... gaps) {
  if (height > 1 && (gaps | ...)) return;
  length *= height;
  height = 1;
}

// Copies rows of up to 2 * piece bytes, each in two pieces, the first and the last, which may overlap. If rows are
// shorter than a piece, smaller ones are taken: a choice that would take most of the time if each row made it.
template <int piece = sizeof(Bytes)>
QIM_INLINE inline void copyShortRows(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep,
                                     int64_t rowBytes, int64_t height) {
  const int64_t last = rowBytes - piece;
  if (last >= 0) {
    for (int64_t y = 0; y < height; y++, src += srcStep, dst += dstStep) {
      const auto start = load<Vector<uint8_t, piece>>(src), end = load<Vector<uint8_t, piece>>(src + last);
      store(dst, start);
      store(dst + last, end);
    }
  } else if constexpr (piece > 1) {
    copyShortRows<piece / 2>(src, srcStep, dst, dstStep, rowBytes, height);
  }
}
template <int piece = sizeof(Bytes)>
inline void copyShort(const uint8_t* src, uint8_t* dst, int64_t count) {
  copyShortRows<piece>(src, 0, dst, 0, count, 1);
}

// Writes a run of at least one vector. part(i) returns the vector for byte i of the run and those that follow; i goes
// from 0 to the last place where a whole vector fits.
//
// With `streaming`, only whole lines of the cache bypass it. The ends of the run, which share their lines with other
// bytes, are stored ordinarily: a line that is written in both ways waits for memory, and that in every row of an
// image.
//
// The run may overwrite the memory that part() reads, as long as part(i) reads nothing before dst + i. Therefore
// vectors that overlap others are made before these are stored, and stored after them.
template <class Part>
QIM_INLINE inline void writeRun(uint8_t* dst, int64_t count, bool streaming, Part part) {
  using V = decltype(part(int64_t(0)));
  constexpr int64_t n = sizeof(V), leastStreamed = 384;  // bytes; shorter runs only where they are whole lines
  const bool wholeLines = (uintptr_t(dst) | uintptr_t(count)) % cacheLine == 0;
  if (streaming && (wholeLines || count >= leastStreamed)) {
    const auto storeEnd = [=](int64_t from, int64_t to) QIM_INLINE {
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
  // The first vector, then four at a time from the next multiple of a vector's size on, then the last four of the run.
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

// How many bytes ahead of its use the source of a streamed run is best fetched: in short rows some rows ahead, in long
// ones 4096 bytes. By itself the processor fetches too late, most of all where a row ends; and a long row that was
// fetched as a whole would have left the first caches again before it is used.
inline ptrdiff_t fetchDistance(int64_t rowBytes, ptrdiff_t step, int64_t height) {
  constexpr int64_t early = 4096, longRow = 32 << 10;
  return height == 1 || rowBytes > longRow ? early : (early / rowBytes + 1) * step;
}

// A streamed run fetches its source `ahead` bytes before it is read. Of the others, long ones are left to memmove()
// where that is quick: those from 32 KiB on, and from 4 KiB on where both sides begin on a line of the cache. For
// shorter ones, these stores are quicker.
QIM_INLINE inline void copyRun(const uint8_t* src, uint8_t* dst, int64_t count, bool streaming, ptrdiff_t ahead = 0) {
  if (count <= 2 * int64_t(sizeof(Bytes))) return copyShort(src, dst, count);
  const auto onLine = [](const void* p) { return uintptr_t(p) % cacheLine == 0; };
  if (quickMemmove && !streaming && count >= 4 << 10 && (count >= 32 << 10 || (onLine(src) && onLine(dst)))) {
    memmove(dst, src, size_t(count));
    return;
  }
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
  // The vector that stands `offset` bytes from the start of a run.
  Bytes at(int64_t offset) const { return load<Bytes>(bytes + uint64_t(offset) % period); }
};

// Whether a fill bypasses the caches. Without gaps between its rows it does so only from twice the size on: until then,
// ordinary stores are as fast as the memory.
inline bool fillStreams(int64_t bytes, bool gaps) { return bypassesCaches(gaps ? bytes : bytes / 2); }

// Fills a run of count bytes with whole pixels.
template <class Pixel>
inline void fillRun(const Pattern<Pixel>& pattern, uint8_t* run, int64_t count, bool streaming) {
  constexpr int64_t n = sizeof(Bytes);
  constexpr int64_t block = Pattern<Pixel>::period == n ? 4 : 3;  // vectors stored over and over: whole periods
  if (count < n) return copyShort(pattern.bytes, run, count);
  if (streaming) return writeRun(run, count, true, [&](int64_t i) { return pattern.at(i); });
  // From a megabyte on, memset() has the processor fill whole lines without reading them first. It repeats bytes only.
  constexpr int64_t longRun = 1 << 20;
  if (sizeof(Pixel) == 1 && count >= longRun) {
    memset(run, pattern.bytes[0], size_t(count));
    return;
  }
  // The order of writeRun(), but with the vectors between the ends made only once.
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

// Has the processor fetch a row that is needed soon. Nothing is read: the row needn't exist.
QIM_INLINE inline void prefetchRow(const void* row, int64_t bytes) {
  for (int64_t i = 0; i < bytes; i += cacheLine) __builtin_prefetch(static_cast<const char*>(row) + i);
}

// The same, for rows of up to 4096 bytes. Of a longer row the processor fetches the rest by itself once its start is
// read; with short rows and gaps between them it never gets ahead.
QIM_INLINE inline void prefetchShortRow(const void* row, int64_t bytes) {
  if (bytes <= 4096) prefetchRow(row, bytes);
}

}  // namespace qim::QIM_CLASS
