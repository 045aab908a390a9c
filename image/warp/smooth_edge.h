// Smooth edges: the steps that slanted edges of a warped image show are filled with mixed pixels.
#pragma once
#include "image/warp/affine.h"

namespace qim::QIM_CLASS {

// Sets samples to themselves * share + others * otherShare. The shares add up to 1; integers are rounded to the
// nearest, halves away from zero.
using BlendSamples = void (*)(uint8_t* samples, double share, const uint8_t* others, double otherShare, int count);
template <class T>
void blendSamples(uint8_t* samples, double share, const uint8_t* others, double otherShare, int count) {
  for (int i = 0; i < count; i++, samples += sizeof(T), others += sizeof(T)) {
    double sum = mulAdd(double(load<T>(samples)), share, double(load<T>(others)) * otherShare);
    if constexpr (std::is_integral_v<T>) sum += sum > 0 ? 0.5 : -0.5;
    store(samples, T(sum));
  }
}

// Calls blend(outer, its share, inner, its share) wherever a slanted edge passes between the centres of two pixels of
// the region: the inner one lies in the quadrangle, the outer one doesn't and is to take its share of the inner. Edges
// that are higher than wide are followed row by row, all others, also those at 45 degrees, column by column.
template <class Blend>
inline void forEachCrossing(const Quadrangle& q, bool clockwise, const PixelBounds& region, Blend blend) {
  for (int k = 0; k < 4; k++) {
    const Point from = q.vertex[k], to = q.vertex[(k + 1) % 4], way = to - from;
    const double width = fabs(way.x), height = fabs(way.y);
    constexpr double rounding = 1e-9;  // without it, the last bits would decide at 45 degrees and right angles
    if (min(width, height) <= max(width, height) * rounding) continue;  // level and upright edges have no steps
    const bool byRows = height > width * (1 + rounding);
    const double start = byRows ? from.y : from.x, end = byRows ? to.y : to.x, origin = byRows ? from.x : from.y;
    const double slope = byRows ? way.x / way.y : way.y / way.x;
    const double first = max(ceil(min(start, end) - onCentre), double(byRows ? region.yMin : region.xMin));
    const double last = min(floor(max(start, end) + onCentre), double(byRows ? region.yMax : region.xMax));
    const double least = double(byRows ? region.xMin : region.yMin);
    const double greatest = double(byRows ? region.xMax : region.yMax);
    const bool innerIsLess = (end > start) == (clockwise == byRows);
    for (double i = first; i <= last; i++) {
      const double crossing = mulAdd(i - start, slope, origin);
      const double less = floor(crossing + onCentre), more = ceil(crossing - onCentre);
      if (less >= more || !(less >= least && more <= greatest)) continue;
      const double inner = innerIsLess ? less : more, outer = innerIsLess ? more : less;
      const auto pixel = [=](double at) { return byRows ? Point{at, i} : Point{i, at}; };
      blend(pixel(outer), fabs(crossing - outer), pixel(inner), fabs(crossing - inner));
    }
  }
}

}  // namespace qim::QIM_CLASS
