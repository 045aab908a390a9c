#include "image/exchange/reverse.h"

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// With one of the images passed from its last row up: a turn by 180 degrees.
template <class Pixel>
static void turnsUpsideDown(ImageSize size, Layout layout) {
  const Image<Pixel> src(size, layout);
  for (const bool flipSource : {false, true}) {
    Image<Pixel> dst(size, layout.other()), expected = dst;
    for (int y = 0; y < size.height; y++)
      for (int x = 0; x < size.width; x++) expected.set(size.width - 1 - x, size.height - 1 - y, src.get(x, y));
    const uint8_t* from = src.data();
    uint8_t* to = dst.data();
    ptrdiff_t srcStep = src.step(), dstStep = dst.step();
    if (flipSource) {
      from += (size.height - 1) * srcStep;
      srcStep = -srcStep;
    } else {
      to += (size.height - 1) * dstStep;
      dstStep = -dstStep;
    }
    reverseRows<sizeof(Pixel)>(from, srcStep, to, dstStep, size.width, size.height);
    EXPECT_TRUE(same(dst, expected));
  }
}

TEST(Reverse, TurnsUpsideDown) {
  forEachImage(widths, heights, turnsUpsideDown<uint8_t>);
  forEachImage(widths, heights, turnsUpsideDown<int32_t>);
  forEachImage(widths, heights, turnsUpsideDown<std::array<float, 3>>);
  // Large enough to bypass the caches, with and without gaps between the rows. A single pixel of a row is left behind
  // the pieces that are reversed at once.
  turnsUpsideDown<int32_t>({1537, 1400}, {});
  turnsUpsideDown<int32_t>({1537, 1400}, {4, false, 0, false, 0});
}

}  // namespace qim::QIM_CLASS
