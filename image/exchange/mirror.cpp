// The Mirror export.
#include "image/exchange/rows.h"

namespace qim::QIM_CLASS {

constexpr int64_t pixelBytes = 12;

// Four pixels fill three vectors.
struct FourPixels {
  S32x4 parts[3];
};

// Turns 0001 1122 2333 into 3332 2211 1000, in steps that take two lanes from either side: every class has them.
static FourPixels loadReversed(const uint8_t* src) {
  const S32x4 a = load<S32x4>(src), b = load<S32x4>(src + 16), c = load<S32x4>(src + 32);
  const S32x4 c3b2 = __builtin_shufflevector(c, b, 3, 3, 6, 6), b3c0 = __builtin_shufflevector(b, c, 3, 3, 4, 4);
  const S32x4 a3b0 = __builtin_shufflevector(a, b, 3, 3, 4, 4), b1a0 = __builtin_shufflevector(b, a, 1, 1, 4, 4);
  return {{__builtin_shufflevector(c, c3b2, 1, 2, 4, 6), __builtin_shufflevector(b3c0, a3b0, 0, 2, 4, 6),
           __builtin_shufflevector(b1a0, a, 0, 2, 5, 6)}};
}

static void storeFour(uint8_t* dst, const FourPixels& pixels, bool streaming) {
  for (int i = 0; i < 3; i++) put(dst + 16 * i, pixels.parts[i], streaming);
}

// Writes a row's pixels in reverse order. Streaming, the row written ends at a multiple of 16 bytes, and the caller
// ends with a fence().
static void reverseRow(const uint8_t* src, uint8_t* dst, int64_t width, bool streaming) {
  uint8_t* end = dst + width * pixelBytes;
  for (; width >= 4; width -= 4, src += 4 * pixelBytes) storeFour(end -= 4 * pixelBytes, loadReversed(src), streaming);
  for (; width > 0; width--, src += pixelBytes) memcpy(end -= pixelBytes, src, pixelBytes);
}

static void exchange(uint8_t* a, uint8_t* b, int64_t bytes) {
  for (int64_t i = 0; i < bytes; i += 4) {
    const int32_t kept = load<int32_t>(a + i);
    store(a + i, load<int32_t>(b + i));
    store(b + i, kept);
  }
}

// Exchanges two runs of pixels, the first of one with the last of the other.
static void exchangeReversed(uint8_t* a, uint8_t* b, int64_t count) {
  b += count * pixelBytes;
  for (; count >= 4; count -= 4, a += 4 * pixelBytes) {
    b -= 4 * pixelBytes;
    const FourPixels fromA = loadReversed(a), fromB = loadReversed(b);
    storeFour(a, fromB, false);
    storeFour(b, fromA, false);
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
  // Larger images bypass the caches; with their pixels reversed, only those that lie on multiples of 16 bytes.
  constexpr int64_t manyInOrder = level == SSE3 ? 1 << 20 : 2 << 20, manyReversed = 1 << 20;
  const int64_t srcBytes = srcStep * height, dstBytes = dstStep * height;
  if (flip != mirrorVerticalAxis) {
    dst += dstBytes - dstStep;
    dstStep = -dstStep;
  }
  if (flip == mirrorHorizontalAxis)
    return copyRows(src, srcStep, dst, dstStep, width * pixelBytes, height,
                    srcBytes > manyInOrder || -srcBytes > manyInOrder);

  const uintptr_t end = uintptr_t(dst) + width * pixelBytes;
  const bool streaming = (uintptr_t(src) | srcStep | end | dstStep) % 16 == 0 && srcBytes + dstBytes > manyReversed;
  for (int64_t y = 0; y < height; y++) reverseRow(src + y * srcStep, dst + y * dstStep, width, streaming);
  if (streaming) fence();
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
