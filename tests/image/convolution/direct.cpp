/*
 * Compares full convolutions with addConvolution, a plain loop over all pairs of pixels. The
 * images hold small whole numbers, so sums are exact in any order and results can be compared for
 * equality. expectConvolution checks the public function for one channel, while expectColumns and
 * expectRows check the kernels for three and four channels, which can add to what the destination
 * holds. The other tests deal with NaNs, refused memory, empty images and wrong arguments.
 */
#include "image/convolution/direct.h"

#include <algorithm>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

template <int channels>
using Floats = std::array<float, channels>;

// Small whole numbers, whose sums of products are exact.
template <int channels>
static Image<Floats<channels>> wholeNumbers(ImageSize size, Layout layout) {
  Image<Floats<channels>> image(size, layout);
  // The state lives on between calls, so that a source and its kernel get different numbers.
  static uint32_t random = 1;
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) {
      Floats<channels> pixel;
      // The top byte becomes a number from -9 to 9: 200 % 19 - 9 = 1. Products are at most 81 in
      // size, so a float, exact up to 2^24, can sum over 200000 of them without rounding.
      for (float& value : pixel) value = float(int((random = random * 1664525 + 1013904223) >> 24) % 19 - 9);
      image.set(x, y, pixel);
    }
  return image;
}

// Adds the convolution of two images to another one, which begins at column x, row y of it. Alpha stays as it is.
template <int channels>
static void addConvolution(const Image<Floats<channels>>& src, ImageSize srcSize, const Image<Floats<channels>>& kernel,
                           ImageSize kernelSize, Image<Floats<channels>>& to, ImageRect part) {
  for (int y = 0; y < part.height; y++)
    for (int x = 0; x < part.width; x++) {
      // Starting from the old value makes this an addition; callers that expect an overwritten
      // image pass a cleared one.
      Floats<channels> sum = to.get(x, y);
      for (int v = 0; v < kernelSize.height; v++)
        for (int u = 0; u < kernelSize.width; u++) {
          const int fromX = part.x + x - u, fromY = part.y + y - v;
          // The source counts as zero beyond its edges. At x = 0 of the full result, only column 0
          // of the kernel contributes.
          if (fromX < 0 || fromY < 0 || fromX >= srcSize.width || fromY >= srcSize.height) continue;
          const Floats<channels> a = src.get(fromX, fromY), b = kernel.get(u, v);
          for (size_t c = 0; c < (channels == 4 ? 3 : channels); c++) sum[c] += a[c] * b[c];
        }
      to.set(x, y, sum);
    }
}

// Zeroes the colours within the given size but keeps alpha, which the convolutions leave alone.
// The image is taken by value, so the caller's stays unchanged.
template <int channels>
static Image<Floats<channels>> cleared(Image<Floats<channels>> image, ImageSize size) {
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) {
      Floats<channels> pixel = {};
      if (channels == 4) pixel[3] = image.get(x, y)[3];
      image.set(x, y, pixel);
    }
  return image;
}

static void expectConvolution(ImageSize size1, ImageSize size2, Layout layout) {
  SCOPED_TRACE(testing::Message() << size1 << " by " << size2);
  // Each pixel of one image spreads over the size of the other: 101 by 7 columns give 107.
  const ImageSize size = {size1.width + size2.width - 1, size1.height + size2.height - 1};
  const auto src1 = wholeNumbers<1>(size1, layout), src2 = wholeNumbers<1>(size2, {7, false, 1, false});
  const Image<Floats<1>> dst(size, layout);
  auto expected = cleared<1>(dst, size);
  addConvolution<1>(src1, size1, src2, size2, expected, {0, 0, size.width, size.height});
  EXPECT_EQ(
      qimiConvFull_32f_C1R(src1.data(), src1.step(), size1, src2.data(), src2.step(), size2, dst.data(), dst.step()),
      0);
  EXPECT_TRUE(same(dst, expected));
}

TEST(Convolution, ExactForSmallKernelsAndSmallImages) {
  for (int kernelWidth = 1; kernelWidth <= 17; kernelWidth++)
    for (int kernelHeight : {1, 2, 5, 6})
      for (int more : {0, 1, 6, 16, 90}) {
        const Layout layout = {more % 3, false, more % 5, false};
        // The image is never narrower than the kernel here, but with 3 to 9 rows it can be lower
        // than one of 5 or 6 rows.
        expectConvolution({kernelWidth + more, 3 + more % 7}, {kernelWidth, kernelHeight}, layout);
        // One failure is enough; the remaining sizes would only flood the output.
        if (HasFailure()) return;
      }
  // The first pair leaves a row and a column less than whole blocks inside the source. Those from 30 x 64 on are just
  // below the limits from which on transforms are used.
  const ImageSize pairs[][2] = {
      {{101, 67}, {7, 4}},  {{3, 4}, {90, 2}},      {{3, 400}, {2, 5}},     {{8, 100}, {8, 9}},
      {{100, 8}, {9, 8}},   {{40, 1}, {1, 60}},     {{1, 60}, {40, 1}},     {{200, 150}, {1, 120}},
      {{200, 3}, {120, 1}}, {{1, 1480}, {1, 1480}}, {{1480, 1}, {1480, 1}}, {{27, 27}, {27, 27}},
      {{900, 1}, {7, 1}},   {{20, 3}, {15, 180}},   {{3, 20}, {180, 15}},   {{30, 64}, {11, 11}},
      {{64, 30}, {11, 11}}, {{60, 90}, {10, 12}},   {{90, 60}, {12, 10}}};
  for (const auto& pair : pairs) expectConvolution(pair[0], pair[1], {0, false, 0, false});
}

// A NaN spoils the results that it is a part of, and no others.
TEST(Convolution, KeepsNaNsInTheirPlace) {
  std::vector<float> src(20, 1), dst(22);
  // Sample 9 enters results 9, 10 and 11 by way of the three kernel values. A kernel padded with
  // zeros would spread it further, as NaN times 0 is NaN.
  src[9] = NAN;
  const float kernel[] = {1, 2, 3};
  EXPECT_EQ(qimiConvFull_32f_C1R(src.data(), 80, {20, 1}, kernel, 12, {3, 1}, dst.data(), 88), 0);
  for (int x = 0; x < 22; x++) EXPECT_EQ(std::isnan(dst[x]), x >= 9 && x <= 11) << x;
}

// Columns are copied to rows if there is memory for that.
TEST(Convolution, OfColumnsWithoutMemory) {
  // With 0, the very next request is refused. The result must be right all the same, and the count
  // shows afterwards that a request was made.
  mallocsUntilRefusal = 0;
  expectConvolution({1, 50}, {1, 7}, {12, false, 0, false});
  EXPECT_EQ(mallocsUntilRefusal, -1);  // it was asked for
}

// The convolution with some columns of a kernel, of the whole image or where these lie within it.
template <int channels, int columns, class Gather, class Scatter>
static void expectColumns(Gather gather, Scatter scatter) {
  const Layout tight = {0, false, 0, false}, upwards = {8, true, 4, false};
  for (const Layout& layout : {tight, upwards})
    for (int rows : {1, 3, 13})
      for (ImageSize small : {ImageSize{1, 6}, {9, 6}, {90, 1}, {250, 8}})  // only the last don't fit a window
        for (int first : {0, 1}) {
          // One size serves both directions: gathering small results reads a source this large,
          // and scattering a small source writes a result this large.
          const ImageSize kernelSize = {columns, rows}, large = {small.width + columns - 1, small.height + rows - 1};
          const auto kernel = wholeNumbers<channels>(kernelSize, layout);
          // Steps are counted in floats here, not bytes. n is signed so that a negative step stays
          // negative; dividing by sizeof(float) itself would be unsigned.
          const int32_t n = sizeof(float), kernelStep = kernel.step() / n;
          const float* const lastRow = kernel.template data<float>() + (rows - 1) * kernelStep;

          // The window holds every source pixel that the results need, so nothing is skipped at
          // its edges: with 3 columns, result 0 reads columns 0 to 2.
          const auto window = wholeNumbers<channels>(large, layout), within = wholeNumbers<channels>(small, layout);
          auto expected = first ? cleared<channels>(within, small) : within;
          addConvolution<channels>(window, large, kernel, kernelSize, expected,
                                   {columns - 1, rows - 1, small.width, small.height});
          // Gathering takes the address of the kernel's last pixel, scattering further down that
          // of its first. The width of 0 must not matter, since the number of columns is a
          // template argument.
          gather(window.data(), window.step() / n, within.data(), within.step() / n, small,
                 lastRow + (columns - 1) * channels, kernelStep, ImageSize{0, rows}, first);
          EXPECT_TRUE(same(within, expected));

          const auto src = wholeNumbers<channels>(small, layout), all = wholeNumbers<channels>(large, layout);
          // When first is set, only as many rows as the kernel has start from zero; those below
          // are added to. With 6 source rows and 3 kernel rows, rows 0 to 2 of 8 are cleared.
          auto expectedAll = first ? cleared<channels>(all, {large.width, rows}) : all;
          addConvolution<channels>(src, small, kernel, kernelSize, expectedAll, {0, 0, large.width, large.height});
          scatter(src.data(), src.step() / n, small, kernel.data(), kernelStep, ImageSize{0, rows}, all.data(),
                  all.step() / n, first);
          EXPECT_TRUE(same(all, expectedAll));
        }
}

TEST(Convolution, OfThreeAndFourChannelsByColumns) {
  // i has to be a compile-time constant, since i + 1 is used as a template argument.
  unroll<7>([](auto i) {
    SCOPED_TRACE(i + 1);
    expectColumns<3, i + 1>(convFullRowsGather_32f_C3<i + 1>, convFullScatter_32f_C3<i + 1>);
    expectColumns<4, i + 1>(convFullRowsGather_32f_AC4<i + 1>, convFullScatter_32f_AC4<i + 1>);
  });
}

// Where one of the images has no pixels, nothing is written.
TEST(Convolution, OfNothingByColumns) {
  constexpr int step = 500;
  // The same sevens serve as source, kernel and old destination, so both a cleared pixel and a sum
  // of 49s would show.
  const std::vector<float> before(25 * step, 7);
  std::vector<float> dst = before;
  const auto convolve = [&](ImageSize size, int rows) {
    const float* const src = before.data();
    convFullRowsGather_32f_C3<3>(src, step, dst.data(), step, size, src + 2 * step, step, {0, rows}, 1);
    convFullScatter_32f_AC4<3>(src, step, size, src, step, {0, rows}, dst.data(), step, 1);
    EXPECT_EQ(dst, before) << size << " by " << rows << " rows";
  };
  for (ImageSize none : impossibleSizes) convolve(none, 2);
  for (int rows : {0, -1}) convolve({100, 20}, rows);
}

template <int channels, class Convolve>
static void expectRows(Convolve convolve) {
  for (int width : {3, 4, 21})
    for (int kernelWidth : {0, 1, 4, 9}) {
      // The images need at least one pixel, but the kernel under test is still told the true
      // width, even 0.
      const ImageSize size = {width, 1}, kernelSize = {std::max(kernelWidth, 1), 1};
      const ImageSize dstSize = {width + kernelSize.width - 1, 1};
      const auto src = wholeNumbers<channels>(size, {}), kernel = wholeNumbers<channels>(kernelSize, {}),
                 dst = wholeNumbers<channels>(dstSize, {});
      auto expected = dst;
      if (width >= 4 && kernelWidth > 0)
        addConvolution<channels>(src, size, kernel, kernelSize, expected, {0, 0, dstSize.width, 1});
      // A false result means that the row was refused and dst left alone, which happens below 4
      // pixels. An empty kernel counts as done for any width, as there is nothing to add.
      EXPECT_EQ(convolve(src.data(), width, kernel.data(), kernelWidth, dst.data()), width >= 4 || kernelWidth == 0);
      EXPECT_TRUE(same(dst, expected));
    }
}

TEST(Convolution, OfThreeAndFourChannelsByRows) {
  expectRows<3>(convFullDirect_32f_C3);
  expectRows<4>(convFullDirect_32f_AC4);
  const Image<float> row({40, 1}, {}), between({40, 1}, {0, false, 1, false});  // between the addresses of floats
  EXPECT_EQ(convFullDirect_32f_C3(row.data(), 4, row.data(), 1, between.data()), 0);
  EXPECT_EQ(convFullDirect_32f_AC4(row.data(), 4, row.data(), 1, between.data()), 1);
}

TEST(Convolution, ChecksPointersThenSizesThenSteps) {
  const float a[4] = {1, 2, 3, 4};
  float dst[9];
  const ImageSize two = {2, 2};
  EXPECT_EQ(qimiConvFull_32f_C1R(nullptr, 0, {0, 0}, a, 0, two, dst, 12), qimStsNullPtrErr);
  EXPECT_EQ(qimiConvFull_32f_C1R(a, 8, two, nullptr, 8, two, dst, 12), qimStsNullPtrErr);
  EXPECT_EQ(qimiConvFull_32f_C1R(a, 8, two, a, 8, two, nullptr, 12), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes) {
    // The step of 0 is wrong as well, so this shows that sizes are checked before steps.
    EXPECT_EQ(qimiConvFull_32f_C1R(a, 0, size, a, 8, two, dst, 12), qimStsSizeErr);
    EXPECT_EQ(qimiConvFull_32f_C1R(a, 8, two, a, 0, size, dst, 12), qimStsSizeErr);
  }
  for (int step : {0, -8}) {
    EXPECT_EQ(qimiConvFull_32f_C1R(a, step, two, a, 8, two, dst, 12), qimStsStepErr);
    EXPECT_EQ(qimiConvFull_32f_C1R(a, 8, two, a, step, two, dst, 12), qimStsStepErr);
    EXPECT_EQ(qimiConvFull_32f_C1R(a, 8, two, a, 8, two, dst, step), qimStsStepErr);
  }
  EXPECT_EQ(qimiConvFull_32f_C1R(a, 8, two, a, 8, two, dst, 12), qimStsNoErr);
  // The middle value is 1 * 4 + 2 * 3 + 3 * 2 + 4 * 1 = 20.
  EXPECT_EQ(std::vector<float>(dst, dst + 9), (std::vector<float>{1, 4, 4, 6, 20, 16, 9, 24, 16}));
}

}  // namespace qim::QIM_CLASS
