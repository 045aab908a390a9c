// The Mirror export.
#include "image/exchange/copy.h"
#include "image/exchange/reverse.h"

namespace qim::QIM_CLASS {

constexpr int64_t pixelBytes = 12;

// Exchanges two runs of `count` pixels. The runs that are exchanged after them begin nextA bytes from a and nextB bytes
// from b, and are fetched meanwhile: the processor doesn't expect them there.
static void exchange(uint8_t* a, uint8_t* b, int64_t count, ptrdiff_t nextA, ptrdiff_t nextB) {
  int64_t bytes = count * pixelBytes;
  for (; bytes >= cacheLine; bytes -= cacheLine, a += cacheLine, b += cacheLine) {
    __builtin_prefetch(a + nextA);
    __builtin_prefetch(b + nextB);
    for (size_t i = 0; i < cacheLine; i += sizeof(Bytes)) {
      const Bytes fromA = load<Bytes>(a + i), fromB = load<Bytes>(b + i);
      store(a + i, fromB);
      store(b + i, fromA);
    }
  }
  for (; bytes > 0; bytes -= 4, a += 4, b += 4) {
    const int32_t fromA = load<int32_t>(a), fromB = load<int32_t>(b);
    store(a, fromB);
    store(b, fromA);
  }
}

// The same, with both runs reversed: the first pixel of a changes places with the last of b.
static void exchangeReversed(uint8_t* a, uint8_t* b, int64_t count, ptrdiff_t nextA, ptrdiff_t nextB) {
  using Group = PixelGroup<pixelBytes>;
  b += count * pixelBytes;
  for (; count >= Group::pixels; count -= Group::pixels, a += Group::bytes) {
    b -= Group::bytes;
    __builtin_prefetch(a + nextA);
    __builtin_prefetch(b + nextB);
    const Group fromA = Group::loadReversed(a), fromB = Group::loadReversed(b);
    fromB.storeTo(a);
    fromA.storeTo(b);
  }
  for (; count > 0; count--, a += pixelBytes) exchange(a, b -= pixelBytes, 1, 0, 0);
}

static void mirrorInPlace(uint8_t* image, ptrdiff_t step, int64_t width, int64_t height, MirrorAxis flip) {
  const auto row = [=](int64_t y) { return image + y * step; };
  const auto reverse = [=](int64_t y) {
    exchangeReversed(row(y), row(y) + (width - width / 2) * pixelBytes, width / 2, step, step);
  };
  if (flip == mirrorHorizontalAxis)
    for (int64_t y = 0; y < height / 2; y++) exchange(row(y), row(height - 1 - y), width, step, -step);
  if (flip == mirrorVerticalAxis)
    for (int64_t y = 0; y < height; y++) reverse(y);
  if (flip == mirrorBothAxes) {
    for (int64_t y = 0; y < height / 2; y++) exchangeReversed(row(y), row(height - 1 - y), width, step, -step);
    if (height % 2) reverse(height / 2);
  }
}

static void mirror(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int64_t width,
                   int64_t height, MirrorAxis flip) {
  if (flip != mirrorVerticalAxis) {
    dst += dstStep * (height - 1);
    dstStep = -dstStep;
  }
  // A row of a single pixel is the same in reverse, and reverseRows() is faster: it joins rows without gaps.
  if (flip == mirrorHorizontalAxis && width > 1) copyImage<pixelBytes>(src, srcStep, dst, dstStep, width, height);
  else reverseRows<pixelBytes>(src, srcStep, dst, dstStep, width, height);
}

StatusCode qimiMirror_32s_C3R(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, ImageSize size,
                              MirrorAxis flip) {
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

}  // namespace qim::QIM_CLASS
