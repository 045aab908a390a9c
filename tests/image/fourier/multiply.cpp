#include "image/fourier/multiply.h"

#include "tests/image/fourier/spectrum.h"

namespace qim::QIM_CLASS {

// The packed spectra of two random images, their product and that with the second one's conjugate.
struct Spectra {
  Spectra(ImageSize size, Layout layout) : a(size, layout), b(size, layout), product(a), correlation(a) {
    Numbers first = randomSpectrum(size), second = randomSpectrum(size), products, correlations;
    for (size_t i = 0; i < first.size(); i++) {
      products.push_back(first[i] * second[i]);
      correlations.push_back(first[i] * std::conj(second[i]));
    }
    pack(first, size, a);
    pack(second, size, b);
    pack(products, size, product);
    pack(correlations, size, correlation);
    allowed = tolerance(products);
  }
  static Numbers randomSpectrum(ImageSize size) {
    Numbers numbers = randomNumbers(size_t(size.width) * size_t(size.height));
    for (auto& number : numbers) number = number.real();
    return expectedSpectrum(numbers, size, -1);
  }
  Image<float> a, b, product, correlation;
  double allowed;
};

TEST(Multiply, PackedSpectra) {
  forEachImage({1, 2, 3, 4, 5, 16, 17, 18, 35}, {1, 2, 3, 4, 5, 8}, [](ImageSize size, Layout layout) {
    if (layout.upwards) return;
    const Spectra s(size, layout);
    const int32_t step = s.a.step();
    float *const a = s.a.data(), *const b = s.b.data();
    const Image<float> dst = s.a;
    EXPECT_EQ(qimiMulPackConj_32f_C1R(a, step, b, step, dst.data(), step, size), 0);
    EXPECT_TRUE(near(dst, s.correlation, s.allowed));
    const Image<float> first = s.a, second = s.b;
    EXPECT_EQ(qimiMulPackConj_32f_C1R(first.data(), step, b, step, first.data(), step, size), 0);
    EXPECT_TRUE(near(first, s.correlation, s.allowed));
    EXPECT_EQ(qimiMulPackConj_32f_C1R(a, step, second.data(), step, second.data(), step, size), 0);
    EXPECT_TRUE(near(second, withPixels(s.b, s.correlation, size), s.allowed));
    const Image<float> product = s.b;
    EXPECT_EQ(mulPack_32f(a, step, product.data(), step, size), 0);
    EXPECT_TRUE(near(product, withPixels(s.b, s.product, size), s.allowed));
  });
}

TEST(Multiply, PackedSpectraClosingUpInPlace) {
  constexpr ImageSize size = {6, 8};
  const Spectra s(size, {8, false, 0, false});
  float* const a = s.a.data<float>();
  EXPECT_EQ(qimiMulPackConj_32f_C1R(a, s.a.step(), s.b.data(), s.b.step(), a, 24, size), 0);
  for (int i = 0; i < 48; i++) EXPECT_NEAR(a[i], s.correlation.get(i % 6, i / 6), s.allowed);
}

TEST(Multiply, ChecksPointersThenStepsThenSize) {
  float a[4] = {1, 2, 3, 4}, b[4] = {1, 2, 3, 4};
  for (int i = 0; i < 3; i++) {
    const auto expect = [&](int32_t step, ImageSize size, StatusCode status) {
      const bool missing = status == qimStsNullPtrErr;
      EXPECT_EQ(
          qimiMulPackConj_32f_C1R(missing && i == 0 ? nullptr : a, i == 0 ? step : 8, missing && i == 1 ? nullptr : b,
                                  i == 1 ? step : 8, missing && i == 2 ? nullptr : a, i == 2 ? step : 8, size),
          status)
          << "argument " << i;
    };
    expect(0, {0, 0}, qimStsNullPtrErr);
    expect(0, {0, 0}, qimStsStepErr);
    expect(8, {2, 0}, qimStsSizeErr);
    expect(8, {0, 2}, qimStsSizeErr);
  }
  EXPECT_EQ(mulPack_32f(nullptr, 0, b, 0, {0, 0}), qimStsNullPtrErr);
  EXPECT_EQ(mulPack_32f(a, 8, b, -8, {0, 0}), qimStsStepErr);
  EXPECT_EQ(mulPack_32f(a, 8, b, 8, {0, 2}), qimStsSizeErr);
}

}  // namespace qim::QIM_CLASS
