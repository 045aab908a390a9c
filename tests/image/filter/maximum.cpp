/*
 * Compares maximum filters with a plain reference that looks at each pixel under the mask. Sources
 * are mostly dark, with few bright samples, so that a mask of a wrong size or place is likely to
 * change the result. The shared check fills an expected image from the reference, then runs the
 * filter and compares the two. Further tests cover results written into their own source, rows
 * that overlap, single passes and the order of the argument checks.
 */
#include "image/filter/maximum.h"

#include <math.h>

#include <algorithm>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// A mask and the cell of it that lies over the result's pixel, counted from the top left, so
// anchor.x runs from 0 to size.width - 1 and anchor.y likewise.
struct Mask {
  ImageSize size;
  ImagePoint anchor;
  // The source of a filter: the region and all that the masks cover around it.
  ImageSize around(ImageSize region) const { return {region.width + size.width - 1, region.height + size.height - 1}; }
};

// Takes x and y as the mask's top left, not its anchor, and needs the whole mask to lie inside
// src. Channels are compared apart: {1, 9} and {5, 2} give {5, 9}, a pixel that src need not hold.
template <class Pixel>
static Pixel greatest(const Image<Pixel>& src, int x, int y, ImageSize mask) {
  Pixel most = src.get(x, y);
  for (int j = 0; j < mask.height; j++)
    for (int i = 0; i < mask.width; i++) {
      const Pixel pixel = src.get(x + i, y + j);
      for (size_t c = 0; c < pixel.size(); c++) most[c] = std::max(most[c], pixel[c]);
    }
  return most;
}

using Gray8 = std::array<uint8_t, 1>;
using Rgba8 = std::array<uint8_t, 4>;

static StatusCode filterExport(const Image<Gray8>& src, const Image<Gray8>& dst, ImageSize size, Mask mask) {
  // The filter wants the pixel under the first mask's anchor, whereas src begins at that mask's
  // top left: the anchor {0, 4} moves the pointer down four rows. Steps count bytes, and a Gray8
  // pixel is one byte, so anchor.x needs no factor.
  const uint8_t* const underAnchor = src.data<uint8_t>() + mask.anchor.y * src.step() + mask.anchor.x;
  return qimiFilterMax_8u_C1R(underAnchor, src.step(), dst.data(), dst.step(), size, mask.size, mask.anchor);
}

// An image whose samples are dark, but for one under most masks: in random samples, large masks would all find 255.
template <class Pixel>
static Image<Pixel> sparseImage(ImageSize region, const Mask& mask, Layout layout) {
  const ImageSize size = mask.around(region);
  Image<Pixel> image(size, layout);
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) {
      Pixel pixel = image.get(x, y);
      // A dimmed sample is at most 255 / 16 = 15. The larger the mask, the rarer a sample that is
      // spared.
      for (uint8_t& sample : pixel)
        if (randomFrom(1, mask.size.width * mask.size.height) > 1) sample /= 16;
      image.set(x, y, pixel);
    }
  return image;
}

template <class Pixel, class Filter>
static void filtersJustTheRegion(const std::vector<Mask>& masks, const std::vector<int>& heights, bool keepAlpha,
                                 Filter filter) {
  for (const Mask& mask : masks)
    forEachImage(widths, heights, [&](ImageSize size, Layout layout) {
      SCOPED_TRACE(testing::Message() << "mask " << mask.size);
      if (layout.upwards) return;  // steps must be positive
      const Image<Pixel> src = sparseImage<Pixel>(size, mask, layout);
      Image<Pixel> dst(size, layout.other()), expected = dst;
      for (int y = 0; y < size.height; y++)
        for (int x = 0; x < size.width; x++) {
          Pixel pixel = greatest(src, x, y, mask.size);
          // Read before the filter runs, or an alpha that it overwrites would be expected as well.
          // Index 3 needs four channels, so keepAlpha must be false for other pixels.
          if (keepAlpha) pixel[3] = dst.get(x, y)[3];
          expected.set(x, y, pixel);
        }
      EXPECT_EQ(filter(src, dst, size, mask), qimStsNoErr);
      EXPECT_TRUE(same(dst, expected));
    });
}

static const std::vector<Mask> masks = {
    {{1, 1}, {0, 0}}, {{3, 3}, {1, 1}}, {{5, 5}, {0, 4}},  {{7, 7}, {6, 0}},     {{1, 3}, {0, 2}}, {{2, 1}, {1, 0}},
    {{4, 2}, {3, 1}}, {{6, 9}, {2, 8}}, {{15, 4}, {7, 3}}, {{288, 2}, {287, 0}}, {{3, 4}, {0, 0}}, {{5, 6}, {0, 0}},
    {{7, 8}, {0, 0}}, {{9, 2}, {4, 1}}, {{3, 1}, {0, 0}},  {{5, 2}, {0, 0}},     {{7, 3}, {0, 0}},
};

TEST(FilterMax, FiltersJustTheRegion) { filtersJustTheRegion<Gray8>(masks, {1, 2, 5, 33}, false, filterExport); }

TEST(FilterMax, OtherChannels) {
  const std::vector<Mask> few = {{{3, 3}, {1, 1}}, {{6, 4}, {5, 0}}, {{40, 2}, {9, 1}}};
  // Adapts a function of pointers to the images that filtersJustTheRegion hands over. The anchor
  // is dropped, because filterMax takes the source from the first mask's top left.
  const auto filter = [](auto run) {
    return [run](auto& src, auto& dst, ImageSize size, Mask mask) {
      return run(src.data(), src.step(), dst.data(), dst.step(), size, mask.size);
    };
  };
  filtersJustTheRegion<Rgb8>(few, {1, 9}, false, filter(filterMax<3>));
  filtersJustTheRegion<Rgba8>(few, {1, 9}, false, filter(filterMax<4>));
  filtersJustTheRegion<Rgba8>(few, {1, 9}, true, filter(filterMax<4, true>));
}

// The result replaces the pixels under the anchors, or goes to rows above all masks.
TEST(FilterMax, InPlace) {
  for (const Mask& mask : masks)
    for (ImageSize size : {ImageSize{5, 20}, {40, 20}, {100, 20}, {40, 2}, {40, 1}})
      for (int rowsUp : {0, mask.anchor.y + 1}) {
        // The masks start at row 1, which leaves a row above them: moved up by anchor.y + 1, the
        // first result lands in row 0. copy keeps the source for the reference, since the filter
        // overwrites image.
        const Image<Gray8> image = sparseImage<Gray8>({size.width, size.height + 1}, mask, {}), copy = image;
        Image<Gray8> expected = image;
        for (int y = 0; y < size.height; y++)
          for (int x = 0; x < size.width; x++)
            expected.set(x + mask.anchor.x, y + 1 + mask.anchor.y - rowsUp, greatest(copy, x, y + 1, mask.size));
        const int step = image.step();
        uint8_t* const src = image.data<uint8_t>() + (1 + mask.anchor.y) * step + mask.anchor.x;
        EXPECT_EQ(qimiFilterMax_8u_C1R(src, step, src - rowsUp * step, step, size, mask.size, mask.anchor), 0);
        EXPECT_TRUE(same(image, expected)) << mask.size;
      }
}

TEST(FilterMax, RowsThatOverlapAreWrittenDownwards) {
  constexpr int height = 5, step = 7;
  for (int width : {10, 100}) {
    // Rows 10 wide but 7 bytes apart share three pixels with the next one, and all five fit into
    // 10 + 7 * 4 = 38 bytes. expected is made with one call per row from the top, so the lower row
    // wins where two overlap.
    const Image<Gray8> src({width + 2, height + 2}, {}), dst({width + step * (height - 1), 1}, {}), expected = dst;
    for (int y = 0; y < height; y++)
      qimiFilterMax_8u_C1R(src.data<uint8_t>() + y * src.step(), src.step(), expected.data<uint8_t>() + y * step, step,
                           {width, 1}, {3, 3}, {0, 0});
    qimiFilterMax_8u_C1R(src.data(), src.step(), dst.data(), step, {width, height}, {3, 3}, {0, 0});
    EXPECT_TRUE(same(dst, expected));
  }
}

template <class T>
static void passesFollowTheirOrder(std::vector<T> samples) {
  std::vector<T> dst(8, 77), expected(8, 77);
  // Each of the 7 results is the greatest of three samples that are 2 apart, so samples 0 to 10
  // are read. The eighth element of dst must stay 77.
  filterMaxPass(samples.data(), dst.data(), 7, 3, 2);
  for (int i = 0; i < 7; i++) {
    expected[i] = samples[i];
    // On a tie or a NaN the comparison is false and the later sample is taken: -0, 0, -0 gives -0.
    // Only a comparison of bytes can check that.
    for (int tap : {2, 4}) expected[i] = expected[i] > samples[i + tap] ? expected[i] : samples[i + tap];
  }
  EXPECT_EQ(memcmp(dst.data(), expected.data(), 8 * sizeof(T)), 0);
  // With true, the fourth value is left alone, so expected changes in three places and dst[3]
  // keeps the first pass's result.
  filterMaxPass<T, true>(samples.data(), dst.data(), 4, 2, 4);
  for (int i = 0; i < 3; i++) expected[i] = samples[i] > samples[i + 4] ? samples[i] : samples[i + 4];
  EXPECT_EQ(memcmp(dst.data(), expected.data(), 8 * sizeof(T)), 0);
}

TEST(FilterMax, PassesOfOtherTypes) {
  passesFollowTheirOrder<uint16_t>({1, 65535, 3, 40000, 5, 6, 0, 30000, 9, 32768, 1});
  passesFollowTheirOrder<int16_t>({1, -1, -3, -32768, 5, 6, 0, 32767, -9, 10, 1});
  passesFollowTheirOrder<float>({1, NAN, -0.f, 4, 0.f, NAN, -0.f, 2, NAN, -7, 1});
}

// Cases also break a rule that is checked later, where there is one. That fixes the order:
// pointers, size, steps, mask size, anchor.
TEST(FilterMax, ChecksInOrder) {
  const uint8_t src[4] = {1, 2, 3, 4};
  uint8_t dst[4] = {7};
  const struct {
    const uint8_t* src;
    int srcStep;
    uint8_t* dst;
    int dstStep;
    ImageSize size, mask;
    ImagePoint anchor;
    StatusCode status;
  } cases[] = {
      {nullptr, 0, dst, 2, {0, 1}, {1, 1}, {0, 0}, qimStsNullPtrErr},
      {src, 0, nullptr, 2, {0, 1}, {1, 1}, {0, 0}, qimStsNullPtrErr},
      {src, 0, dst, 2, {1, 1}, {1, 0}, {0, 0}, qimStsStepErr},
      {src, -2, dst, 2, {1, 1}, {1, 0}, {0, 0}, qimStsStepErr},
      {src, 2, dst, 0, {1, 1}, {1, 0}, {0, 0}, qimStsStepErr},
      {src, 2, dst, -2, {1, 1}, {1, 0}, {0, 0}, qimStsStepErr},
      {src, 2, dst, 2, {1, 1}, {1, 1}, {1, 0}, qimStsAnchorErr},
      {src, 2, dst, 2, {1, 1}, {2, 2}, {-1, 0}, qimStsAnchorErr},
      {src, 2, dst, 2, {1, 1}, {2, 2}, {0, -1}, qimStsAnchorErr},
      {src, 2, dst, 2, {1, 1}, {2, 2}, {0, 2}, qimStsAnchorErr},
  };
  for (const auto& c : cases)
    EXPECT_EQ(qimiFilterMax_8u_C1R(c.src, c.srcStep, c.dst, c.dstStep, c.size, c.mask, c.anchor), c.status);
  for (ImageSize none : impossibleSizes) {
    EXPECT_EQ(qimiFilterMax_8u_C1R(src, 0, dst, 0, none, {1, 1}, {0, 0}), qimStsSizeErr);
    EXPECT_EQ(qimiFilterMax_8u_C1R(src, 2, dst, 2, {1, 1}, none, {0, -1}), qimStsMaskSizeErr);
  }
  EXPECT_EQ(dst[0], 7);

  refuseMemory([&] { return qimiFilterMax_8u_C1R(src, 2, dst, 2, {1, 1}, {2, 2}, {0, 0}); });
  // Work memory of so many bytes that 64 bits hold just their end, which is small.
  EXPECT_EQ(filterMax<4>(src, 2, dst, 2, {INT32_MAX, INT32_MAX}, {1, INT32_MAX - 16}), qimStsMemAllocErr);
}

}  // namespace qim::QIM_CLASS
