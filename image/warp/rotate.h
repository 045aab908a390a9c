// Rotations: right angles are copies, all others warps.
#pragma once
#include "image/warp/warp.h"

namespace qim::QIM_CLASS {

// An angle in degrees, from 0 up to but not including 360.
inline double withinATurn(double angle) {
  const double rest = fmod(angle, 360);
  const double positive = rest < 0 ? rest + 360 : rest;
  return positive == 360 ? 0 : positive;
}

// The rotation by such an angle, counter-clockwise on the screen, and a shift after it. Right angles are free of
// rounding.
inline AffineCoeffs rotation(double turn, double xShift, double yShift) {
  const double radians = turn / 180 * M_PI;
  const double c = turn == 90 || turn == 270 ? 0 : cos(radians), s = turn == 180 ? 0 : sin(radians);
  return {c, s, xShift, -s, c, yShift};
}

// The shift that leaves a point in its place.
inline Point shiftAbout(Point center, double angle) { return center - rotation(withinATurn(angle), 0, 0)(center); }

// A rectangle of pixels by its first and its last, in doubles: they hold all that lie in images, and tell every other
// from them.
struct Box {
  Point first, last;
};
inline Box map(const AffineCoeffs& rightAngle, const Box& box) {
  const Point a = rightAngle(box.first), b = rightAngle(box.last);
  return {{min(a.x, b.x), min(a.y, b.y)}, {max(a.x, b.x), max(a.y, b.y)}};
}
inline Box boxOf(const PixelBounds& r) { return {{double(r.xMin), double(r.yMin)}, {double(r.xMax), double(r.yMax)}}; }

// By 90, 180 or 270 degrees and whole pixels, which change nothing but their places.
inline StatusCode rotateByRightAngle(WarpImages& images, const PixelFormat& format, const AffineCoeffs& coeffs) {
  if (const StatusCode status = images.check()) return status;
  if (const StatusCode status = images.checkPlanes(format)) return status;
  if (const StatusCode status = images.narrowSource()) return status;
  const Box all = map(coeffs, boxOf(boundsOf(images.srcRegion))), region = boxOf(boundsOf(images.dstRegion));
  const Box target = {{max(all.first.x, region.first.x), max(all.first.y, region.first.y)},
                      {min(all.last.x, region.last.x), min(all.last.y, region.last.y)}};
  if (!(target.first.x <= target.last.x && target.first.y <= target.last.y)) return qimStsWrongIntersectROI;

  const Box source = map(coeffs.inverse(), target);
  const ImageSize size = {int32_t(source.last.x - source.first.x) + 1, int32_t(source.last.y - source.first.y) + 1};
  for (int k = 0; k < max(format.planes, 1); k++) {
    ptrdiff_t srcStep = images.srcStep, dstStep = images.dstStep;
    const uint8_t* src = images.plane(images.src, format, k) + int64_t(source.first.y) * srcStep +
                         int64_t(source.first.x) * format.pixelBytes;
    uint8_t* dst = images.plane(images.dst, format, k) + int64_t(target.first.y) * dstStep +
                   int64_t(target.first.x) * format.pixelBytes;
    // A quarter turn is a transpose with one side upside down, half a turn reverses the order of rows and of columns.
    if (coeffs.a01 > 0) {
      dst += (size.width - 1) * dstStep;
      dstStep = -dstStep;
    } else {
      src += (size.height - 1) * srcStep;
      srcStep = -srcStep;
    }
    (coeffs.a01 == 0 ? format.reverse : format.transpose)(src, srcStep, dst, dstStep, size);
  }
  return qimStsNoErr;
}

inline StatusCode qimiRotateGeneric(WarpImages images, const PixelFormat& format, double angle, double xShift,
                                    double yShift, int32_t interpolation) {
  if (!isfinite(angle)) return qimStsOutOfRangeErr;
  const double turn = withinATurn(angle);
  const AffineCoeffs coeffs = rotation(turn, xShift, yShift);
  const bool rightAngle = turn == 90 || turn == 180 || turn == 270;
  if (rightAngle && floor(xShift) == xShift && floor(yShift) == yShift)
    return rotateByRightAngle(images, format, coeffs);
  return qimiWarpAffineFwdGeneric(images, format, coeffs, interpolation);
}

}  // namespace qim::QIM_CLASS
