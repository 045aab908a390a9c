// Demosaicing: a sensor sees one colour at each pixel; the other two are made of its neighbours.
#include "core/vector.h"

namespace qim::QIM_CLASS {

// The image of a sensor. In each cell of 2 x 2 pixels, those on one diagonal are green, the other two red and blue.
// Beyond its edges, the image is reflected about the outermost pixels: column -1 is column 1. So the pattern of colours
// goes on.
struct Mosaic {
  const uint8_t* pixels;
  int64_t step, width, height;
  CfaGridOrder grid;  // bit 0: row 0 has red pixels, not blue ones; bit 1: pixel (0, 0) is green

  static int64_t reflect(int64_t i, int64_t count) { return i < 0 ? -i : i < count ? i : 2 * (count - 1) - i; }
  static bool nearEdge(int64_t i, int64_t count) { return i < 2 || i >= count - 2; }

  const uint8_t* row(int64_t y) const { return pixels + reflect(y, height) * step; }
  bool hasRed(int64_t y) const { return (grid ^ y) & 1; }
  bool isGreen(int64_t x, int64_t y) const { return (grid >> 1 ^ x ^ y) & 1; }
};

// Means, halves rounded up. Of four vectors, the mean of two means is one too large where both steps have rounded up.
static int average(int a, int b) { return (a + b + 1) >> 1; }
static int average(int a, int b, int c, int d) { return (a + b + c + d + 2) >> 2; }
QIM_INLINE static inline U16 average(U16 a, U16 b, U16 c, U16 d) {
  const U16 ab = average(a, b), cd = average(c, d);
  return average(ab, cd) - ((ab ^ cd) & ((a ^ b) | (c ^ d)) & 1);
}

// Makes red, green and blue of one pixel, or of several side by side. isGreen says which of them are green, and hasRed
// that the others in this row are red, not blue. at(x, y) is the sample x columns to the right and y rows below. Green
// is taken from the direction in which the image changes less; near its edges, from all four sides.
template <bool hasRed, bool nearEdge, class V, class Which, class At>
QIM_INLINE static inline void interpolate(Which isGreen, At at, V (&rgb)[3]) {
  const auto change = [](V a, V b) QIM_INLINE { return max(a, b) - min(a, b); };
  const V here = at(0, 0), left = at(-1, 0), right = at(1, 0), above = at(0, -1), below = at(0, 1);
  const V across = average(left, right), down = average(above, below);
  V green = average(left, right, above, below);
  if constexpr (!nearEdge) {
    const V changeAcross = change(at(-2, 0), at(2, 0)), changeDown = change(at(0, -2), at(0, 2));
    green = changeAcross < changeDown ? across : changeDown < changeAcross ? down : green;
  }
  const V diagonal = average(at(-1, -1), at(1, -1), at(-1, 1), at(1, 1));
  rgb[hasRed ? 0 : 2] = isGreen ? across : here;
  rgb[1] = isGreen ? here : green;
  rgb[hasRed ? 2 : 0] = isGreen ? down : diagonal;
}

// A single pixel. row[0] is its row, row[-2] to row[2] are those around it. It is interpolated as if its row had red;
// where that has blue, red and blue change places.
static void demosaicPixel(const Mosaic& image, const uint8_t* const* row, int64_t x, int64_t y, uint8_t* dst) {
  const auto at = [&](int dx, int dy) {
    return int(load<uint16_t>(row[dy] + 2 * Mosaic::reflect(x + dx, image.width)));
  };
  int rgb[3];
  if (Mosaic::nearEdge(x, image.width) || Mosaic::nearEdge(y, image.height))
    interpolate<true, true>(image.isGreen(x, y), at, rgb);
  else interpolate<true, false>(image.isGreen(x, y), at, rgb);
  const bool hasRed = image.hasRed(y);
  store(dst, uint16_t(rgb[hasRed ? 0 : 2]));
  store(dst + 2, uint16_t(rgb[1]));
  store(dst + 4, uint16_t(rgb[hasRed ? 2 : 0]));
}

// Columns x to end - 1 of row y, or of rows y and y + 1: two rows at once read most samples only once.
template <int count, bool hasRed, bool nearEdge>
static void demosaicRows(const Mosaic& image, int64_t y, int64_t x, int64_t end, uint8_t* dst, int64_t dstStep) {
  constexpr int n = lanes<U16>, reach = nearEdge ? 1 : 2;  // reach: columns that are read on either side of a pixel
  const uint8_t* rows[count + 4];
  for (int i = 0; i < count + 4; i++) rows[i] = image.row(y + i - 2);
  dst -= 6 * x;  // to where column 0 would be
  const auto onePixelWide = [&](int64_t x) {
    for (int r = 0; r < count; r++) demosaicPixel(image, rows + 2 + r, x, y + r, dst + r * dstStep + 6 * x);
  };
  const auto oneVectorWide = [=](int64_t x, U16 isGreen) QIM_INLINE {
    U16 rgb[count][3];
    unroll<count>([&](auto r) QIM_INLINE {
      const auto at = [&](int dx, int dy) QIM_INLINE { return load<U16>(rows[2 + r + dy] + 2 * (x + dx)); };
      interpolate<hasRed == (r == 0), nearEdge>(r == 0 ? isGreen : ~isGreen, at, rgb[r]);
    });
    for (int r = 0; r < count; r++) {
      uint8_t* const to = dst + r * dstStep + 6 * x;
      uint8_t* const later = to + count * dstStep;  // the next rows' place, to be in the cache by then
      __builtin_prefetch(later);
      __builtin_prefetch(later + 48);
      toPixels(rgb[r]);
      for (int i = 0; i < 3; i++) storeBlocks(to + 16 * i, to + 48 + 16 * i, rgb[r][i]);
    }
  };

  for (; x < end && x < reach; x++) onePixelWide(x);
  const int64_t inside = min(end, image.width - reach);
  if (inside - x >= n) {
    const U16 evens = (U16)broadcast<S32>(0xFFFF);  // all bits of the even lanes
    const U16 isGreen = image.isGreen(x, y) ? evens : ~evens;
    for (; x + n <= inside; x += n) oneVectorWide(x, isGreen);
    // The last vector overlaps the one before. An odd number of columns away from x, the other lanes are green.
    if (x < inside) oneVectorWide(inside - n, (inside - x) % 2 ? ~isGreen : isGreen);
    x = inside;
  } else if (x < inside && image.width >= n + 2 * reach) {
    // A region narrower than a vector is cut out of a wider one.
    uint8_t wide[count][6 * n];
    const int64_t start = min(x, image.width - reach - n);
    demosaicRows<count, hasRed, nearEdge>(image, y, start, start + n, wide[0], sizeof wide[0]);
    for (int r = 0; r < count; r++)
      memcpy(dst + r * dstStep + 6 * x, wide[r] + 6 * (x - start), size_t(6 * (inside - x)));
    x = inside;
  }
  for (; x < end; x++) onePixelWide(x);
}

template <int count, bool nearEdge>
static void demosaicRows(const Mosaic& image, int64_t y, int64_t x, int64_t end, uint8_t* dst, int64_t dstStep) {
  if (image.hasRed(y)) demosaicRows<count, true, nearEdge>(image, y, x, end, dst, dstStep);
  else demosaicRows<count, false, nearEdge>(image, y, x, end, dst, dstStep);
}

static void demosaic(const Mosaic& image, ImageRect region, uint8_t* dst, int64_t dstStep) {
  const int64_t right = int64_t(region.x) + region.width, bottom = int64_t(region.y) + region.height;
  for (int64_t y = region.y; y < bottom;) {
    const bool nearEdge = Mosaic::nearEdge(y, image.height);
    const int count = y + 1 < bottom && Mosaic::nearEdge(y + 1, image.height) == nearEdge ? 2 : 1;
    const auto convert = count == 2 ? (nearEdge ? demosaicRows<2, true> : demosaicRows<2, false>)
                                    : (nearEdge ? demosaicRows<1, true> : demosaicRows<1, false>);
    convert(image, y, region.x, right, dst, dstStep);
    y += count;
    dst += count * dstStep;
  }
}

StatusCode qimiCFAToRGB_16u_C1C3R(const uint16_t* src, ImageRect region, ImageSize size, int32_t srcStep, uint16_t* dst,
                                  int32_t dstStep, CfaGridOrder grid) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width < 2 || size.height < 2) return qimStsSizeErr;
  if (grid != cfaBGGR && grid != cfaRGGB && grid != cfaGBRG && grid != cfaGRBG) return qimStsBadArgErr;
  if (region.x < 0 || region.x >= size.width || region.width <= 0) return qimStsSizeErr;
  if (region.y < 0 || region.y >= size.height || region.height <= 0) return qimStsSizeErr;
  region.width = min(region.width, size.width - region.x);
  region.height = min(region.height, size.height - region.y);
  // Rows start at whole samples: an odd step counts as the even one below it.
  const Mosaic image = {reinterpret_cast<const uint8_t*>(src), srcStep & ~1, size.width, size.height, grid};
  demosaic(image, region, reinterpret_cast<uint8_t*>(dst), dstStep & ~1);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
