// Fourier transforms of images. All rows are transformed, then all columns; the inverse of a packed spectrum takes the
// columns first. Small and narrow images are transformed as a whole.
#include "transform/dft/dft.h"

namespace qim::QIM_CLASS {

// Line is ComplexTransform or RealTransform.
template <class Line>
class ImageTransform {
 public:
  static constexpr int floats = Line::floats;  // in a number

  void choose(ImageSize itsSize) {
    const auto [width, height] = itsSize;
    imageSize = itsSize;
    // Rows that are transformed one by one take long where they are short. An image that is transformed as a whole
    // takes long where it is large and leaves the caches. Its width times its size weighs both; the limits were
    // measured. Real images whose rows can't be halved (see RealTransform) take twice as long as a whole.
    const double most = !isReal ? 1 << 24 : width % 2 || width < 8 ? 1 << 16 : 1e8;
    isWhole = (height == 1 || width == 1 || double(width) * double(size()) < most) && rows.choose(width, height);
    if (isWhole) return;
    rows.choose(width);
    outer = rows;
    if (height != width) outer.choose(height);
    if (isReal) inner.choose(height);
  }
  void layOut(BlockLayout& layout) {
    const auto [width, height] = imageSize;
    rows.layOut(layout);
    if (isWhole) return;
    if (height == width) outer = rows;
    else outer.layOut(layout);
    if (isReal) inner.layOut(layout);
  }

  int64_t size() const { return int64_t(imageSize.width) * imageSize.height; }
  int64_t workFloats() const {
    if (isWhole) return rows.workFloats();
    const int64_t width = imageSize.width;
    if constexpr (isReal)
      return max(max(rows.workFloats(), inner.columnsWorkFloats((width - 1) / 2)), outerFloats() + outer.workFloats());
    else return max(rows.workFloats(), outer.columnsWorkFloats(width));
  }

  // What a transform needs besides: room for an image without gaps between its rows, where it is transformed as a whole
  // and has gaps.
  int64_t gaplessFloats(int64_t srcStep, int64_t dstStep) const {
    return isWhole && (hasGaps(srcStep) || hasGaps(dstStep)) ? roundUp(floats * size(), 16) : 0;
  }

  // dst may be src. `gapless` is what gaplessFloats() says.
  template <bool inverse>
  void run(const float* src, int64_t srcStep, float* dst, int64_t dstStep, const Normalisation& normalisation,
           int64_t gapless, float* work) const {
    if (isWhole) return transformWhole<inverse>(src, srcStep, dst, dstStep, normalisation, gapless, work);
    if constexpr (isReal && inverse) {
      transformColumns<inverse>(src, srcStep, dst, dstStep, work);
      transformRows<inverse>(dst, dstStep, dst, dstStep, normalisation, work);
    } else {
      transformRows<inverse>(src, srcStep, dst, dstStep, normalisation, work);
      transformColumns<inverse>(dst, dstStep, dst, dstStep, work);
    }
  }

 private:
  static constexpr bool isReal = floats == 1;

  bool hasGaps(int64_t step) const { return imageSize.height > 1 && step != int64_t(imageSize.width) * floats * 4; }
  int64_t outerFloats() const { return roundUp(imageSize.height, 16); }

  // Gaps between rows are copied away, and come back with the result.
  template <bool inverse>
  void transformWhole(const float* src, int64_t srcStep, float* dst, int64_t dstStep,
                      const Normalisation& normalisation, int64_t gapless, float* work) const {
    const int64_t step = int64_t(imageSize.width) * floats * 4;
    const bool removesGaps = gapless && hasGaps(srcStep), makesGaps = gapless && hasGaps(dstStep);
    if (removesGaps) copyRows(src, srcStep, work, step);
    float* const to = makesGaps ? work : dst;
    rows.template line<inverse>(removesGaps ? work : src, to, work + gapless);
    normalisation.scale<inverse>(to, floats * size());
    if (makesGaps) copyRows(work, step, dst, dstStep);
  }
  // In images of a few columns, copyRun would take longer than the transform.
  void copyRows(const float* src, int64_t srcStep, float* dst, int64_t dstStep) const {
    constexpr int n = lanes<F32>;
    const int64_t count = floats * int64_t(imageSize.width);
    for (int64_t y = 0; y < imageSize.height; y++, src = rowAt(src, 1, srcStep), dst = rowAt(dst, 1, dstStep))
      if (count == floats) store(dst, load<std::conditional_t<isReal, float, double>>(src));
      else if (count < n) copyShort(reinterpret_cast<const uint8_t*>(src), reinterpret_cast<uint8_t*>(dst), 4 * count);
      else forEachPiece<n>(count, [=](int64_t i) QIM_INLINE { store(dst + i, load<F32>(src + i)); });
  }

  template <bool inverse>
  void transformRows(const float* src, int64_t srcStep, float* dst, int64_t dstStep, const Normalisation& normalisation,
                     float* work) const {
    const int64_t width = imageSize.width, height = imageSize.height, together = rows.linesTogether();
    for (int64_t y = 0; y < height;) {
      const int64_t end = min(y + together, height);
      for (int64_t next = end; next < min(end + together, height); next++)
        prefetchRow(rowAt(src, next, srcStep), width * floats * 4);
      rows.template lines<inverse>(rowAt(src, y, srcStep), srcStep, rowAt(dst, y, dstStep), dstStep, end - y, work);
      for (; y < end; y++) normalisation.scale<inverse>(rowAt(dst, y, dstStep), floats * width);
    }
  }

  template <bool inverse>
  void transformColumns(const float* src, int64_t srcStep, float* dst, int64_t dstStep, float* work) const {
    const int64_t width = imageSize.width;
    const auto strips = [](const float* x, int64_t step) {
      return Strips{reinterpret_cast<uint8_t*>(const_cast<float*>(x)), step, stripBytes};
    };
    if constexpr (isReal) {
      transformOuter<inverse>(src, srcStep, dst, dstStep, work);
      if (width % 2 == 0) transformOuter<inverse>(src + width - 1, srcStep, dst + width - 1, dstStep, work);
      inner.columns<inverse>(strips(src + 1, srcStep), strips(dst + 1, dstStep), (width - 1) / 2, work);
    } else {
      outer.template columns<inverse>(strips(src, srcStep), strips(dst, dstStep), width, work);
    }
  }
  // A column of real numbers.
  template <bool inverse>
  void transformOuter(const float* src, int64_t srcStep, float* dst, int64_t dstStep, float* work) const {
    const int64_t height = imageSize.height;
    for (int64_t y = 0; y < height; y++) work[y] = load<float>(rowAt(src, y, srcStep));
    outer.template line<inverse>(work, work, work + outerFloats());
    for (int64_t y = 0; y < height; y++) store(rowAt(dst, y, dstStep), work[y]);
  }

  ImageSize imageSize;
  bool isWhole;
  Line rows;  // for each row, or for the whole image
  // In packed spectra, the first column and the last one of an even width are real numbers, and all others are complex.
  Line outer;              // for all columns of complex images, and for the real columns of packed spectra
  ComplexTransform inner;  // for the complex columns of packed spectra
};

using RealFFT = Context<ImageTransform<RealTransform>, 26>;
using ComplexDFT = Context<ImageTransform<ComplexTransform>, 27>;
using RealDFT = Context<ImageTransform<RealTransform>, 28>;

template <class C, class Opaque>
static StatusCode create(Opaque** context, ImageSize size, QimsFftScale flag, StatusCode tooLarge) {
  Normalisation normalisation;
  if (!normalisation.choose(flag, int64_t(size.width) * size.height)) return qimStsFftFlagErr;
  // The tables of longer sides would take gigabytes.
  if (size.width >= 1 << 27 || size.height >= 1 << 25 || !isTaken<C>(size.width)) return tooLarge;
  return buildAllocated(reinterpret_cast<C**>(context), size, normalisation, 0);
}

template <class C, bool inverse>
static StatusCode transformImage(const void* src, int32_t srcStep, void* dst, int32_t dstStep, const void* opaque) {
  const C* const context = static_cast<const C*>(opaque);
  if (!context) return qimStsNullPtrErr;
  if (context->tag != C::itsTag) return qimStsContextMatchErr;
  if (!src || !dst) return qimStsNullPtrErr;
  if (srcStep <= 0 || dstStep <= 0) return qimStsStepErr;
  const int64_t gapless = context->transform.gaplessFloats(srcStep, dstStep);
  return runWithMemory(context->workBytes + gapless * int64_t(sizeof(float)), [=](float* work) {
    context->transform.template run<inverse>(static_cast<const float*>(src), srcStep, static_cast<float*>(dst), dstStep,
                                             context->normalisation, gapless, work);
  });
}

StatusCode qimiDFTInitAlloc_C_32fc(QimiDFTContext_C_32fc** context, ImageSize size, QimsFftScale flag, QimsHint) {
  if (!context) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  return create<ComplexDFT>(context, size, flag, qimStsSizeErr);
}
StatusCode qimiDFTInitAlloc_R_32f(QimiDFTContext_R_32f** context, ImageSize size, QimsFftScale flag, QimsHint) {
  if (!context) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  return create<RealDFT>(context, size, flag, qimStsSizeErr);
}
StatusCode qimiFFTInitAlloc_R_32f(QimiFFTContext_R_32f** context, int32_t widthOrder, int32_t heightOrder,
                                  QimsFftScale flag, QimsHint) {
  if (!context) return qimStsNullPtrErr;
  if (uint32_t(widthOrder) > 30 || uint32_t(heightOrder) > 30) return qimStsFftOrderErr;
  return create<RealFFT>(context, {1 << widthOrder, 1 << heightOrder}, flag, qimStsFftOrderErr);
}

StatusCode qimiDFTFree_C_32fc(QimiDFTContext_C_32fc* context) {
  return release(reinterpret_cast<ComplexDFT*>(context));
}
StatusCode qimiDFTFree_R_32f(QimiDFTContext_R_32f* context) { return release(reinterpret_cast<RealDFT*>(context)); }
StatusCode qimiFFTFree_R_32f(QimiFFTContext_R_32f* context) { return release(reinterpret_cast<RealFFT*>(context)); }

StatusCode qimiDFTFwd_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t*) {
  return transformImage<ComplexDFT, false>(src, srcStep, dst, dstStep, context);
}
StatusCode qimiDFTInv_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t*) {
  return transformImage<ComplexDFT, true>(src, srcStep, dst, dstStep, context);
}
StatusCode qimiDFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiDFTContext_R_32f* context, uint8_t*) {
  return transformImage<RealDFT, false>(src, srcStep, dst, dstStep, context);
}
StatusCode qimiFFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t*) {
  return transformImage<RealFFT, false>(src, srcStep, dst, dstStep, context);
}
StatusCode qimiFFTInv_PackToR_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t*) {
  return transformImage<RealFFT, true>(src, srcStep, dst, dstStep, context);
}

}  // namespace qim::QIM_CLASS
