/*
 * Checks kernels that copy some channels of an image or the pixels that a mask selects, and above
 * all that they leave the rest of the destination alone. copies predicts the result pixel by pixel
 * with a small function, then runs the kernel on the whole image; adapters give row and region
 * kernels the signature that it calls. The masked kernels work on single rows, and their
 * predictions start from the destination's old pixels.
 */
#include "image/exchange/channels.h"

#include <algorithm>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Compares copy(src, srcStep, dst, dstStep, size) with a loop that calls move for each pixel.
template <class T, int srcChannels, int dstChannels, class Copy, class Move>
static void copies(Copy copy, Move move) {
  forEachImage(widths, heights, [=](ImageSize size, Layout layout) {
    const Image<std::array<T, srcChannels>> src(size, layout);
    Image<std::array<T, dstChannels>> dst(size, layout.other()), expected = dst;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) {
        // The old destination pixel goes in, so that channels which move doesn't touch are
        // expected to survive.
        auto pixel = expected.get(x, y);
        move(src.get(x, y), pixel);
        expected.set(x, y, pixel);
      }
    // Any status is dropped, because the adapted kernels return none.
    copy(src.data(), src.step(), dst.data(), dst.step(), size);
    EXPECT_TRUE(same(dst, expected));
  });
}

template <class T>
static void copiesJustTheChannels() {
  // A row kernel for every row, from one channel on and to another.
  const auto rows = [](auto copyRow, int srcChannel, int dstChannel) {
    return [=](const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size) {
      // Steps are in bytes, and so is the offset of a channel: channel 3 of uint16_t begins at
      // byte 6.
      const auto from = reinterpret_cast<const uint8_t*>(src) + srcChannel * sizeof(T);
      const auto to = reinterpret_cast<uint8_t*>(dst) + dstChannel * sizeof(T);
      // y is a ptrdiff_t so that y * srcStep isn't computed in 32 bits.
      for (ptrdiff_t y = 0; y < size.height; y++) copyRow(from + y * srcStep, to + y * dstStep, size.width);
    };
  };
  const auto region = [](auto copyRows) {
    return [=](const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size) {
      copyRows(src, srcStep, dst, dstStep, size.width, size.height);
    };
  };
  // Copies three channels even between pixels of four, whose last one stays as it was.
  const auto colours = [](const auto& from, auto& to) { std::copy_n(from.begin(), 3, to.begin()); };
  copies<T, 1, 4>(rows(insertChannel<T>, 0, 3), [](const auto& from, auto& to) { to[3] = from[0]; });
  copies<T, 4, 1>(rows(extractChannel<T>, 3, 0), [](const auto& from, auto& to) { to[0] = from[3]; });
  copies<T, 4, 4>(rows(copyRowAC4<T>, 0, 0), colours);
  copies<T, 3, 4>(region(copyRowsC3ToAC4<T>), colours);
  copies<T, 4, 3>(region(copyRowsAC4ToC3<T>), colours);
}

TEST(Channels, CopiesJustTheChannels) {
  copiesJustTheChannels<uint8_t>();
  copiesJustTheChannels<uint16_t>();
  copies<uint16_t, 3, 4>(qimiCopy_16u_C3AC4R, [](const Rgb16& from, std::array<uint16_t, 4>& to) {
    to = {from[0], from[1], from[2], to[3]};
  });
}

TEST(Channels, CopyChecksPointersThenSize) {
  uint16_t a[4] = {}, b[4];
  EXPECT_EQ(qimiCopy_16u_C3AC4R(nullptr, 6, b, 8, {0, 1}), qimStsNullPtrErr);
  EXPECT_EQ(qimiCopy_16u_C3AC4R(a, 6, nullptr, 8, {0, 1}), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes) EXPECT_EQ(qimiCopy_16u_C3AC4R(a, 6, b, 8, size), qimStsSizeErr) << size;
}

// Sixteen mask bytes at a time select no pixel, all of them or some.
static bool isSelected(int x) { return x / 16 % 3 == 1 || (x / 16 % 3 == 2 && x * 11 % 7 < 3); }

template <class T, int channels>
static void writesJustTheSelectedPixels() {
  using Pixel = std::array<T, channels>;
  forEachImage(widths, {1}, [](ImageSize size, Layout layout) {
    const Image<Pixel> src(size, layout);
    Image<uint8_t> mask(size, layout);
    Image<Pixel> copied(size, layout), expectedCopy = copied, set = copied, expectedSet = copied;
    for (int x = 0; x < size.width; x++) {
      // Any byte but 0 selects, whether or not its top bit is set: column 17 gets 0x80 and column
      // 18 gets 19. The | 1 keeps the low byte from being 0, as it would be at a selected column
      // 256 or its multiples.
      mask.set(x, 0, isSelected(x) ? uint8_t(x % 3 ? 0x80 : x | 1) : 0);
      if (!isSelected(x)) continue;
      expectedCopy.set(x, 0, src.get(x, 0));
      // Setting writes one value everywhere, for which the first source pixel is used, selected or
      // not.
      expectedSet.set(x, 0, src.get(0, 0));
    }
    copyRowMasked<T, channels>(src.data(), copied.data(), size.width, mask.data());
    EXPECT_TRUE(same(copied, expectedCopy));
    const Pixel value = src.get(0, 0);
    setRowMasked<T, channels>(&value, set.data(), size.width, mask.data());
    EXPECT_TRUE(same(set, expectedSet));
  });
}

// One and three channels of three element types make pixels of 1, 2, 3, 4, 6 and 12 bytes.
TEST(Masks, WriteJustTheSelectedPixels) {
  writesJustTheSelectedPixels<uint8_t, 1>();
  writesJustTheSelectedPixels<uint8_t, 3>();
  writesJustTheSelectedPixels<uint16_t, 1>();
  writesJustTheSelectedPixels<uint16_t, 3>();
  writesJustTheSelectedPixels<int32_t, 1>();
  writesJustTheSelectedPixels<int32_t, 3>();
}

}  // namespace qim::QIM_CLASS
