#include "tests/image/fourier/spectrum.h"

namespace qim::QIM_CLASS {

using ComplexPixel = std::array<float, 2>;

constexpr Layout tight = {0, false, 0, false}, apart = {12, false, 4, true};

// Lengths of one pass and of several, with large prime factors, and beyond a strip of columns.
static const ImageSize sizes[] = {{1, 1},   {1, 7},    {7, 1},    {2, 2},     {2, 5},   {3, 4},    {5, 3},
                                  {8, 16},  {9, 17},   {16, 18},  {17, 10},   {18, 53}, {53, 64},  {64, 64},
                                  {100, 9}, {12, 360}, {360, 20}, {360, 100}, {4, 509}, {509, 30}, {2002, 37}};

static Image<ComplexPixel> complexImage(const Numbers& numbers, ImageSize size, Layout layout) {
  Image<ComplexPixel> image(size, layout);
  for (int y = 0, i = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++, i++)
      image.set(x, y, {float(numbers[size_t(i)].real()), float(numbers[size_t(i)].imag())});
  return image;
}

TEST(Fourier, ComplexImages) {
  for (ImageSize size : sizes) {
    SCOPED_TRACE(std::to_string(size.width) + " x " + std::to_string(size.height));
    const Numbers numbers = randomNumbers(size_t(size.width) * size_t(size.height));
    QimiDFTContext_C_32fc* context;
    ASSERT_EQ(qimiDFTInitAlloc_C_32fc(&context, size, scaleNeither, noPreference), 0);
    for (int sign : {-1, 1}) {
      const auto transform = sign < 0 ? qimiDFTFwd_CToC_32fc_C1R : qimiDFTInv_CToC_32fc_C1R;
      const auto run = [&](const Image<ComplexPixel>& src, const Image<ComplexPixel>& dst) {
        EXPECT_EQ(transform(src.data<ComplexFloat>(), src.step(), dst.data<ComplexFloat>(), dst.step(), context, 0), 0);
      };
      const Numbers spectrum = expectedSpectrum(numbers, size, sign);
      for (Layout layout : {tight, apart}) {
        const Image<ComplexPixel> src = complexImage(numbers, size, apart), expected = complexImage(spectrum, size, layout);
        Image<ComplexPixel> dst = expected, inPlace = complexImage(numbers, size, layout);
        run(src, dst);
        EXPECT_TRUE(near(dst, expected, tolerance(spectrum)));
        run(inPlace, inPlace);
        for (int y = 0; y < size.height; y++)
          for (int x = 0; x < size.width; x++) EXPECT_EQ(inPlace.get(x, y), dst.get(x, y));
      }
    }
    EXPECT_EQ(qimiDFTFree_C_32fc(context), 0);
    if (HasFailure()) return;
  }
}

}  // namespace qim::QIM_CLASS
