#include "image/warp/warp.h"

#include "tests/image/warp/reference.h"

namespace qim::QIM_CLASS {

constexpr Layout plain = {0, false, 0, false}, upwards = {3, true, 0, true};

// All three drivers with every format and interpolation: a map that turns, stretches and mirrors.
template <class T, PixelLayout layout>
static void warps() {
  const AffineCoeffs toSource = {0.7, -0.55, 9.25, -0.4, -0.9, 33.5};
  const Quadrangle corners = cornersOf({0, 0, 36, 29});
  const PixelFormat& format = formatByCode<T, layout>();
  Warp warp = {{37, 30}, {0, 0, 37, 30}, {70, 50}, {1, 1, 60, 48}, toSource, 0};
  for (int interpolation : {warpInterpNearest, warpInterpLinear, warpInterpCubic, warpInterpCatmullRom}) {
    SCOPED_TRACE("type " + std::to_string(sizeof(T)) + ", layout " + std::to_string(layout) + ", interpolation " +
                 std::to_string(interpolation));
    warp.interpolation = interpolation;
    expectWarp<T, layout>(warp, upwards, [&](WarpImages images) {
      return qimiWarpAffineFwdGeneric(images, format, toSource.inverse(), interpolation);
    });
    if (interpolation == warpInterpCatmullRom) continue;
    expectWarp<T, layout>(warp, plain, [&](WarpImages images) {
      return qimiWarpAffineBackGeneric(images, format, toSource, interpolation);
    });
    expectWarp<T, layout>(warp, plain, [&](WarpImages images) {
      return qimiWarpQuadGeneric(images, format, corners, map(toSource.inverse(), corners), interpolation);
    });
  }
}
template <class T>
static void warpsEveryLayout() {
  warps<T, C1>();
  warps<T, C3>();
  warps<T, AC4>();
  warps<T, P3>();
  warps<T, C4>();
  warps<T, P4>();
}
TEST(Warp, WarpsEveryFormat) {
  warpsEveryLayout<uint8_t>();
  warpsEveryLayout<uint16_t>();
  warpsEveryLayout<float>();
  warpsEveryLayout<double>();
}

}  // namespace qim::QIM_CLASS
