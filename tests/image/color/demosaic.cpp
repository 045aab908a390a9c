/*
 * Compares the library's conversion of raw sensor samples to RGB with a slow reference that works
 * out one pixel at a time. demosaicked averages the neighbours of a pixel by the colours that
 * colourAt gives them, and expectDemosaic builds from such pixels the result due for one region
 * and grid. The first test does so for many sizes and regions, the second settles which of several
 * wrong arguments is reported.
 */
#include <algorithm>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// The colour that a sensor has at a pixel: 0 red, 1 green, 2 blue.
static int colourAt(int grid, int x, int y) {
  // Each string lists a 2 x 2 cell row by row: x = 3, y = 1 in grid 0 gives index 3, an R, so 0.
  // Their order must match the values of CfaGridOrder, to which the tests cast the same number.
  const char* const cells[] = {"BGGR", "RGGB", "GBRG", "GRBG"};
  return int(strchr("RGB", cells[grid][y % 2 * 2 + x % 2]) - "RGB");
}

// A pixel by the plainest means: each missing colour is the mean of those neighbours that have it.
static Rgb16 demosaicked(const Image<uint16_t>& src, ImageSize size, int grid, int x, int y) {
  const auto at = [&](int dx, int dy) {
    // Mirrors about the edge sample without repeating it: of 5 samples, -1 becomes 1 and 5 becomes
    // 3. Odd stays odd and even stays even, so the sample found has the colour that the grid would
    // have there.
    const auto reflect = [](int i, int count) { return i < 0 ? -i : i < count ? i : 2 * count - 2 - i; };
    return int(src.get(reflect(x + dx, size.width), reflect(y + dy, size.height)));
  };
  int sum[3] = {}, count[3] = {};
  for (int dy = -1; dy <= 1; dy++)
    for (int dx = -1; dx <= 1; dx++) {
      // Adding 2 keeps the colour but avoids negative coordinates, whose remainder could be -1.
      const int colour = colourAt(grid, x + dx + 2, y + dy + 2);
      sum[colour] += at(dx, dy);
      count[colour]++;
    }
  Rgb16 rgb;
  // No count is 0, since any 3 x 3 square holds all three colours.
  for (int c = 0; c < 3; c++) rgb[c] = uint16_t((sum[c] + count[c] / 2) / count[c]);
  const int own = colourAt(grid, x, y);
  rgb[own] = uint16_t(at(0, 0));
  if (own == 1 || x < 2 || y < 2 || x >= size.width - 2 || y >= size.height - 2) return rgb;
  // Samples two apart share the pixel's own colour. Green comes from the direction in which they
  // differ less; on a tie the mean of all four stays.
  const int across = abs(at(-2, 0) - at(2, 0)), down = abs(at(0, -2) - at(0, 2));
  if (across < down) rgb[1] = uint16_t((at(-1, 0) + at(1, 0) + 1) / 2);
  if (down < across) rgb[1] = uint16_t((at(0, -1) + at(0, 1) + 1) / 2);
  return rgb;
}

static void expectDemosaic(const Image<uint16_t>& src, ImageSize size, ImageRect region, Layout layout, int grid) {
  // Subtracting region.x from the width avoids the overflow that region.x + INT32_MAX would bring.
  const ImageSize part = {std::min(region.width, size.width - region.x),
                          std::min(region.height, size.height - region.y)};
  Image<Rgb16> dst(part, layout.other()), expected = dst;
  for (int y = 0; y < part.height; y++)
    for (int x = 0; x < part.width; x++) expected.set(x, y, demosaicked(src, size, grid, region.x + x, region.y + y));
  EXPECT_EQ(qimiCFAToRGB_16u_C1C3R(src.data(), region, size, src.step(), dst.data(), dst.step(), CfaGridOrder(grid)),
            qimStsNoErr);
  EXPECT_TRUE(same(dst, expected)) << "grid " << grid << ", region " << region.x << " " << region.y << " "
                                   << region.width << " " << region.height;
}

// Random samples rarely change as much across as down; samples of few values do.
TEST(Demosaic, WholeImagesAndRegions) {
  forEachImage({2, 3, 4, 5, 10, 17, 18, 20, 37, 52, 70}, {2, 3, 4, 5, 40}, [](ImageSize size, Layout layout) {
    layout.gap &= ~1;  // rows start at whole samples
    layout.otherGap &= ~1;
    Image<uint16_t> src(size, layout);
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x += 1 + y % 2) src.set(x, y, src.get(x, y) % 3 * 32767);
    for (int grid = 0; grid < 4; grid++)
      for (ImageRect region : {ImageRect{0, 0, size.width, size.height}, ImageRect{1, 1, INT32_MAX, INT32_MAX},
                               ImageRect{size.width / 2, size.height / 2, 3, 2}, ImageRect{size.width / 3, 0, 18, 3},
                               ImageRect{0, size.height / 3, 1, 4}})
        expectDemosaic(src, size, region, layout, grid);
  });
}

TEST(Demosaic, ChecksPointersThenSizeThenGridThenRegion) {
  const uint16_t src[4] = {10, 21, 30, 40};
  uint16_t dst[12] = {7};
  const ImageRect all = {0, 0, 2, 2};
  const struct {
    const uint16_t* src;
    uint16_t* dst;
    ImageRect region;
    ImageSize size;
    int grid;
    StatusCode status;
  } cases[] = {
      {nullptr, dst, all, {1, 2}, 0, qimStsNullPtrErr},
      {src, nullptr, all, {2, 2}, 0, qimStsNullPtrErr},
      {src, dst, all, {1, 2}, 4, qimStsSizeErr},
      {src, dst, all, {2, 1}, 4, qimStsSizeErr},
      {src, dst, {2, 0, 1, 1}, {2, 2}, 4, qimStsBadArgErr},
      {src, dst, all, {2, 2}, -1, qimStsBadArgErr},
      {src, dst, {-1, 0, 2, 2}, {2, 2}, 0, qimStsSizeErr},
      {src, dst, {0, -1, 2, 2}, {2, 2}, 0, qimStsSizeErr},
      {src, dst, {2, 0, 1, 1}, {2, 2}, 0, qimStsSizeErr},
      {src, dst, {0, 2, 1, 1}, {2, 2}, 0, qimStsSizeErr},
  };
  for (const auto& c : cases)
    EXPECT_EQ(qimiCFAToRGB_16u_C1C3R(c.src, c.region, c.size, 4, c.dst, 12, CfaGridOrder(c.grid)), c.status);
  for (ImageSize size : impossibleSizes) {
    EXPECT_EQ(qimiCFAToRGB_16u_C1C3R(src, all, size, 4, dst, 12, cfaBGGR), qimStsSizeErr) << size;
    const ImageRect region = {0, 0, size.width, size.height};
    EXPECT_EQ(qimiCFAToRGB_16u_C1C3R(src, region, {2, 2}, 4, dst, 12, cfaBGGR), qimStsSizeErr) << size;
  }
  EXPECT_EQ(dst[0], 7);
  // An odd step counts as the even one below it, -3 as -4.
  EXPECT_EQ(qimiCFAToRGB_16u_C1C3R(src + 2, all, {2, 2}, -3, dst + 6, -11, cfaBGGR), qimStsNoErr);
  // Both steps are negative, so the image's first row is 30 40 and its result begins at dst[6].
  // Its first pixel is blue: red 21, green (40 + 40 + 10 + 10 + 2) / 4 = 25, blue 30.
  EXPECT_EQ(std::vector<uint16_t>(dst, dst + 12),
            (std::vector<uint16_t>{21, 10, 30, 21, 25, 30, 21, 25, 30, 21, 40, 30}));
}

}  // namespace qim::QIM_CLASS
