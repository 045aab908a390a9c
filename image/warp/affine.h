// Points, quadrangles and the affine maps between them.
#pragma once
#include <math.h>

#include "core/vector.h"

namespace qim::QIM_CLASS {

struct Point {
  double x, y;
};
inline Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }

// Positive when b points clockwise from a, with y running downwards.
inline double cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }

// In pixels. An edge that passes a pixel's centre at this distance or less counts as running through it: the distance
// is rounding.
constexpr double onCentre = 1e-13;

// Whether two numbers are the same up to rounding: 1e-10 of the first one, or 1e-10 where that is 0.
inline bool nearlyEqual(double a, double b) {
  constexpr double none = 1e-200, small = 1e-10;
  return fabs(a) > none ? fabs((a - b) / a) <= small : fabs(b) <= small;
}

// The map from (x, y) to (a00 x + a01 y + a02, a10 x + a11 y + a12).
struct AffineCoeffs {
  double a00, a01, a02, a10, a11, a12;

  QIM_INLINE Point operator()(Point p) const {
    return {mulAdd(a00, p.x, mulAdd(a01, p.y, a02)), mulAdd(a10, p.x, mulAdd(a11, p.y, a12))};
  }
  // The map of differences between points.
  AffineCoeffs withoutShift() const { return {a00, a01, 0, a10, a11, 0}; }
  bool finite() const { return __builtin_isfinite(a00 + a01 + a02) && __builtin_isfinite(a10 + a11 + a12); }

  // Whether the map presses the plane into a line, or nearly.
  bool singular() const { return nearlyEqual(a00 * a11, a01 * a10); }  // the determinant is their difference
  AffineCoeffs inverse() const {
    const double determinant = a00 * a11 - a01 * a10;
    const double b00 = a11 / determinant, b01 = -a01 / determinant;
    const double b10 = -a10 / determinant, b11 = a00 / determinant;
    return {b00, b01, -(b00 * a02 + b01 * a12), b10, b11, -(b10 * a02 + b11 * a12)};
  }
};

// A rectangle of pixels. Its maxima belong to it.
struct PixelBounds {
  int64_t xMin, yMin, xMax, yMax;
};
inline PixelBounds boundsOf(const ImageRect& region) {
  return {region.x, region.y, int64_t(region.x) + region.width - 1, int64_t(region.y) + region.height - 1};
}

// The corners of a quadrangle in the order in which its outline meets them, clockwise or the other way.
struct Quadrangle {
  Point vertex[4];

  // Positive where the outline turns clockwise at a corner, 0 where it goes straight on.
  double turnAt(int k) const { return cross(vertex[k] - vertex[(k + 3) % 4], vertex[(k + 1) % 4] - vertex[k]); }
  bool clockwise() const { return turnAt(1) > 0; }
  bool convex() const {  // a corner where the outline goes straight on doesn't count as convex
    const bool first = clockwise();
    for (int k = 0; k < 4; k++)
      if (!(first ? turnAt(k) > 0 : turnAt(k) < 0)) return false;
    return true;
  }
  bool finite() const {
    double sum = 0;
    for (const Point& p : vertex) sum += fabs(p.x) + fabs(p.y);
    return __builtin_isfinite(sum);
  }
  bool within(const PixelBounds& r) const {
    for (const Point& p : vertex)
      if (!(p.x >= double(r.xMin) && p.x <= double(r.xMax) && p.y >= double(r.yMin) && p.y <= double(r.yMax)))
        return false;
    return true;
  }
};
inline Quadrangle cornersOf(const PixelBounds& r) {
  const double left = double(r.xMin), top = double(r.yMin), right = double(r.xMax), bottom = double(r.yMax);
  return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
}
inline Quadrangle map(const AffineCoeffs& coeffs, const Quadrangle& q) {
  return {{coeffs(q.vertex[0]), coeffs(q.vertex[1]), coeffs(q.vertex[2]), coeffs(q.vertex[3])}};
}

// The map that takes the first three corners of the source to those of the target, and so its first two sides, u and
// v, to the target's, s and t.
inline AffineCoeffs affineCoeffsFromQuads(const Quadrangle& target, const Quadrangle& source) {
  const Point from = source.vertex[2], to = target.vertex[2];
  const Point u = source.vertex[1] - source.vertex[0], v = from - source.vertex[1];
  const Point s = target.vertex[1] - target.vertex[0], t = to - target.vertex[1];
  const double area = cross(u, v);
  const double a00 = (v.y * s.x - u.y * t.x) / area, a01 = (u.x * t.x - v.x * s.x) / area;
  const double a10 = (v.y * s.y - u.y * t.y) / area, a11 = (u.x * t.y - v.x * s.y) / area;
  return {a00, a01, to.x - a00 * from.x - a01 * from.y, a10, a11, to.y - a10 * from.x - a11 * from.y};
}

// The map from a rectangle onto a quadrangle, or from the quadrangle back.
inline AffineCoeffs affineCoeffsFromRectQuad(const PixelBounds& rect, const Quadrangle& quad, bool toQuad) {
  return toQuad ? affineCoeffsFromQuads(quad, cornersOf(rect)) : affineCoeffsFromQuads(cornersOf(rect), quad);
}

}  // namespace qim::QIM_CLASS
