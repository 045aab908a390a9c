#include "transform/dft/complex.h"

#include "tests/transform/frame.h"

namespace qim::QIM_CLASS {

// Transforms every column of an image of numbers, which for a line are its only row.
template <class Call>
static void expectTransform(ImageSize size, Layout layout, bool alongRow, double sign, Call call) {
  const int count = alongRow ? 1 : size.width, length = alongRow ? size.width : size.height;
  Image<Complex32f> src(size, layout), dst = src, expected = dst;
  double allowed = 0;
  for (int x = 0; x < count; x++) {
    const Numbers numbers = randomNumbers(size_t(length)), result = expectedTransform(numbers, sign);
    allowed = std::max(allowed, tolerance(result));
    for (int i = 0; i < length; i++) {
      const int column = alongRow ? i : x, row = alongRow ? 0 : i;
      src.set(column, row, {float(numbers[size_t(i)].real()), float(numbers[size_t(i)].imag())});
      expected.set(column, row, {float(result[size_t(i)].real()), float(result[size_t(i)].imag())});
    }
  }
  const Image<Complex32f> before = src;
  call(src, dst);
  EXPECT_TRUE(near(dst, expected, allowed));
  EXPECT_TRUE(same(src, before));
  call(src, src);
  EXPECT_TRUE(near(src, expected, allowed));
}

TEST(ComplexTransform, Lines) {
  for (int n : lengths()) {
    SCOPED_TRACE(n);
    const Built<ComplexTransform> transform(n);
    const GuardedWork work(transform->workFloats());
    using Row = const Image<Complex32f>&;
    for (const Layout& layout : {Layout{0, false, 0, false}, Layout{0, false, 4, true}}) {
      expectTransform({n, 1}, layout, true, -1,
                      [&](Row src, Row dst) { transform->line<false>(src.data(), dst.data(), work); });
      expectTransform({n, 1}, layout, true, 1,
                      [&](Row src, Row dst) { transform->line<true>(src.data(), dst.data(), work); });
    }
    if (HasFailure()) return;
  }
}

TEST(ComplexTransform, Columns) {
  for (int n : {1, 2, 7, 16, 18, 32, 45, 53, 60, 107, 128, 289, 720, 2048, 12420})
    for (int width : {1, 7, 8, 9, 20, 85}) {
      if (n * width > 120000) continue;
      SCOPED_TRACE(testing::Message() << width << " columns of " << n);
      const Built<ComplexTransform> transform(n);
      const GuardedWork work(transform->columnsWorkFloats(width));
      using Columns = const Image<Complex32f>&;
      const auto strips = [](Columns image) { return Strips{image.data<uint8_t>(), image.step(), stripBytes}; };
      for (const Layout& layout : {Layout{0, false, 0, false}, Layout{12, false, 4, true}}) {
        expectTransform({width, n}, layout, false, -1, [&](Columns src, Columns dst) {
          transform->columns<false>(strips(src), strips(dst), width, work);
        });
        expectTransform({width, n}, layout, false, 1, [&](Columns src, Columns dst) {
          transform->columns<true>(strips(src), strips(dst), width, work);
        });
      }
      if (HasFailure()) return;
    }
}

}  // namespace qim::QIM_CLASS
