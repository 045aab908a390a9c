// The maximum filter: each sample becomes the greatest of its channel under a rectangular mask.
#pragma once
#include "core/memory.h"
#include "core/vector.h"

namespace qim::QIM_CLASS {

// A row of bytes as the greatest of windows along it. Each pass makes the windows up to four times as wide.
class WindowRow {
 public:
  // For rows of that many bytes, windows of as many pixels, and a distance in bytes from one pixel to the next.
  WindowRow(int64_t rowBytes, int64_t width, int64_t pixelBytes)
      : rowBytes(rowBytes), width(width), pixelBytes(pixelBytes) {}

  int64_t bytesNeeded() const { return (sourceBytes() + 2 * n + 63) & -64; }
  void useMemory(void* memory) { line = static_cast<uint8_t*>(memory); }

  // Takes in the row that begins with the first pixel of the first window. The next one lies a step further.
  void read(const uint8_t* src, int64_t step) {
    window = 1;
    Taps taps = widen();
    int64_t count = sourceBytes() - taps.last;
    if (count < n) {
      src = static_cast<const uint8_t*>(memcpy(line, src, size_t(sourceBytes())));
      count = n;
    }
    const auto keep = [line = line](int64_t x, U8 greatest) { store(line + x, greatest); };
    forEachGreatest(src, count, taps, [=](int64_t x, U8 greatest) {
      __builtin_prefetch(src + step + x);
      keep(x, greatest);
    });
    while (4 * window < width) {
      taps = widen();
      count = rowBytes + (width - window) * pixelBytes;
      forEachGreatest(line, (count + n - 1) & -n, taps, keep);  // in place, no vector may be done twice
    }
  }

  // Calls f with the place and the value of each vector of the row.
  template <class F>
  void forEachVector(F f) {
    const int64_t before = window;
    forEachGreatest(line, max(rowBytes, n), widen(), f);
    window = before;
  }

 private:
  static constexpr int64_t n = lanes<U8>;

  // What a pass compares: bytes that lie evenly apart, but for the last.
  struct Taps {
    int count;
    int64_t apart, last;
  };

  int64_t sourceBytes() const { return rowBytes + (width - 1) * pixelBytes; }

  Taps widen() {
    const int64_t from = window;
    window = min(4 * from, width);
    return {int((window + from - 1) / from), from * pixelBytes, (window - from) * pixelBytes};
  }

  template <int count, class F>
  static void forEachGreatest(const uint8_t* row, int64_t bytes, Taps taps, F f) {
    forEachPiece<n>(bytes, [=](int64_t x) {
      U8 greatest = load<U8>(row + x);
      for (int i = 1; i < count - 1; i++) greatest = max(greatest, load<U8>(row + x + i * taps.apart));
      if (count > 1) greatest = max(greatest, load<U8>(row + x + taps.last));
      f(x, greatest);
    });
  }
  template <class F>
  static void forEachGreatest(const uint8_t* row, int64_t bytes, Taps taps, F f) {
    if (taps.count == 1) forEachGreatest<1>(row, bytes, taps, f);
    else if (taps.count == 2) forEachGreatest<2>(row, bytes, taps, f);
    else if (taps.count == 3) forEachGreatest<3>(row, bytes, taps, f);
    else forEachGreatest<4>(row, bytes, taps, f);
  }

  const int64_t rowBytes, width, pixelBytes;
  uint8_t* line = nullptr;
  int64_t window = 1;  // how many pixels wide the windows are that the line holds
};

// Any mask, also in place. Rows are taken in blocks as high as the mask, which covers the end of one block and the
// start of the next: the greatest from each row of a block to its end are kept, and those of the next block join them
// row by row. That takes three comparisons a byte, however high the mask is.
template <int channels, bool keepAlpha = false>
inline StatusCode filterMax(const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, ImageSize size,
                            ImageSize mask) {
  constexpr int64_t n = lanes<U8>;
  const int64_t rowBytes = int64_t(size.width) * channels, bytes = max(rowBytes, n);
  const int64_t pitch = ((bytes + 63) / 64 | 1) * 64;  // an odd number of lines of the cache spreads columns over it
  const int64_t block = min(mask.height, size.height);
  WindowRow row(rowBytes, mask.width, channels);
  int64_t blockBytes;
  if (__builtin_mul_overflow(block + 1, pitch, &blockBytes)) return qimStsMemAllocErr;
  const WorkMemory work(row.bytesNeeded() + blockBytes);
  if (!work.start) return qimStsMemAllocErr;
  row.useMemory(work.start);
  uint8_t* const joining = static_cast<uint8_t*>(work.start) + row.bytesNeeded();
  uint8_t* const kept = joining + pitch;

  const auto put = [=](uint8_t* to, U8 greatest) {
    if constexpr (keepAlpha) {
      const U8 alpha = (U8)broadcast<S32>(int32_t(0xFF000000));
      greatest = (loadFirst<U8>(to, rowBytes) & alpha) | (greatest & ~alpha);
    }
    storeFirst(to, greatest, rowBytes);  // all of a vector but in narrow regions
  };
  int64_t taken = 0;  // rows of the source
  for (int64_t y = 0; y < size.height; y += block) {
    for (; taken < y + mask.height; taken++) {  // all of the first block, the last of each other
      row.read(src + taken * srcStep, srcStep);
      // What all masks cover, where they are higher than the region, is one row.
      uint8_t* const to = kept + min(taken - y, block - 1) * pitch;
      if (taken - y < block) row.forEachVector([=](int64_t x, U8 v) { store(to + x, v); });
      else row.forEachVector([=](int64_t x, U8 v) { store(to + x, max(v, load<U8>(to + x))); });
    }
    forEachPiece<n>(bytes, [=](int64_t x) {
      U8 greatest = {};
      store(joining + x, greatest);
      for (int64_t r = block - 1; r >= 0; r--) {
        greatest = max(greatest, load<U8>(kept + r * pitch + x));
        store(kept + r * pitch + x, greatest);
      }
    });
    for (int64_t r = 0; r < min(block, size.height - y); r++) {
      uint8_t* const to = dst + (y + r) * dstStep;
      uint8_t* const above = kept + r * pitch;
      if (r == 0) {
        forEachPiece<n>(bytes, [=](int64_t x) { put(to + x, load<U8>(above + x)); });
      } else {
        row.read(src + taken++ * srcStep, srcStep);
        row.forEachVector([=](int64_t x, U8 v) {
          store(above - pitch + x, v);
          const U8 below = max(v, load<U8>(joining + x));
          store(joining + x, below);
          put(to + x, max(below, load<U8>(above + x)));
        });
      }
    }
  }
  fence();
  return qimStsNoErr;
}

// One pass of the filter for samples of any type: each becomes the greatest of so many that lie evenly apart, by a
// pixel along a row and by a row down a column. Of equal floats the last counts, and a NaN only where it is the last.
// With keepAlpha, the fourth sample of every four is left alone.
template <class T, bool keepAlpha = false>
inline void filterMaxPass(const T* src, T* dst, int64_t count, int64_t taps, int64_t apart) {
  constexpr int64_t pixel = keepAlpha ? 4 : 1, kept = keepAlpha ? 3 : 1;
  for (int64_t tap = 0; tap < taps; tap++)
    for (int64_t i = 0; i < count; i += pixel)
      for (int64_t c = i; c < i + kept; c++) {
        const T sample = load<T>(src + tap * apart + c);
        store(dst + c, tap ? max(load<T>(dst + c), sample) : sample);
      }
}

}  // namespace qim::QIM_CLASS
