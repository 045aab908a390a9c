/*
 * Compares transforms of real lines with spectra computed from the definition, forward and
 * inverse, for one line and for several at once. Example makes both sides of the comparison, and
 * the test gives each direction the exact input, so an error in one can't hide in the other.
 */
#include "transform/dft/real.h"

#include "tests/transform/frame.h"

namespace qim::QIM_CLASS {

// Lines of real numbers and their packed spectra, a line in each row.
struct Example {
  Example(int n, int count) : lines({n, count}, {12, false, 0, false}), spectra({n, count}, {0, false, 4, true}) {
    for (int y = 0; y < count; y++) {
      Numbers numbers = randomNumbers(size_t(n));
      // Without imaginary parts, the second half of the spectrum mirrors the first and can be left
      // out.
      for (auto& number : numbers) number = number.real();
      const Numbers result = expectedTransform(numbers, -1);
      allowed = std::max(allowed, tolerance(result));
      for (int i = 0; i < n; i++) {
        lines.set(i, y, float(numbers[size_t(i)].real()));
        // For n = 4 the row is re 0, re 1, im 1, re 2: place 2 takes number 3 / 2 = 1, and being
        // even, its imaginary part.
        const auto number = result[size_t(i + 1) / 2];
        spectra.set(i, y, float(i > 0 && i % 2 == 0 ? number.imag() : number.real()));
      }
    }
  }
  Image<float> lines, spectra;
  double allowed = 0;
};

TEST(RealTransform, SingleLinesAndSeveral) {
  for (int n : lengths()) {
    const Built<RealTransform> transform(n);
    // The inverse has work memory of its own, so it can't lean on what the forward transform left.
    const GuardedWork work(transform->workFloats()), other(transform->workFloats());
    for (int count = int(transform->linesTogether()); count > 0; count /= 2) {
      SCOPED_TRACE(testing::Message() << count << " lines of " << n);
      const Example example(n, count);
      // Places for the results: the same bytes around other numbers.
      Image<float> spectra = example.spectra, lines = example.lines;
      // NaN replaces the copied results, so that the right numbers aren't there beforehand.
      for (int y = 0; y < count; y++)
        for (int x = 0; x < n; x++) spectra.set(x, y, NAN), lines.set(x, y, NAN);
      transform->lines<false>(example.lines.data(), example.lines.step(), spectra.data(), spectra.step(), count, work);
      EXPECT_TRUE(near(spectra, example.spectra, example.allowed));
      transform->lines<true>(example.spectra.data(), spectra.step(), lines.data(), lines.step(), count, other);
      for (int y = 0; y < count; y++)  // The inverse gives n times the lines.
        for (int x = 0; x < n; x++) lines.set(x, y, lines.get(x, y) / float(n));
      EXPECT_TRUE(near(lines, example.lines, n == 1 ? 0 : 2e-6));
      if (HasFailure()) return;
    }
  }
}

}  // namespace qim::QIM_CLASS
