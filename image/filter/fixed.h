// Filters whose kernel is fixed: Prewitt, Sobel, Scharr, second derivatives, Laplace, high-pass, sharpen, Gauss, mean.
//
// A filter is a chain of passes over rows, and a pass a weighted sum of neighbours. The tables below name them: what a
// pass does, with how many taps, from which elements to which. Passes that depend on the layout take it as an argument:
// fixedRow3Box_16s8u<C3>.
//
// Counts are elements, not pixels; with less than 1 nothing happens. Steps are in bytes. A source begins at the first
// tap of the first sum, the leftmost and topmost one. It may lie at any address, but not overlap the destination.
#pragma once
#include "core/vector.h"
#include "image/layout.h"

namespace qim::QIM_CLASS {

// Integers are added modulo 2^32.
template <class T>
using SumOf = std::conditional_t<std::is_same_v<T, float>, float, uint32_t>;

template <int... weights>
struct Weights {
  static constexpr int taps = sizeof...(weights), weight[] = {weights...};
  // The sum of tap(0), tap(1) …, each times its weight. A tap without weight isn't read.
  template <class Tap>
  static auto sum(Tap tap) {
    using Sum = SumOf<decltype(tap(0))>;
    Sum total = Sum(-0.f);  // unlike 0, it costs no addition
    for (int k = 0; k < taps; k++)
      if (weight[k]) total += weight[k] * Sum(tap(k));
    return total;
  }
};

// What a sum becomes: `finish` of the passes below. The type of the parameter decides how many of the sum's bits count.
// `bias` is by how much the sum is too large.
template <class D, int bias = 0>
inline D plain(SumOf<D> sum) {
  return D(sum - bias);
}
template <class D, class Sum = uint32_t, int bias = 0>
inline D clamped(Sum sum) {
  constexpr int32_t least = std::is_signed_v<D> ? -(1 << (8 * sizeof(D) - 1)) : 0;
  constexpr int32_t greatest = least + (1 << 8 * sizeof(D)) - 1;
  return D(min(max(int32_t(sum - bias), least), greatest));
}
// Rounded to nearest, halves to even.
template <class D, int divisor, class Sum = SumOf<D>, int bias = 0>
inline D divided(Sum sum) {
  if constexpr (std::is_same_v<D, float>) return sum * (1.f / divisor);
  else {
    constexpr Sum zero = Sum(-1) / 2 / divisor & -2;  // added to every quotient, so that none is negative
    sum += zero * divisor - bias;
    const Sum toEven = divisor % 2 ? 0 : sum / divisor % 2;
    return clamped<D, uint32_t, zero>(Sum(sum + (divisor - 1) / 2 + toEven) / divisor);
  }
}

// dst[i] = value(i). Alphas aren't touched: another thread may be filling them.
template <PixelLayout layout = C1, class D, class Value>
inline void setElements(D* dst, int64_t count, Value value) {
  if constexpr (layout == AC4) {
    constexpr int64_t length = 64;
    D block[length];
    for (int64_t start = 0; start < count; start += length) {
      const int64_t n = min(count - start, length);
      for (int64_t i = 0; i < n; i++) block[i] = value(start + i);
      for (int64_t i = 0; i < n; i += 4) memcpy(dst + start + i, block + i, 3 * sizeof(D));
    }
  } else {
#pragma GCC ivdep
    for (int64_t i = 0; i < count; i++) store<D>(dst + i, value(i));
  }
}

// The taps lie in one row, a pixel apart.
template <PixelLayout layout, class W, class S>
inline auto sumAlong(const S* first) {
  return W::sum([=](int k) { return load<S>(first + k * pixelLength[layout]); });
}
template <PixelLayout layout, class W, auto finish, class S, class D = decltype(finish(0))>
inline void passRow(const S* src, D* dst, int32_t count) {
  setElements<layout>(dst, count, [=](int64_t i) { return finish(sumAlong<layout, W>(src + i)); });
}

// The taps lie one below the other in an image.
template <class W, auto finish, class S, class D = decltype(finish(0))>
inline void passColumn(const S* src, D* dst, int32_t count, int32_t srcStep) {
  setElements(dst, count, [=](int64_t i) {
    const auto tap = [=](int k) { return load<S>(rowAt(src, k, srcStep) + i); };
    return finish(W::sum(tap));
  });
  if (std::is_same_v<D, float>)  // callers may read four at a time: the last four are filled up with zeros
    for (int64_t i = count; i > 0 && i % 4; i++) dst[i] = 0;
}

// The taps lie in five rows.
template <PixelLayout layout, class W, auto finish, class S, class D = decltype(finish(0))>
inline void passRows(const S* row0, const S* row1, const S* row2, const S* row3, const S* row4, D* dst, int32_t count) {
  setElements<layout>(dst, count, [=](int64_t i) {
    const S* const rows[] = {row0, row1, row2, row3, row4};
    return finish(W::sum([&](int k) { return load<S>(rows[k] + i); }));
  });
}

// One row of an image, weighted by each of the three different rows of a symmetric kernel of 5 x 5.
template <PixelLayout layout, class Outer, class Inner, class Centre, class S, class D>
inline void passThree(const S* src, D* outer, D* inner, D* centre, int32_t count) {
  constexpr PixelLayout buffered = layout == AC4 ? C4 : layout;
  passRow<buffered, Outer, plain<D>>(src, outer, count);
  passRow<buffered, Inner, plain<D>>(src, inner, count);
  passRow<buffered, Centre, plain<D>>(src, centre, count);
}

// A multiple of the sample in the middle of each window, less the whole window, given as the sums of its columns.
template <PixelLayout layout, int weight, class W, auto finish, class S, class Column, class D = decltype(finish(0))>
inline void passCentre(const S* centre, const Column* columns, D* dst, int32_t count) {
  setElements<layout>(dst, count, [=](int64_t i) {
    return finish(weight * SumOf<S>(load<S>(centre + i)) - sumAlong<layout, W>(columns + i));
  });
}

// Moves sums of five rows down by one row: src is the row that leaves them, and the one that enters lies five rows
// below. An infinite float spoils its column for good. Where there may be some, add all five rows afresh.
template <class S, class D>
inline void passSlide(const S* src, D* sums, int32_t count, int32_t srcStep) {
  setElements(sums, count, [=](int64_t i) {
    const SumOf<D> leaving = load<S>(src + i), entering = load<S>(rowAt(src, 5, srcStep) + i);
    return D(sums[i] - leaving + entering);
  });
}

// A difference along a row is left less right; one between rows, or reversed, is the other way round.
using Box3 = Weights<1, 1, 1>;
using Smooth3 = Weights<1, 2, 1>;
using Scharr3 = Weights<3, 10, 3>;
using Diff3 = Weights<1, 0, -1>;
using DiffRev3 = Weights<-1, 0, 1>;
using SecondDiff3 = Weights<1, -2, 1>;
using Box5 = Weights<1, 1, 1, 1, 1>;
using Smooth5 = Weights<1, 4, 6, 4, 1>;
using Diff5 = Weights<1, 2, 0, -2, -1>;
using DiffRev5 = Weights<-1, -2, 0, 2, 1>;
using SecondDiff5 = Weights<1, 0, -2, 0, 1>;

// Filters of 3 x 3 begin with the sums of columns: (src, dst, count, srcStep). Of 16s, each sample is counted 0x8000
// too high, so that no sum is negative; in differences that cancels out.
constexpr int lifted = 0x8000;
constexpr auto fixedCol3Box_8u16s = passColumn<Box3, plain<int16_t>, uint8_t>;
constexpr auto fixedCol3Box_8s16s = passColumn<Box3, plain<int16_t>, int8_t>;
constexpr auto fixedCol3Box_16s32s = passColumn<Box3, plain<int32_t, -3 * lifted>, int16_t>;
constexpr auto fixedCol3Box_32f = passColumn<Box3, plain<float>, float>;
constexpr auto fixedCol3Smooth_8u16s = passColumn<Smooth3, plain<int16_t>, uint8_t>;
constexpr auto fixedCol3Smooth_8s16s = passColumn<Smooth3, plain<int16_t>, int8_t>;
constexpr auto fixedCol3Smooth_16s32s = passColumn<Smooth3, plain<int32_t, -4 * lifted>, int16_t>;
constexpr auto fixedCol3Smooth_32f = passColumn<Smooth3, plain<float>, float>;
constexpr auto fixedCol3Scharr_8u16s = passColumn<Scharr3, plain<int16_t>, uint8_t>;
constexpr auto fixedCol3Scharr_8s16s = passColumn<Scharr3, plain<int16_t>, int8_t>;
constexpr auto fixedCol3Scharr_32f = passColumn<Scharr3, plain<float>, float>;
constexpr auto fixedCol3Diff_8u16s = passColumn<DiffRev3, plain<int16_t>, uint8_t>;
constexpr auto fixedCol3Diff_8s16s = passColumn<DiffRev3, plain<int16_t>, int8_t>;
constexpr auto fixedCol3Diff_16s32s = passColumn<DiffRev3, plain<int32_t>, int16_t>;
constexpr auto fixedCol3Diff_32f = passColumn<DiffRev3, plain<float>, float>;
constexpr auto fixedCol3SecondDiff_8u16s = passColumn<SecondDiff3, plain<int16_t>, uint8_t>;
constexpr auto fixedCol3SecondDiff_8s16s = passColumn<SecondDiff3, plain<int16_t>, int8_t>;
constexpr auto fixedCol3SecondDiff_32f = passColumn<SecondDiff3, plain<float>, float>;

// Derivatives of 3 x 3 end with a pass along these sums: (columns, dst, count).
//
// Differences beyond 32767, which no sums of 8-bit samples have, count as negative.
inline uint8_t positive(int32_t difference) { return clamped<uint8_t, int16_t>(int16_t(max(difference, 0))); }
template <PixelLayout layout>
constexpr auto fixedRow3Diff_16u8u = passRow<layout, Diff3, positive, uint16_t>;
template <PixelLayout layout>
constexpr auto fixedRow3Diff_32s16s = passRow<layout, Diff3, clamped<int16_t>, int32_t>;
template <PixelLayout layout>
constexpr auto fixedRow3Diff_32f = passRow<layout, Diff3, plain<float>, float>;
template <PixelLayout layout>
constexpr auto fixedRow3Box_16s8u = passRow<layout, Box3, clamped<uint8_t, int16_t>, int16_t>;
template <PixelLayout layout>
constexpr auto fixedRow3Box_32s16s = passRow<layout, Box3, clamped<int16_t>, int32_t>;
template <PixelLayout layout>
constexpr auto fixedRow3Box_32f = passRow<layout, Box3, plain<float>, float>;
template <PixelLayout layout>
constexpr auto fixedRow3Smooth_16s8u = passRow<layout, Smooth3, clamped<uint8_t, int16_t>, int16_t>;
template <PixelLayout layout>
constexpr auto fixedRow3Smooth_32s16s = passRow<layout, Smooth3, clamped<int16_t>, int32_t>;
template <PixelLayout layout>
constexpr auto fixedRow3Smooth_32f = passRow<layout, Smooth3, plain<float>, float>;
constexpr auto fixedRow3Diff_16s = passRow<C1, Diff3, clamped<int16_t>, int16_t>;
constexpr auto fixedRow3DiffRev_16s = passRow<C1, DiffRev3, clamped<int16_t>, int16_t>;
constexpr auto fixedRow3DiffRev_32f = passRow<C1, DiffRev3, plain<float>, float>;
constexpr auto fixedRow3Smooth_16s = passRow<C1, Smooth3, plain<int16_t>, int16_t>;
constexpr auto fixedRow3Scharr_16s = passRow<C1, Scharr3, plain<int16_t>, int16_t>;
constexpr auto fixedRow3Scharr_32f = passRow<C1, Scharr3, plain<float>, float>;
constexpr auto fixedRow3SecondDiff_16s = passRow<C1, SecondDiff3, plain<int16_t>, int16_t>;
constexpr auto fixedRow3SecondDiff_32f = passRow<C1, SecondDiff3, plain<float>, float>;

// Gauss after smooth columns, and the mean after box columns, end in the same way: (columns, dst, count).
template <PixelLayout layout>
constexpr auto filterGauss3x3Row_8u = passRow<layout, Smooth3, divided<uint8_t, 16, uint16_t>, int16_t>;
template <PixelLayout layout>
constexpr auto filterGauss3x3Row_16s = passRow<layout, Smooth3, divided<int16_t, 16, uint32_t, 16 * lifted>, int32_t>;
template <PixelLayout layout>
constexpr auto filterGauss3x3Row_32f = passRow<layout, Smooth3, divided<float, 16>, float>;
template <PixelLayout layout>
constexpr auto filterBox3x3Row_8u = passRow<layout, Box3, divided<uint8_t, 9, uint16_t>, int16_t>;
template <PixelLayout layout>
constexpr auto filterBox3x3Row_16s = passRow<layout, Box3, divided<int16_t, 9, uint32_t, 9 * lifted>, int32_t>;
template <PixelLayout layout>
constexpr auto filterBox3x3Row_32f = passRow<layout, Box3, divided<float, 9>, float>;

// High-pass and sharpen, after box columns, take the row in the middle too: (centre, columns, dst, count).
template <PixelLayout layout>
constexpr auto filterHipass3x3Row_8u = passCentre<layout, 9, Box3, clamped<uint8_t, int16_t>, uint8_t, int16_t>;
template <PixelLayout layout>
constexpr auto filterHipass3x3Row_16s =
    passCentre<layout, 9, Box3, clamped<int16_t, uint32_t, -9 * lifted>, int16_t, int32_t>;
template <PixelLayout layout>
constexpr auto filterHipass3x3Row_32f = passCentre<layout, 9, Box3, plain<float>, float, float>;
template <PixelLayout layout>
constexpr auto filterHipass3x3Row_8u16s = passCentre<layout, 9, Box3, plain<int16_t>, uint8_t, int16_t>;
template <PixelLayout layout>
constexpr auto filterHipass3x3Row_8s16s = passCentre<layout, 9, Box3, plain<int16_t>, int8_t, int16_t>;
template <PixelLayout layout>
constexpr auto filterSharpen3x3Row_8u = passCentre<layout, 17, Box3, divided<uint8_t, 8, uint16_t>, uint8_t, int16_t>;
template <PixelLayout layout>
constexpr auto filterSharpen3x3Row_16s =
    passCentre<layout, 17, Box3, divided<int16_t, 8, uint32_t, -9 * lifted>, int16_t, int32_t>;
template <PixelLayout layout>
constexpr auto filterSharpen3x3Row_32f = passCentre<layout, 17, Box3, divided<float, 8>, float, float>;

// Mean and high-pass of 5 x 5 are made like those of 3 x 3. Their columns can also be moved down, from row to row:
// (src, sums, count, srcStep).
constexpr auto fixedCol5Sum_8u16s = passColumn<Box5, plain<uint16_t>, uint8_t>;
constexpr auto fixedCol5Sum_16s32s = passColumn<Box5, plain<int32_t>, int16_t>;
constexpr auto fixedCol5Sum_32f = passColumn<Box5, plain<float>, float>;
constexpr auto fixedCol5Slide_8u16s = passSlide<uint8_t, uint16_t>;
constexpr auto fixedCol5Slide_16s32s = passSlide<int16_t, int32_t>;
constexpr auto fixedCol5Slide_32f = passSlide<float, float>;
template <PixelLayout layout>
constexpr auto filterBox5x5Row_8u = passRow<layout, Box5, divided<uint8_t, 25, uint16_t>, uint16_t>;
template <PixelLayout layout>
constexpr auto filterBox5x5Row_16s = passRow<layout, Box5, divided<int16_t, 25>, int32_t>;
template <PixelLayout layout>
constexpr auto filterBox5x5Row_32f = passRow<layout, Box5, divided<float, 25>, float>;
template <PixelLayout layout>
constexpr auto filterHipass5x5Row_8u = passCentre<layout, 25, Box5, clamped<uint8_t, int16_t>, uint8_t, uint16_t>;
template <PixelLayout layout>
constexpr auto filterHipass5x5Row_16s = passCentre<layout, 25, Box5, clamped<int16_t>, int16_t, int32_t>;
template <PixelLayout layout>
constexpr auto filterHipass5x5Row_32f = passCentre<layout, 25, Box5, plain<float>, float, float>;

// Derivatives of 5 x 5 begin with the rows: (src, dst, count).
constexpr auto fixedRow5Diff_8u16s = passRow<C1, Diff5, plain<int16_t>, uint8_t>;
constexpr auto fixedRow5Diff_8s16s = passRow<C1, Diff5, plain<int16_t>, int8_t>;
constexpr auto fixedRow5Diff_32f = passRow<C1, Diff5, plain<float>, float>;
constexpr auto fixedRow5Smooth_8u16s = passRow<C1, Smooth5, plain<int16_t>, uint8_t>;
constexpr auto fixedRow5Smooth_8s16s = passRow<C1, Smooth5, plain<int16_t>, int8_t>;
constexpr auto fixedRow5Smooth_32f = passRow<C1, Smooth5, plain<float>, float>;
constexpr auto fixedRow5SecondDiff_8u16s = passRow<C1, SecondDiff5, plain<int16_t>, uint8_t>;
constexpr auto fixedRow5SecondDiff_8s16s = passRow<C1, SecondDiff5, plain<int16_t>, int8_t>;
constexpr auto fixedRow5SecondDiff_32f = passRow<C1, SecondDiff5, plain<float>, float>;

// Derivatives of 5 x 5 end with the sum of five such rows, from top to bottom: (row0, row1, row2, row3, row4, dst,
// count).
constexpr auto fixedRows5Smooth_16s = passRows<C1, Smooth5, plain<int16_t>, int16_t>;
constexpr auto fixedRows5Smooth_32f = passRows<C1, Smooth5, plain<float>, float>;
constexpr auto fixedRows5Diff_16s = passRows<C1, DiffRev5, plain<int16_t>, int16_t>;
constexpr auto fixedRows5Diff_32f = passRows<C1, DiffRev5, plain<float>, float>;
constexpr auto fixedRows5SecondDiff_16s = passRows<C1, SecondDiff5, plain<int16_t>, int16_t>;
constexpr auto fixedRows5SecondDiff_32f = passRows<C1, SecondDiff5, plain<float>, float>;

// Laplace and Gauss of 5 x 5 weigh each row in three ways: (src, outer, inner, centre, count).
using Laplace0 = Weights<-1, -3, -4, -3, -1>;
using Laplace1 = Weights<-3, 0, 6, 0, -3>;
using Laplace2 = Weights<-4, 6, 20, 6, -4>;
template <PixelLayout layout>
constexpr auto filterLaplace5x5Pass_8u16s = passThree<layout, Laplace0, Laplace1, Laplace2, uint8_t, int16_t>;
constexpr auto filterLaplace5x5Pass_8s16s = passThree<C1, Laplace0, Laplace1, Laplace2, int8_t, int16_t>;
template <PixelLayout layout>
constexpr auto filterLaplace5x5Pass_16s32s = passThree<layout, Laplace0, Laplace1, Laplace2, int16_t, int32_t>;
template <PixelLayout layout>
constexpr auto filterLaplace5x5Pass_32f = passThree<layout, Laplace0, Laplace1, Laplace2, float, float>;
using Gauss0 = Weights<2, 7, 12, 7, 2>;
using Gauss1 = Weights<7, 31, 52, 31, 7>;
using Gauss2 = Weights<12, 52, 127, 52, 12>;
template <PixelLayout layout>
constexpr auto filterGauss5x5Pass_8u = passThree<layout, Gauss0, Gauss1, Gauss2, uint8_t, uint16_t>;
template <PixelLayout layout>
constexpr auto filterGauss5x5Pass_16s = passThree<layout, Gauss0, Gauss1, Gauss2, int16_t, int32_t>;
template <PixelLayout layout>
constexpr auto filterGauss5x5Pass_32f = passThree<layout, Gauss0, Gauss1, Gauss2, float, float>;

// Laplace and Gauss of 5 x 5 end with a sum of five rows, too: the first row's outer, the second's inner, the third's
// centre, the fourth's inner and the fifth's outer.
constexpr auto fixedRows5Add_16s = passRows<C1, Box5, plain<int16_t>, int16_t>;
template <PixelLayout layout>
constexpr auto fixedRows5Add_16s8u = passRows<layout, Box5, clamped<uint8_t, int16_t>, int16_t>;
template <PixelLayout layout>
constexpr auto fixedRows5Add_32s16s = passRows<layout, Box5, clamped<int16_t>, int32_t>;
template <PixelLayout layout>
constexpr auto fixedRows5Add_32f = passRows<layout, Box5, plain<float>, float>;
template <PixelLayout layout>
constexpr auto filterGauss5x5Final_8u = passRows<layout, Box5, divided<uint8_t, 571>, uint16_t>;
template <PixelLayout layout>
constexpr auto filterGauss5x5Final_16s = passRows<layout, Box5, divided<int16_t, 571>, int32_t>;
template <PixelLayout layout>
constexpr auto filterGauss5x5Final_32f = passRows<layout, Box5, divided<float, 571>, float>;

// Whole images of 16u: (src, srcStep, dst, dstStep, width, height). Half a window of pixels around the source is read,
// too.
//
// filter(src, dst, count) makes a strip of a row, so short that the sums of its columns stay in the first cache.
constexpr int stripLength = 512;
template <PixelLayout layout, int taps, class Filter>
inline void forEachStrip(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, int32_t width,
                         int32_t height, Filter filter) {
  constexpr int border = taps / 2;
  const int64_t count = int64_t(width) * pixelLength[layout];
  for (int64_t y = 0; y < height; y++)
    for (int64_t i = 0; i < count; i += stripLength)
      filter(rowAt(src - border * pixelLength[layout], y - border, srcStep) + i, rowAt(dst, y, dstStep) + i,
             int32_t(min<int64_t>(count - i, stripLength)));
}

template <PixelLayout layout, class W, int divisor>
inline void filterImage(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, int32_t width,
                        int32_t height) {
  constexpr int more = (W::taps - 1) * pixelLength[layout];
  forEachStrip<layout, W::taps>(src, srcStep, dst, dstStep, width, height, [=](auto* src, auto* dst, int32_t count) {
    uint32_t columns[stripLength + more];
    passColumn<W, plain<uint32_t>>(src, columns, count + more, srcStep);
    passRow<layout, W, divided<uint16_t, divisor>>(columns, dst, count);
  });
}
template <PixelLayout layout>
constexpr auto filterBox3x3Image_16u = filterImage<layout, Box3, 9>;
template <PixelLayout layout>
constexpr auto filterBox5x5Image_16u = filterImage<layout, Box5, 25>;
template <PixelLayout layout>
constexpr auto filterGauss3x3Image_16u = filterImage<layout, Smooth3, 16>;

template <PixelLayout layout>
inline void filterGauss5x5Image_16u(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, int32_t width,
                                    int32_t height) {
  constexpr int pixel = pixelLength[layout], more = 4 * pixel;
  forEachStrip<layout, 5>(src, srcStep, dst, dstStep, width, height, [=](auto* src, auto* dst, int32_t count) {
    uint32_t outer[stripLength + more], inner[stripLength + more], centre[stripLength + more];
    passColumn<Gauss0, plain<uint32_t>>(src, outer, count + more, srcStep);
    passColumn<Gauss1, plain<uint32_t>>(src, inner, count + more, srcStep);
    passColumn<Gauss2, plain<uint32_t>>(src, centre, count + more, srcStep);
    passRows<layout, Box5, divided<uint16_t, 571>>(outer, inner + pixel, centre + 2 * pixel, inner + 3 * pixel,
                                                   outer + 4 * pixel, dst, count);
  });
}

}  // namespace qim::QIM_CLASS
