/*
 * Checks the products of packed spectra against products of the full complex ones. Spectra makes
 * both: it multiplies the numbers one by one, with and without conjugating the second factor, and
 * packs factors and results. The tests then run the packed multiplication into a separate image,
 * over either factor and into closer rows of the first one.
 */
#include "image/fourier/multiply.h"

#include "tests/image/fourier/spectrum.h"

namespace qim::QIM_CLASS {

// The packed spectra of two random images, their product and that with the second one's conjugate.
struct Spectra {
  Spectra(ImageSize size, Layout layout) : a(size, layout), b(size, layout.other()), product(a), correlation(a) {
    Numbers first = randomSpectrum(size), second = randomSpectrum(size), products, correlations;
    for (size_t i = 0; i < first.size(); i++) {
      products.push_back(first[i] * second[i]);
      correlations.push_back(first[i] * std::conj(second[i]));
    }
    pack(first, size, a);
    pack(second, size, b);
    pack(products, size, product);
    pack(correlations, size, correlation);
    // Conjugating a factor doesn't change the size of a product, so this tolerance serves the
    // correlation as well.
    allowed = tolerance(products);
  }
  // Starts from real pixels, since packing relies on the symmetry of their spectra. Freely chosen
  // complex numbers would lose half of their content.
  static Numbers randomSpectrum(ImageSize size) {
    Numbers numbers = randomNumbers(size_t(size.width) * size_t(size.height));
    for (auto& number : numbers) number = number.real();
    return expectedSpectrum(numbers, size, -1);
  }
  // product and correlation are copied from a to get its layout, so a has to be declared before
  // them.
  Image<float> a, b, product, correlation;
  double allowed;
};

TEST(Multiply, PackedSpectra) {
  forEachImage({1, 2, 3, 4, 5, 16, 17, 18, 35}, {1, 2, 3, 4, 5, 8}, [](ImageSize size, Layout layout) {
    if (layout.upwards) return;
    const Spectra s(size, layout);
    const int32_t aStep = s.a.step(), bStep = s.b.step();
    float *const a = s.a.data(), *const b = s.b.data();
    const Image<float> dst(size, {20, false, 0, false});
    EXPECT_EQ(qimiMulPackConj_32f_C1R(a, aStep, b, bStep, dst.data(), dst.step(), size), 0);
    EXPECT_TRUE(near(dst, withPixels(dst, s.correlation, size), s.allowed));
    // Copies, because these calls write over a factor that later checks still need.
    const Image<float> first = s.a, second = s.b;
    EXPECT_EQ(qimiMulPackConj_32f_C1R(first.data(), aStep, b, bStep, first.data(), aStep, size), 0);
    EXPECT_TRUE(near(first, s.correlation, s.allowed));
    EXPECT_EQ(qimiMulPackConj_32f_C1R(a, aStep, second.data(), bStep, second.data(), bStep, size), 0);
    EXPECT_TRUE(near(second, withPixels(s.b, s.correlation, size), s.allowed));
    const Image<float> product = s.b;
    EXPECT_EQ(mulPack_32f(a, aStep, product.data(), bStep, size), 0);
    EXPECT_TRUE(near(product, withPixels(s.b, s.product, size), s.allowed));
  });
}

TEST(Multiply, PackedSpectraClosingUpInPlace) {
  constexpr ImageSize size = {6, 8};
  const Spectra s(size, {8, false, 0, false, 4});
  float* const a = s.a.data<float>();
  // The result's rows are 24 bytes apart, just their six floats, so they move up inside a. Result
  // row y ends at byte 24 * (y + 1), which is not beyond the start of source row y + 1.
  EXPECT_EQ(qimiMulPackConj_32f_C1R(a, s.a.step(), s.b.data(), s.b.step(), a, 24, size), 0);
  for (int i = 0; i < 48; i++) EXPECT_NEAR(a[i], s.correlation.get(i % 6, i / 6), s.allowed);
}

TEST(Multiply, ChecksPointersThenStepsThenSize) {
  float a[4] = {1, 2, 3, 4}, b[4] = {1, 2, 3, 4};
  constexpr auto correlate = qimiMulPackConj_32f_C1R;
  // Zero steps and an empty size come along with the null pointers, and the empty size again with
  // the bad steps, so each error also proves its place in the order.
  EXPECT_EQ(correlate(nullptr, 0, b, 0, a, 0, {0, 0}), qimStsNullPtrErr);
  EXPECT_EQ(correlate(a, 0, nullptr, 0, a, 0, {0, 0}), qimStsNullPtrErr);
  EXPECT_EQ(correlate(a, 0, b, 0, nullptr, 0, {0, 0}), qimStsNullPtrErr);
  EXPECT_EQ(mulPack_32f(nullptr, 0, b, 0, {0, 0}), qimStsNullPtrErr);
  EXPECT_EQ(mulPack_32f(a, 0, nullptr, 0, {0, 0}), qimStsNullPtrErr);
  for (int32_t step : {0, -8}) {
    EXPECT_EQ(correlate(a, step, b, 8, a, 8, {0, 0}), qimStsStepErr);
    EXPECT_EQ(correlate(a, 8, b, step, a, 8, {0, 0}), qimStsStepErr);
    EXPECT_EQ(correlate(a, 8, b, 8, a, step, {0, 0}), qimStsStepErr);
    EXPECT_EQ(mulPack_32f(a, step, b, 8, {0, 0}), qimStsStepErr);
    EXPECT_EQ(mulPack_32f(a, 8, b, step, {0, 0}), qimStsStepErr);
  }
  for (ImageSize size : impossibleSizes) {
    EXPECT_EQ(correlate(a, 8, b, 8, a, 8, size), qimStsSizeErr) << size;
    EXPECT_EQ(mulPack_32f(a, 8, b, 8, size), qimStsSizeErr) << size;
  }
}

}  // namespace qim::QIM_CLASS
