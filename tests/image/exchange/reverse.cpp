#include "image/exchange/reverse.h"

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// With the last row first, too: a turn by 180 degrees.
template <class Pixel>
static void turnsUpsideDown(ImageSize size, Layout layout) {
  const Image<Pixel> src(size, layout);
  Image<Pixel> dst(size, layout), expected = dst;
  for (int y = 0; y < size.height; y++)
    for (int x = 0; x < size.width; x++) expected.set(size.width - 1 - x, size.height - 1 - y, src.get(x, y));
  const ptrdiff_t step = dst.step();
  reverseRows<sizeof(Pixel)>(src.data(), src.step(), dst.template data<uint8_t>() + (size.height - 1) * step, -step,
                             size.width, size.height);
  EXPECT_TRUE(same(dst, expected));
}

TEST(Reverse, TurnsUpsideDown) {
  forEachImage(widths, heights, turnsUpsideDown<uint8_t>);
  forEachImage(widths, heights, turnsUpsideDown<int32_t>);
  forEachImage(widths, heights, turnsUpsideDown<std::array<float, 3>>);
  turnsUpsideDown<int32_t>({1500, 1400}, {});  // large enough to bypass the caches
}

}  // namespace qim::QIM_CLASS
