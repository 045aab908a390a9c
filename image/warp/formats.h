// What can be done with the pixels of each type and layout.
#pragma once
#include "image/warp/right_angles.h"
#include "image/warp/smooth_edge.h"

namespace qim::QIM_CLASS {

// Pixels side by side in the destination: where the first lies in the source, and how far on each next one does.
struct WarpRun {
  uint8_t* dst;
  int64_t count;
  Point at, step;
};
using WarpAffineKernel = void (*)(const WarpSource& src, const WarpRun& run);

template <class T, PixelLayout layout, WarpInterpolation how>
void warpPixels(const WarpSource& src, const WarpRun& run) {
  for (int64_t i = 0; i < run.count; i++) {
    const Point at = {mulAdd(double(i), run.step.x, run.at.x), mulAdd(double(i), run.step.y, run.at.y)};
    warpPixel<T, layout, how>(src, at, run.dst + i * PixelOf<T, layout>::bytes);
  }
}

struct PixelFormat {
  int planes;                // 0 when the channels of a pixel lie together
  int pixelBytes, channels;  // in each plane; channels are those written
  WarpAffineKernel warp[4];  // by WarpInterpolation
  TurnSamples transpose, reverse;
  BlendSamples blend;
};
template <class T, PixelLayout layout>
constexpr PixelFormat formatOf = {
    layout == P3   ? 3
    : layout == P4 ? 4
                   : 0,
    PixelOf<T, layout>::bytes,
    PixelOf<T, layout>::channels,
    {warpPixels<T, layout, Nearest>, warpPixels<T, layout, Linear>, warpPixels<T, layout, Cubic>,
     warpPixels<T, layout, CatmullRom>},
    transposeSamples<T, layout>,
    reverseSamples<T, layout>,
    blendSamples<T>,
};

// All of them: a channel code is 8 times the type, and the layout. The exports name theirs, so that the library
// holds no others.
struct WarpAffineKernelTable {
  PixelFormat format[4][6];
  constexpr const PixelFormat& operator[](int code) const { return format[code >> 3][code & 7]; }
};
#define QIM_FORMATS(T) \
  { formatOf<T, C1>, formatOf<T, C3>, formatOf<T, AC4>, formatOf<T, P3>, formatOf<T, C4>, formatOf<T, P4> }
constexpr WarpAffineKernelTable warpAffineKernelTable = {
    {QIM_FORMATS(uint8_t), QIM_FORMATS(float), QIM_FORMATS(uint16_t), QIM_FORMATS(double)}};
#undef QIM_FORMATS

}  // namespace qim::QIM_CLASS
