/*
 * Times two-dimensional Fourier transforms, complex and real, beside those of FFTW, and the
 * product of two packed spectra. The functions that return a Timing::Call create a context first
 * and leave only the transform to the call, so that setting up isn't timed.
 */
#include <memory>

#include "bench/fftw.h"

// Powers of two only, because timeInverse passes the sides as orders.
static const std::vector<ImageSize> squares = {{8, 8},     {16, 16},     {64, 64},    {128, 128},
                                               {512, 512}, {1024, 1024}, {2048, 2048}};
static const std::vector<ImageSize> sizes = {
    {8, 8},     {16, 16},     {1, 1024},    {3, 1000},    {30, 400},    {64, 64},    {128, 128},
    {512, 512}, {1024, 1024}, {2048, 2048}, {360, 480},   {1000, 1000}, {509, 509},  {8, 1},
    {511, 2},   {8, 509},     {126, 130},   {15, 100000}, {30, 100000}, {90, 50000}, {64, 65536}};

static float* floats(uint8_t* p) { return reinterpret_cast<float*>(p); }
// The logarithm of a power of two: 64 gives 6. For other sides it is merely the number of trailing
// zero bits, 0 for 509, and a side of 0 is undefined.
static int orderOf(int32_t side) { return __builtin_ctz(uint32_t(side)); }

template <class Transform>
static Timing::Call timeComplex(const Pictures& p, Transform transform) {
  QimiDFTContext_C_32fc* context = nullptr;
  qimiDFTInitAlloc_C_32fc(&context, p.size, scaleNeither, noPreference);
  const std::shared_ptr<QimiDFTContext_C_32fc> owner(context, qimiDFTFree_C_32fc);
  // Copies p, and with owner a share of the context, which is freed once the last copy of the call
  // is gone.
  return [=] {
    transform(reinterpret_cast<ComplexFloat*>(p.src), p.step(8), reinterpret_cast<ComplexFloat*>(p.dst), p.step(8),
              owner.get(), nullptr);
  };
}
static Timing::Call timeReal(const Pictures& p) {
  QimiDFTContext_R_32f* context = nullptr;
  qimiDFTInitAlloc_R_32f(&context, p.size, scaleNeither, noPreference);
  const std::shared_ptr<QimiDFTContext_R_32f> owner(context, qimiDFTFree_R_32f);
  return [=] { qimiDFTFwd_RToPack_32f_C1R(floats(p.src), p.step(4), floats(p.dst), p.step(4), owner.get(), nullptr); };
}
static Timing::Call timeInverse(const Pictures& p) {
  QimiFFTContext_R_32f* context = nullptr;
  qimiFFTInitAlloc_R_32f(&context, orderOf(p.size.width), orderOf(p.size.height), scaleNeither, noPreference);
  const std::shared_ptr<QimiFFTContext_R_32f> owner(context, qimiFFTFree_R_32f);
  return [=] { qimiFFTInv_PackToR_32f_C1R(floats(p.src), p.step(4), floats(p.dst), p.step(4), owner.get(), nullptr); };
}

static const Timing timings[] = {
    {"DFTFwd_CToC_32fc_C1R", 8, sizes, [](auto& p) { return timeComplex(p, qimiDFTFwd_CToC_32fc_C1R); },
     prepareFftw<false, false>},
    {"DFTInv_CToC_32fc_C1R", 8, sizes, [](auto& p) { return timeComplex(p, qimiDFTInv_CToC_32fc_C1R); },
     prepareFftw<false, true>},
    {"DFTFwd_RToPack_32f_C1R", 4, sizes, timeReal, prepareFftw<true, false>},
    {"FFTInv_PackToR_32f_C1R", 4, squares, timeInverse, prepareFftw<true, true>},
    {"MulPackConj_32f_C1R", 4,
     [](auto& p) {
       // The second operand starts halfway between src and dst, which lie 1 << 30 bytes apart.
       // Each operand thus has 536870912 bytes, and the largest usual image, 8000 x 8000 floats,
       // takes 256000000.
       qimiMulPackConj_32f_C1R(floats(p.src), p.step(4), floats(p.src + (1 << 29)), p.step(4), floats(p.dst), p.step(4),
                               p.size);
     }},
};
