// Warps compared, pixel by pixel, with the formulas of their interpolations in doubles.
#pragma once
#include <functional>

#include "image/warp/warp.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Codes of the formats: a type and a layout, added.
enum { Type8u = 0, Type32f = 8, Type16u = 16, Type64f = 24 };

constexpr int interpolations[] = {warpInterpNearest, warpInterpLinear, warpInterpCubic, warpInterpCatmullRom};

// What is warped, and what is expected of it.
struct Warp {
  int format;
  ImageSize srcSize;
  ImageRect srcRegion;
  ImageSize dstSize;
  ImageRect dstRegion;
  AffineCoeffs toSource = {};
  int interpolation = 0;   // with warpInterpSmoothEdgeFlag where edges are to be smooth
  Quadrangle within = {};  // where its corners run clockwise, only pixels in it are read
  StatusCode status = qimStsNoErr;
};

// Lets call(images, format) warp images of noise. The pixels whose centres the source's region covers must have their
// values, smooth edges theirs, and every other byte must be as before.
using WarpCall = std::function<StatusCode(WarpImages& images, const PixelFormat& format)>;
void expectWarp(const Warp& warp, const Layout& where, const WarpCall& call);

// The map from destination to source of a rotation and a shift.
AffineCoeffs rotatedBack(double degrees, Point shift);

}  // namespace qim::QIM_CLASS
