// The Mirror export.
#include "image/exchange/copy.h"
#include "image/exchange/reverse.h"

namespace qim::QIM_CLASS {

constexpr int64_t pixelBytes = 12;

static void exchange(uint8_t* a, uint8_t* b, int64_t bytes) {
  for (int64_t i = 0; i < bytes; i += 4) {
    const int32_t kept = load<int32_t>(a + i);
    store(a + i, load<int32_t>(b + i));
    store(b + i, kept);
  }
}

// Exchanges two runs of pixels, the first of one with the last of the other.
static void exchangeReversed(uint8_t* a, uint8_t* b, int64_t count) {
  using Group = PixelGroup<pixelBytes>;
  b += count * pixelBytes;
  for (; count >= Group::pixels; count -= Group::pixels, a += Group::bytes) {
    b -= Group::bytes;
    const Group fromA = Group::loadReversed(a), fromB = Group::loadReversed(b);
    fromB.storeTo(a);
    fromA.storeTo(b);
  }
  for (; count > 0; count--, a += pixelBytes) exchange(a, b -= pixelBytes, pixelBytes);
}

static void mirrorInPlace(uint8_t* image, ptrdiff_t step, int64_t width, int64_t height, MirrorAxis flip) {
  const auto row = [=](int64_t y) { return image + y * step; };
  const auto reverse = [=](int64_t y) {
    exchangeReversed(row(y), row(y) + (width - width / 2) * pixelBytes, width / 2);
  };
  if (flip == mirrorHorizontalAxis)
    for (int64_t y = 0; y < height / 2; y++) exchange(row(y), row(height - 1 - y), width * pixelBytes);
  if (flip == mirrorVerticalAxis)
    for (int64_t y = 0; y < height; y++) reverse(y);
  if (flip == mirrorBothAxes) {
    for (int64_t y = 0; y < height / 2; y++) exchangeReversed(row(y), row(height - 1 - y), width);
    if (height % 2) reverse(height / 2);
  }
}

static void mirror(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t width,
                   int64_t height, MirrorAxis flip) {
  if (flip != mirrorVerticalAxis) {
    dst += dstStep * (height - 1);
    dstStep = -dstStep;
  }
  if (flip == mirrorHorizontalAxis) copyImage<pixelBytes>(src, srcStep, dst, dstStep, width, height);
  else reverseRows<pixelBytes>(src, srcStep, dst, dstStep, width, height);
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" StatusCode QIM_BODY(qimiMirror_32s_C3R)(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep,
                                                   ImageSize size, MirrorAxis flip) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (flip != mirrorHorizontalAxis && flip != mirrorVerticalAxis && flip != mirrorBothAxes) return qimStsMirrorFlipErr;
  if (flip != mirrorVerticalAxis && size.height < 2) return qimStsSizeErr;
  if (flip != mirrorHorizontalAxis && size.width < 2) return qimStsSizeErr;

  const auto from = reinterpret_cast<const uint8_t*>(src);
  const auto to = reinterpret_cast<uint8_t*>(dst);
  if (src == dst && srcStep == dstStep) mirrorInPlace(to, dstStep, size.width, size.height, flip);
  else mirror(from, srcStep, to, dstStep, size.width, size.height, flip);
  return qimStsNoErr;
}
