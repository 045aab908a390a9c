// Resizing by linear and cubic interpolation.
#include "image/resize/interpolate.h"

namespace qim::QIM_CLASS {

// The pixels of an axis that may be read: those of the source, and on a side that continues in memory all.
static PixelRange readable(const ResizeAxisTable& axis, bool before, bool after) {
  constexpr int64_t all = int64_t(1) << 32;
  return {before ? -all : 0, after ? all : axis.srcLen - 1};
}

template <class Filter>
static StatusCode interpolate(const ResizeCall& call, int32_t border) {
  constexpr int32_t interpolation = Filter::halfWidth == 1 ? resizeInterpLinear : resizeInterpCubic;
  if (const StatusCode status = call.check(interpolation, sizeof(typename Filter::Sample))) return status;
  constexpr int32_t sides =
      resizeBorderSourceTop | resizeBorderSourceBottom | resizeBorderSourceLeft | resizeBorderSourceRight;
  if (border & ~(sides | 7)) return qimStsBorderErr;
  if ((border & 7) == resizeBorderFromSource) border |= sides;
  else if ((border & 7) != resizeBorderReplicate) return qimStsNotSupportedModeErr;

  const ResizeTile tile(call);
  const QimiResizeContext* const context = contextIn(call.context);
  Interpolation<Filter>(call, tile,
                        readable(context->axisY, border & resizeBorderSourceTop, border & resizeBorderSourceBottom),
                        readable(context->axisX, border & resizeBorderSourceLeft, border & resizeBorderSourceRight))
      .run();
  return tile.status;
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" {

StatusCode QIM_BODY(qimiResizeLinear_8u_C1R)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                             ImagePoint offset, ImageSize size, int32_t border, const uint8_t*,
                                             const void* context, void* work) {
  return interpolate<Linear<uint8_t>>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}
StatusCode QIM_BODY(qimiResizeLinear_16u_C1R)(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                              ImagePoint offset, ImageSize size, int32_t border, const uint16_t*,
                                              const void* context, void* work) {
  return interpolate<Linear<uint16_t>>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}
StatusCode QIM_BODY(qimiResizeLinear_32f_C1R)(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                              ImagePoint offset, ImageSize size, int32_t border, const float*,
                                              const void* context, void* work) {
  return interpolate<Linear<float>>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}
StatusCode QIM_BODY(qimiResizeCubic_32f_C1R)(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                             ImagePoint offset, ImageSize size, int32_t border, const float*,
                                             const void* context, void* work) {
  return interpolate<Cubic>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}
}
