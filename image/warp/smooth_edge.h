// The staircase along slanted borders of a warped image, softened.
#pragma once
#include "image/warp/affine.h"

namespace qim::QIM_CLASS {

// Mixes samples with others, by weights whose sum is 1; halves away from zero.
using BlendSamples = void (*)(uint8_t* samples, double share, const uint8_t* others, double otherShare, int count);
template <class T>
void blendSamples(uint8_t* samples, double share, const uint8_t* others, double otherShare, int count) {
  for (int i = 0; i < count; i++, samples += sizeof(T), others += sizeof(T)) {
    double sum = mulAdd(double(load<T>(samples)), share, double(load<T>(others)) * otherShare);
    if constexpr (std::is_integral_v<T>) sum += sum > 0 ? 0.5 : -0.5;
    store(samples, T(sum));
  }
}

// Where an edge crosses a row or column between two pixels, of which the outer one wasn't written, that one takes
// its share of the inner: call blend(outer, its share, inner, its share). Edges are walked along the direction in
// which they are longer.
template <class Blend>
inline void forEachCrossing(const Quadrangle& q, bool clockwise, const PixelBounds& region, Blend blend) {
  for (int k = 0; k < 4; k++) {
    const Point from = q.vertex[k], to = q.vertex[(k + 1) % 4], way = to - from;
    if (way.x == 0 || way.y == 0) continue;
    const bool down = fabs(way.y) > fabs(way.x);  // row by row
    const double start = down ? from.y : from.x, end = down ? to.y : to.x, origin = down ? from.x : from.y;
    const double slope = down ? way.x / way.y : way.y / way.x;
    const PixelBounds& r = region;
    const double first = max(ceil(min(start, end)), double(down ? r.yMin : r.xMin));
    const double last = min(floor(max(start, end)), double(down ? r.yMax : r.xMax));
    const double least = double(down ? r.xMin : r.yMin), greatest = double(down ? r.xMax : r.yMax);
    const bool innerIsLess = (end > start) == (clockwise == down);
    for (double i = first; i <= last; i++) {
      const double crossing = mulAdd(i - start, slope, origin), less = floor(crossing), more = ceil(crossing);
      if (less == more || !(less >= least && more <= greatest)) continue;
      const double inner = innerIsLess ? less : more, outer = innerIsLess ? more : less;
      const auto pixel = [=](double at) { return down ? Point{at, i} : Point{i, at}; };
      blend(pixel(outer), fabs(crossing - outer), pixel(inner), fabs(crossing - inner));
    }
  }
}

}  // namespace qim::QIM_CLASS
