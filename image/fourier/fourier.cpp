// Fourier transforms of images: of their rows, then of their columns, or for the inverse of a packed spectrum the other
// way round.
#include "transform/dft/context.h"

namespace qim::QIM_CLASS {

// What the contexts of all kinds begin with. They lie in one block with their tables.
struct ImageContext {
  enum Tag : int32_t { none = 0, realFFT = 26, complexDFT = 27, realDFT = 28 } tag;
  ImageSize size;
  Normalisation normalisation;
  int64_t workFloats;  // what a transform needs
};
struct ComplexContext : ImageContext {
  ComplexTransform rows, columns;

  void choose() {
    rows.choose(size.width);
    if (size.height != size.width) columns.choose(size.height);
  }
  void layOut(Memory& memory) {
    rows.layOut(memory);
    if (size.height == size.width) columns = rows;
    else columns.layOut(memory);
    workFloats = max(rows.workFloats(), columns.columnsWorkFloats());
  }
};
struct RealContext : ImageContext {
  RealTransform rows, edges;  // edges: the first and the last column, which stay real
  ComplexTransform columns;

  void choose() {
    rows.choose(size.width);
    if (size.height != size.width) edges.choose(size.height);
    columns.choose(size.height);
  }
  void layOut(Memory& memory) {
    rows.layOut(memory);
    if (size.height == size.width) edges = rows;
    else edges.layOut(memory);
    columns.layOut(memory);
    workFloats = max(max(rows.workFloats(), columns.columnsWorkFloats()), 2 * edgeFloats() + edges.workFloats());
  }
  int64_t edgeFloats() const { return roundUp(size.height, 16); }
};

template <class Context, class Opaque>
static StatusCode create(Opaque** out, ImageContext::Tag tag, ImageSize size, QimsFftScale flag) {
  Context context;
  context.size = size;
  if (!context.normalisation.choose(flag, int64_t(size.width) * size.height)) return qimStsFftFlagErr;
  if (size.width >= 1 << 27 || size.height >= 1 << 25)  // their tables would take gigabytes
    return tag == ImageContext::realFFT ? qimStsFftOrderErr : qimStsSizeErr;
  context.choose();
  Memory counted;
  counted.take<Context>(1);
  context.layOut(counted);
  void* const block = alignedMalloc(counted.bytes());
  if (!block) return qimStsMemAllocErr;
  Memory memory(block);
  Context* const result = memory.take<Context>(1);
  context.layOut(memory);
  context.tag = tag;
  memcpy(static_cast<void*>(result), &context, sizeof context);
  *out = reinterpret_cast<Opaque*>(result);
  return qimStsNoErr;
}

static StatusCode destroy(void* opaque, ImageContext::Tag tag) {
  ImageContext* const context = static_cast<ImageContext*>(opaque);
  if (!context) return qimStsNullPtrErr;
  if (context->tag != tag) return qimStsContextMatchErr;
  context->tag = ImageContext::none;
  alignedFree(context);
  return qimStsNoErr;
}

template <bool inverse>
static void scaleRow(const ImageContext& context, float* row, int32_t count) {
  if (context.normalisation.scaled[inverse]) qimsMulC_32f_I(context.normalisation.factor, row, count);
}

// Columns of complex numbers, of which the first begins at x.
static Strips columnsFrom(const float* x, int64_t step) {
  return {reinterpret_cast<uint8_t*>(const_cast<float*>(x)), step, stripBytes};
}

template <bool inverse>
static void transformComplex(const ComplexContext& context, const float* src, int64_t srcStep, float* dst,
                             int64_t dstStep, float* work) {
  const int32_t width = context.size.width, height = context.size.height;
  for (int64_t y = 0; y < height; y++) {
    if (y + 1 < height) prefetchRow(rowAt(src, y + 1, srcStep), width * 8);
    float* const row = rowAt(dst, y, dstStep);
    context.rows.line<inverse>(rowAt(src, y, srcStep), row, work);
    scaleRow<inverse>(context, row, 2 * width);
  }
  const Strips columns = columnsFrom(dst, dstStep);
  if (height > 1) context.columns.columns<inverse>(columns, columns, width, work);
}

// Rows of real numbers, or of packed spectra, two at a time.
template <bool inverse>
static void transformRows(const RealContext& context, const float* src, int64_t srcStep, float* dst, int64_t dstStep,
                          float* work) {
  const int32_t width = context.size.width, height = context.size.height;
  for (int64_t y = 0; y < height; y += 2) {
    const float* const from = rowAt(src, y, srcStep);
    float *const to = rowAt(dst, y, dstStep), *const below = rowAt(dst, y + 1, dstStep);
    if (y + 2 < height) prefetchRow(rowAt(src, y + 2, srcStep), width * 4);
    if (y + 3 < height) prefetchRow(rowAt(src, y + 3, srcStep), width * 4);
    if (y + 1 < height) context.rows.two<inverse>(from, rowAt(src, y + 1, srcStep), to, below, work);
    else context.rows.line<inverse>(from, to, work);
    scaleRow<inverse>(context, to, width);
    if (y + 1 < height) scaleRow<inverse>(context, below, width);
  }
}

// Columns of the packed spectra of rows. The first, and the last of an even width, are real; all others are pairs.
template <bool inverse>
static void transformColumns(const RealContext& context, const float* src, int64_t srcStep, float* dst, int64_t dstStep,
                             float* work) {
  const int64_t width = context.size.width, height = context.size.height, last = width - 1;
  float *const first = work, *const second = first + context.edgeFloats(), *const more = second + context.edgeFloats();
  for (int64_t y = 0; y < height; y++) {
    first[y] = load<float>(rowAt(src, y, srcStep));
    second[y] = load<float>(rowAt(src, y, srcStep) + last);
  }
  if (width % 2) context.edges.line<inverse>(first, first, more);
  else context.edges.two<inverse>(first, second, first, second, more);
  for (int64_t y = 0; y < height; y++) {
    store(rowAt(dst, y, dstStep), first[y]);
    if (width % 2 == 0) store(rowAt(dst, y, dstStep) + last, second[y]);
  }
  if (width > 2)
    context.columns.columns<inverse>(columnsFrom(src + 1, srcStep), columnsFrom(dst + 1, dstStep), (width - 1) / 2,
                                     work);
}

static void transformReal(const RealContext& context, const float* src, int64_t srcStep, float* dst, int64_t dstStep,
                          float* work) {
  transformRows<false>(context, src, srcStep, dst, dstStep, work);
  if (context.size.height > 1) transformColumns<false>(context, dst, dstStep, dst, dstStep, work);
}
static void invertPacked(const RealContext& context, const float* src, int64_t srcStep, float* dst, int64_t dstStep,
                         float* work) {
  if (context.size.height == 1) return transformRows<true>(context, src, srcStep, dst, dstStep, work);
  transformColumns<true>(context, src, srcStep, dst, dstStep, work);
  transformRows<true>(context, dst, dstStep, dst, dstStep, work);
}

// Checks the arguments of a transform, finds work memory and runs it.
template <class Context>
static StatusCode transformImage(void (*transform)(const Context&, const float*, int64_t, float*, int64_t, float*),
                                 ImageContext::Tag tag, const void* src, int32_t srcStep, void* dst, int32_t dstStep,
                                 const void* opaque, uint8_t* buffer) {
  const Context* const context = static_cast<const Context*>(opaque);
  if (!context) return qimStsNullPtrErr;
  if (context->tag != tag) return qimStsContextMatchErr;
  if (!src || !dst) return qimStsNullPtrErr;
  if (srcStep <= 0 || dstStep <= 0) return qimStsStepErr;
  // A caller can't know what a transform needs. But buffers have 64 bytes for each row, beyond a boundary of 16 bytes.
  const int64_t needed = context->workFloats * sizeof(float) + 64;
  const bool suffices = buffer && needed <= 64 * int64_t(context->size.height);
  const WorkMemory own(suffices ? 0 : needed);
  if (!suffices && !own.start) return qimStsMemAllocErr;
  void* const work = suffices ? alignUp(buffer, 64) : own.start;
  transform(*context, static_cast<const float*>(src), srcStep, static_cast<float*>(dst), dstStep,
            static_cast<float*>(work));
  return qimStsNoErr;
}

StatusCode qimiDFTInitAlloc_C_32fc(QimiDFTContext_C_32fc** context, ImageSize size, QimsFftScale flag, QimsHint) {
  if (!context) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  return create<ComplexContext>(context, ImageContext::complexDFT, size, flag);
}
StatusCode qimiDFTInitAlloc_R_32f(QimiDFTContext_R_32f** context, ImageSize size, QimsFftScale flag, QimsHint) {
  if (!context) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  return create<RealContext>(context, ImageContext::realDFT, size, flag);
}
StatusCode qimiFFTInitAlloc_R_32f(QimiFFTContext_R_32f** context, int32_t widthOrder, int32_t heightOrder,
                                  QimsFftScale flag, QimsHint) {
  if (!context) return qimStsNullPtrErr;
  if (uint32_t(widthOrder) > 30 || uint32_t(heightOrder) > 30) return qimStsFftOrderErr;
  return create<RealContext>(context, ImageContext::realFFT, {1 << widthOrder, 1 << heightOrder}, flag);
}

StatusCode qimiDFTFree_C_32fc(QimiDFTContext_C_32fc* context) { return destroy(context, ImageContext::complexDFT); }
StatusCode qimiDFTFree_R_32f(QimiDFTContext_R_32f* context) { return destroy(context, ImageContext::realDFT); }
StatusCode qimiFFTFree_R_32f(QimiFFTContext_R_32f* context) { return destroy(context, ImageContext::realFFT); }

StatusCode qimiDFTFwd_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t* buffer) {
  return transformImage(transformComplex<false>, ImageContext::complexDFT, src, srcStep, dst, dstStep, context, buffer);
}
StatusCode qimiDFTInv_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t* buffer) {
  return transformImage(transformComplex<true>, ImageContext::complexDFT, src, srcStep, dst, dstStep, context, buffer);
}
StatusCode qimiDFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiDFTContext_R_32f* context, uint8_t* buffer) {
  return transformImage(transformReal, ImageContext::realDFT, src, srcStep, dst, dstStep, context, buffer);
}
StatusCode qimiFFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t* buffer) {
  return transformImage(transformReal, ImageContext::realFFT, src, srcStep, dst, dstStep, context, buffer);
}
StatusCode qimiFFTInv_PackToR_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t* buffer) {
  return transformImage(invertPacked, ImageContext::realFFT, src, srcStep, dst, dstStep, context, buffer);
}

}  // namespace qim::QIM_CLASS
