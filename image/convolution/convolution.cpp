// The full convolution of two images.
#include "image/convolution/transformed.h"

namespace qim::QIM_CLASS {

// Kernels of fewer pixels than 11 x 11, and results of fewer than 2961, follow the definition: there it is as fast as
// transforms. Hosts may rely on it, since sums of whole numbers are exact that way; so the limits don't move.
static bool convolvesDirectly(const Operand& kernel, Part result) {
  return result.width * result.height < 2961 || kernel.width * kernel.height < 121;
}

StatusCode qimiConvFull_32f_C1R(const float* src1, int32_t src1Step, ImageSize src1Size, const float* src2,
                                int32_t src2Step, ImageSize src2Size, float* dst, int32_t dstStep) {
  if (!src1 || !src2 || !dst) return qimStsNullPtrErr;
  if (src1Size.width <= 0 || src1Size.height <= 0 || src2Size.width <= 0 || src2Size.height <= 0) return qimStsSizeErr;
  if (src1Step <= 0 || src2Step <= 0 || dstStep <= 0) return qimStsStepErr;
  const Operand first = {bytes(src1), src1Step, src1Size.width, src1Size.height};
  const Operand second = {bytes(src2), src2Step, src2Size.width, src2Size.height};
  const bool swapped = first.width < second.width;  // the kernel is the narrower one
  const Operand &source = swapped ? second : first, &kernel = swapped ? first : second;
  const Part all = {0, 0, source.width + kernel.width - 1, source.height + kernel.height - 1};
  uint8_t* const to = reinterpret_cast<uint8_t*>(dst);
  if (!convolvesDirectly(kernel, all)) return convolveByTransforms(source, kernel, to, dstStep);
  convolve<1>(source, kernel, all, to, dstStep, false);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
