// Which pixels of a region a quadrangle covers: those whose centres lie in it or on its edges.
#pragma once
#include "image/warp/affine.h"

namespace qim::QIM_CLASS {

// A quadrangle, or what is left of it when up to two rectangles have cut off what lies beyond them. Each of their eight
// sides adds at most one corner: there are no more than 4 + 8.
struct Polygon {
  int count;  // of its corners
  Point vertex[12];
};

// Cuts a polygon along a column (across is x, along is y) or a row (across is y, along is x) whose number is `line`.
// What lies on the line stays, and with it what lies to its right or below (side is 1) or to its left or above (-1).
template <double Point::*across, double Point::*along>
inline Polygon clipAt(const Polygon& polygon, double line, int side) {
  Polygon kept = {};
  for (int i = 0; i < polygon.count; i++) {
    const Point from = polygon.vertex[i ? i - 1 : polygon.count - 1], to = polygon.vertex[i];
    const double before = (from.*across - line) * side, after = (to.*across - line) * side;
    if ((before < 0 && after > 0) || (before > 0 && after < 0)) {
      Point& crossing = kept.vertex[kept.count++];
      crossing.*across = line;
      crossing.*along = (line - from.*across) * (to.*along - from.*along) / (to.*across - from.*across) + from.*along;
    }
    if (after >= 0) kept.vertex[kept.count++] = to;
  }
  return kept;
}
inline Polygon clip(const Polygon& polygon, const PixelBounds& r) {
  const auto left = clipAt<&Point::x, &Point::y>(polygon, double(r.xMin), 1);
  const auto right = clipAt<&Point::x, &Point::y>(left, double(r.xMax), -1);
  const auto top = clipAt<&Point::y, &Point::x>(right, double(r.yMin), 1);
  return clipAt<&Point::y, &Point::x>(top, double(r.yMax), -1);
}
inline Polygon polygonOf(const Quadrangle& q) { return {4, {q.vertex[0], q.vertex[1], q.vertex[2], q.vertex[3]}}; }

// The smallest rectangle with all pixels whose centres lie in a polygon. It has none where a maximum is less than its
// minimum.
inline PixelBounds boundsOf(const Polygon& polygon) {
  if (!polygon.count) return {0, 0, -1, -1};
  Point least = polygon.vertex[0], greatest = least;
  for (int i = 1; i < polygon.count; i++) {
    const Point& p = polygon.vertex[i];
    least = {min(p.x, least.x), min(p.y, least.y)};
    greatest = {max(p.x, greatest.x), max(p.y, greatest.y)};
  }
  return {int64_t(ceil(least.x)), int64_t(ceil(least.y)), int64_t(floor(greatest.x)), int64_t(floor(greatest.y))};
}

// Pixels side by side, from the first to the last, both included. There are none where the last is less than the first.
struct Span {
  int64_t first, last;
};

// The pixels of a region that lie in one quadrangle or in both of two. They are asked for row by row; that a row lies
// in the region is up to the caller.
class Coverage {
 public:
  explicit Coverage(const PixelBounds& region) : xMin(double(region.xMin)), xMax(double(region.xMax)) {}

  // Leaves out the pixels that don't lie in a quadrangle. Where its corners run clockwise, edges that lead upwards are
  // its left ones.
  void keep(const Quadrangle& q) {
    const bool clockwise = q.clockwise();
    double least = q.vertex[0].x, greatest = least;
    for (int k = 0; k < 4; k++) {
      const Point from = q.vertex[k], way = q.vertex[(k + 1) % 4] - from;
      least = min(least, from.x);
      greatest = max(greatest, from.x);
      if (way.y == 0) continue;
      const Edge edge = {from, way.x / way.y};
      if ((way.y < 0) == clockwise) left[leftCount++] = edge;
      else right[rightCount++] = edge;
    }
    xMin = max(least - onCentre, xMin);  // nothing else limits a quadrangle without height: it has level edges only
    xMax = min(greatest + onCentre, xMax);
  }

  Span row(int64_t y) const {
    double first = xMin, last = xMax;
    for (int i = 0; i < leftCount; i++) first = max(left[i].at(double(y)) - onCentre, first);
    for (int i = 0; i < rightCount; i++) last = min(right[i].at(double(y)) + onCentre, last);
    if (!(first <= last)) return {0, -1};
    return {int64_t(ceil(first)), int64_t(floor(last))};
  }

 private:
  struct Edge {
    Point from;
    double slope;  // columns for each row
    double at(double y) const { return mulAdd(y - from.y, slope, from.x); }
  };
  double xMin, xMax;
  int leftCount = 0, rightCount = 0;
  Edge left[8], right[8];
};

}  // namespace qim::QIM_CLASS
