/*
 * Times full convolutions of float images with kernels from 3 x 3 to 500 x 500, and of single rows
 * and columns with long thin kernels. The first pixels of the source serve as the kernel too.
 */
#include "bench/frame.h"

template <int width, int height>
static void convolve(const Pictures& p) {
  const float* const src = reinterpret_cast<const float*>(p.src);
  // A full result is width - 1 pixels wider than the source, so its rows need a longer step: 640
  // pixels by a kernel of 31 give 670, or 2560 + 120 = 2680 bytes.
  qimiConvFull_32f_C1R(src, p.step(4), p.size, src, width * 4, {width, height}, reinterpret_cast<float*>(p.dst),
                       p.step(4) + (width - 1) * 4);
}

static const std::vector<ImageSize> sizes = {{16, 16}, {40, 40}, {640, 480}, {4160, 4160}};
static const std::vector<ImageSize> larger = {{60, 60}, {640, 480}, {4160, 4160}}, asLarge = {{500, 500}},
                                    signals = {{100000, 1}}, columns = {{1, 100000}};

static const Timing timings[] = {
    {"ConvFull_32f_C1R, by 3 x 3", 4, sizes, convolve<3, 3>, nullptr},
    {"ConvFull_32f_C1R, by 5 x 5", 4, sizes, convolve<5, 5>, nullptr},
    {"ConvFull_32f_C1R, by 15 x 15", 4, larger, convolve<15, 15>, nullptr},
    {"ConvFull_32f_C1R, by 31 x 31", 4, larger, convolve<31, 31>, nullptr},
    {"ConvFull_32f_C1R, by 63 x 63", 4, larger, convolve<63, 63>, nullptr},
    {"ConvFull_32f_C1R, by 500 x 500", 4, asLarge, convolve<500, 500>, nullptr},
    {"ConvFull_32f_C1R, by 31 x 1", 4, signals, convolve<31, 1>, nullptr},
    {"ConvFull_32f_C1R, by 1000 x 1", 4, signals, convolve<1000, 1>, nullptr},
    {"ConvFull_32f_C1R, by 1 x 1000", 4, columns, convolve<1, 1000>, nullptr},
};
