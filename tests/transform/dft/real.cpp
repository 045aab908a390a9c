#include "transform/dft/real.h"

#include "tests/transform/frame.h"

namespace qim::QIM_CLASS {

// A line of real numbers and its packed spectrum, each in an image.
struct Example {
  explicit Example(int n) : line({n, 1}, {0, false, 0, false}), spectrum({n, 1}, {0, false, 4, true}) {
    Numbers numbers = randomNumbers(size_t(n));
    for (auto& number : numbers) number = number.real();
    const Numbers result = expectedTransform(numbers, -1);
    allowed = tolerance(result);
    for (int i = 0; i < n; i++) {
      line.set(i, 0, float(numbers[size_t(i)].real()));
      const auto number = result[size_t(i + 1) / 2];
      spectrum.set(i, 0, float(i > 0 && i % 2 == 0 ? number.imag() : number.real()));
    }
  }
  Image<float> line, spectrum;
  double allowed;
};

TEST(RealTransform, LinesAndPairsOfLines) {
  for (int n : lengths()) {
    SCOPED_TRACE(n);
    const Built<RealTransform> transform(n);
    const GuardedWork work(transform->workFloats());
    const Example a(n), b(n);
    // The inverse of the spectrum gives n times the line.
    const auto expectBack = [n](Image<float> result, const Example& example) {
      for (int i = 0; i < n; i++) result.set(i, 0, result.get(i, 0) / float(n));
      EXPECT_TRUE(near(result, example.line, 2e-6));
    };
    // A place for the result: the same bytes around other numbers.
    const auto unwritten = [n](Image<float> image) {
      for (int i = 0; i < n; i++) image.set(i, 0, NAN);
      return image;
    };
    Image<float> to = unwritten(a.spectrum), back = unwritten(a.line);
    transform->line<false>(a.line.data(), to.data(), work);
    EXPECT_TRUE(near(to, a.spectrum, a.allowed));
    transform->line<true>(a.spectrum.data(), back.data(), work);
    expectBack(back, a);

    Image<float> lineA = unwritten(a.line), lineB = unwritten(b.line);
    Image<float> spectrumA = unwritten(a.spectrum), spectrumB = unwritten(b.spectrum);
    transform->linePair<false>(a.line.data(), b.line.data(), spectrumA.data(), spectrumB.data(), work);
    EXPECT_TRUE(near(spectrumA, a.spectrum, a.allowed));
    EXPECT_TRUE(near(spectrumB, b.spectrum, b.allowed));
    transform->linePair<true>(a.spectrum.data(), b.spectrum.data(), lineA.data(), lineB.data(), work);
    expectBack(lineA, a);
    expectBack(lineB, b);
    if (HasFailure()) return;
  }
}

}  // namespace qim::QIM_CLASS
