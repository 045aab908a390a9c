// Resizing by the nearest pixel.
#include "image/resize/context.h"

namespace qim::QIM_CLASS {

// Makes rows of a tile out of rows of the source.
//
// Where several neighbouring columns (a group) come from pixels that lie close together, one load brings these pixels
// into a register (a window), from where a shuffle picks them. Elsewhere pixels are moved one by one.
template <int pixelBytes>
class NearestColumns {
 public:
  NearestColumns(const ResizeTile& tile, const ResizeAxisTable& axis, void* work)
      : width(tile.width),
        index(tile.columnIndex),
        first(index[0] * int64_t(pixelBytes)),
        end((index[width - 1] + int64_t(1)) * pixelBytes),
        picks(static_cast<uint8_t*>(work)) {
    beforeLast = width;
    while (beforeLast > 0 && index[beforeLast - 1] == index[width - 1]) beforeLast--;
    group = 0;
    // In tiles of one or two rows, it takes longer to find picks than to do without them.
    if (!hasShuffle || tile.height < 3) return;
    // Enlarging, a group is as many pixels as fill the window; reducing, as many as lie in it.
    constexpr int64_t windowPixels = windowBytes / pixelBytes;
    const int64_t fit = min(windowPixels, 1 + (windowPixels - 1) * axis.dstLen / axis.srcLen);
    constexpr int64_t leastGroup = pixelBytes == 4 ? 3 : 2;  // smaller groups are slower than single pixels
    if (fit >= leastGroup && findPicks(fit)) group = fit;
  }

  // Makes a row of the tile. src is the address of column 0 of the source's row. In large images, the rows that are
  // read and written next lie nextSrc and nextDst bytes further, and are asked for meanwhile; otherwise both are 0.
  void makeRow(const uint8_t* src, ptrdiff_t nextSrc, uint8_t* dst, ptrdiff_t nextDst) const {
    if (group) pickRow(src, nextSrc, dst, nextDst);
    else moveRow(src, nextSrc, dst, nextDst);
  }

 private:
  static constexpr bool picksLanes = level >= AVX2 && pixelBytes == 4;
  static constexpr bool hasShuffle = level >= SSSE3 && pixelBytes <= 4;
  static constexpr int windowBytes = picksLanes ? 32 : 16;
  using Window = Vector<uint8_t, windowBytes>;

  // The byte of the source's row where the window of a group begins. The last windows end with the tile's last pixel.
  int64_t windowStart(int64_t x) const { return min(index[x] * int64_t(pixelBytes), max(end - windowBytes, first)); }

  // For groups of that many columns, finds the places of their pixels in the windows. False if some lie outside.
  bool findPicks(int64_t count) {
    for (int64_t from = 0; from < width; from += count) {
      const int64_t start = windowStart(from), next = min(from + count, width);
      for (int64_t x = from; x < next; x++) {
        const uint64_t place = uint64_t(index[x] * int64_t(pixelBytes) - start);
        if (place + pixelBytes > windowBytes) return false;
        if (picksLanes) store(picks + 4 * x, uint32_t(place) / 4);
        else
          for (int i = 0; i < pixelBytes; i++) picks[x * pixelBytes + i] = uint8_t(place + i);
      }
    }
    return true;
  }

  static QIM_INLINE Window pick(Window window, Window picks) {
#if defined __AVX2__
    if constexpr (picksLanes) return pickLanes(window, (S32)picks);
#endif
#if defined __SSSE3__
    return pickBytes(window, picks);
#else
    return window & picks;  // never called
#endif
  }

  // Each window is stored whole: the next group overwrites what is behind the group's own pixels.
  void pickRow(const uint8_t* src, ptrdiff_t nextSrc, uint8_t* dst, ptrdiff_t nextDst) const {
    uint8_t few[windowBytes];  // the tile's pixels, where the source has fewer than a window
    if (end - first < windowBytes) {
      store(few, loadFirst<Window>(src + first, end - first));
      src = few - first;
    }
    const int64_t rowBytes = width * pixelBytes, lastStart = max(end - windowBytes, first), group = this->group;
    const int32_t* const index = this->index;
    const uint8_t* const picks = this->picks;
    const auto window = [=](int64_t x) QIM_INLINE { return src + min(index[x] * int64_t(pixelBytes), lastStart); };
    const auto askForNext = [=](int64_t x) QIM_INLINE {
      if (!nextDst) return;
      __builtin_prefetch(window(x) + nextSrc);
      __builtin_prefetch(dst + x * pixelBytes + nextDst, 1);
    };
    int64_t x = 0;
    if constexpr (sizeof(U8) > windowBytes)  // two windows at once
      for (; (x + group) * pixelBytes + windowBytes <= rowBytes; x += 2 * group) {
        const int64_t next = x + group;
        askForNext(x);
        const U8 places = loadBlocks<U8>(picks + x * pixelBytes, picks + next * pixelBytes);
        storeBlocks(dst + x * pixelBytes, dst + next * pixelBytes,
                    pickBytes(loadBlocks<U8>(window(x), window(next)), places));
      }
    for (; x * pixelBytes + windowBytes <= rowBytes; x += group) {
      askForNext(x);
      store(dst + x * pixelBytes, pick(load<Window>(window(x)), load<Window>(picks + x * pixelBytes)));
    }
    for (; x < width; x += group)
      storeFirst(dst + x * pixelBytes, pick(load<Window>(window(x)), load<Window>(picks + x * pixelBytes)),
                 rowBytes - x * pixelBytes);
  }

  // Pixels of 3 and 12 bytes are moved as 4 and 16; the next pixel overwrites the surplus. The source's last pixel is
  // moved as it is: nothing may be read behind it.
  void moveRow(const uint8_t* src, ptrdiff_t nextSrc, uint8_t* dst, ptrdiff_t nextDst) const {
    using Moved = Vector<uint8_t, pixelBytes == 12 ? 16 : pixelBytes == 3 ? 4 : pixelBytes>;
    int64_t x = 0;
    if constexpr (pixelBytes == 4)
      for (; x + lanes<F32> <= width; x += lanes<F32>) {
        const auto pixel = [=](int k) QIM_INLINE { return src + index[x + k] * int64_t(pixelBytes); };
        if (nextDst) __builtin_prefetch(pixel(0) + nextSrc);
        store(dst + x * pixelBytes, collect<F32>([=](int k) QIM_INLINE { return load<float>(pixel(k)); }));
      }
    for (; x < beforeLast; x++) {
      const uint8_t* const pixel = src + index[x] * int64_t(pixelBytes);
      if (nextDst) {
        __builtin_prefetch(pixel + nextSrc);
        __builtin_prefetch(dst + x * pixelBytes + nextDst, 1);
      }
      store(dst + x * pixelBytes, load<Moved>(pixel));
    }
    for (; x < width; x++) memcpy(dst + x * pixelBytes, src + end - pixelBytes, pixelBytes);
  }

  const int64_t width;
  const int32_t* const index;  // for each column, the source's pixel
  const int64_t first, end;    // the bytes of a source's row that the tile's pixels come from, the end not included
  uint8_t* const picks;        // for each byte, or each pixel of 4 bytes in AVX2, its place in the window
  int64_t beforeLast;          // the number of columns that don't come from the tile's last pixel
  int64_t group;               // the columns that are picked out of one window, or 0 where pixels are moved one by one
};

template <int pixelBytes, int elementBytes>
static StatusCode resizeNearest(const ResizeCall& call) {
  if (const StatusCode status = call.check(resizeInterpNearest, elementBytes)) return status;
  const ResizeTile tile(call);
  const NearestColumns<pixelBytes> columns(tile, contextIn(call.context)->axisX, call.work);
  const uint8_t* const src = static_cast<const uint8_t*>(call.src) - tile.srcX * pixelBytes;
  uint8_t* dst = static_cast<uint8_t*>(call.dst);
  const bool large = tile.isLarge(1, pixelBytes);
  for (int64_t y = 0; y < tile.height;) {
    const int32_t from = tile.rowIndex[y];
    int64_t next = y + 1;  // the first row that comes from another row of the source
    while (next < tile.height && tile.rowIndex[next] == from) next++;
    const bool ahead = large && next < tile.height;
    columns.makeRow(src + (from - tile.srcY) * call.srcStep,
                    ahead ? (tile.rowIndex[next] - from) * ptrdiff_t(call.srcStep) : 0, dst, ahead ? call.dstStep : 0);
    dst += call.dstStep;
    for (y++; y < next; y++, dst += call.dstStep) copyRun(dst - call.dstStep, dst, tile.width * pixelBytes, false);
  }
  return tile.status;
}

StatusCode qimiResizeNearest_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                    ImagePoint offset, ImageSize size, const void* context, void* work) {
  return resizeNearest<1, 1>({src, srcStep, dst, dstStep, offset, size, context, work});
}
StatusCode qimiResizeNearest_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                    ImagePoint offset, ImageSize size, const void* context, void* work) {
  return resizeNearest<3, 1>({src, srcStep, dst, dstStep, offset, size, context, work});
}
StatusCode qimiResizeNearest_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                     ImageSize size, const void* context, void* work) {
  return resizeNearest<4, 4>({src, srcStep, dst, dstStep, offset, size, context, work});
}
StatusCode qimiResizeNearest_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                     ImageSize size, const void* context, void* work) {
  return resizeNearest<12, 4>({src, srcStep, dst, dstStep, offset, size, context, work});
}

}  // namespace qim::QIM_CLASS
