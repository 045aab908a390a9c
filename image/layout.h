// How the channels of pixels lie in memory.
#pragma once
#include "core/class.h"

namespace qim::QIM_CLASS {

// AC4: the fourth channel, alpha, is left alone. P3 and P4: each channel is an image of its own, a plane.
enum PixelLayout { C1, C3, AC4, P3, C4, P4 };

// The samples of a pixel, in each plane.
constexpr int pixelLength[] = {1, 3, 4, 1, 4, 1};

}  // namespace qim::QIM_CLASS
