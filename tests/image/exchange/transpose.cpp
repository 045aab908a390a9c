/*
 * Checks transposition against a loop that moves pixel (x, y) to (y, x). The helpers take the
 * function under test as a callable, so the public calls and the block routine share the same
 * comparison. Squares are also transposed onto themselves, and a negative destination step turns
 * the image instead. The last test fixes which errors come first and when a call counts as being
 * in place.
 */
#include "image/exchange/transpose.h"

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Calls run(src, dst, size) and compares with the plainest loop; a square is then transposed in place too.
template <class Pixel, class Run>
static void expectTranspose(ImageSize size, Layout layout, Run run) {
  // The destination swaps width and height, and expected copies it before the run, so what
  // surrounds the region is expected to stay.
  Image<Pixel> src(size, layout), dst({size.height, size.width}, layout.other()), expected = dst;
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) expected.set(y, x, src.get(x, y));
  run(src, dst, size);
  EXPECT_TRUE(same(dst, expected));
}
template <class Pixel, class Run>
static void expectTransposeInPlace(int side, Layout layout, Run run) {
  Image<Pixel> image({side, side}, layout), expected = image;
  for (int y = 0; y < side; y++)
    for (int x = 0; x < side; x++) expected.set(y, x, image.get(x, y));
  // Passing one image twice gives the function equal pointers and equal steps. The expected pixels
  // were read before, as the run overwrites its source.
  run(image, image, ImageSize{side, side});
  EXPECT_TRUE(same(image, expected));
}

// Pixel gives the images their type, while Element is deduced from the function: pixels of Rgb8 go
// with pointers to uint8_t.
template <class Pixel, class Element>
static void transposesJustTheRegion(StatusCode (*function)(const Element*, int32_t, Element*, int32_t, ImageSize)) {
  const auto run = [function](const Image<Pixel>& src, const Image<Pixel>& dst, ImageSize size) {
    EXPECT_EQ(function(src.data(), src.step(), dst.data(), dst.step(), size), 0);
  };
  const std::vector<int> sides = {1, 2, 3, 4, 5, 31, 32, 33, 64, 65, 100};
  forEachImage(sides, sides, [run](ImageSize size, Layout layout) {
    expectTranspose<Pixel>(size, layout, run);
    if (size.width == size.height) expectTransposeInPlace<Pixel>(size.width, layout, run);
  });
  // 1025 is 2 * 512 + 1, which leaves one row for the third band.
  expectTranspose<Pixel>({40, 1025}, {}, run);  // three bands, the last with a single row
  expectTransposeInPlace<Pixel>(1025, {}, run);
}

TEST(Transpose, TransposesJustTheRegion) {
  transposesJustTheRegion<uint8_t>(qimiTranspose_8u_C1R);
  transposesJustTheRegion<uint16_t>(qimiTranspose_16u_C1R);
  transposesJustTheRegion<Rgb8>(qimiTranspose_8u_C3R);
  transposesJustTheRegion<Rgb16>(qimiTranspose_16u_C3R);
}

// Large images, here in small: blocks that aren't full, rows that begin within a line of the cache.
template <class Pixel>
static void transposesInBlocks() {
  for (const bool streaming : {false, true})
    for (const Layout& layout : {Layout{0, false, 0, true}, Layout{64, true, 60, false}, Layout{7, false, 3, false}})
      for (const ImageSize size : {ImageSize{1, 1}, {65, 130}, {300, 61}, {256, 520}})
        expectTranspose<Pixel>(size, layout,
                               [streaming](const Image<Pixel>& src, const Image<Pixel>& dst, ImageSize size) {
                                 // Called directly, so that small images get here too and
                                 // streaming is tried both ways whatever the size.
                                 transposeBlocks<sizeof(Pixel)>(src.data(), src.step(), dst.data(), dst.step(),
                                                                size.width, size.height, streaming);
                               });
}

// The pixels take 1, 2, 3, 4, 6, 8 and 12 bytes, and the size is all that the routine is told of
// them.
TEST(Transpose, TransposesInBlocks) {
  transposesInBlocks<uint8_t>();
  transposesInBlocks<uint16_t>();
  transposesInBlocks<Rgb8>();
  transposesInBlocks<uint32_t>();
  transposesInBlocks<Rgb16>();
  transposesInBlocks<uint64_t>();
  transposesInBlocks<std::array<float, 3>>();
}

// Into a destination on its head: a turn to the left.
template <class Pixel>
static void turns() {
  const std::vector<int> sides = {1, 2, 3, 5, 16, 17, 32, 65};
  forEachImage(sides, sides, [](ImageSize size, Layout layout) {
    const Image<Pixel> src(size, layout);
    Image<Pixel> dst({size.height, size.width}, layout.other()), expected = dst;
    // Of an image 3 wide, the pixel at the top right, (2, 0), lands at (0, 0), the top left.
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) expected.set(y, size.width - 1 - x, src.get(x, y));
    const ptrdiff_t step = dst.step();
    // Starts at the last of the destination's size.width rows and walks up. The offset is in
    // bytes, hence the pointer to uint8_t.
    transposeImage<sizeof(Pixel)>(src.data(), src.step(), dst.template data<uint8_t>() + (size.width - 1) * step, -step,
                                  size.width, size.height);
    EXPECT_TRUE(same(dst, expected));
  });
}

TEST(Transpose, TurnsPixelsOfAllSizes) {
  turns<uint8_t>();
  turns<uint32_t>();
  turns<uint64_t>();
  turns<std::array<float, 3>>();
}

// Equal pointers with equal steps mean in place, which needs a square: 3 x 4 and 4 x 3 are refused
// there. Two null pointers are equal as well, and still the pointer error has to win.
TEST(Transpose, ChecksPointersThenSize) {
  uint8_t a[12] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, b[12] = {};
  const struct {
    uint8_t *src, *dst;
    int32_t dstStep;  // the source's is 3
    ImageSize size;
    StatusCode status;
  } cases[] = {
      {nullptr, nullptr, 3, {0, 0}, qimStsNullPtrErr},
      {nullptr, nullptr, 4, {0, 0}, qimStsNullPtrErr},
      {nullptr, b, 3, {0, 0}, qimStsNullPtrErr},
      {a, nullptr, 3, {3, 4}, qimStsNullPtrErr},
      {a, a, 3, {-1, -1}, qimStsSizeErr},
      {a, a, 3, {3, 4}, qimStsSizeErr},
      {a, a, 3, {4, 3}, qimStsSizeErr},
  };
  for (const auto& c : cases) EXPECT_EQ(qimiTranspose_8u_C1R(c.src, 3, c.dst, c.dstStep, c.size), c.status);
  for (ImageSize size : impossibleSizes) EXPECT_EQ(qimiTranspose_8u_C1R(a, 3, b, 4, size), qimStsSizeErr) << size;
  // Holds while a[i] is i + 1 and b[i] is 0, as they were before the refused calls.
  for (int i = 0; i < 12; i++) EXPECT_EQ(a[i] - i, 1 + b[i]);
  EXPECT_EQ(qimiTranspose_8u_C1R(a, 0, b, 2, {3, 2}), qimStsNoErr);  // the first row, twice
  EXPECT_EQ(std::vector<uint8_t>(b, b + 6), (std::vector<uint8_t>{1, 1, 2, 2, 3, 3}));
  // Reads a[0] = 1 and a[3] = 4 as a column and writes them as a row to a[0] and a[1]. Taken as in
  // place, 1 x 2 would be refused for not being square.
  EXPECT_EQ(qimiTranspose_8u_C1R(a, 3, a, 4, {1, 2}), qimStsNoErr);  // not in place, as the steps differ
  EXPECT_EQ(a[1], 4);
}

}  // namespace qim::QIM_CLASS
