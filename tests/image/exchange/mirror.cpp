/*
 * Checks the mirroring of images with three 32-bit channels, from one image to another and in
 * place. mirrors works out where each pixel must go for every flip that the size allows and
 * compares both ways of calling. The tests run it on many small sizes and on two large images,
 * then check which error comes first when several arguments are wrong.
 */
#include "tests/frame.h"

namespace qim::QIM_CLASS {

using Pixel = std::array<int32_t, 3>;

static void mirrors(ImageSize size, Layout layout) {
  for (MirrorAxis flip : {mirrorHorizontalAxis, mirrorVerticalAxis, mirrorBothAxes}) {
    SCOPED_TRACE("flip " + std::to_string(flip));
    // A flip needs at least two rows or columns in the direction in which it moves pixels, and
    // both for both axes. Other sizes are errors, which the last test covers.
    const bool possible =
        (flip == mirrorVerticalAxis || size.height > 1) && (flip == mirrorHorizontalAxis || size.width > 1);
    if (!possible) continue;
    // Made anew for each flip, since the call in place overwrites it.
    Image<Pixel> src(size, layout);
    Image<Pixel> dst(size, layout.other()), expected = dst, expectedInPlace = src;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) {
        // The horizontal axis swaps rows and leaves columns alone. Otherwise, of 5 columns, column
        // 1 goes to 3 and the middle one stays.
        const int toX = flip == mirrorHorizontalAxis ? x : size.width - 1 - x;
        const int toY = flip == mirrorVerticalAxis ? y : size.height - 1 - y;
        expected.set(toX, toY, src.get(x, y));
        expectedInPlace.set(toX, toY, src.get(x, y));
      }
    int32_t *const from = src.data(), *const to = dst.data();
    EXPECT_EQ(qimiMirror_32s_C3R(from, src.step(), to, dst.step(), size, flip), 0);
    EXPECT_TRUE(same(dst, expected));
    EXPECT_EQ(qimiMirror_32s_C3R(from, src.step(), from, src.step(), size, flip), 0);
    EXPECT_TRUE(same(src, expectedInPlace)) << "in place";
  }
}

TEST(Mirror, MovesWholePixelsOfJustTheRegion) {
  forEachImage({1, 2, 3, 4, 5, 7, 8, 9, 10, 17, 33}, {1, 2, 3, 5}, mirrors);
}

// Of a row, a single pixel is left behind the pieces that are reversed at once.
TEST(Mirror, StreamsLargeImages) {
  mirrors({1025, 701}, {});
  mirrors({1025, 701}, {8, false, 0, false, 0});
}

TEST(Mirror, ChecksPointersThenSizeThenFlip) {
  constexpr MirrorAxis noFlip = MirrorAxis(3);
  // Room for 2 x 2 pixels, with rows of 24 bytes.
  int32_t a[12] = {}, b[12];
  int32_t* const null = nullptr;
  const auto mirror = [](int32_t* src, int32_t* dst, ImageSize size, MirrorAxis flip) {
    return qimiMirror_32s_C3R(src, 24, dst, 24, size, flip);
  };
  for (int32_t* dst : {a, b}) {  // in place and not
    // The flip is wrong too, so the size must be checked first.
    for (ImageSize size : impossibleSizes) EXPECT_EQ(mirror(a, dst, size, noFlip), qimStsSizeErr) << size;
    EXPECT_EQ(mirror(a, dst, {1, 1}, noFlip), qimStsMirrorFlipErr);
    EXPECT_EQ(mirror(a, dst, {2, 1}, mirrorHorizontalAxis), qimStsSizeErr);
    EXPECT_EQ(mirror(a, dst, {1, 2}, mirrorVerticalAxis), qimStsSizeErr);
    EXPECT_EQ(mirror(a, dst, {2, 1}, mirrorBothAxes), qimStsSizeErr);
    EXPECT_EQ(mirror(a, dst, {1, 2}, mirrorBothAxes), qimStsSizeErr);
    EXPECT_EQ(mirror(a, dst, {1, 2}, mirrorHorizontalAxis), qimStsNoErr);
    EXPECT_EQ(mirror(a, dst, {2, 1}, mirrorVerticalAxis), qimStsNoErr);
  }
  // Two null pointers are equal, as for a call in place, but must still be reported.
  EXPECT_EQ(mirror(null, null, {0, 0}, noFlip), qimStsNullPtrErr);
  EXPECT_EQ(mirror(a, null, {0, 0}, noFlip), qimStsNullPtrErr);
  EXPECT_EQ(mirror(null, a, {0, 0}, noFlip), qimStsNullPtrErr);

  int32_t rows[] = {1, 1, 1, 2, 2, 2, 3, 3, 3};  // with other steps, the same pointer doesn't mean "in place"
  EXPECT_EQ(qimiMirror_32s_C3R(rows, 12, rows, 24, {1, 2}, mirrorHorizontalAxis), qimStsNoErr);
  // The destination's second row begins at rows[6], so the threes are overwritten. It gets the
  // ones, which must be read before the twos replace them in the first row.
  EXPECT_EQ(std::vector<int32_t>(rows, rows + 9), (std::vector<int32_t>{2, 2, 2, 2, 2, 2, 1, 1, 1}));
}

}  // namespace qim::QIM_CLASS
