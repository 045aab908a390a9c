/*
 * Times rotations about the centre of the image, by method of interpolation and by angle. An
 * initializer at namespace scope registers every pair of an export and a way, 24 in all, before
 * main runs.
 */
#include "bench/frame.h"

template <class T>
using Rotate = StatusCode (*)(const T*, ImageSize, int32_t, ImageRect, T*, int32_t, ImageRect, double, double, double,
                              int32_t);

// Rotates the whole image. The corners of the destination stay as they are.
template <class T>
static void rotate(Rotate<T> function, int pixelBytes, const Pictures& p, double angle, double x, double y,
                   int interpolation) {
  const ImageRect all = {0, 0, p.size.width, p.size.height};
  function(reinterpret_cast<const T*>(p.src), p.size, p.step(pixelBytes), all, reinterpret_cast<T*>(p.dst),
           p.step(pixelBytes), all, angle, x, y, interpolation);
}

static const bool timings = [] {
  const struct {
    const char* name;
    double angle;
    int interpolation;
  } ways[] = {{"nearest", 17, warpInterpNearest},   {"linear", 17, warpInterpLinear},
              {"cubic", 17, warpInterpCubic},       {"Catmull-Rom", 17, warpInterpCatmullRom},
              {"45 degrees", 45, warpInterpLinear}, {"80 degrees", 80, warpInterpLinear},
              {"90 degrees", 90, warpInterpLinear}, {"180 degrees", 180, warpInterpLinear}};
  for (const auto& way : ways) {
    // Copies way, and the lambda within copies it again: the array ways is gone when the timings
    // run.
    const auto add = [way](const char* name, int pixelBytes, auto function, bool byShift) {
      // The temporary suffices, as the constructor puts a copy of it in Timing::all().
      Timing((std::string(name) + "/" + way.name).c_str(), pixelBytes, [=](const Pictures& p) {
        // The centre lies between the outermost pixels: 640 x 480 gives 319.5 and 239.5.
        const double xCenter = (p.size.width - 1) / 2., yCenter = (p.size.height - 1) / 2.;
        double x = byShift ? 0 : xCenter, y = byShift ? 0 : yCenter;
        // RotateCenter takes the centre itself, while Rotate takes a shift, which is computed here
        // from the centre and the angle, starting at zero.
        if (byShift) qimiAddRotateShift(xCenter, yCenter, way.angle, &x, &y);
        rotate(function, pixelBytes, p, way.angle, x, y, way.interpolation);
      });
    };
    add("Rotate_8u_C1R", 1, qimiRotate_8u_C1R, true);
    add("RotateCenter_32f_C1R", 4, qimiRotateCenter_32f_C1R, false);
    add("Rotate_32f_C3R", 12, qimiRotate_32f_C3R, true);
  }
  return true;
}();
