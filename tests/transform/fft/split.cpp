/*
 * Transforms complex numbers whose real and imaginary parts lie in separate lines, by a DFT
 * context for all the lengths and by an FFT context for powers of two. Both share the work memory
 * and the expected spectrum, and write to dst, while src stays untouched for comparing the way
 * back.
 */
#include "transform/fft/split.h"

#include "tests/transform/frame.h"
#include "transform/dft/dft.h"
#include "transform/fft/fft.h"

namespace qim::QIM_CLASS {

// Complex numbers as a vector of real parts and one of imaginary parts.
struct Parts {
  // im copies re, which works because re is declared first and so is initialised first.
  explicit Parts(int length) : re({length, 1}, {0, false, 0, false}), im(re) {}
  void set(const Numbers& numbers) {
    for (size_t i = 0; i < numbers.size(); i++) {
      re.set(int(i), 0, float(numbers[i].real()));
      im.set(int(i), 0, float(numbers[i].imag()));
    }
  }
  Image<float> re, im;
};

TEST(SplitParts, AreTransformedBothWays) {
  for (int n : {1, 2, 3, 16, 17, 45, 53, 1000, 4096}) {
    SCOPED_TRACE(n);
    const Numbers numbers = randomNumbers(size_t(n)), result = expectedTransform(numbers, -1);
    Parts src(n);
    src.set(numbers);
    Parts dst = src, expected = src;
    expected.set(result);
    float *const re = dst.re.data(), *const im = dst.im.data();
    const auto expectResult = [&] {
      EXPECT_TRUE(near(dst.re, expected.re, tolerance(result)));
      EXPECT_TRUE(near(dst.im, expected.im, tolerance(result)));
    };
    const auto expectBack = [&] {
      for (int i = 0; i < n; i++) {
        // Flag 8 scales neither direction, so the way back gives n times the source.
        EXPECT_NEAR(dst.re.get(i, 0) / float(n), src.re.get(i, 0), 1e-6);
        EXPECT_NEAR(dst.im.get(i, 0) / float(n), src.im.get(i, 0), 1e-6);
      }
    };

    QimsDFTContext_C_32fc* dft = nullptr;
    ASSERT_EQ(qimsDFTInitAlloc_C_32fc(&dft, n, 8, 0), qimStsNoErr);
    const GuardedWork work(splitWorkFloats(dft));
    dftDirectSplit_32f(re, im, re, im, true, dft, work);
    expectResult();
    dftDirectSplit_32f(re, im, re, im, false, dft, work);
    expectBack();
    qimsDFTFree_C_32fc(dft);
    // This is 0 for powers of two alone: 16 & 15 = 0, but 45 & 44 = 44. Only 1, 2, 16 and 4096 go
    // on.
    if (n & (n - 1)) continue;

    QimsFFTContext_C_32fc* fft = nullptr;
    ASSERT_EQ(qimsFFTInitAlloc_C_32fc(&fft, __builtin_ctz(unsigned(n)), 8, 0), qimStsNoErr);
    // The source is read afresh, so the DFT results left in dst don't matter. The inverse then
    // runs in place.
    fftInCacheFwdSplit_32f(src.re.data(), src.im.data(), re, im, fft, work);
    expectResult();
    fftInCacheInvSplit_32f(re, im, re, im, fft, work);
    expectBack();
    qimsFFTFree_C_32fc(fft);
  }
}

}  // namespace qim::QIM_CLASS
