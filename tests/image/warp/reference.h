// Warps compared, pixel by pixel, with the formulas of their interpolations in doubles.
#pragma once
#include <math.h>

#include <algorithm>
#include <functional>

#include "image/warp/warp.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// A pixel's value at a point: the sum over its neighbours, each with its share along both axes.
template <class Sample>
double valueAt(Point at, ImageSize size, int interpolation, Sample sample) {
  struct Share {
    int from;
    double weight;
  };
  const auto shares = [interpolation](double x, int count) -> std::vector<Share> {
    x = std::clamp(x, 0.0, count - 1.0);
    const int below = int(x);
    if (interpolation == warpInterpNearest) return {{int(x + 0.5), 1}};
    if (interpolation == warpInterpLinear) {
      const int first = std::min(below, count - 2);
      return {{first, 1 - (x - first)}, {first + 1, x - first}};
    }
    std::vector<Share> four;
    for (int i = 0; i < 4; i++)
      if (interpolation == warpInterpCubic) {
        const int first = std::clamp(below - 1, 0, count - 4);
        double weight = 1;
        for (int k = 0; k < 4; k++)
          if (k != i) weight *= (x - first - k) / (i - k);
        four.push_back({first + i, weight});
      } else {
        const double d = fabs(x - (below - 1 + i));
        four.push_back({std::clamp(below - 1 + i, 0, count - 1),
                        d < 1 ? (1.5 * d - 2.5) * d * d + 1 : ((2.5 - 0.5 * d) * d - 4) * d + 2});
      }
    return four;
  };
  double sum = 0;
  for (const Share& down : shares(at.y, size.height))
    for (const Share& across : shares(at.x, size.width))
      sum += down.weight * across.weight * sample(across.from, down.from);
  return sum;
}

// How far a sample may be from the exact value, and be right.
template <class T>
double toleranceOf(int interpolation) {
  if (interpolation == warpInterpNearest) return 0;
  if (sizeof(T) == 8) return 1e-9;
  if (sizeof(T) == 4) return 1e-3;                                     // of a thousand
  if (sizeof(T) == 1 && interpolation == warpInterpCubic) return 1.5;  // places are rounded to 512ths of a pixel
  return 0.55;
}

template <class T, PixelLayout layout>
const PixelFormat& formatByCode() {
  constexpr int type = sizeof(T) == 1 ? 0 : sizeof(T) == 4 ? 1 : sizeof(T) == 2 ? 2 : 3;
  return warpAffineKernelTable[8 * type + layout];
}

// The map from destination to source of a rotation and a shift.
inline AffineCoeffs rotatedBack(double degrees, Point shift) {
  const bool exact = remainder(degrees, 90) == 0;
  const auto rounded = [exact](double x) { return exact ? floor(x + 0.5) : x; };
  const double c = rounded(cos(degrees * M_PI / 180)), s = rounded(sin(degrees * M_PI / 180));
  return {c, -s, s * shift.y - c * shift.x, s, c, -s * shift.x - c * shift.y};
}

struct Warp {
  ImageSize srcSize;
  ImageRect srcRegion;
  ImageSize dstSize;
  ImageRect dstRegion;
  AffineCoeffs toSource;
  int interpolation;
  Quadrangle within = {};  // another limit of the pixels that are read, when its corners run clockwise
};

// Lets call(WarpImages) warp images of noise. The pixels whose centres the source's region covers must have their
// values, and every other byte must be as before.
template <class T, PixelLayout layout>
void expectWarp(const Warp& warp, const Layout& where, const std::function<StatusCode(WarpImages)>& call) {
  using Format = PixelOf<T, layout>;
  using Samples = std::array<T, Format::bytes / sizeof(T)>;
  constexpr int planes = std::max(Format::planes, 1);
  std::vector<Image<Samples>> src, dst;
  src.reserve(planes);
  dst.reserve(planes);
  const void *srcPlane[4], *dstPlane[4];
  for (int k = 0; k < planes; k++) {
    src.emplace_back(warp.srcSize, where);
    dst.emplace_back(warp.dstSize, where);
    if (std::is_floating_point_v<T>)
      for (int y = 0; y < warp.srcSize.height; y++)
        for (int x = 0; x < warp.srcSize.width; x++) {
          Samples pixel;
          for (T& sample : pixel) sample = T(rand() % 64000 / 32.0 - 1000);
          src[k].set(x, y, pixel);
        }
    srcPlane[k] = src[k].template data<T>();
    dstPlane[k] = dst[k].template data<T>();
  }
  std::vector<Image<Samples>> before(dst);
  const auto image = [](const void** plane) { return planes == 1 ? const_cast<void*>(plane[0]) : plane; };
  ASSERT_EQ(call(WarpImages{image(srcPlane), warp.srcSize, src[0].step(), warp.srcRegion, image(dstPlane),
                            dst[0].step(), warp.dstRegion}),
            qimStsNoErr);

  ImageRect from = warp.srcRegion, to = warp.dstRegion;
  from.width = std::min(from.width, warp.srcSize.width - from.x);
  from.height = std::min(from.height, warp.srcSize.height - from.y);
  // Where the map itself is rounded, it leaves open which pixels lie on an edge.
  const double doubt = floor(warp.toSource.a00) == warp.toSource.a00 ? 0 : 1e-9;
  for (int y = to.y; y < to.y + to.height; y++)
    for (int x = to.x; x < to.x + to.width; x++) {
      const Point at = warp.toSource({double(x), double(y)});
      double toEdge = std::min(std::min(at.x - from.x, from.x + from.width - 1 - at.x),
                               std::min(at.y - from.y, from.y + from.height - 1 - at.y));
      for (int k = 0; k < 4 && warp.within.clockwise(); k++) {
        const Point edge = warp.within.vertex[(k + 1) % 4] - warp.within.vertex[k];
        toEdge = std::min(toEdge, cross(edge, at - warp.within.vertex[k]) / hypot(edge.x, edge.y));
      }
      if (toEdge < -doubt) continue;
      const bool between = warp.interpolation == warpInterpNearest &&
                           (fabs(at.x - floor(at.x) - 0.5) < 1e-6 || fabs(at.y - floor(at.y) - 0.5) < 1e-6);
      for (int k = 0; k < planes; k++) {
        const Samples actual = dst[k].get(x, y);
        Samples expected = before[k].get(x, y);
        if (toEdge < doubt && actual == expected) continue;
        for (int channel = 0; channel < Format::channels; channel++) {
          double value = valueAt(at, warp.srcSize, warp.interpolation,
                                 [&](int x, int y) { return double(src[k].get(x, y)[channel]); });
          if (std::is_integral_v<T>) value = std::clamp(value, 0.0, double(T(-1)));
          if (between) value = double(actual[channel]);
          ASSERT_NEAR(double(actual[channel]), value, toleranceOf<T>(warp.interpolation))
              << "column " << x << ", row " << y << ", channel " << channel << ", plane " << k << ", from " << at.x
              << ", " << at.y;
          expected[channel] = actual[channel];
        }
        before[k].set(x, y, expected);
      }
    }
  for (int k = 0; k < planes; k++) ASSERT_TRUE(same(dst[k], before[k]));
}

}  // namespace qim::QIM_CLASS
