// The Rotate exports.
#include "image/warp/rotate.h"

namespace qim::QIM_CLASS {

// Passes each export's arguments to qimiRotateGeneric, bundled as one WarpImages with the format
// of its samples and channels; a rotation about a centre first becomes one about pixel (0, 0) with
// a shift after it.
StatusCode qimiRotate_8u_C1R(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRegion, uint8_t* dst,
                             int32_t dstStep, ImageRect dstRegion, double angle, double xShift, double yShift,
                             int32_t interpolation) {
  return qimiRotateGeneric({src, srcSize, srcStep, srcRegion, dst, dstStep, dstRegion}, formatOf<uint8_t, C1>, angle,
                           xShift, yShift, interpolation);
}
StatusCode qimiRotate_32f_C3R(const float* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRegion, float* dst,
                              int32_t dstStep, ImageRect dstRegion, double angle, double xShift, double yShift,
                              int32_t interpolation) {
  return qimiRotateGeneric({src, srcSize, srcStep, srcRegion, dst, dstStep, dstRegion}, formatOf<float, C3>, angle,
                           xShift, yShift, interpolation);
}
StatusCode qimiRotateCenter_32f_C1R(const float* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRegion,
                                    float* dst, int32_t dstStep, ImageRect dstRegion, double angle, double xCenter,
                                    double yCenter, int32_t interpolation) {
  // At 90 degrees, centre (2, 1) is turned to (1, -2), so the shift back is (1, 3).
  const Point shift = shiftAbout({xCenter, yCenter}, angle);
  // Turning 4 x 3 pixels by 90 degrees about their centre (1.5, 1) gives the shift (0.5, 2.5): not
  // whole, so pixels are interpolated instead of copied.
  return qimiRotateGeneric({src, srcSize, srcStep, srcRegion, dst, dstStep, dstRegion}, formatOf<float, C1>, angle,
                           shift.x, shift.y, interpolation);
}
StatusCode qimiAddRotateShift(double xCenter, double yCenter, double angle, double* xShift, double* yShift) {
  // Checked together, so that an error leaves both values unchanged.
  if (!xShift || !yShift) return qimStsNullPtrErr;
  // Shifts apply after the rotation, so the caller's own move of the centre simply adds to this
  // one.
  const Point shift = shiftAbout({xCenter, yCenter}, angle);
  *xShift += shift.x;
  *yShift += shift.y;
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
