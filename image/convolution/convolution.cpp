// The full convolution of two images.
#include "image/convolution/transformed.h"
#include "image/exchange/copy.h"

namespace qim::QIM_CLASS {

// Kernels of fewer pixels than 11 x 11, and results of fewer than 2961, follow the definition: there it is as fast as
// transforms. Hosts may rely on it, since sums of whole numbers are exact that way; so the limits don't move.
static bool convolvesDirectly(const Operand& kernel, Part result) {
  return result.width * result.height < 2961 || kernel.pixels() < 121;
}

static StatusCode convolveImages(const Operand& first, const Operand& second, uint8_t* dst, int64_t dstStep) {
  const bool swapped = first.pixels() < second.pixels();  // the kernel has fewer
  const Operand &source = swapped ? second : first, &kernel = swapped ? first : second;
  const Part all = {0, 0, source.width + kernel.width - 1, source.height + kernel.height - 1};
  if (!convolvesDirectly(kernel, all)) return convolveByTransforms(source, kernel, dst, dstStep);
  convolve<1>(source, kernel, all, dst, dstStep, false);
  return qimStsNoErr;
}

// Single columns are copied to rows, whose convolution takes a fraction of the time. Where memory for that is refused,
// they are convolved as they lie.
static StatusCode convolveColumns(const Operand& a, const Operand& b, uint8_t* dst, int64_t dstStep) {
  constexpr int64_t n = sizeof(float);
  const int64_t length = a.height + b.height - 1;
  const WorkMemory work((a.height + b.height + length) * n);
  if (!work.start) return convolveImages(a, b, dst, dstStep);
  uint8_t* const rowA = static_cast<uint8_t*>(work.start);
  uint8_t *const rowB = rowA + a.height * n, *const result = rowB + b.height * n;
  copyImage<n>(a.first, a.step, rowA, n, 1, a.height);
  copyImage<n>(b.first, b.step, rowB, n, 1, b.height);
  const StatusCode status = convolveImages({rowA, 0, a.height, 1}, {rowB, 0, b.height, 1}, result, 0);
  if (status == qimStsNoErr) copyImage<n>(result, n, dst, dstStep, 1, length);
  return status;
}

StatusCode qimiConvFull_32f_C1R(const float* src1, int32_t src1Step, ImageSize src1Size, const float* src2,
                                int32_t src2Step, ImageSize src2Size, float* dst, int32_t dstStep) {
  if (!src1 || !src2 || !dst) return qimStsNullPtrErr;
  if (src1Size.width <= 0 || src1Size.height <= 0 || src2Size.width <= 0 || src2Size.height <= 0) return qimStsSizeErr;
  if (src1Step <= 0 || src2Step <= 0 || dstStep <= 0) return qimStsStepErr;
  const Operand first = {bytes(src1), src1Step, src1Size.width, src1Size.height};
  const Operand second = {bytes(src2), src2Step, src2Size.width, src2Size.height};
  const auto convolve = first.width == 1 && second.width == 1 ? convolveColumns : convolveImages;
  return convolve(first, second, reinterpret_cast<uint8_t*>(dst), dstStep);
}

}  // namespace qim::QIM_CLASS
