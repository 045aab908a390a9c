#include <math.h>

#include "bench/frame.h"

// About the middle of the image; the corners of the destination stay as they are.
template <int interpolation, class T>
static void rotate(StatusCode (*function)(const T*, ImageSize, int32_t, ImageRect, T*, int32_t, ImageRect, double,
                                          double, double, int32_t),
                   int channels, const Pictures& p, double angle) {
  double x = 0, y = 0;
  qimiAddRotateShift((p.size.width - 1) / 2., (p.size.height - 1) / 2., angle, &x, &y);
  const int step = p.step(channels * int(sizeof(T)));
  const ImageRect all = {0, 0, p.size.width, p.size.height};
  function(reinterpret_cast<const T*>(p.src), p.size, step, all, reinterpret_cast<T*>(p.dst), step, all, angle, x, y,
           interpolation);
}
template <int interpolation, int degrees>
static void rotate8u(const Pictures& p) {
  rotate<interpolation>(qimiRotate_8u_C1R, 1, p, degrees);
}
template <int interpolation, int degrees>
static void rotate32fC3(const Pictures& p) {
  rotate<interpolation>(qimiRotate_32f_C3R, 3, p, degrees);
}
template <int interpolation, int degrees>
static void rotate32f(const Pictures& p) {
  const ImageRect all = {0, 0, p.size.width, p.size.height};
  qimiRotateCenter_32f_C1R(reinterpret_cast<const float*>(p.src), p.size, p.step(4), all,
                           reinterpret_cast<float*>(p.dst), p.step(4), all, degrees, (p.size.width - 1) / 2.,
                           (p.size.height - 1) / 2., interpolation);
}

#define TIMINGS(name, bytes, call)                                      \
  {name "/nearest", bytes, call<warpInterpNearest, 17>},                \
      {name "/linear", bytes, call<warpInterpLinear, 17>},              \
      {name "/cubic", bytes, call<warpInterpCubic, 17>},                \
      {name "/Catmull-Rom", bytes, call<warpInterpCatmullRom, 17>},     \
      {name "/linear, 45 degrees", bytes, call<warpInterpLinear, 45>},  \
      {name "/linear, 80 degrees", bytes, call<warpInterpLinear, 80>},  \
      {name "/90 degrees", bytes, call<warpInterpNearest, 90>},         \
      {name "/180 degrees", bytes, call<warpInterpNearest, 180>},

static const Timing timings[] = {
    TIMINGS("Rotate_8u_C1R", 1, rotate8u)         //
    TIMINGS("RotateCenter_32f_C1R", 4, rotate32f)  //
    TIMINGS("Rotate_32f_C3R", 12, rotate32fC3)     //
};
