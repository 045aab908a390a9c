// Smooth edges: the steps that slanted edges of a warped image show are filled with mixed pixels.
#pragma once
#include "image/warp/affine.h"

namespace qim::QIM_CLASS {

// Each sample keeps its share, from 0 to 1, and takes the rest from the other. Integers are rounded, halves up.
using BlendSamples = void (*)(uint8_t* samples, double share, const uint8_t* others, int count);
template <class T>
void blendSamples(uint8_t* samples, double share, const uint8_t* others, int count) {
  for (int i = 0; i < count; i++, samples += sizeof(T), others += sizeof(T)) {
    const double sum = mulAdd(double(load<T>(samples)), share, double(load<T>(others)) * (1 - share));
    store(samples, T(std::is_integral_v<T> ? sum + 0.5 : sum));
  }
}

// Calls blend(outer, share, inner) wherever a slanted edge of a quadrangle passes between the centres of two
// neighbouring pixels of the region. The inner one lies in the quadrangle; the outer one doesn't. `share`, from 0 to 1,
// is what the outer pixel keeps of its value: the rest comes from the inner one. The quadrangle is what a map makes of
// `source`.
template <class Blend>
inline void forEachCrossing(const AffineCoeffs& toDestination, const Quadrangle& source, const PixelBounds& region,
                            Blend blend) {
  const Quadrangle q = map(toDestination, source);
  const bool clockwise = q.clockwise();
  for (int k = 0; k < 4; k++) {
    // Mapping the source's edge tells the direction better than the mapped corners: far from pixel (0, 0), these are
    // rounded by more than a short edge slants.
    const Point way = toDestination.withoutShift()(source.vertex[(k + 1) % 4] - source.vertex[k]);
    const double width = fabs(way.x), height = fabs(way.y);
    // Directions closer to a right angle or to 45 degrees than this count as such. Sines and cosines are off by 1e-15,
    // a turn that was added up in steps of a tenth of a degree by 1e-12. Over a million pixels, that is a millionth of
    // one.
    constexpr double rounding = 1e-12;
    if (min(width, height) <= max(width, height) * rounding) continue;  // level and upright edges have no steps
    // Edges that are higher than wide are followed row by row, all others, also those at 45 degrees, column by column:
    // there, x stands for y and y for x, until blend is called.
    const bool byRows = height > width * (1 + rounding);
    const auto turned = [byRows](Point p) { return byRows ? p : Point{p.y, p.x}; };
    const Point from = turned(q.vertex[k]), to = turned(q.vertex[(k + 1) % 4]);
    const Point least = turned({double(region.xMin), double(region.yMin)});
    const Point greatest = turned({double(region.xMax), double(region.yMax)});
    const double slope = (to.x - from.x) / (to.y - from.y);
    const double first = max(ceil(min(from.y, to.y) - onCentre), least.y);
    const double last = min(floor(max(from.y, to.y) + onCentre), greatest.y);
    const bool innerIsLeft = (to.y > from.y) == (clockwise == byRows);
    for (double y = first; y <= last; y++) {
      const double x = mulAdd(y - from.y, slope, from.x);
      const double left = floor(x + onCentre), right = ceil(x - onCentre);
      if (left >= right || !(left >= least.x && right <= greatest.x)) continue;
      const double inner = innerIsLeft ? left : right, outer = innerIsLeft ? right : left;
      blend(turned({outer, y}), fabs(x - outer), turned({inner, y}));
    }
  }
}

}  // namespace qim::QIM_CLASS
