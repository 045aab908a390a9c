// The FilterMax export.
#include "image/filter/maximum.h"

#include "image/exchange/rows.h"

namespace qim::QIM_CLASS {

// Small masks take two rows of the destination at a time, which share all rows of the source but two, and never leave
// the registers. The masks are `width` pixels wide; a row has at least as many as a vector.
template <int width, int maskHeight>
static void filterTwoRows(const uint8_t* first, const uint8_t* last, int64_t srcStep,
                          uint8_t* upper, uint8_t* lower, int64_t count) {
  constexpr int64_t n = lanes<U8>;
  struct Columns {  // the greatest of each, for the upper and the lower row
    U8 upper, lower;
  };
  const auto columns = [=](int64_t x) {
    U8 shared = {};
    unroll<maskHeight - 1>([&](auto r) { shared = max(shared, load<U8>(first + (r + 1) * srcStep + x)); });
    return Columns{max(shared, load<U8>(first + x)), max(shared, load<U8>(last + x))};
  };
  const auto put = [](uint8_t* to, U8 here, U8 next) {
    U8 greatest = here;
    unroll<width - 1>([&](auto i) { greatest = max(greatest, window<i + 1>(here, next)); });
    store(to, greatest);
  };
  // The last vector that a row of the source holds; what follows the pixels at x is its end.
  const auto putLast = [=](int64_t x) {
    const Columns here = columns(x), end = columns(x + width - 1);
    put(upper + x, here.upper, window<n + 1 - width>(end.upper, end.upper));
    put(lower + x, here.lower, window<n + 1 - width>(end.lower, end.lower));
  };

  int64_t x = 0;
  Columns here = columns(0);
  for (; x + 2 * n < count + width; x += n) {
    const Columns next = columns(x + n);
    put(upper + x, here.upper, next.upper);
    put(lower + x, here.lower, next.lower);
    here = next;
  }
  if (x < count - n) putLast(x);
  if (x < count) putLast(count - n);
}

template <int width, int maskHeight>
static void filterRows(const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, ImageSize size) {
  for (int64_t y = 0; y < size.height; y += 2) {
    const int64_t other = y + 1 < size.height;  // an odd row at the end is its own partner
    const uint8_t* const first = src + y * srcStep;
    uint8_t* const upper = dst + y * dstStep;
    filterTwoRows<width, maskHeight>(first, first + other * maskHeight * srcStep, srcStep, upper,
                         upper + other * dstStep, size.width);
  }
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

  const uint8_t* const from = src - anchor.y * int64_t(srcStep) - anchor.x;
  const uint8_t* const srcEnd = from + (int64_t(size.height) + mask.height) * srcStep + size.width + mask.width;
  const bool apart = dst >= srcEnd || dst + int64_t(size.height) * dstStep + size.width <= from;
  if (apart && size.width >= lanes<U8> && mask.height <= 16) {
    if (mask.width == 3 && mask.height == 3) return filterRows<3, 3>(from, srcStep, dst, dstStep, size), qimStsNoErr;
    if (mask.width == 5 && mask.height == 5) return filterRows<5, 5>(from, srcStep, dst, dstStep, size), qimStsNoErr;
    if (mask.width == 7 && mask.height == 7) return filterRows<7, 7>(from, srcStep, dst, dstStep, size), qimStsNoErr;
    if (mask.width == 9 && mask.height == 9) return filterRows<9, 9>(from, srcStep, dst, dstStep, size), qimStsNoErr;
  }
  return filterMax<1>(src, srcStep, dst, dstStep, size, mask, anchor);
}
