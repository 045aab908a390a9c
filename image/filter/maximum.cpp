// The FilterMax export.
#include "image/filter/maximum.h"

#include "image/exchange/copy.h"

namespace qim::QIM_CLASS {

// The greatest of the windows that begin at each byte, `width` bytes wide, from vectors that come from right to left.
template <int width>
struct Windows {
  U8 one = {}, three = {};  // of the vector on the right: its bytes, and the greatest of the three from each on

  QIM_INLINE U8 next(U8 v) {
    if constexpr (width == 1) return v;
    constexpr int last = width - 3;  // up to three windows of three make one of up to nine
    const U8 here = max(max(v, window<1>(v, one)), window<2>(v, one));
    U8 greatest = here;
    if constexpr (last > 0) greatest = max(greatest, window<last>(here, three));
    if constexpr (last > 3) greatest = max(greatest, window<last / 2>(here, three));
    one = v;
    three = here;
    return greatest;
  }
};

// Small masks are done in registers alone. Source and destination mustn't overlap, and rows must hold a vector. Two
// rows of the destination are made at a time, for their masks share all rows of the source but two: the first and the
// last. Where steps are so small that the two overlap, the lower one must win, so it is stored last. Most masks in use
// are square, and the compiler knows their height; for others, knownHeight is 0.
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
  Windows<maskWidth> upperWindows, lowerWindows;
  const auto startBefore = [&](int64_t x) QIM_INLINE {
    constexpr int reach = maskWidth - 1;  // the columns from x on that windows before x reach into
    const Columns end = columns(x - n + reach);
    upperWindows.next(window<n - reach>(end.upper, U8{}));
    lowerWindows.next(window<n - reach>(end.lower, U8{}));
  };
  const auto put = [&](int64_t x) QIM_INLINE {
    const Columns here = columns(x);
    store(upper + x, upperWindows.next(here.upper));
    store(lower + x, lowerWindows.next(here.lower));
    // With rows fetched some time before they are needed, large images are up to twice as fast.
    __builtin_prefetch(last + 3 * srcStep + x);
    __builtin_prefetch(last + 4 * srcStep + x);
  };

  int64_t x = width;
  startBefore(x);
  while (x >= n) put(x -= n);
  if (x > 0) {  // the first vector of the row overlaps the one that was made last
    startBefore(n);
    put(0);
  }
}

template <int maskWidth, int knownHeight = 0>
static void filterSmall(const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, ImageSize size,
                        int64_t maskHeight) {
  for (int64_t y = 0; y < size.height; y += 2) {
    const bool two = y + 1 < size.height;  // a last single row is done as both
    const uint8_t* const first = src + y * srcStep;
    uint8_t* const upper = dst + y * dstStep;
    filterTwoRows<maskWidth, knownHeight>(first, two ? first + maskHeight * srcStep : first, srcStep, maskHeight, upper,
                                          two ? upper + dstStep : upper, size.width);
  }
  fence();  // as in filterMax()
}

constexpr int highestSmall = 9;  // rows of a small mask; higher ones are faster in blocks
using SmallFilter = decltype(&filterSmall<1>);
static SmallFilter smallFilter(ImageSize mask) {
  if (mask.height > highestSmall) return nullptr;
  if (mask.width == 1) return filterSmall<1>;
  if (mask.width == 3) return mask.height == 3 ? filterSmall<3, 3> : filterSmall<3>;
  if (mask.width == 5) return mask.height == 5 ? filterSmall<5, 5> : filterSmall<5>;
  if (mask.width == 7) return mask.height == 7 ? filterSmall<7, 7> : filterSmall<7>;
  if (mask.width == 9) return filterSmall<9>;
  return nullptr;
}

// Regions narrower than a vector are copied to rows that hold one, some rows at a time, and filtered there.
static void filterNarrow(SmallFilter filter, const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep,
                         ImageSize size, ImageSize mask) {
  constexpr int n = lanes<U8>, most = 32;
  uint8_t copy[(most + highestSmall - 1) * 2 * n], result[most * n];
  for (int64_t y = 0; y < size.height; y += most) {
    const int rows = int(min(size.height - y, int64_t(most)));
    copyShortRows(src + y * srcStep, srcStep, copy, 2 * n, size.width + mask.width - 1, rows + mask.height - 1);
    filter(copy, 2 * n, result, n, {n, rows}, mask.height);
    copyShortRows(result, n, dst + y * dstStep, dstStep, size.width, rows);
  }
}

// Whether the rows that are read and those that are written share memory, gaps between them included.
static bool overlap(const uint8_t* src, int64_t srcStep, const uint8_t* dst, int64_t dstStep, ImageSize size,
                    ImageSize mask) {
  const int64_t from = int64_t(src), to = int64_t(dst);
  const int64_t srcBytes = (int64_t(size.height) + mask.height - 2) * srcStep + size.width + mask.width - 1;
  const int64_t dstBytes = (int64_t(size.height) - 1) * dstStep + size.width;
  return from < to + dstBytes && to < from + srcBytes;
}

StatusCode qimiFilterMax_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                ImageSize mask, ImagePoint anchor) {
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
  if (!small || overlap(src, srcStep, dst, dstStep, size, mask))
    return filterMax<1>(src, srcStep, dst, dstStep, size, mask);
  if (size.width < lanes<U8>) filterNarrow(small, src, srcStep, dst, dstStep, size, mask);
  else small(src, srcStep, dst, dstStep, size, mask.height);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
