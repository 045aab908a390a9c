/*
 * Times resizing to p.size from a source that is ratio times as wide and high. The functions
 * nearest and interpolate wrap an export in a lambda of one common signature; resizing prepares
 * the context and work memory for it and returns the call to be timed. The ratio thus changes the
 * source, while the destination, by whose pixels the time is divided, stays the same.
 */
#include <memory>

#include "bench/frame.h"

// T is the type of a channel, not of a pixel: images of three channels are passed through the same
// pointer type.
template <class T>
using Nearest = StatusCode (*)(const T*, int32_t, T*, int32_t, ImagePoint, ImageSize, const void*, void*);
template <class T>
using Interpolate = StatusCode (*)(const T*, int32_t, T*, int32_t, ImagePoint, ImageSize, int32_t, const T*,
                                   const void*, void*);

// How many times as wide and high as the destination the source is.
constexpr double enlarging = 0.64, reducing = 1.39, halving = 2, thumbnail = 25;

// The interpolation is a template argument, so just one of the three initializations below runs in
// each instance.
template <int32_t interpolation, int pixelBytes, class Resize>
static auto resizing(double ratio, Resize resize) {
  return [=](const Pictures& p) -> Timing::Call {
    // Fractions are cut off: a destination of 640 x 480 has a source of 409 x 307 when enlarging
    // and of 889 x 667 when reducing.
    const ImageSize from = {int32_t(p.size.width * ratio), int32_t(p.size.height * ratio)};
    int32_t contextSize, initSize, workSize;
    qimiResizeGetSize_8u(from, p.size, interpolation, 0, &contextSize, &initSize);
    // The deleter has to match the allocation, hence qimsFree for what qimsMalloc_8u returned.
    const auto buffer = [](int32_t size) { return std::shared_ptr<void>(qimsMalloc_8u(size), qimsFree); };
    const auto context = buffer(contextSize);
    if (interpolation == resizeInterpNearest) qimiResizeNearestInit_8u(from, p.size, context.get());
    if (interpolation == resizeInterpLinear) qimiResizeLinearInit_8u(from, p.size, context.get());
    if (interpolation == resizeInterpCubic)
      qimiResizeCubicInit_32f(from, p.size, 0, 0.5f, context.get(), buffer(initSize).get());
    // Asks the context for the size, so it has to follow the initialization.
    qimiResizeGetBufferSize_8u(context.get(), p.size, 1, &workSize);
    const auto work = buffer(workSize);
    // Scaled from the width of the whole image, not of the region: enlarging to 500 of 2000 pixels
    // reads 320 of 1280. Cutting off before multiplying keeps the step a whole number of pixels.
    const int32_t srcStep = int32_t(p.imageWidth * ratio) * pixelBytes;
    // Holds shares of context and work, which would otherwise be freed on return from the
    // preparation. The memory for the cubic initialization isn't needed any more by then.
    return [=] { resize(p, srcStep, p.step(pixelBytes), context.get(), work.get()); };
  };
}
// The pixel size is given apart from T, since it includes the channels: 12 for three floats.
template <int pixelBytes, class T>
static auto nearest(double ratio, Nearest<T> resize) {
  return resizing<resizeInterpNearest, pixelBytes>(
      ratio, [=](const Pictures& p, int32_t srcStep, int32_t dstStep, const void* context, void* work) {
        resize((const T*)p.src, srcStep, (T*)p.dst, dstStep, {0, 0}, p.size, context, work);
      });
}
template <int32_t interpolation, class T>
static auto interpolate(double ratio, Interpolate<T> resize) {
  // Takes sizeof(T) for the size of a pixel, so it fits exports of one channel only.
  return resizing<interpolation, sizeof(T)>(ratio, [=](const Pictures& p, int32_t srcStep, int32_t dstStep,
                                                       const void* context, void* work) {
    resize((const T*)p.src, srcStep, (T*)p.dst, dstStep, {0, 0}, p.size, resizeBorderReplicate, nullptr, context, work);
  });
}

constexpr auto linear = resizeInterpLinear, cubic = resizeInterpCubic;
static const std::vector<ImageSize> thumbnailSizes = {{160, 160}};
// Sources have to end before dst, 1 << 30 bytes after src. Halving to 8000 x 8000 floats reads
// 1024000000 bytes, which just fits; reducing three-channel floats to that size would need about
// 1480000000.
static const Timing timings[] = {
    {"ResizeNearest_8u_C1R, enlarging", 1, nearest<1>(enlarging, qimiResizeNearest_8u_C1R)},
    {"ResizeNearest_8u_C1R, reducing", 1, nearest<1>(reducing, qimiResizeNearest_8u_C1R)},
    {"ResizeNearest_8u_C3R, enlarging", 3, nearest<3>(enlarging, qimiResizeNearest_8u_C3R)},
    {"ResizeNearest_8u_C3R, reducing", 3, nearest<3>(reducing, qimiResizeNearest_8u_C3R)},
    {"ResizeNearest_32f_C1R, enlarging", 4, nearest<4>(enlarging, qimiResizeNearest_32f_C1R)},
    {"ResizeNearest_32f_C1R, reducing", 4, nearest<4>(reducing, qimiResizeNearest_32f_C1R)},
    {"ResizeNearest_32f_C3R, enlarging", 12, nearest<12>(enlarging, qimiResizeNearest_32f_C3R)},
    {"ResizeLinear_8u_C1R, enlarging", 1, interpolate<linear>(enlarging, qimiResizeLinear_8u_C1R)},
    {"ResizeLinear_8u_C1R, reducing", 1, interpolate<linear>(reducing, qimiResizeLinear_8u_C1R)},
    {"ResizeLinear_8u_C1R, halving", 1, interpolate<linear>(halving, qimiResizeLinear_8u_C1R)},
    {"ResizeLinear_16u_C1R, enlarging", 2, interpolate<linear>(enlarging, qimiResizeLinear_16u_C1R)},
    {"ResizeLinear_16u_C1R, reducing", 2, interpolate<linear>(reducing, qimiResizeLinear_16u_C1R)},
    {"ResizeLinear_16u_C1R, halving", 2, interpolate<linear>(halving, qimiResizeLinear_16u_C1R)},
    {"ResizeLinear_32f_C1R, enlarging", 4, interpolate<linear>(enlarging, qimiResizeLinear_32f_C1R)},
    {"ResizeLinear_32f_C1R, reducing", 4, interpolate<linear>(reducing, qimiResizeLinear_32f_C1R)},
    {"ResizeLinear_32f_C1R, halving", 4, interpolate<linear>(halving, qimiResizeLinear_32f_C1R)},
    {"ResizeCubic_32f_C1R, enlarging", 4, interpolate<cubic>(enlarging, qimiResizeCubic_32f_C1R)},
    {"ResizeCubic_32f_C1R, reducing", 4, interpolate<cubic>(reducing, qimiResizeCubic_32f_C1R)},
    {"ResizeNearest_32f_C1R, thumbnail", 4, thumbnailSizes, nearest<4>(thumbnail, qimiResizeNearest_32f_C1R), nullptr},
    {"ResizeCubic_32f_C1R, thumbnail", 4, thumbnailSizes, interpolate<cubic>(thumbnail, qimiResizeCubic_32f_C1R),
     nullptr},
};
