#include "signal/conjugate.h"

#include <cmath>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

TEST(Conjugate, NegatesTheImaginaryPart) {
  forEachImage(widths, {1}, [](ImageSize size, Layout layout) {
    const Image<Complex32f> src(size, layout);
    Image<Complex32f> dst(size, layout), expected = dst;
    for (int x = 0; x < size.width; x++) {
      uint64_t bits;
      Complex32f value = src.get(x, 0);
      memcpy(&bits, &value, sizeof bits);
      bits ^= 1ull << 63;
      memcpy(&value, &bits, sizeof bits);
      expected.set(x, 0, value);
    }
    EXPECT_EQ(qimsConj_32fc(src.data(), dst.data(), size.width), qimStsNoErr);
    EXPECT_TRUE(same(dst, expected));
  });
  Complex32f value = {1, 2};
  EXPECT_EQ(qimsConj_32fc(nullptr, &value, 0), qimStsNullPtrErr);
  EXPECT_EQ(qimsConj_32fc(&value, nullptr, 0), qimStsNullPtrErr);
  for (int length : {0, -1}) EXPECT_EQ(qimsConj_32fc(&value, &value, length), qimStsSizeErr);

  const Complex16s src[] = {{1, 2}, {3, 4}, {5, -32768}};
  Complex16s copy[3], mirror[3];
  conjMirrorCopy_16sc(src, copy, mirror, 3);
  EXPECT_EQ(memcmp(copy, src, sizeof src), 0);
  const Complex16s reversed[] = {{5, 32767}, {3, -4}, {1, -2}};
  EXPECT_EQ(memcmp(mirror, reversed, sizeof reversed), 0);
  Complex64f doubles[] = {{1, 2}, {3, -4}, {5, 0}};
  conjugate(doubles, doubles, 3);
  EXPECT_TRUE(doubles[0].im == -2 && doubles[1].re == 3 && doubles[1].im == 4 && std::signbit(doubles[2].im));
  Complex16s one = {1, 100}, other = {77, 88};
  conjMirrorCopy_16sc(&one, &one, &other, 1);
  EXPECT_TRUE(other.re == 1 && other.im == -100);
}

}  // namespace qim::QIM_CLASS
