// Resizing by the nearest pixel.
#include "image/resize/context.h"

namespace qim::QIM_CLASS {

// How the rows of a tile are made of those of the source.
template <int pixelBytes>
class NearestColumns {
 public:
  NearestColumns(const ResizeTile& tile, const ResizeAxisTable& axis, void* work)
      : width(tile.width),
        index(tile.columns),
        first(index[0] * int64_t(pixelBytes)),
        end((index[width - 1] + int64_t(1)) * pixelBytes),
        places(static_cast<uint8_t*>(work)) {
    single = width;
    while (single > 0 && index[single - 1] == index[width - 1]) single--;
    picked = 0;
    if (!picks) return;
    // So many pixels fill a window, or lie in one.
    constexpr int64_t fill = windowBytes / pixelBytes;
    const int64_t fit = min(fill, 1 + (fill - 1) * axis.dstLen / axis.srcLen);
    // For two pixels of four bytes it doesn't pay: moveRow is faster.
    if (fit > (pixelBytes == 4 ? 2 : 1) && findPlaces(fit)) picked = fit;
  }

  // Makes a row. The source's is given by where column 0 lies. The rows that are read and written next lie so many
  // bytes further; 0 where that need not be known.
  void makeRow(const uint8_t* src, ptrdiff_t nextSrc, uint8_t* dst, ptrdiff_t nextDst) const {
    if (picked) pickRow(src, nextSrc, dst, nextDst);
    else moveRow(src, nextSrc, dst, nextDst);
  }

 private:
  static constexpr bool lanesPicked = level >= AVX2 && pixelBytes == 4;
  static constexpr bool picks = level >= SSSE3 && pixelBytes <= 4;
  static constexpr int windowBytes = lanesPicked ? 32 : 16;
  using Window = Vector<uint8_t, windowBytes>;

  // Where the window begins that holds the pixels from column x on.
  int64_t start(int64_t x) const { return min(index[x] * int64_t(pixelBytes), max(end - windowBytes, first)); }

  // Whether so many pixels always lie in one window; then also where.
  bool findPlaces(int64_t count) {
    for (int64_t from = 0; from < width; from += count)
      for (int64_t x = from; x < min(from + count, width); x++) {
        const int64_t place = index[x] * int64_t(pixelBytes) - start(from);
        if (place + pixelBytes > windowBytes) return false;
        if (lanesPicked) store(places + 4 * x, int32_t(place / 4));
        else
          for (int i = 0; i < pixelBytes; i++) places[x * pixelBytes + i] = uint8_t(place + i);
      }
    return true;
  }

  static QIM_INLINE Window pick(Window window, Window place) {
#if defined __AVX2__
    if constexpr (lanesPicked) return pickLanes(window, (S32)place);
#endif
#if defined __SSSE3__
    return pickBytes(window, place);
#else
    return window & place;  // not reached
#endif
  }

  void pickRow(const uint8_t* src, ptrdiff_t nextSrc, uint8_t* dst, ptrdiff_t nextDst) const {
    uint8_t few[windowBytes];
    if (end - first < windowBytes) {
      store(few, loadFirst<Window>(src + first, end - first));
      src = few - first;
    }
    const int64_t rowBytes = width * pixelBytes, limit = max(end - windowBytes, first), picked = this->picked;
    const int32_t* const index = this->index;
    const uint8_t* const places = this->places;
    const auto window = [=](int64_t x) QIM_INLINE { return src + min(index[x] * int64_t(pixelBytes), limit); };
    const auto fetchNext = [=](int64_t x) QIM_INLINE {
      if (!nextDst) return;
      __builtin_prefetch(window(x) + nextSrc);
      __builtin_prefetch(dst + x * pixelBytes + nextDst, 1);
    };
    int64_t x = 0;
    if constexpr (sizeof(U8) > windowBytes)  // two windows at once
      for (; (x + picked) * pixelBytes + windowBytes <= rowBytes; x += 2 * picked) {
        const int64_t next = x + picked;
        fetchNext(x);
        const U8 place = loadBlocks<U8>(places + x * pixelBytes, places + next * pixelBytes);
        storeBlocks(dst + x * pixelBytes, dst + next * pixelBytes,
                    pickBytes(loadBlocks<U8>(window(x), window(next)), place));
      }
    for (; x * pixelBytes + windowBytes <= rowBytes; x += picked) {
      fetchNext(x);
      store(dst + x * pixelBytes, pick(load<Window>(window(x)), load<Window>(places + x * pixelBytes)));
    }
    for (; x < width; x += picked)
      storeFirst(dst + x * pixelBytes, pick(load<Window>(window(x)), load<Window>(places + x * pixelBytes)),
                 rowBytes - x * pixelBytes);
  }

  // Pixels of 3 and 12 bytes move as 4 and 16, of which the next pixel overwrites the last, until only those are left
  // that come from the end of the source.
  void moveRow(const uint8_t* src, ptrdiff_t nextSrc, uint8_t* dst, ptrdiff_t nextDst) const {
    using Moved = Vector<uint8_t, pixelBytes == 12 ? 16 : pixelBytes == 3 ? 4 : pixelBytes>;
    int64_t x = 0;
    if constexpr (pixelBytes == 4)
      for (; x + lanes<F32> <= width; x += lanes<F32>) {
        const auto pixel = [=](int k) QIM_INLINE { return src + index[x + k] * int64_t(pixelBytes); };
        if (nextDst) __builtin_prefetch(pixel(0) + nextSrc);
        store(dst + x * pixelBytes, collect<F32>([=](int k) QIM_INLINE { return load<float>(pixel(k)); }));
      }
    for (; x < single; x++) {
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
  const int32_t* const index;
  const int64_t first, end;  // the bytes of a source's row that the tile's pixels come from
  uint8_t* const places;     // of each byte, or each pixel of four, in the window that it is picked from
  int64_t single;            // the columns before those of the last pixel
  int64_t picked;            // the pixels that are picked out of one window, or 0
};

template <int pixelBytes, int elementBytes>
static StatusCode resizeNearest(const ResizeCall& call) {
  if (const StatusCode status = call.check(resizeInterpNearest, elementBytes)) return status;
  const ResizeTile tile(call);
  const NearestColumns<pixelBytes> columns(tile, contextIn(call.context)->axisX, call.work);
  const uint8_t* const src = static_cast<const uint8_t*>(call.src) - tile.srcX * pixelBytes;
  uint8_t* dst = static_cast<uint8_t*>(call.dst);
  const bool large = tile.isLarge(1, pixelBytes);
  for (int64_t y = 0, next = 0; y < tile.height; y++, dst += call.dstStep) {
    if (y < next) {
      copyRun(dst - call.dstStep, dst, tile.width * pixelBytes, false);
      continue;
    }
    while (next < tile.height && tile.rows[next] == tile.rows[y]) next++;
    const bool ahead = large && next < tile.height;
    columns.makeRow(src + (tile.rows[y] - tile.srcY) * call.srcStep,
                    ahead ? (tile.rows[next] - tile.rows[y]) * ptrdiff_t(call.srcStep) : 0, dst,
                    ahead ? call.dstStep : 0);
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
