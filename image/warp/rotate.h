// Rotations: by right angles, pixels are only moved; by all others, the image is warped.
#pragma once
#include "image/warp/warp.h"

namespace qim::QIM_CLASS {

// An angle in degrees, from 0 up to but not including 360.
inline double withinATurn(double angle) {
  const double rest = fmod(angle, 360.0);
  const double positive = rest < 0 ? rest + 360 : rest;
  return positive == 360 ? 0 : positive;  // -1e-17 + 360 is rounded to 360
}

// The map of a rotation, counter-clockwise on the screen, and a shift after it. `turn` is in degrees, from 0 up to but
// not including 360. Right angles give exactly 0, 1 and -1.
inline AffineCoeffs rotation(double turn, double xShift, double yShift) {
  const double radians = turn / 180 * M_PI;
  const double c = turn == 90 || turn == 270 ? 0 : cos(radians), s = turn == 180 ? 0 : sin(radians);
  return {c, s, xShift, -s, c, yShift};
}

// The shift after a rotation that brings a point back to its place.
inline Point shiftAbout(Point centre, double angle) { return centre - rotation(withinATurn(angle), 0, 0)(centre); }

// A rectangle of pixels, from the first column and row to the last. Shifts may lead far beyond 64-bit integers: doubles
// take them, and still hold every pixel of an image exactly.
struct Box {
  Point first, last;
};
inline Box map(const AffineCoeffs& rightAngle, const Box& box) {
  const Point a = rightAngle(box.first), b = rightAngle(box.last);
  return {{min(a.x, b.x), min(a.y, b.y)}, {max(a.x, b.x), max(a.y, b.y)}};
}
inline Box boxOf(const PixelBounds& r) { return {{double(r.xMin), double(r.yMin)}, {double(r.xMax), double(r.yMax)}}; }

// Rotates by 90, 180 or 270 degrees and shifts by whole pixels.
inline StatusCode rotateByRightAngle(WarpImages& images, const PixelFormat& format, const AffineCoeffs& coeffs) {
  if (const StatusCode status = images.check()) return status;
  if (const StatusCode status = images.checkPlanes(format)) return status;
  if (const StatusCode status = images.narrowSource()) return status;
  const Box all = map(coeffs, boxOf(boundsOf(images.srcRegion))), region = boxOf(boundsOf(images.dstRegion));
  // The part of the destination that is written, and the part of the source that goes there.
  const Box target = {{max(all.first.x, region.first.x), max(all.first.y, region.first.y)},
                      {min(all.last.x, region.last.x), min(all.last.y, region.last.y)}};
  if (!(target.first.x <= target.last.x && target.first.y <= target.last.y)) return qimStsWrongIntersectROI;

  const Box source = map(coeffs.inverse(), target);
  const ImageSize size = {int32_t(source.last.x - source.first.x) + 1, int32_t(source.last.y - source.first.y) + 1};
  for (int k = 0; k < format.planes; k++) {
    ptrdiff_t srcStep = images.srcStep, dstStep = images.dstStep;
    const uint8_t* src = images.plane(images.src, format, k) + int64_t(source.first.y) * srcStep +
                         int64_t(source.first.x) * format.pixelBytes;
    uint8_t* dst = images.plane(images.dst, format, k) + int64_t(target.first.y) * dstStep +
                   int64_t(target.first.x) * format.pixelBytes;
    // A quarter turn is a transpose with one of the images upside down: the destination for 90 degrees, the source for
    // 270. Half a turn reverses each row and, with the source upside down, the order of the rows.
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
  if (!__builtin_isfinite(angle)) return qimStsOutOfRangeErr;
  const double turn = withinATurn(angle);
  const AffineCoeffs coeffs = rotation(turn, xShift, yShift);
  const bool rightAngle = turn == 90 || turn == 180 || turn == 270;
  if (rightAngle && floor(xShift) == xShift && floor(yShift) == yShift)
    return rotateByRightAngle(images, format, coeffs);
  return qimiWarpAffineFwdGeneric(images, format, coeffs, interpolation);
}

}  // namespace qim::QIM_CLASS
