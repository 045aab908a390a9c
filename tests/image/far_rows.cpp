// Images whose rows lie so far apart that an offset of 32 bits leads elsewhere from row 32 on, a line for each
// function. The same call with rows side by side tells what is expected.
#include <initializer_list>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Row 32 starts at 32 * 2^26 = 2^31, the first offset that a signed 32-bit integer can't hold, and
// row 64 at 2^32, where an unsigned one wraps to 0. With 70 rows both limits are passed. No entry
// below may use more than rowBytes of a row, or the rows side by side would run into each other.
constexpr int rows = 70, rowBytes = 4096, farStep = 1 << 26;

// Nothing but the rows is ever touched, however much address space lies between them.
class Rows {
 public:
  // The last row needs just its own bytes, not a whole step. Widening to size_t comes before the
  // product, as 69 * 2^26 is already more than 32 bits hold.
  explicit Rows(int32_t step) : step(step), bytes(size_t(step) * (rows - 1) + rowBytes) {
    // Pages get memory when they are first touched, and MAP_NORESERVE keeps the system from
    // setting aside swap for the gaps between the rows.
    constexpr int flags = MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE;
    first.address = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, flags, -1, 0);
  }
  ~Rows() { munmap(first, bytes); }
  // A copy would unmap the same range a second time.
  Rows(const Rows&) = delete;

  // y has 64 bits so that the product has them too.
  uint8_t* row(int64_t y) const { return static_cast<uint8_t*>(first.address) + y * step; }

  const int32_t step;
  const size_t bytes;
  PixelPointer first;
};

// The first status that isn't 0, of calls that are made one after the other.
static StatusCode allOf(std::initializer_list<StatusCode> calls) {
  // All calls have been made by the time this runs: the list is built first, from left to right. A
  // context is thus freed even when a call before that failed, and calls may use what an earlier
  // one in the list has set.
  for (StatusCode status : calls)
    if (status) return status;
  return qimStsNoErr;
}

// The resized image is wider but lower than its source, so one call both enlarges and shrinks.
constexpr ImageSize size = {40, rows}, square = {rows, rows}, resized = {50, 60};
constexpr ImagePoint origin = {0, 0};

// Prepares what a resize call needs, in a fixed order: ask for the sizes, fill the context, then
// ask that context for the size of the work buffer. The vectors own the memory, so the object must
// outlive the resize call.
struct ResizeBuffers {
  std::vector<uint8_t> context, work;

  explicit ResizeBuffers(int interpolation) {
    int32_t contextSize, initSize, workSize;
    qimiResizeGetSize_8u(size, resized, interpolation, 0, &contextSize, &initSize);
    context.resize(contextSize);
    // The extra byte keeps &init[0] valid when the size is 0; the work buffer has one for the same
    // reason.
    std::vector<uint8_t> init(initSize + 1);
    if (interpolation == resizeInterpNearest) qimiResizeNearestInit_8u(size, resized, &context[0]);
    if (interpolation == resizeInterpLinear) qimiResizeLinearInit_8u(size, resized, &context[0]);
    if (interpolation == resizeInterpCubic) qimiResizeCubicInit_32f(size, resized, 0, 0.5f, &context[0], &init[0]);
    qimiResizeGetBufferSize_8u(&context[0], resized, 1, &workSize);
    work.resize(workSize + 1);
  }
};

// A line for each function, or for each path through one. The lambdas capture nothing and so
// become plain function pointers, and the same lambda runs on far and on near rows. Where the
// first parameter has no name, the function works in place on b. Results that aren't images go to
// b as well, where the test's comparison finds them.
static const struct {
  const char* name;
  StatusCode (*run)(PixelPointer src, PixelPointer dst, int32_t step);
} calls[] = {
    {"Copy", [](auto a, auto b, int32_t step) { return qimiCopy_16u_C3R(a, step, b, step, size); }},
    {"Copy_C3AC4", [](auto a, auto b, int32_t step) { return qimiCopy_16u_C3AC4R(a, step, b, step, size); }},
    {"Set", [](auto, auto b, int32_t step) { return qimiSet_32s_C1R(7, b, step, size); }},
    {"Set_C4C", [](auto, auto b, int32_t step) { return qimiSet_16u_C4CR(7, b, step, size); }},
    {"Mirror, rows",
     [](auto a, auto b, int32_t step) { return qimiMirror_32s_C3R(a, step, b, step, size, mirrorHorizontalAxis); }},
    {"Mirror, both axes",
     [](auto a, auto b, int32_t step) { return qimiMirror_32s_C3R(a, step, b, step, size, mirrorBothAxes); }},
    {"Mirror, both axes, from the last row up",
     [](auto a, auto b, int32_t step) {
       // The source starts at its last row and has a negative step, so its offsets run far below
       // the pointer.
       const PixelPointer last = {static_cast<uint8_t*>(a) + (rows - 1) * int64_t(step)};
       return qimiMirror_32s_C3R(last, -step, b, step, size, mirrorBothAxes);
     }},
    {"Mirror in place, rows",
     [](auto, auto b, int32_t step) { return qimiMirror_32s_C3R(b, step, b, step, size, mirrorHorizontalAxis); }},
    {"Mirror in place, columns",
     [](auto, auto b, int32_t step) { return qimiMirror_32s_C3R(b, step, b, step, size, mirrorVerticalAxis); }},
    {"Mirror in place, both axes",
     [](auto, auto b, int32_t step) { return qimiMirror_32s_C3R(b, step, b, step, size, mirrorBothAxes); }},
    {"Scale", [](auto a, auto b, int32_t step) { return qimiScale_16u8u_C1R(a, step, b, step, size, preferSpeed); }},
    {"Transpose, in blocks",
     [](auto a, auto b, int32_t step) { return qimiTranspose_8u_C1R(a, step, b, step, square); }},
    {"Transpose, in squares",
     [](auto a, auto b, int32_t step) { return qimiTranspose_8u_C3R(a, step, b, step, square); }},
    {"Transpose, narrow",
     [](auto a, auto b, int32_t step) {
       // The first call reads 70 rows and writes 3, the second reads 3 and writes 70, so each side
       // has its turn with large offsets.
       return allOf(
           {qimiTranspose_16u_C1R(a, step, b, step, {3, rows}), qimiTranspose_16u_C1R(a, step, b, step, {rows, 3})});
     }},
    {"Transpose in place", [](auto, auto b, int32_t step) { return qimiTranspose_8u_C1R(b, step, b, step, square); }},

    {"CFAToRGB",
     [](auto a, auto b, int32_t step) {
       return qimiCFAToRGB_16u_C1C3R(a, {0, 0, size.width, size.height}, size, step, b, step, cfaRGGB);
     }},
    {"RGBToGray", [](auto a, auto b, int32_t step) { return qimiRGBToGray_8u_C3C1R(a, step, b, step, size); }},

    {"ResizeNearest",
     [](auto a, auto b, int32_t step) {
       ResizeBuffers r(resizeInterpNearest);
       return qimiResizeNearest_8u_C1R(a, step, b, step, origin, resized, &r.context[0], &r.work[0]);
     }},
    {"ResizeLinear",
     [](auto a, auto b, int32_t step) {
       ResizeBuffers r(resizeInterpLinear);
       return qimiResizeLinear_8u_C1R(a, step, b, step, origin, resized, resizeBorderReplicate, nullptr, &r.context[0],
                                      &r.work[0]);
     }},
    {"ResizeCubic",
     [](auto a, auto b, int32_t step) {
       ResizeBuffers r(resizeInterpCubic);
       return qimiResizeCubic_32f_C1R(a, step, b, step, origin, resized, resizeBorderReplicate, nullptr, &r.context[0],
                                      &r.work[0]);
     }},

    {"FilterMax, small mask",
     [](auto a, auto b, int32_t step) {
       // The anchor is the window's top left corner, so the last of the 68 rows, 67, reads down to
       // row 69, the last there is.
       return qimiFilterMax_8u_C1R(a, step, b, step, {40, rows - 2}, {3, 3}, origin);
     }},
    {"FilterMax, large mask",
     [](auto a, auto b, int32_t step) {
       // Here 67 rows and a mask 4 high end at row 66 + 3 = 69.
       return qimiFilterMax_8u_C1R(a, step, b, step, {40, rows - 3}, {20, 4}, origin);
     }},
    {"FilterMax in place",
     [](auto, auto b, int32_t step) {
       return qimiFilterMax_8u_C1R(b, step, b, step, {40, 50}, {3, 3}, origin);
     }},
    {"FilterMax, above the anchor",
     [](auto a, auto b, int32_t step) {
       // A single row of output whose anchor is the lowest of the mask's 70 rows: from the last
       // row the window reaches up to row 0.
       const PixelPointer last = {static_cast<uint8_t*>(a) + (rows - 1) * int64_t(step)};
       return qimiFilterMax_8u_C1R(last, step, b, step, {40, 1}, {1, rows}, {0, rows - 1});
     }},

    {"ConvFull, small",
     [](auto a, auto b, int32_t step) {
       return qimiConvFull_32f_C1R(a, step, {40, rows - 2}, a, step, {3, 3}, b, step);
     }},
    {"ConvFull, by transforms",
     [](auto a, auto b, int32_t step) {
       // The full result is 500 + 500 - 1 = 999 floats wide, or 3996 bytes, which just fits into a
       // row, and 36 + 35 - 1 = 70 rows high.
       return qimiConvFull_32f_C1R(a, step, {500, 36}, a, step, {500, 35}, b, step);
     }},
    {"DFT_CToC",
     [](auto a, auto b, int32_t step) {
       QimiDFTContext_C_32fc* context = nullptr;
       // The elements of a braced list are evaluated from left to right, so context is set before
       // the later calls read it. As arguments of an ordinary call they would have no such order.
       // 500 complex floats take 4000 of the 4096 bytes.
       return allOf({qimiDFTInitAlloc_C_32fc(&context, {500, rows}, scaleNeither, noPreference),
                     qimiDFTFwd_CToC_32fc_C1R(a, step, b, step, context, nullptr),
                     qimiDFTInv_CToC_32fc_C1R(b, step, b, step, context, nullptr), qimiDFTFree_C_32fc(context)});
     }},
    {"DFT_RToPack",
     [](auto a, auto b, int32_t step) {
       QimiDFTContext_R_32f* context = nullptr;
       return allOf({qimiDFTInitAlloc_R_32f(&context, {1000, rows}, scaleNeither, noPreference),
                     qimiDFTFwd_RToPack_32f_C1R(a, step, b, step, context, nullptr), qimiDFTFree_R_32f(context)});
     }},
    {"FFT_RToPack, PackToR",
     [](auto a, auto b, int32_t step) {
       QimiFFTContext_R_32f* context = nullptr;
       // Orders 9 and 6 mean 512 x 64, so this uses 64 of the 70 rows.
       return allOf({qimiFFTInitAlloc_R_32f(&context, 9, 6, scaleNeither, noPreference),
                     qimiFFTFwd_RToPack_32f_C1R(a, step, b, step, context, nullptr),
                     qimiFFTInv_PackToR_32f_C1R(b, step, b, step, context, nullptr), qimiFFTFree_R_32f(context)});
     }},
    {"MulPackConj",
     [](auto a, auto b, int32_t step) { return qimiMulPackConj_32f_C1R(a, step, b, step, b, step, size); }},

    {"NormDiff_L1",
     [](auto a, auto b, int32_t step) { return qimiNormDiff_L1_32f_C1R(a, step, b, step, size, b, preferSpeed); }},
    {"Moments",
     [](auto a, auto b, int32_t step) {
       MomentState* state = nullptr;
       // The moment is written to the start of b and compared there like any pixel.
       return allOf({qimiMomentInitAlloc_64f(&state, noPreference), qimiMoments64f_32f_C1R(a, step, size, state),
                     qimiGetSpatialMoment_64f(state, 1, 2, 0, origin, b), qimiMomentFree_64f(state)});
     }},
};

// Runs each entry twice on equal contents, once with far rows and once with near ones, and expects
// equal bytes. This shows that the distance makes no difference, not that the results themselves
// are right.
TEST(FarRows, GiveTheSameAsRowsSideBySide) {
  const Rows farSrc(farStep), farDst(farStep), src(rowBytes), dst(rowBytes);
  const auto fill = [](const Rows& a, const Rows& b) {  // with words that are floats from 0.5 to 1, too
    for (int y = 0; y < rows; y++)
      for (int i = 0; i < rowBytes; i += 4) {
        const uint32_t word = 0x3F000000 | randomBits() >> 1;
        memcpy(a.row(y) + i, &word, sizeof word);
        memcpy(b.row(y) + i, &word, sizeof word);
      }
  };
  for (const auto& call : calls) {
    SCOPED_TRACE(call.name);
    // Filled anew for each entry, destinations included: the call before has overwritten them, and
    // functions that work in place read them.
    fill(farSrc, src);
    fill(farDst, dst);
    EXPECT_EQ(call.run(farSrc.first, farDst.first, farDst.step), qimStsNoErr);
    EXPECT_EQ(call.run(src.first, dst.first, dst.step), qimStsNoErr);
    // Compares whole rows, so bytes beside the image have to agree as well.
    for (int y = 0; y < rows; y++) EXPECT_EQ(memcmp(farDst.row(y), dst.row(y), rowBytes), 0) << "row " << y;
  }
}

}  // namespace qim::QIM_CLASS
