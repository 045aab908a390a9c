// The value of an image at any point, pixel by pixel: of every type and layout, by every interpolation.
#pragma once
#include "image/layout.h"
#include "image/warp/affine.h"

namespace qim::QIM_CLASS {

// Interpolations as indices of a table. Callers' numbers for them are 1, 2, 4 and 6: see QimiWarpInterpolation.
enum WarpInterpolation { Nearest, Linear, Cubic, CatmullRom };

template <class T, PixelLayout layout>
struct PixelOf {
  static constexpr int planes = layout == P3 ? 3 : layout == P4 ? 4 : 1;
  static constexpr int channels = layout == AC4 ? 3 : pixelLength[layout];  // in each plane, without AC4's alpha
  static constexpr int bytes = pixelLength[layout] * sizeof(T);             // from one pixel to the next, in each plane
};

// The image that is read, or one of its planes.
struct WarpSource {
  const uint8_t* pixels;  // column 0 of row 0
  ptrdiff_t step;
  int64_t lastX, lastY;  // its last column and row
};

// The type of the weights that an interpolation gives to pixels: floating-point numbers, or integers where `fixedOne`
// stands for 1.
constexpr int32_t fixedOne = 16384;
template <class T, PixelLayout layout, WarpInterpolation how>
using WeightOf = std::conditional_t<
    sizeof(T) == 8, double,
    std::conditional_t<sizeof(T) == 1 && (how == Cubic || (how == Linear && layout != C1)), int32_t, float>>;

// The weights of four pixels in a row for the cubic through them, at a place that lies t to the right of the second
// pixel: from 0 to 1, and from -1 to 2 at an image's borders. V is a Real or a vector of them.
template <class Real, class V>
QIM_INLINE inline void lagrangeWeights(V t, V (&weight)[4]) {
  const V square = t * t, half = t * Real(0.5), sixth = t * Real(1.0 / 6);
  weight[0] = mulAdd(Real(0.5) - sixth, square, t * Real(-1.0 / 3));
  weight[1] = (half - Real(1)) * (square - Real(1));
  weight[2] = mulAdd(half, t - square, t);
  weight[3] = (square - Real(1)) * sixth;
}
// The same for the cubic whose slope at each pixel is that of the line between the pixel's neighbours.
template <class Real, class V>
QIM_INLINE inline void catmullRomWeights(V t, V (&weight)[4]) {
  const V half = t * Real(0.5), square = t * half, part = square - half;
  weight[3] = part * t;
  weight[0] = part - weight[3];
  weight[1] = mulAdd(t * Real(3) - Real(5), square, V{} + Real(1));
  weight[2] = mulAdd(Real(4) - t * Real(3), square, half);
}

// lagrangeWeights in integers, for every 512th of a pixel from the first pixel (entry 0) to the fourth.
struct LagrangeTable {
  static constexpr int perPixel = 512, count = 3 * perPixel + 1;
  int16_t at[count][4];
};
constexpr LagrangeTable makeLagrangeTable() {
  LagrangeTable weights = {};
  constexpr int64_t n = LagrangeTable::perPixel;
  const auto divide = [](int64_t a, int64_t b) { return int16_t((2 * a + (a < 0 ? -b : b)) / (2 * b)); };  // to nearest
  for (int64_t k = 0; k <= 3 * n; k++) {
    const int64_t outer = divide((n - k) * (k - 2 * n) * (k - 3 * n) * fixedOne, 6 * n * n * n);
    const int64_t inner = divide(k * (k - 2 * n) * (k - 3 * n) * fixedOne, 2 * n * n * n);
    weights.at[k][0] = weights.at[3 * n - k][3] = int16_t(outer);
    weights.at[k][1] = weights.at[3 * n - k][2] = int16_t(inner);
  }
  return weights;
}
constexpr LagrangeTable lagrangeTable = makeLagrangeTable();

// The pixels of a row or column that a value is made of, and their weights.
template <int n, class Weight>
struct Taps {
  static constexpr int count = n;
  int64_t at[n];
  Weight weight[n];
};

// The taps at a position in rows or columns 0 to `last`. Positions beyond them count as the nearest of them. There must
// be as many pixels as taps, but for CatmullRom, which repeats the first and the last.
template <WarpInterpolation how, class Weight>
inline auto tapsAt(double position, int64_t last) {
  constexpr bool fixed = std::is_integral_v<Weight>;
  position = max(min(position, double(last)), 0.0);
  if constexpr (how == Nearest) {
    return Taps<1, Weight>{{int64_t(position + 0.5)}, {1}};
  } else if constexpr (how == Linear) {
    const int64_t first = min(int64_t(position), last - 1);
    Weight part;
    if constexpr (fixed) part = Weight(lrint((position - double(first)) * fixedOne));
    else part = Weight(position - double(first));
    return Taps<2, Weight>{{first, first + 1}, {(fixed ? fixedOne : 1) - part, part}};
  } else if constexpr (how == Cubic) {
    const int64_t first = max(min(int64_t(position) - 1, last - 3), int64_t(0));
    Taps<4, Weight> taps = {{first, first + 1, first + 2, first + 3}, {}};
    const double part = position - double(first);
    if constexpr (fixed)
      for (int i = 0; i < 4; i++) taps.weight[i] = lagrangeTable.at[lrint(part * LagrangeTable::perPixel)][i];
    else lagrangeWeights<Weight>(Weight(part - 1), taps.weight);
    return taps;
  } else {
    const int64_t second = int64_t(position);
    Taps<4, Weight> taps;
    for (int i = 0; i < 4; i++) taps.at[i] = max(min(second + i - 1, last), int64_t(0));
    catmullRomWeights<Weight>(Weight(position - double(second)), taps.weight);
    return taps;
  }
}

// A sum of weighted samples, rounded to a sample. Halves go up or to even.
template <class T, class Weight>
inline T warpedSample(Weight sum, bool halvesUp) {
  constexpr Weight most = Weight(T(-1));
  if constexpr (std::is_floating_point_v<T>) return sum;
  else if constexpr (std::is_integral_v<Weight>) return T(max(min((sum + (1 << 19)) >> 20, most), 0));
  else {
    sum = max(min(sum, most), Weight(0));
    return T(halvesUp ? int32_t(sum + Weight(0.5)) : int32_t(lrintf(sum)));
  }
}

// Writes the pixel at a point of the source to dst.
template <class T, PixelLayout layout, WarpInterpolation how>
inline void warpPixel(const WarpSource& src, Point at, uint8_t* dst) {
  using Weight = WeightOf<T, layout, how>;
  using P = PixelOf<T, layout>;
  const auto across = tapsAt<how, Weight>(at.x, src.lastX), down = tapsAt<how, Weight>(at.y, src.lastY);
  if constexpr (how == Nearest) {
    memcpy(dst, src.pixels + down.at[0] * src.step + across.at[0] * P::bytes, P::channels * sizeof(T));
    return;
  }
  constexpr int n = decltype(across)::count;
  const bool tapsRepeat = across.at[n - 1] - across.at[0] != n - 1 || down.at[n - 1] - down.at[0] != n - 1;
  // CatmullRom rounds halves to even, but up where taps are repeated, and always up in k3. Linear rounds bytes up.
  const bool halvesUp = how == CatmullRom ? tapsRepeat || level == SSE3 : how == Linear && sizeof(T) == 1;
  for (int channel = 0; channel < P::channels; channel++) {
    Weight sum = 0;
    for (int j = 0; j < n; j++) {
      const uint8_t* const row = src.pixels + down.at[j] * src.step + channel * sizeof(T);
      Weight part = 0;
      for (int i = 0; i < n; i++) part += across.weight[i] * Weight(load<T>(row + across.at[i] * P::bytes));
      if constexpr (std::is_integral_v<Weight>) part >>= 8;  // keeps 6 bits after the point: the next weight adds 14
      sum += part * down.weight[j];
    }
    store(dst + channel * sizeof(T), warpedSample<T>(sum, halvesUp));
  }
}

}  // namespace qim::QIM_CLASS
