// The FilterMax export.
#include "image/filter/maximum.h"

#include "image/exchange/copy.h"

namespace qim::QIM_CLASS {

// Small masks never leave the registers, for source and destination apart and rows of at least a vector. Two rows of
// the destination are made at a time, for their masks share all rows of the source but two: the first and the last.
// Square masks, most of those in use, have a height that the compiler knows.
template <int maskWidth, int knownHeight>
static void filterTwoRows(const uint8_t* first, const uint8_t* last, int64_t srcStep, int64_t maskHeight,
                          uint8_t* upper, uint8_t* lower, int64_t width) {
  constexpr int n = lanes<U8>;
  struct Columns {  // the greatest of each column, for the upper and the lower row
    U8 upper, lower;
  };
  const auto columns = [=](int64_t x) QIM_INLINE {
    U8 shared = {};
    for (int64_t r = 1; r < (knownHeight ? knownHeight : maskHeight); r++)
      shared = max(shared, load<U8>(first + r * srcStep + x));
    return Columns{max(shared, load<U8>(first + x)), max(shared, load<U8>(last + x))};
  };
  const auto put = [](uint8_t* to, U8 here, U8 next) QIM_INLINE {
    U8 greatest = here;
    unroll<maskWidth>([&](auto i) QIM_INLINE { greatest = max(greatest, window<i>(here, next)); });
    store(to, greatest);
  };

  int64_t x = 0;
  Columns here = columns(0);
  for (; x + 2 * n < width + maskWidth; x += n) {
    const Columns next = columns(x + n);
    put(upper + x, here.upper, next.upper);
    put(lower + x, here.lower, next.lower);
    here = next;
    // With the next two rows fetched meanwhile, large images are up to twice as fast.
    __builtin_prefetch(last + srcStep + x + n);
    __builtin_prefetch(last + 2 * srcStep + x + n);
  }
  // Up to two vectors are left, behind which the source ends before another: those few columns come with the last.
  const auto putNearEnd = [=](int64_t x) {
    constexpr int behind = n - (maskWidth - 1);
    const Columns here = columns(x), end = columns(x + maskWidth - 1);
    put(upper + x, here.upper, window<behind>(end.upper, end.upper));
    put(lower + x, here.lower, window<behind>(end.lower, end.lower));
  };
  if (x + n < width) putNearEnd(x);
  if (x < width) putNearEnd(width - n);
}

template <int maskWidth, int knownHeight = 0>
static void filterSmall(const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, ImageSize size,
                        int64_t maskHeight) {
  for (int64_t y = 0; y < size.height; y += 2) {
    const bool two = y + 1 < size.height;  // else the row is its own partner
    const uint8_t* const first = src + y * srcStep;
    uint8_t* const upper = dst + y * dstStep;
    filterTwoRows<maskWidth, knownHeight>(first, two ? first + maskHeight * srcStep : first, srcStep, maskHeight, upper,
                                          two ? upper + dstStep : upper, size.width);
  }
  fence();
}

using SmallFilter = decltype(&filterSmall<1>);
static SmallFilter smallFilter(ImageSize mask) {
  constexpr int highest = 9;  // higher ones are faster in blocks
  if (mask.height > highest) return nullptr;
  if (mask.width == 1) return filterSmall<1>;
  if (mask.width == 3) return mask.height == 3 ? filterSmall<3, 3> : filterSmall<3>;
  if (mask.width == 5) return mask.height == 5 ? filterSmall<5, 5> : filterSmall<5>;
  if (mask.width == 7) return mask.height == 7 ? filterSmall<7, 7> : filterSmall<7>;
  return nullptr;
}

// Whether the rows that are read and those that are written share memory, gaps between them included.
static bool overlap(const uint8_t* src, int64_t srcStep, const uint8_t* dst, int64_t dstStep, ImageSize size,
                    ImageSize mask) {
  const int64_t from = int64_t(src), to = int64_t(dst);
  const int64_t srcBytes = (int64_t(size.height) + mask.height - 2) * srcStep + size.width + mask.width - 1;
  const int64_t dstBytes = (int64_t(size.height) - 1) * dstStep + size.width;
  return from < to + dstBytes && to < from + srcBytes;
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" StatusCode QIM_BODY(qimiFilterMax_8u_C1R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                                     ImageSize size, ImageSize mask, ImagePoint anchor) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (srcStep <= 0 || dstStep <= 0) return qimStsStepErr;
  if (mask.width <= 0 || mask.height <= 0) return qimStsMaskSizeErr;
  if (anchor.x < 0 || anchor.x >= mask.width || anchor.y < 0 || anchor.y >= mask.height) return qimStsAnchorErr;

  src -= int64_t(anchor.y) * srcStep + anchor.x;
  if (mask.width == 1 && mask.height == 1) {
    copyImage<1>(src, srcStep, dst, dstStep, size.width, size.height);
    return qimStsNoErr;
  }
  const SmallFilter small = smallFilter(mask);
  if (!small || size.width < lanes<U8> || dstStep < size.width || overlap(src, srcStep, dst, dstStep, size, mask))
    return filterMax<1>(src, srcStep, dst, dstStep, size, mask);
  small(src, srcStep, dst, dstStep, size, mask.height);
  return qimStsNoErr;
}
