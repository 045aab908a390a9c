// Resizing by the nearest pixel.
#include "image/resize/context.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// How a row of the tile is made of one of the source, whose first pixel is the tile's first tap.
template <int pixelBytes>
class NearestColumns {
 public:
  NearestColumns(const ResizeTile& tile, const ResizeAxisTable& axis, void* work)
      : width(tile.width), index(tile.columns), first(index[0]), span((index[width - 1] + 1 - first) * pixelBytes) {
    single = width;
    while (index[single - 1] == index[width - 1]) {
      single--;
      if (single == 0) break;
    }
    picked = 0;
    if (level < SSSE3 || pixelBytes > 4) return;
    // So many pixels fill 16 bytes, or lie in 16 of the source.
    const int64_t fill = 16 / pixelBytes;
    const int64_t fit = 1 + (fill - 1) * axis.dstLen / axis.srcLen;
    if (fit < 4 && fit < fill) return;
    picked = min(fit, fill);
    places = static_cast<uint8_t*>(work);
    for (int64_t x = 0; x < width; x++) {
      const int64_t place = (index[x] - first) * pixelBytes - start(x - x % picked);
      if (place + pixelBytes > 16) {
        picked = 0;
        return;
      }
      for (int i = 0; i < pixelBytes; i++) places[x * pixelBytes + i] = uint8_t(place + i);
    }
  }

  void makeRow(const uint8_t* src, uint8_t* dst) const {
    if (picked) pickRow(src, dst);
    else moveRow(src, dst);
  }

 private:
  // Where the 16 bytes begin that hold the pixels from column x on.
  int64_t start(int64_t x) const { return max(min((index[x] - first) * pixelBytes, span - 16), int64_t(0)); }

  void pickRow([[maybe_unused]] const uint8_t* src, [[maybe_unused]] uint8_t* dst) const {
#if defined __SSSE3__
    uint8_t few[16];
    if (span < 16) {
      store(few, loadFirst<U8x16>(src, span));
      src = few;
    }
    const int64_t end = width * pixelBytes;
    int64_t x = 0;
    constexpr int groups = sizeof(U8) / 16;
    for (; (x + (groups - 1) * picked) * pixelBytes + 16 <= end; x += groups * picked) {
      const int64_t next = x + (groups - 1) * picked;
      const U8 window = loadBlocks<U8>(src + start(x), src + start(next));
      const U8 place = loadBlocks<U8>(places + x * pixelBytes, places + next * pixelBytes);
      storeBlocks(dst + x * pixelBytes, dst + next * pixelBytes, pickBytes(window, place));
    }
    for (; x < width; x += picked)
      storeFirst(dst + x * pixelBytes, pickBytes(load<U8x16>(src + start(x)), load<U8x16>(places + x * pixelBytes)),
                 min((width - x) * pixelBytes, int64_t(16)));
#endif
  }

  // Pixels of 3 and 12 bytes move as 4 and 16, of which the next pixel overwrites the last, until only those are left
  // that come from the end of the source.
  void moveRow(const uint8_t* src, uint8_t* dst) const {
    using Moved = Vector<uint8_t, pixelBytes == 12 ? 16 : pixelBytes == 3 ? 4 : pixelBytes>;
    int64_t x = 0;
    for (; x < single; x++) store(dst + x * pixelBytes, load<Moved>(src + (index[x] - first) * pixelBytes));
    for (; x < width; x++) memcpy(dst + x * pixelBytes, src + span - pixelBytes, pixelBytes);
  }

  const int64_t width;
  const int32_t* const index;
  const int64_t first, span;
  int64_t single;  // the columns before those of the source's last pixel
  int64_t picked;  // the pixels that are picked out of 16 bytes at once, or 0
  uint8_t* places;
};

template <int pixelBytes, int elementBytes>
static StatusCode resizeNearest(const ResizeCall& call) {
  if (const StatusCode status = call.check(resizeInterpNearest, elementBytes)) return status;
  const ResizeTile tile(call);
  const NearestColumns<pixelBytes> columns(tile, contextIn(call.context)->axisX, call.work);
  const uint8_t* const src = static_cast<const uint8_t*>(call.src) + (tile.columns[0] - tile.srcX) * pixelBytes;
  uint8_t* dst = static_cast<uint8_t*>(call.dst);
  for (int64_t y = 0; y < tile.height; y++, dst += call.dstStep) {
    if (y > 0 && tile.rows[y] == tile.rows[y - 1]) copyRun(dst - call.dstStep, dst, tile.width * pixelBytes, false);
    else columns.makeRow(src + (tile.rows[y] - tile.srcY) * call.srcStep, dst);
  }
  return tile.status;
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" {

StatusCode QIM_BODY(qimiResizeNearest_8u_C1R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                              ImagePoint offset, ImageSize size, const void* context, void* work) {
  return resizeNearest<1, 1>({src, srcStep, dst, dstStep, offset, size, context, work});
}
StatusCode QIM_BODY(qimiResizeNearest_8u_C3R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                              ImagePoint offset, ImageSize size, const void* context, void* work) {
  return resizeNearest<3, 1>({src, srcStep, dst, dstStep, offset, size, context, work});
}
StatusCode QIM_BODY(qimiResizeNearest_32f_C1R)(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                               ImagePoint offset, ImageSize size, const void* context, void* work) {
  return resizeNearest<4, 4>({src, srcStep, dst, dstStep, offset, size, context, work});
}
StatusCode QIM_BODY(qimiResizeNearest_32f_C3R)(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                               ImagePoint offset, ImageSize size, const void* context, void* work) {
  return resizeNearest<12, 4>({src, srcStep, dst, dstStep, offset, size, context, work});
}
}
