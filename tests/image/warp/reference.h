// Warps compared with the formulas of their interpolations, in doubles.
#pragma once
#include <math.h>

#include "image/warp/warp.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// The value at a point: the sum over its neighbours, each with its share along both axes.
template <class Sample>
double valueAt(Point at, ImageSize size, int interpolation, Sample sample) {
  struct Share {
    int from;
    double weight;
  };
  const auto shares = [&](double x, int count) {
    const int below = int(floor(x));
    std::vector<Share> all;
    if (interpolation == warpInterpNearest) all.push_back({int(floor(x + 0.5)), 1});
    if (interpolation == warpInterpLinear) {
      const int first = std::min(below, count - 2);
      all = {{first, 1 - (x - first)}, {first + 1, x - first}};
    }
    if (interpolation == warpInterpCubic) {
      const int first = std::clamp(below - 1, 0, count - 4);
      for (int i = 0; i < 4; i++) {
        double weight = 1;
        for (int k = 0; k < 4; k++)
          if (k != i) weight *= (x - first - k) / (i - k);
        all.push_back({first + i, weight});
      }
    }
    if (interpolation == warpInterpCatmullRom)
      for (int i = below - 1; i <= below + 2; i++) {
        const double d = fabs(x - i);
        all.push_back({std::clamp(i, 0, count - 1), d < 1 ? (1.5 * d - 2.5) * d * d + 1 : ((2.5 - 0.5 * d) * d - 4) * d + 2});
      }
    return all;
  };
  const auto inside = [](double x, int count) { return std::clamp(x, 0.0, count - 1.0); };
  double sum = 0;
  for (const Share& down : shares(inside(at.y, size.height), size.height))
    for (const Share& across : shares(inside(at.x, size.width), size.width))
      sum += down.weight * across.weight * sample(across.from, down.from);
  return sum;
}

// How far a sample may be from the exact value.
template <class T>
double toleranceOf(int interpolation) {
  if (interpolation == warpInterpNearest) return 0;
  if (sizeof(T) == 8) return 1e-9;
  if (sizeof(T) == 4) return 1e-3;                                   // of 1000
  if (sizeof(T) == 2) return 0.52;                                   // rounded to nearest
  return interpolation == warpInterpCubic ? 1.5 : 0.55;  // places are rounded to 512ths of a pixel
}

// Samples of a sensible size.
template <class T, size_t n>
void fill(Image<std::array<T, n>>& image, ImageSize size) {
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) {
      std::array<T, n> pixel;
      for (T& sample : pixel) sample = std::is_integral_v<T> ? T(rand()) : T(rand() % 65536 / 32.0 - 1000);
      image.set(x, y, pixel);
    }
}

template <class T, Layout layout>
struct Planes {
  static constexpr int count = layout == P3 ? 3 : layout == P4 ? 4 : 1;
  using Image = qim::QIM_CLASS::Image<std::array<T, Pixel<T, layout>::bytes / sizeof(T)>>;
  std::vector<Image> images;
  std::vector<T*> pointers;

  Planes(ImageSize size, Layout_ where);
};

}  // namespace qim::QIM_CLASS
