/*
 * Compares complex and real Fourier transforms of images with spectra from a separate reference,
 * expectedSpectrum. Each test allocates a context for one size and one scaling, runs transforms
 * with it and frees it through the function of the same kind. Real images go to a packed form with
 * as many floats as the image has pixels, and one test spells out its order cell by cell. The
 * remaining tests cover the scale factors, the order of the argument checks and refused memory.
 */
#include "tests/image/fourier/spectrum.h"

namespace qim::QIM_CLASS {

using ComplexPixel = std::array<float, 2>;

// unlike tells these two apart by their gap alone, so one of them has to keep a gap and the other
// has to stay without.
constexpr Layout tight = {0, false, 0, false}, apart = {4, false, 4, true};
// For the source of a result: one of both has gaps.
static Layout unlike(const Layout& layout) { return layout.gap ? tight : apart; }

// Lengths of one pass and of several, with large prime factors, and beyond a strip of columns; images that pass as a
// whole, and others.
static const ImageSize sizes[] = {{1, 1},     {1, 7},     {7, 1},     {2, 2},     {2, 5},   {3, 4},     {5, 3},
                                  {8, 16},    {9, 17},    {16, 18},   {17, 10},   {18, 53}, {53, 64},   {64, 64},
                                  {100, 9},   {12, 225},  {360, 20},  {360, 100}, {4, 509}, {211, 107}, {2002, 37},
                                  {900, 130}, {12420, 2}, {3, 12420}, {13, 1100}};

static Image<ComplexPixel> complexImage(const Numbers& numbers, ImageSize size, Layout layout) {
  Image<ComplexPixel> image(size, layout);
  // i runs on from row to row, so the number for (x, y) is numbers[y * width + x], whatever gaps
  // the layout puts between rows.
  for (int y = 0, i = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++, i++)
      image.set(x, y, {float(numbers[size_t(i)].real()), float(numbers[size_t(i)].imag())});
  return image;
}

TEST(Fourier, ComplexImages) {
  for (ImageSize size : sizes) {
    SCOPED_TRACE(size);
    const Numbers numbers = randomNumbers(size_t(size.width) * size_t(size.height));
    QimiDFTContext_C_32fc* context;
    // One context serves both directions. With this scaling each of them divides by the square
    // root of the pixel count, so the expected spectrum is divided in the same way for either
    // sign.
    ASSERT_EQ(qimiDFTInitAlloc_C_32fc(&context, size, scaleBothBySqrtN, noPreference), 0);
    for (int sign : {-1, 1}) {
      const auto transform = sign < 0 ? qimiDFTFwd_CToC_32fc_C1R : qimiDFTInv_CToC_32fc_C1R;
      Numbers spectrum = expectedSpectrum(numbers, size, sign);
      for (auto& number : spectrum) number /= sqrt(double(numbers.size()));
      for (Layout layout : {tight, apart}) {
        const Image<ComplexPixel> src = complexImage(numbers, size, unlike(layout)),
                                  expected = complexImage(spectrum, size, layout);
        // dst gets the layout of expected but starts with the pixels of src, so a transform that
        // writes nothing leaves the source there and not the result.
        const Image<ComplexPixel> dst = withPixels(expected, src, size), inPlace = src;
        EXPECT_EQ(transform(src.data(), src.step(), dst.data(), dst.step(), context, nullptr), 0);
        EXPECT_TRUE(near(dst, expected, tolerance(spectrum)));
        EXPECT_EQ(transform(inPlace.data(), src.step(), inPlace.data(), src.step(), context, nullptr), 0);
        // In place, the result has to equal the one written to dst exactly, without a tolerance,
        // though it lies in the layout of src.
        EXPECT_TRUE(same(inPlace, withPixels(src, dst, size)));
      }
    }
    EXPECT_EQ(qimiDFTFree_C_32fc(context), 0);
    // One failing size is enough, as the later ones would mostly repeat it. The context has been
    // freed by now.
    if (HasFailure()) return;
  }
}

static Image<float> realImage(const Numbers& numbers, ImageSize size, Layout layout) {
  Image<float> image(size, layout);
  for (int y = 0, i = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++, i++) image.set(x, y, float(numbers[size_t(i)].real()));
  return image;
}
// Complex numbers without imaginary parts, so that expectedSpectrum takes them as it takes those
// of complex images, and realImage loses nothing when it keeps the real parts alone.
static Numbers randomReals(ImageSize size) {
  Numbers numbers = randomNumbers(size_t(size.width) * size_t(size.height));
  for (auto& number : numbers) number = number.real();
  return numbers;
}

// A real transform, out of place and in place.
template <class Context>
static void expectTransform(StatusCode (*transform)(const float*, int32_t, float*, int32_t, const Context*, uint8_t*),
                            const Context* context, ImageSize size, const Image<float>& src,
                            const Image<float>& expected, double allowed) {
  const Image<float> dst = withPixels(expected, src, size), inPlace = src;
  EXPECT_EQ(transform(src.data(), src.step(), dst.data(), dst.step(), context, nullptr), 0);
  EXPECT_TRUE(near(dst, expected, allowed));
  EXPECT_EQ(transform(inPlace.data(), src.step(), inPlace.data(), src.step(), context, nullptr), 0);
  EXPECT_TRUE(same(inPlace, withPixels(src, dst, size)));
}

TEST(Fourier, RealImages) {
  for (ImageSize size : sizes) {
    SCOPED_TRACE(size);
    const Numbers numbers = randomReals(size), spectrum = expectedSpectrum(numbers, size, -1);
    QimiDFTContext_R_32f* context;
    ASSERT_EQ(qimiDFTInitAlloc_R_32f(&context, size, scaleNeither, noPreference), 0);
    for (Layout layout : {tight, apart}) {
      Image<float> packed(size, layout);
      // The spectrum of real pixels is symmetric: the number at (-u, -v), counted round the edges,
      // is the conjugate of that at (u, v). About half of the numbers therefore suffice, and their
      // parts fit into width * height floats.
      pack(spectrum, size, packed);
      expectTransform(qimiDFTFwd_RToPack_32f_C1R, context, size, realImage(numbers, size, unlike(layout)), packed,
                      tolerance(spectrum));
    }
    EXPECT_EQ(qimiDFTFree_R_32f(context), 0);
    if (HasFailure()) return;
  }
}

TEST(Fourier, RealImagesWithSidesOfPowersOfTwo) {
  const int orders[][2] = {{0, 0}, {0, 3}, {3, 0}, {1, 1}, {1, 4},  {2, 1}, {3, 3},
                           {4, 5}, {5, 3}, {6, 6}, {7, 9}, {10, 7}, {1, 14}};
  for (const auto& order : orders) {
    // Orders are the binary logarithms of the sides: {4, 5} is an image 16 wide and 32 high.
    const ImageSize size = {1 << order[0], 1 << order[1]};
    SCOPED_TRACE(size);
    const Numbers numbers = randomReals(size), spectrum = expectedSpectrum(numbers, size, -1);
    Image<float> image = realImage(numbers, size, apart), packed(size, tight);
    pack(spectrum, size, packed);
    QimiFFTContext_R_32f* context;
    // Scaling the inverse alone leaves the forward result equal to the plain sum that
    // expectedSpectrum gives, and still lets the inverse return the original pixels.
    ASSERT_EQ(qimiFFTInitAlloc_R_32f(&context, order[0], order[1], scaleInverseByN, noPreference), 0);
    expectTransform(qimiFFTFwd_RToPack_32f_C1R, context, size, image, packed, tolerance(spectrum));
    // The images swap roles here: the packed reference goes in, not the forward transform's
    // output, so an error in one direction can't hide one in the other.
    expectTransform(qimiFFTInv_PackToR_32f_C1R, context, size, packed, image, 1e-6);
    EXPECT_EQ(qimiFFTFree_R_32f(context), 0);
    if (HasFailure()) return;
  }
}

TEST(Fourier, PacksSpectra) {
  // Which float is which number's part, row by row.
  const struct {
    // Within a row, a real part is followed by its imaginary part. The first column, and for an
    // even width the last one too, is packed downwards instead: in the 4 by 3 image, column 3
    // holds the real part of (2, 0), then the real and the imaginary part of (2, 1). Left out are
    // conjugates of numbers that are present, such as (3, 1) in the 5 by 4 image, the conjugate of
    // (2, 3).
    ImageSize size;
    std::vector<Cell> cells;
  } spectra[] = {
      {{5, 4}, {{0, 0, false}, {1, 0, false}, {1, 0, true},  {2, 0, false}, {2, 0, true},  {0, 1, false}, {1, 1, false},
                {1, 1, true},  {2, 1, false}, {2, 1, true},  {0, 1, true},  {1, 2, false}, {1, 2, true},  {2, 2, false},
                {2, 2, true},  {0, 2, false}, {1, 3, false}, {1, 3, true},  {2, 3, false}, {2, 3, true}}},
      {{4, 3},
       {{0, 0, false},
        {1, 0, false},
        {1, 0, true},
        {2, 0, false},
        {0, 1, false},
        {1, 1, false},
        {1, 1, true},
        {2, 1, false},
        {0, 1, true},
        {1, 2, false},
        {1, 2, true},
        {2, 1, true}}},
  };
  for (const auto& s : spectra) {
    const Numbers numbers = randomReals(s.size), spectrum = expectedSpectrum(numbers, s.size, -1);
    const Image<float> src = realImage(numbers, s.size, tight), dst(s.size, tight);
    QimiDFTContext_R_32f* context;
    ASSERT_EQ(qimiDFTInitAlloc_R_32f(&context, s.size, scaleNeither, noPreference), 0);
    EXPECT_EQ(qimiDFTFwd_RToPack_32f_C1R(src.data(), src.step(), dst.data(), dst.step(), context, 0), 0);
    EXPECT_EQ(qimiDFTFree_R_32f(context), 0);
    for (size_t i = 0; i < s.cells.size(); i++) {
      const Cell cell = s.cells[i];
      // spectrum holds all numbers row by row, while i counts floats of the packed image. In the 4
      // by 3 image, float 11 lies at column 3 of row 2 and is the imaginary part of number 1 * 4 +
      // 2 = 6.
      const auto number = spectrum[size_t(cell.v * s.size.width + cell.u)];
      EXPECT_NEAR(dst.get(int(i) % s.size.width, int(i) / s.size.width), cell.imaginary ? number.imag() : number.real(),
                  tolerance(spectrum))
          << i;
    }
  }
}

TEST(Fourier, ScalesAsTheFlagSays) {
  const struct {
    QimsFftScale flag;
    // All images have 4 * 16 = 64 pixels. The first number of a forward transform is the sum of
    // the pixels, 64 before scaling; a single 1 at the origin becomes 1 in each pixel. The square
    // root of 64 gives the factors 8 and 1 / 8.
    float forward, inverse;  // what a constant image of 1 becomes, and what a single 1 becomes
  } cases[] = {
      {scaleForwardByN, 1, 1}, {scaleInverseByN, 64, 1 / 64.f}, {scaleBothBySqrtN, 8, 1 / 8.f}, {scaleNeither, 64, 1}};
  for (const auto& c : cases) {
    QimiFFTContext_R_32f* real;
    QimiDFTContext_R_32f* anySize;
    QimiDFTContext_C_32fc* complex;
    ASSERT_EQ(qimiFFTInitAlloc_R_32f(&real, 2, 4, c.flag, noPreference), 0);
    ASSERT_EQ(qimiDFTInitAlloc_R_32f(&anySize, {4, 16}, c.flag, noPreference), 0);
    ASSERT_EQ(qimiDFTInitAlloc_C_32fc(&complex, {4, 16}, c.flag, noPreference), 0);
    float ones[64], result[64], single[64] = {1};
    ComplexFloat complexOnes[64], complexResult[64], complexSingle[64] = {{1, 0}};
    std::fill(ones, ones + 64, 1.f);
    std::fill(complexOnes, complexOnes + 64, ComplexFloat{1, 0});
    // Steps are in bytes: four floats make 16, and four complex numbers make 32 further down.
    qimiFFTFwd_RToPack_32f_C1R(ones, 16, result, 16, real, nullptr);
    EXPECT_FLOAT_EQ(result[0], c.forward);
    qimiFFTInv_PackToR_32f_C1R(single, 16, result, 16, real, nullptr);
    EXPECT_FLOAT_EQ(result[63], c.inverse);
    qimiDFTFwd_RToPack_32f_C1R(ones, 16, result, 16, anySize, nullptr);
    EXPECT_FLOAT_EQ(result[0], c.forward);
    qimiDFTFwd_CToC_32fc_C1R(complexOnes, 32, complexResult, 32, complex, nullptr);
    EXPECT_FLOAT_EQ(complexResult[0].re, c.forward);
    qimiDFTInv_CToC_32fc_C1R(complexSingle, 32, complexResult, 32, complex, nullptr);
    EXPECT_FLOAT_EQ(complexResult[63].re, c.inverse);
    qimiFFTFree_R_32f(real);
    qimiDFTFree_R_32f(anySize);
    qimiDFTFree_C_32fc(complex);
  }
}

TEST(Fourier, ChecksContextThenImagesThenSteps) {
  QimiDFTContext_C_32fc *complex = nullptr, *none = nullptr;
  QimiDFTContext_R_32f* real = nullptr;
  QimiFFTContext_R_32f* fft = nullptr;
  // A flag that the contexts refuse. Passing it along with a null pointer, a bad size or a bad
  // order shows that those are reported first.
  constexpr auto badFlag = QimsFftScale(3);
  EXPECT_EQ(qimiDFTInitAlloc_C_32fc(nullptr, {0, 0}, badFlag, noPreference), qimStsNullPtrErr);
  EXPECT_EQ(qimiDFTInitAlloc_R_32f(nullptr, {0, 0}, badFlag, noPreference), qimStsNullPtrErr);
  for (ImageSize size : impossibleSizes) {
    EXPECT_EQ(qimiDFTInitAlloc_C_32fc(&complex, size, badFlag, noPreference), qimStsSizeErr);
    EXPECT_EQ(qimiDFTInitAlloc_R_32f(&real, size, badFlag, noPreference), qimStsSizeErr);
  }
  EXPECT_EQ(qimiDFTInitAlloc_C_32fc(&complex, {4, 4}, badFlag, noPreference), qimStsFftFlagErr);
  EXPECT_EQ(qimiDFTInitAlloc_R_32f(&real, {4, 4}, badFlag, noPreference), qimStsFftFlagErr);
  EXPECT_EQ(qimiFFTInitAlloc_R_32f(nullptr, 31, 0, badFlag, noPreference), qimStsNullPtrErr);
  for (const auto& order : {std::pair{31, 0}, {0, 31}, {-1, 0}, {0, -1}})
    EXPECT_EQ(qimiFFTInitAlloc_R_32f(&fft, order.first, order.second, badFlag, noPreference), qimStsFftOrderErr);
  EXPECT_EQ(qimiFFTInitAlloc_R_32f(&fft, 2, 2, badFlag, noPreference), qimStsFftFlagErr);
  EXPECT_EQ(qimiDFTInitAlloc_C_32fc(&complex, {67108879, 1}, scaleNeither, noPreference), qimStsSizeErr);  // a prime
  EXPECT_EQ(qimiDFTInitAlloc_R_32f(&real, {1 << 27, 1}, scaleNeither, noPreference), qimStsSizeErr);
  EXPECT_EQ(qimiDFTInitAlloc_R_32f(&real, {1, 1 << 25}, scaleNeither, noPreference), qimStsSizeErr);
  // The same kind of excess has two names: where sides are given as orders it is an order error,
  // otherwise a size error.
  EXPECT_EQ(qimiFFTInitAlloc_R_32f(&fft, 1, 25, scaleNeither, noPreference), qimStsFftOrderErr);
  // A refused allocation must leave the caller's pointer as it was.
  EXPECT_TRUE(!complex && !real && !fft);

  ASSERT_EQ(qimiDFTInitAlloc_C_32fc(&complex, {2, 2}, scaleNeither, noPreference), 0);
  ASSERT_EQ(qimiDFTInitAlloc_R_32f(&real, {2, 2}, scaleNeither, noPreference), 0);
  ComplexFloat a[4] = {}, b[4] = {};
  EXPECT_EQ(qimiDFTFwd_CToC_32fc_C1R(nullptr, 0, nullptr, 0, none, nullptr), qimStsNullPtrErr);
  // A context of another kind is recognised before the null images and zero steps are looked at.
  // The calls after it have zero steps too, which puts the pointers before the steps.
  EXPECT_EQ(qimiDFTFwd_CToC_32fc_C1R(nullptr, 0, nullptr, 0, reinterpret_cast<QimiDFTContext_C_32fc*>(real), nullptr),
            qimStsContextMatchErr);
  EXPECT_EQ(qimiDFTFwd_CToC_32fc_C1R(a, 0, nullptr, 0, complex, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiDFTFwd_CToC_32fc_C1R(nullptr, 0, b, 0, complex, nullptr), qimStsNullPtrErr);
  for (int32_t step : {0, -16}) {
    EXPECT_EQ(qimiDFTFwd_CToC_32fc_C1R(a, 16, b, step, complex, nullptr), qimStsStepErr);
    EXPECT_EQ(qimiDFTInv_CToC_32fc_C1R(a, step, b, 16, complex, nullptr), qimStsStepErr);
  }
  // Both contexts are for real images of floats, yet one made for DFT functions must not pass for
  // an FFT one.
  EXPECT_EQ(qimiFFTFwd_RToPack_32f_C1R(&a->re, 8, &b->re, 8, reinterpret_cast<QimiFFTContext_R_32f*>(real), nullptr),
            qimStsContextMatchErr);

  EXPECT_EQ(qimiDFTFree_C_32fc(nullptr), qimStsNullPtrErr);
  // Refusing to free a context of the wrong kind must leave it intact, as the next call frees it
  // properly.
  EXPECT_EQ(qimiDFTFree_C_32fc(reinterpret_cast<QimiDFTContext_C_32fc*>(real)), qimStsContextMatchErr);
  EXPECT_EQ(qimiDFTFree_R_32f(real), 0);
  EXPECT_EQ(qimiDFTFree_C_32fc(complex), 0);
}

TEST(Fourier, MemoryMayBeRefused) {
  const ImageSize size = {2, 1009};  // a large prime factor: building its context takes work memory
  const Image<float> image(size, tight);
  QimiDFTContext_R_32f* context = nullptr;
  refuseMemory([&] {
    const StatusCode status = qimiDFTInitAlloc_R_32f(&context, size, scaleNeither, noPreference);
    // Frees the context of a call that got its memory after all, so that the test doesn't leak it.
    if (status == qimStsNoErr) qimiDFTFree_R_32f(context);
    return status;
  });
  // Built while memory is available, so that the refusal below can strike the transform alone.
  ASSERT_EQ(qimiDFTInitAlloc_R_32f(&context, size, scaleNeither, noPreference), 0);
  refuseMemory([&] {
    return qimiDFTFwd_RToPack_32f_C1R(image.data(), image.step(), image.data(), image.step(), context, nullptr);
  });
  EXPECT_EQ(qimiDFTFree_R_32f(context), 0);
}

}  // namespace qim::QIM_CLASS
