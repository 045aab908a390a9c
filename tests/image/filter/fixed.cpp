/*
 * Checks the row and column passes of filters with fixed kernels against a plain sum over each
 * pixel's window. A test names a kernel, a divisor and two passes; passesFilter() joins the passes
 * into a filter for whole images through the filterRow() overload that fits their signatures, and
 * sumsWindows() runs it and compares. Whole-image filters go to sumsWindows() directly. The later
 * tests feed single passes by hand, to reach sums that no real first pass gives and to fix what
 * other code may expect of the column buffers.
 */
#include "image/filter/fixed.h"

#include <cmath>
#include <functional>
#include <limits>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Only the first size rows and columns count; the helpers below leave the rest at 0.
struct Kernel {
  int size;
  int weight[5][5];
};

// The first factor runs down the window and the second along it: product(lowerLessUpper3, box3)
// has a row of -1, a row of 0 and a row of 1. Swapping them transposes the kernel.
template <int size>
static constexpr Kernel product(const int (&column)[size], const int (&row)[size]) {
  Kernel kernel = {size, {}};
  for (int y = 0; y < size; y++)
    for (int x = 0; x < size; x++) kernel.weight[y][x] = column[y] * row[x];
  return kernel;
}
// A multiple of the pixel in the middle, less the whole window.
static constexpr Kernel lessWindow(int centre, int size) {
  Kernel kernel = {size, {}};
  for (int y = 0; y < size; y++)
    for (int x = 0; x < size; x++) kernel.weight[y][x] = -1;
  // For a centre of 9 and size 3 the middle weight becomes 8, and all nine add up to 0. A centre
  // of 17 gives 16 and a sum of 8, which is why sharpening is divided by 8.
  kernel.weight[size / 2][size / 2] += centre;
  return kernel;
}

// Weights are listed from left to right or from top to bottom, and they multiply the window as it
// stands, without being turned round.
constexpr int box3[] = {1, 1, 1}, smooth3[] = {1, 2, 1}, scharr3[] = {3, 10, 3}, second3[] = {1, -2, 1},
              leftLessRight3[] = {1, 0, -1}, rightLessLeft3[] = {-1, 0, 1}, lowerLessUpper3[] = {-1, 0, 1};
constexpr int box5[] = {1, 1, 1, 1, 1}, smooth5[] = {1, 4, 6, 4, 1}, second5[] = {1, 0, -2, 0, 1},
              leftLessRight5[] = {1, 2, 0, -2, -1}, lowerLessUpper5[] = {-1, -2, 0, 2, 1};
// The weights add up to 571, the divisor used with this kernel.
constexpr Kernel gauss5 = {
    5, {{2, 7, 12, 7, 2}, {7, 31, 52, 31, 7}, {12, 52, 127, 52, 12}, {7, 31, 52, 31, 7}, {2, 7, 12, 7, 2}}};
// The weights add up to 0, so an even area gives 0.
constexpr Kernel laplace5 = {
    5, {{-1, -3, -4, -3, -1}, {-3, 0, 6, 0, -3}, {-4, 6, 20, 6, -4}, {-3, 0, 6, 0, -3}, {-1, -3, -4, -3, -1}}};

template <class T>
static T rounded(double sum, int divisor) {
  using Limits = std::numeric_limits<T>;
  // Multiplies by the reciprocal in single precision; a true division could differ in the last
  // bit.
  if (std::is_same_v<T, float>) return T(sum) * (1.f / divisor);
  // Clamped before the cast, since a value that the type can't hold has no defined conversion.
  // Halves go to the even integer: 8 / 16 gives 0 and 24 / 16 gives 2. For bytes, 300 becomes 255
  // and -3 becomes 0.
  return T(std::nearbyint(std::fmin(std::fmax(sum / divisor, Limits::lowest()), Limits::max())));
}

// src points to the top left of the first pixel's window, not to its middle.
template <class S, class D>
using Filter = std::function<void(const S* src, int32_t srcStep, D* dst, int32_t dstStep, ImageSize size)>;

// Compares a filter with the plain sum over every pixel's window. Images are rows of elements here: neither this nor
// passesFilter() is compiled for each layout.
template <class S, class D>
static void sumsWindows(PixelLayout layout, const Kernel& kernel, int divisor, const std::vector<int>& widths,
                        const Filter<S, D>& filter) {
  const int channels = pixelLength[layout], more = kernel.size - 1;
  forEachImage(widths, {1, 2}, [&](ImageSize size, Layout place) {
    const int count = size.width * channels;
    // The source is larger by a window less one pixel in both directions. For 5 pixels of three
    // channels and a 3 x 3 kernel, that is 15 + 2 * 3 = 21 elements in a row.
    Image<S> src({count + more * channels, size.height + more}, place);
    // The largest sum, 571 * 500 = 285500, is far below 2^24, up to which floats hold every
    // integer. The order in which a filter adds therefore can't change the result.
    if (std::is_same_v<S, float>)  // whole numbers, whose sums are exact
      for (int y = 0; y < size.height + more; y++)
        for (int i = 0; i < count + more * channels; i++) src.set(i, y, S(randomFrom(-500, 500)));
    Image<D> dst({count, size.height}, place), expected = dst;
    for (int y = 0; y < size.height; y++)
      for (int i = 0; i < count; i++) {
        // Alpha isn't filtered, so expected keeps what the destination held.
        if (layout == AC4 && i % 4 == 3) continue;
        double sum = 0;
        // Neighbours of the same channel are channels elements apart.
        for (int row = 0; row <= more; row++)
          for (int tap = 0; tap <= more; tap++)
            sum += kernel.weight[row][tap] * double(src.get(i + tap * channels, y + row));
        expected.set(i, y, rounded<D>(sum, divisor));
      }
    filter(src.data(), src.step(), dst.data(), dst.step(), size);
    EXPECT_TRUE(same(dst, expected));
  });
}

// Two passes make a row of the destination: one adds columns, the other puts them together, with the image's row in the
// middle or without it; or one weighs rows, in one way or in three, and the other puts five together.
template <class S, class B, class Columns, class D>
static void filterRow(void (*first)(const S*, B*, int32_t, int32_t), void (*last)(const Columns*, D*, int32_t),
                      const S* src, int32_t step, D* dst, int32_t count, int border, int channels) {
  // Holds the border pixels on both sides as well, because the second pass reads columns to the
  // left and right of each pixel. With 3 spare elements any count can be rounded up to a multiple
  // of four.
  std::vector<B> columns(count + 2 * border * channels + 3);  // floats fill whole vectors
  first(src, columns.data(), count + 2 * border * channels, step);
  // The two passes may name different element types for the same memory, so B and Columns are
  // deduced separately.
  last(reinterpret_cast<const Columns*>(columns.data()), dst, count);
}
template <class S, class B, class Columns, class D>
static void filterRow(void (*first)(const S*, B*, int32_t, int32_t),
                      void (*last)(const S*, const Columns*, D*, int32_t), const S* src, int32_t step, D* dst,
                      int32_t count, int border, int channels) {
  std::vector<B> columns(count + 2 * border * channels + 3);
  first(src, columns.data(), count + 2 * border * channels, step);
  // The row in the middle starts at the centre of the first window: for 3 x 3 and three channels,
  // 3 elements to the right and one row down.
  last(rowAt(src + border * channels, border, step), reinterpret_cast<const Columns*>(columns.data()), dst, count);
}
// Here the first pass reads the neighbours along the row itself, so the buffers need no border and
// hold exactly count elements. The second pass then weighs the five rows against each other.
template <class S, class B, class D>
static void filterRow(void (*first)(const S*, B*, int32_t),
                      void (*last)(const B*, const B*, const B*, const B*, const B*, D*, int32_t), const S* src,
                      int32_t step, D* dst, int32_t count, int, int) {
  std::vector<B> rows[5];
  for (int y = 0; y < 5; y++) {
    rows[y].resize(count);
    first(rowAt(src, y, step), rows[y].data(), count);
  }
  last(rows[0].data(), rows[1].data(), rows[2].data(), rows[3].data(), rows[4].data(), dst, count);
}
template <class S, class B, class D>
static void filterRow(void (*first)(const S*, B*, B*, B*, int32_t),
                      void (*last)(const B*, const B*, const B*, const B*, const B*, D*, int32_t), const S* src,
                      int32_t step, D* dst, int32_t count, int, int) {
  // Every row is weighed in three ways, although just one of them is used below; an image filter
  // could keep them all while the row moves through the window.
  std::vector<B> rows[5][3];
  for (int y = 0; y < 5; y++) {
    for (auto& row : rows[y]) row.resize(count);
    first(rowAt(src, y, step), rows[y][0].data(), rows[y][1].data(), rows[y][2].data(), count);
  }
  // The kernel is symmetric from top to bottom: rows 0 and 4 take the first weighting, 1 and 3 the
  // second, and the middle row the third.
  last(rows[0][0].data(), rows[1][1].data(), rows[2][2].data(), rows[3][1].data(), rows[4][0].data(), dst, count);
}

// Joins two passes into a filter. Their types choose the filterRow() overload, so a new kind of
// pass needs a new overload and nothing here.
template <class S, class... Buffers, class... Arguments>
static void passesFilter(PixelLayout layout, const Kernel& kernel, int divisor, void (*first)(const S*, Buffers...),
                         void (*last)(Arguments...)) {
  using D = std::remove_pointer_t<std::tuple_element_t<sizeof...(Arguments) - 2, std::tuple<Arguments...>>>;
  const int channels = pixelLength[layout];
  const auto filter = [&](const S* src, int32_t srcStep, D* dst, int32_t dstStep, ImageSize size) {
    for (int y = 0; y < size.height; y++)
      filterRow(first, last, rowAt(src, y, srcStep), srcStep, rowAt(dst, y, dstStep), size.width * channels,
                kernel.size / 2, channels);
  };
  // Widths from a single pixel to many vectors, with odd ones that leave a remainder.
  sumsWindows<S, D>(layout, kernel, divisor, {1, 2, 5, 16, 33, 100}, filter);
}

// Carries the layout in its type, so that a generic lambda can turn its parameter into a constant
// and use that as a template argument.
template <PixelLayout layout>
using Constant = std::integral_constant<PixelLayout, layout>;
template <class Test>
static void inEveryLayout(Test test) {
  test(Constant<C1>());
  test(Constant<C3>());
  test(Constant<C4>());
  test(Constant<AC4>());
}

TEST(FixedFilter, DerivativesOf3x3) {
  inEveryLayout([](auto layout) {
    constexpr PixelLayout c = layout;
    // The kernel's first factor belongs to the column pass and its second to the row pass.
    passesFilter(c, product(box3, leftLessRight3), 1, fixedCol3Box_8u16s, fixedRow3Diff_16u8u<c>);
    passesFilter(c, product(lowerLessUpper3, box3), 1, fixedCol3Diff_8u16s, fixedRow3Box_16s8u<c>);
    passesFilter(c, product(lowerLessUpper3, smooth3), 1, fixedCol3Diff_8u16s, fixedRow3Smooth_16s8u<c>);
    passesFilter(c, product(smooth3, leftLessRight3), 1, fixedCol3Smooth_16s32s, fixedRow3Diff_32s16s<c>);
    passesFilter(c, product(lowerLessUpper3, box3), 1, fixedCol3Diff_16s32s, fixedRow3Box_32s16s<c>);
    passesFilter(c, product(lowerLessUpper3, smooth3), 1, fixedCol3Diff_16s32s, fixedRow3Smooth_32s16s<c>);
    passesFilter(c, product(smooth3, leftLessRight3), 1, fixedCol3Smooth_32f, fixedRow3Diff_32f<c>);
    passesFilter(c, product(lowerLessUpper3, box3), 1, fixedCol3Diff_32f, fixedRow3Box_32f<c>);
    passesFilter(c, product(second3, smooth3), 1, fixedCol3SecondDiff_32f, fixedRow3Smooth_32f<c>);
  });
  // These passes have no layout parameter and are tested with one channel.
  passesFilter(C1, product(smooth3, leftLessRight3), 1, fixedCol3Smooth_8u16s, fixedRow3Diff_16s);
  passesFilter(C1, product(scharr3, rightLessLeft3), 1, fixedCol3Scharr_8u16s, fixedRow3DiffRev_16s);
  passesFilter(C1, product(lowerLessUpper3, scharr3), 1, fixedCol3Diff_8u16s, fixedRow3Scharr_16s);
  passesFilter(C1, product(second3, smooth3), 1, fixedCol3SecondDiff_8u16s, fixedRow3Smooth_16s);
  passesFilter(C1, product(smooth3, second3), 1, fixedCol3Smooth_8s16s, fixedRow3SecondDiff_16s);
  passesFilter(C1, product(scharr3, leftLessRight3), 1, fixedCol3Scharr_8s16s, fixedRow3Diff_16s);
  passesFilter(C1, product(lowerLessUpper3, scharr3), 1, fixedCol3Diff_8s16s, fixedRow3Scharr_16s);
  passesFilter(C1, product(second3, smooth3), 1, fixedCol3SecondDiff_8s16s, fixedRow3Smooth_16s);
  passesFilter(C1, product(scharr3, rightLessLeft3), 1, fixedCol3Scharr_32f, fixedRow3DiffRev_32f);
  passesFilter(C1, product(lowerLessUpper3, scharr3), 1, fixedCol3Diff_32f, fixedRow3Scharr_32f);
  passesFilter(C1, product(smooth3, second3), 1, fixedCol3Smooth_32f, fixedRow3SecondDiff_32f);
}

TEST(FixedFilter, GaussMeanHighPassAndSharpenOf3x3) {
  // The weights add up to 16, 9, 0 and 8. The last two kernels need the pixel itself besides the
  // box sum, so their second pass also gets the row in the middle.
  const Kernel gauss = product(smooth3, smooth3), mean = product(box3, box3), highPass = lessWindow(9, 3),
               sharpen = lessWindow(17, 3);
  inEveryLayout([&](auto layout) {
    constexpr PixelLayout c = layout;
    passesFilter(c, gauss, 16, fixedCol3Smooth_8u16s, filterGauss3x3Row_8u<c>);
    passesFilter(c, gauss, 16, fixedCol3Smooth_16s32s, filterGauss3x3Row_16s<c>);
    passesFilter(c, gauss, 16, fixedCol3Smooth_32f, filterGauss3x3Row_32f<c>);
    passesFilter(c, mean, 9, fixedCol3Box_8u16s, filterBox3x3Row_8u<c>);
    passesFilter(c, mean, 9, fixedCol3Box_16s32s, filterBox3x3Row_16s<c>);
    passesFilter(c, mean, 9, fixedCol3Box_32f, filterBox3x3Row_32f<c>);
    passesFilter(c, highPass, 1, fixedCol3Box_8u16s, filterHipass3x3Row_8u<c>);
    passesFilter(c, highPass, 1, fixedCol3Box_8u16s, filterHipass3x3Row_8u16s<c>);
    passesFilter(c, highPass, 1, fixedCol3Box_8s16s, filterHipass3x3Row_8s16s<c>);
    passesFilter(c, highPass, 1, fixedCol3Box_16s32s, filterHipass3x3Row_16s<c>);
    passesFilter(c, highPass, 1, fixedCol3Box_32f, filterHipass3x3Row_32f<c>);
    passesFilter(c, sharpen, 8, fixedCol3Box_8u16s, filterSharpen3x3Row_8u<c>);
    passesFilter(c, sharpen, 8, fixedCol3Box_16s32s, filterSharpen3x3Row_16s<c>);
    passesFilter(c, sharpen, 8, fixedCol3Box_32f, filterSharpen3x3Row_32f<c>);
  });
}

TEST(FixedFilter, DerivativesOf5x5) {
  // The order is reversed against 3 x 3: the first pass works along rows, so it matches the
  // kernel's second factor, and the second pass matches the first.
  passesFilter(C1, product(smooth5, leftLessRight5), 1, fixedRow5Diff_8u16s, fixedRows5Smooth_16s);
  passesFilter(C1, product(lowerLessUpper5, smooth5), 1, fixedRow5Smooth_8u16s, fixedRows5Diff_16s);
  passesFilter(C1, product(smooth5, second5), 1, fixedRow5SecondDiff_8u16s, fixedRows5Smooth_16s);
  passesFilter(C1, product(second5, leftLessRight5), 1, fixedRow5Diff_8s16s, fixedRows5SecondDiff_16s);
  passesFilter(C1, product(lowerLessUpper5, smooth5), 1, fixedRow5Smooth_8s16s, fixedRows5Diff_16s);
  passesFilter(C1, product(smooth5, second5), 1, fixedRow5SecondDiff_8s16s, fixedRows5Smooth_16s);
  passesFilter(C1, product(smooth5, leftLessRight5), 1, fixedRow5Diff_32f, fixedRows5Smooth_32f);
  passesFilter(C1, product(lowerLessUpper5, smooth5), 1, fixedRow5Smooth_32f, fixedRows5Diff_32f);
  passesFilter(C1, product(second5, second5), 1, fixedRow5SecondDiff_32f, fixedRows5SecondDiff_32f);
}

TEST(FixedFilter, GaussLaplaceMeanAndHighPassOf5x5) {
  const Kernel mean = product(box5, box5), highPass = lessWindow(25, 5);
  inEveryLayout([&](auto layout) {
    constexpr PixelLayout c = layout;
    // This kernel is no product of a column and a row: 2 * 127 is 254, but 12 * 12 is 144. One
    // weighting per row can't give it, hence the first passes with three results.
    passesFilter(c, gauss5, 571, filterGauss5x5Pass_8u<c>, filterGauss5x5Final_8u<c>);
    passesFilter(c, gauss5, 571, filterGauss5x5Pass_16s<c>, filterGauss5x5Final_16s<c>);
    passesFilter(c, gauss5, 571, filterGauss5x5Pass_32f<c>, filterGauss5x5Final_32f<c>);
    passesFilter(c, laplace5, 1, filterLaplace5x5Pass_8u16s<c>, fixedRows5Add_16s8u<c>);
    passesFilter(c, laplace5, 1, filterLaplace5x5Pass_16s32s<c>, fixedRows5Add_32s16s<c>);
    passesFilter(c, laplace5, 1, filterLaplace5x5Pass_32f<c>, fixedRows5Add_32f<c>);
    // The mean and the high pass go back to adding columns first, now five high.
    passesFilter(c, mean, 25, fixedCol5Sum_8u16s, filterBox5x5Row_8u<c>);
    passesFilter(c, mean, 25, fixedCol5Sum_16s32s, filterBox5x5Row_16s<c>);
    passesFilter(c, mean, 25, fixedCol5Sum_32f, filterBox5x5Row_32f<c>);
    passesFilter(c, highPass, 1, fixedCol5Sum_8u16s, filterHipass5x5Row_8u<c>);
    passesFilter(c, highPass, 1, fixedCol5Sum_16s32s, filterHipass5x5Row_16s<c>);
    passesFilter(c, highPass, 1, fixedCol5Sum_32f, filterHipass5x5Row_32f<c>);
  });
  passesFilter(C1, laplace5, 1, filterLaplace5x5Pass_8s16s, fixedRows5Add_16s);
}

TEST(FixedFilter, WholeImages) {
  inEveryLayout([](auto layout) {
    constexpr PixelLayout c = layout;
    const auto filters = [](const Kernel& kernel, int divisor, auto filter) {
      sumsWindows<uint16_t, uint16_t>(
          c, kernel, divisor, {1, 2, 3, 9, 64, 600},
          [&](const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size) {
            const int border = kernel.size / 2;
            // These filters expect a pointer to the first pixel itself, so the window's corner is
            // moved to its middle. The width is passed in pixels, not in elements.
            filter(rowAt(src + border * pixelLength[c], border, srcStep), srcStep, dst, dstStep, size.width,
                   size.height);
          });
    };
    filters(product(box3, box3), 9, filterBox3x3Image_16u<c>);
    filters(product(box5, box5), 25, filterBox5x5Image_16u<c>);
    filters(product(smooth3, smooth3), 16, filterGauss3x3Image_16u<c>);
    filters(gauss5, 571, filterGauss5x5Image_16u<c>);
  });
}

// A sum over five rows that slides down by one must equal the sum computed afresh there. slide()
// gets the top of the old window, whose first row leaves as the sixth comes in.
template <class S, class D>
static void sumsMoveDown(void (*sum)(const S*, D*, int32_t, int32_t), void (*slide)(const S*, D*, int32_t, int32_t)) {
  constexpr int width = 43, step = width * sizeof(S);
  std::vector<S> image;
  // Six rows: five for the first window and one to move on to. The values are whole numbers, so
  // float sums are exact and can be compared for equality.
  for (int i = 0; i < 6 * width; i++) image.push_back(S(i * i * 97 % 65521 - 32768));
  // One spare element, as 43 floats are written as 44.
  std::vector<D> sums(width + 1), expected = sums;
  sum(image.data(), sums.data(), width, step);
  slide(image.data(), sums.data(), width, step);
  sum(image.data() + width, expected.data(), width, step);
  EXPECT_EQ(sums, expected);
}

TEST(FixedFilter, ColumnSumsMoveDown) {
  sumsMoveDown(fixedCol5Sum_8u16s, fixedCol5Slide_8u16s);
  sumsMoveDown(fixedCol5Sum_16s32s, fixedCol5Slide_16s32s);
  sumsMoveDown(fixedCol5Sum_32f, fixedCol5Slide_32f);
}

// What a pass makes of single taps: along a row, down a column, in five rows.
template <class S, class D>
static D of(void (*pass)(const S*, D*, int32_t), const std::vector<S>& taps) {
  // There is room for one element, so these helpers don't suit passes that write whole vectors of
  // floats.
  D result;
  pass(taps.data(), &result, 1);
  return result;
}
template <class S, class D>
static D of(void (*pass)(const S*, D*, int32_t, int32_t), const std::vector<S>& taps) {
  D result;
  // With a step of one element, consecutive taps lie below one another.
  pass(taps.data(), &result, 1, sizeof(S));
  return result;
}
template <class S, class D>
static D of(void (*pass)(const S*, const S*, const S*, const S*, const S*, D*, int32_t), const std::vector<S>& taps) {
  D result;
  pass(&taps[0], &taps[1], &taps[2], &taps[3], &taps[4], &result, 1);
  return result;
}

// Sums that only other data than a filter's own can give.
TEST(FixedFilter, ClampsAndWrapsSums) {
  // A difference of 300 is clamped to 255.
  EXPECT_EQ(of(fixedRow3Diff_16u8u<C1>, {300, 0, 0}), 255);
  // 40000 read as a signed 16-bit number is -25536, which is clamped to 0.
  EXPECT_EQ(of(fixedRow3Diff_16u8u<C1>, {40000, 0, 0}), 0);
  // Doesn't wrap: -40000 would become 25536 and give 255.
  EXPECT_EQ(of(fixedRow3Diff_16u8u<C1>, {0, 0, 40000}), 0);
  // The sum of 60000 wraps to -5536 before it is clamped.
  EXPECT_EQ(of(fixedRow3Box_16s8u<C1>, {20000, 20000, 20000}), 0);
  EXPECT_EQ(of(fixedRow3Smooth_16s8u<C1>, {10000, 10000, 10000}), 0);
  // 60000 is clamped here, whereas the sums of the next passes wrap.
  EXPECT_EQ(of(fixedRow3Diff_16s, {30000, 0, -30000}), 32767);
  EXPECT_EQ(of(fixedRow3DiffRev_16s, {-30000, 0, 30000}), 32767);
  // 4 * 16384 = 65536 wraps to 0.
  EXPECT_EQ(of(fixedRow3Smooth_16s, {16384, 16384, 16384}), 0);
  // 10 * 4096 = 40960, less 65536, is -24576.
  EXPECT_EQ(of(fixedRow3Scharr_16s, {0, 4096, 0}), -24576);
  EXPECT_EQ(of(fixedRow3SecondDiff_16s, {0, -20000, 0}), -25536);
  // 14 * 32767 = 458738 is 14 less than 7 * 65536.
  EXPECT_EQ(of(fixedRows5Smooth_16s, {0, 32767, 32767, 32767, 0}), -14);
  EXPECT_EQ(of(fixedRows5Add_16s, {10000, 10000, 10000, 10000, 10000}), -15536);
  EXPECT_EQ(of(fixedRows5Add_16s8u<C1>, {7000, 7000, 7000, 7000, 7000}), 0);
  // 2500000000 wraps to a negative 32-bit number, and only then is it clamped to 16 bits.
  EXPECT_EQ(of(fixedRows5Add_32s16s<C1>, {500000000, 500000000, 500000000, 500000000, 500000000}), -32768);
  EXPECT_EQ(of(filterGauss5x5Final_8u<C1>, {65535, 65535, 65535, 65535, 65535}), 255);
}

// Whoever reads the columns of 16s must know by how much they are too high, and may read whole vectors of floats.
TEST(FixedFilter, ColumnsForOtherReaders) {
  // The true sum is -98304, so these columns are 3 * 32768 too high.
  EXPECT_EQ(of(fixedCol3Box_16s32s, {-32768, -32768, -32768}), 0);
  // With weights that add up to 4, the excess is 4 * 32768 = 0x20000.
  EXPECT_EQ(of(fixedCol3Smooth_16s32s, {0, 0, 0}), 0x20000);
  // In a difference the excess cancels out, and the sum of five rows below has none either.
  EXPECT_EQ(of(fixedCol3Diff_16s32s, {32767, 0, -32768}), -65535);
  EXPECT_EQ(of(fixedCol5Sum_16s32s, {-32768, -32768, -32768, -32768, -32768}), -163840);
  const std::vector<float> image(15, 1);
  std::vector<float> columns(9, 7);
  // Three rows of five floats, 20 bytes apart. The three elements that complete the second vector
  // become 0, and the ninth must stay 7.
  fixedCol3Box_32f(image.data(), columns.data(), 5, 20);
  EXPECT_EQ(columns, (std::vector<float>{3, 3, 3, 3, 3, 0, 0, 0, 7}));
}

// Infinity less infinity is NaN, so a running sum that subtracts the column it leaves would spoil
// the rest of the row. The sample in pixel 2 belongs to the windows that start at 0, 1 and 2; the
// others give 5 * 5 / 25 = 1.
TEST(FixedFilter, AnInfiniteSampleStaysInItsWindows) {
  std::vector<float> columns(4 * 12, 5), dst(4 * 8);
  columns[4 * 2] = INFINITY;
  filterBox5x5Row_32f<C4>(columns.data(), dst.data(), 4 * 8);
  for (int x = 0; x < 8; x++) EXPECT_EQ(dst[4 * x], x < 3 ? INFINITY : 1) << x;
}

TEST(FixedFilter, TouchesNothingWithoutNeed) {
  // With null pointers any access would crash, so a count of 0 or less has to return first.
  for (int32_t count : {0, -1}) {
    fixedCol3Box_32f(nullptr, nullptr, count, 0);
    fixedCol5Slide_16s32s(nullptr, nullptr, count, 0);
    fixedRow3Diff_16u8u<AC4>(nullptr, nullptr, count);
    filterSharpen3x3Row_16s<C3>(nullptr, nullptr, nullptr, count);
    filterLaplace5x5Pass_8u16s<C4>(nullptr, nullptr, nullptr, nullptr, count);
    filterGauss5x5Final_8u<C1>(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, count);
  }
  const int16_t one = 1, nine = 9;
  int16_t result;
  // Rows with a weight of 0 must not be read and may be null: -1 - 2 + 2 + 9 = 8.
  fixedRows5Diff_16s(&one, &one, nullptr, &one, &nine, &result, 1);
  EXPECT_EQ(result, 8);
  // Here the second and fourth rows have no weight: 1 - 2 + 9 = 8.
  fixedRows5SecondDiff_16s(&one, nullptr, &one, nullptr, &nine, &result, 1);
  EXPECT_EQ(result, 8);
}

}  // namespace qim::QIM_CLASS
