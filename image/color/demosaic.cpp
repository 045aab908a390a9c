// Demosaicing: a sensor sees one colour at each pixel; the other two are made of its neighbours.
#include "core/vector.h"

namespace qim::QIM_CLASS {

// The image of a sensor. In each cell of 2 x 2 pixels, green has one diagonal, red and blue share the other.
struct Mosaic {
  const uint8_t* pixels;
  int64_t step;
  ImageSize size;
  CfaGridOrder grid;  // the lower bit: row 0 has red; the upper: pixel (0, 0) is green

  bool hasRed(int64_t y) const { return (grid ^ y) & 1; }
  bool isGreen(int64_t x, int64_t y) const { return (grid >> 1 ^ x ^ y) & 1; }
};

// Beyond its edges an image is its own reflection, in which the pixels of the edge don't come again.
static int64_t reflect(int64_t i, int64_t count) { return i < 0 ? -i : i < count ? i : 2 * (count - 1) - i; }

static U16 difference(U16 a, U16 b) { return max(a, b) - min(a, b); }

// The mean of four. That of two means is one too great where it was rounded up twice.
static U16 mean(U16 a, U16 b, U16 c, U16 d) {
  const U16 ab = average(a, b), cd = average(c, d);
  return average(ab, cd) - ((ab ^ cd) & ((a ^ b) | (c ^ d)) & 1);
}

// Red, green and blue of the pixels of a row, of which those in the lanes `green` are green. at(x, y) gives what lies
// so many columns to the right and rows down. Green is taken from the direction in which the image changes less; near
// its edges, from all sides.
template <bool hasRed, bool nearEdge, class At>
QIM_INLINE static inline void interpolate(U16 green, At at, U16 (&rgb)[3]) {
  const U16 here = at(0, 0), left = at(-1, 0), right = at(1, 0), above = at(0, -1), below = at(0, 1);
  const U16 across = average(left, right), down = average(above, below);
  U16 between = mean(left, right, above, below);
  if constexpr (!nearEdge) {
    const U16 changeAcross = difference(at(-2, 0), at(2, 0)), changeDown = difference(at(0, -2), at(0, 2));
    between = changeAcross < changeDown ? across : changeDown < changeAcross ? down : between;
  }
  const U16 diagonal = mean(at(-1, -1), at(1, -1), at(-1, 1), at(1, 1));
  rgb[hasRed ? 0 : 2] = green ? across : here;
  rgb[1] = green ? here : between;
  rgb[hasRed ? 2 : 0] = green ? down : diagonal;
}

// Converts the pixels from column x to end of a row.
template <bool hasRed, bool nearEdge>
static void demosaicRow(const Mosaic& image, int64_t y, int64_t x, int64_t end, uint8_t* dst) {
  constexpr int n = lanes<U16>, reach = nearEdge ? 1 : 2;
  const int64_t width = image.size.width;
  const uint8_t* rows[5];
  for (int i = 0; i < 5; i++) rows[i] = image.pixels + reflect(y + i - 2, image.size.height) * image.step;
  const auto greenLanes = [&](int64_t x) {
    return (U16)broadcast<S32>(image.isGreen(x, y) ? 0x0000FFFF : int32_t(0xFFFF0000));
  };
  dst -= 6 * x;

  const auto one = [&](int64_t x) {
    const auto at = [&](int dx, int dy) { return U16{load<uint16_t>(rows[dy + 2] + 2 * reflect(x + dx, width))}; };
    U16 rgb[3];
    if (x < 2 || x >= width - 2) interpolate<hasRed, true>(greenLanes(x), at, rgb);
    else interpolate<hasRed, nearEdge>(greenLanes(x), at, rgb);
    for (int c = 0; c < 3; c++) store(dst + 6 * x + 2 * c, rgb[c][0]);
  };
  for (; x < end && x < reach; x++) one(x);
  const int64_t inside = min(end, width - reach) - x;
  if (inside >= n) {
    forEachPiece<n>(inside, [&, x](int64_t i) {
      const int64_t first = x + i;
      U16 rgb[3];
      interpolate<hasRed, nearEdge>(
          greenLanes(first), [&](int dx, int dy) { return load<U16>(rows[dy + 2] + 2 * (first + dx)); }, rgb);
      toPixels(rgb);
      uint8_t* const to = dst + 6 * first;
      for (int i = 0; i < 3; i++) storeBlocks(to + 16 * i, to + 48 + 16 * i, rgb[i]);
    });
    x += inside;
  }
  for (; x < end; x++) one(x);
}

static void demosaic(const Mosaic& image, ImageRect region, uint8_t* dst, int64_t dstStep) {
  for (int64_t y = region.y; y < region.y + region.height; y++, dst += dstStep) {
    const bool nearEdge = y < 2 || y >= image.size.height - 2;
    const auto convert = image.hasRed(y) ? (nearEdge ? demosaicRow<true, true> : demosaicRow<true, false>)
                                         : (nearEdge ? demosaicRow<false, true> : demosaicRow<false, false>);
    convert(image, y, region.x, region.x + region.width, dst);
  }
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" StatusCode QIM_BODY(qimiCFAToRGB_16u_C1C3R)(const uint16_t* src, ImageRect region, ImageSize size,
                                                       int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                                       CfaGridOrder grid) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width < 2 || size.height < 2) return qimStsSizeErr;
  if (grid != cfaBGGR && grid != cfaRGGB && grid != cfaGBRG && grid != cfaGRBG) return qimStsBadArgErr;
  if (region.x < 0 || region.x >= size.width || region.width <= 0) return qimStsSizeErr;
  if (region.y < 0 || region.y >= size.height || region.height <= 0) return qimStsSizeErr;
  region.width = min(region.width, size.width - region.x);
  region.height = min(region.height, size.height - region.y);
  // Rows start at whole samples: an odd step counts as the even one below it.
  demosaic({reinterpret_cast<const uint8_t*>(src), srcStep & ~1, size, grid}, region, reinterpret_cast<uint8_t*>(dst),
           dstStep & ~1);
  return qimStsNoErr;
}
