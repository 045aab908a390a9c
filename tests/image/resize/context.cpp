/*
 * Tests what the resizing functions do before a pixel is made: they report how much memory a
 * context needs, fill the context with tables of indices and weights, and then tell from it how
 * much work memory a tile takes. The tests follow that order of use but share no state, since each
 * fills Buffers of its own. Tables of cases fix the results and also which status wins when an
 * argument is wrong in several ways.
 */
#include "image/resize/context.h"

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Rows that fail are often wrong in a later respect too: {1, -5} with interpolation 3 must give
// the size error, and {1, 1} with interpolation 3 and mode 1 the interpolation error. After them
// come sources that are too short, 1 for linear and 3 for cubic, destinations longer than the
// source for interpolation 8, and lengths of 1 << 29, which are refused.
TEST(ResizeContext, SizesAndTheOrderOfChecks) {
  constexpr StatusCode unsupported = qimStsNotSupportedModeErr;
  const struct {
    ImageSize src, dst;
    int interpolation, mode;
    StatusCode status;
    // 176 is the record's 112 bytes and 64 more for aligning it. For nearest and linear, the
    // length of an axis counts as rounded up to a multiple of 32: 33 by 31 becomes 64 + 32 = 96
    // entries, and linear has 4 bytes of index and 4 of weight for each, so 8 * 96.
    int contextSize, initSize;
  } cases[] = {
      {{1, 1}, {640, 480}, 1, 0, qimStsNoErr, 176 + 4 * 1120 + 64, 64},
      {{2, 2}, {33, 31}, 2, 0, qimStsNoErr, 176 + 8 * 96 + 64, 64},
      {{4, 4}, {33, 32}, 6, 0, qimStsNoErr, 176 + 4 * 96 + 4 * (256 + 224) + 64, 4 * 96 + 64},
      {{4, 4}, {33, 32}, 16, 0, qimStsNoErr, 176 + 4 * 96 + 4 * (384 + 384) + 64, 4 * 96 + 64},
      {{14, 4}, {8, 4}, 8, 0, qimStsNoErr, 176 + 4 * (32 + 12 + 1 + 32) + 64, 64},
      {{4, 14}, {4, 8}, 8, 0, qimStsNoErr, 176 + 4 * (32 + 1 + 12 + 32) + 64, 64},
      {{0, -5}, {1, 1}, 3, 0, qimStsNoOperation, 0, 0},
      {{1, -5}, {1, 1}, 3, 0, qimStsSizeErr, 0, 0},
      {{1, 1}, {1, 1}, 3, 1, qimStsInterpolationErr, 0, 0},
      {{1, 1}, {1, 1}, 2, -1, unsupported, 0, 0},
      {{1, 1}, {1, 1}, 0, 0, unsupported, 0, 0},
      {{1, 9}, {1, 1}, 2, 0, qimStsSizeErr, 0, 0},
      {{9, 3}, {1, 1}, 6, 0, qimStsSizeErr, 0, 0},
      {{9, 9}, {9, 10}, 8, 0, qimStsSizeErr, 0, 0},
      {{9, 9}, {10, 9}, 8, 0, qimStsSizeErr, 0, 0},
      {{9, 9}, {1 << 29, 1}, 1, 0, qimStsSizeErr, 0, 0},
      {{9, 9}, {1 << 29, 1}, 6, 0, qimStsSizeErr, 0, 0},
      {{9, 9}, {1 << 29, 1}, 16, 0, qimStsSizeErr, 0, 0},
  };
  for (const auto getSize : {qimiResizeGetSize_8u, qimiResizeGetSize_16u, qimiResizeGetSize_32f}) {
    for (const auto& c : cases) {
      // Both start at 0, so the failing cases pass whether the function writes 0 or leaves them
      // alone.
      int32_t contextSize = 0, initSize = 0;
      EXPECT_EQ(getSize(c.src, c.dst, c.interpolation, c.mode, &contextSize, &initSize), c.status);
      EXPECT_EQ(contextSize, c.contextSize);
      EXPECT_EQ(initSize, c.initSize);
    }
    int32_t size;
    // A missing result is reported ahead of the empty size, the unknown interpolation and the
    // mode, all of which are wrong here too.
    EXPECT_EQ(getSize({0, 0}, {0, 0}, 3, 1, &size, nullptr), qimStsNullPtrErr);
    EXPECT_EQ(getSize({0, 0}, {0, 0}, 3, 1, nullptr, &size), qimStsNullPtrErr);
  }
}

// Memory for a context, at a multiple of 64 bytes. What was in it before isn't 0.
struct Buffer {
  alignas(64) uint8_t bytes[4096];
  // Fields that a test expects to be 0 must therefore have been written by the init function.
  Buffer() { memset(bytes, 7, sizeof bytes); }
};
// A context's record as numbers of 32 bits: its head, then its rows and its columns, without the addresses of tables.
using Numbers = std::vector<std::vector<int>>;
// The record is 112 bytes, 28 numbers. Left out are 12 to 15 and 22 to 25, two pointers for each
// axis, which differ from run to run. An axis shows its source and destination lengths, their
// ratio in lowest terms (60 to 220 is 3 to 11), and how many destination pixels have taps before
// the source's start and beyond its end.
static Numbers record(const QimiResizeContext* context) {
  int n[28];
  memcpy(n, context, sizeof n);
  return {{n, n + 8}, {n[8], n[9], n[10], n[11], n[16], n[17]}, {n[18], n[19], n[20], n[21], n[26], n[27]}};
}
static std::vector<int> indices(const ResizeAxisTable& axis) { return {axis.index, axis.index + axis.dstLen}; }
// Linear stores one weight for a pixel, that of its second tap, and cubic stores four, so the
// caller passes the number.
static std::vector<float> coefs(const ResizeAxisTable& axis, int each) {
  return {axis.coef, axis.coef + each * axis.dstLen};
}

// The odd address makes the init function move up to the next multiple of 64, bytes + 64, where
// contextIn must find the record again. Halving 4 columns puts the centres on ties at 1 and 3, and
// these go to the lower pixels, 0 and 2.
TEST(ResizeContext, Nearest) {
  Buffer buffer;
  EXPECT_EQ(qimiResizeNearestInit_8u({4, 2}, {2, 4}, buffer.bytes + 1), 0);
  const auto context = contextIn(buffer.bytes + 1);
  EXPECT_EQ(record(context), (Numbers{{0x4b617389, 1, 0, 0, 0, 0, 0, 0}, {2, 4, 1, 2, 0, 0}, {4, 2, 2, 1, 0, 0}}));
  EXPECT_EQ(reinterpret_cast<const uint8_t*>(context->axisY.index), buffer.bytes + 64 + 112);
  EXPECT_EQ(indices(context->axisY), (std::vector<int>{0, 0, 1, 1}));
  EXPECT_EQ(indices(context->axisX), (std::vector<int>{0, 2}));
}

TEST(ResizeContext, Linear) {
  Buffer buffer;
  EXPECT_EQ(qimiResizeLinearInit_16u({4, 60}, {8, 220}, buffer.bytes), 0);
  const auto context = reinterpret_cast<const QimiResizeContext*>(buffer.bytes);
  EXPECT_EQ(record(context), (Numbers{{0x4b617389, 2, 1, 0, 1, 1, 1, 1}, {60, 220, 3, 11, 2, 2}, {4, 8, 1, 2, 1, 1}}));
  // Column 0 lies at 0.5 * 4 / 8 - 0.5 = -0.25, so its first tap is -1 and its second has the
  // weight 0.75. Indices aren't clamped in the table.
  EXPECT_EQ(indices(context->axisX), (std::vector<int>{-1, 0, 0, 1, 1, 2, 2, 3}));
  EXPECT_EQ(coefs(context->axisX, 1), (std::vector<float>{.75, .25, .75, .25, .75, .25, .75, .25}));
  EXPECT_EQ(context->axisY.index[104], 27);  // 28, but for the rounding of the ratio
  EXPECT_NEAR(context->axisY.coef[104], 1, 1e-6);

  EXPECT_EQ(qimiResizeLinearInit_32f({4, 2}, {196, 2}, buffer.bytes), 0);
  EXPECT_EQ(context->axisX.index[24], -1);  // a hair below 0
}

TEST(ResizeContext, Cubic) {
  Buffer buffer, scratch;
  const auto context = reinterpret_cast<const QimiResizeContext*>(buffer.bytes);
  const struct {
    float b, c, weights[4];  // the weights at 0.75 beyond a pixel
  } cases[] = {
      {1, 0, {1 / 384.f, 121 / 384.f, 235 / 384.f, 27 / 384.f}},
      {1 / 3.f, 1 / 3.f, {-17 / 1152.f, 295 / 1152.f, 901 / 1152.f, -27 / 1152.f}},
      {0.5f, 0.3f, {-0.0765625f / 6, 1.6671875f / 6, 4.4515625f / 6, -0.00703125f}},
      {0, 0.5f, {-0.0234375f, 0.2265625f, 0.8671875f, -0.0703125f}},
  };
  for (const auto& c : cases) {
    // Doubling 8 columns puts column 0 at -0.25, which is 0.75 beyond pixel -1, so the first four
    // weights are those of the case.
    EXPECT_EQ(qimiResizeCubicInit_32f({8, 5}, {16, 5}, c.b, c.c, buffer.bytes, scratch.bytes + 1), 0);
    for (int i = 0; i < 4; i++) EXPECT_FLOAT_EQ(context->axisX.coef[i], c.weights[i]) << "b " << c.b << ", c " << c.c;
    // EXPECT_FLOAT_EQ lets a few units in the last place pass, which would hide this difference,
    // so this case is also compared exactly.
    if (c.b == 0.5f) {
      EXPECT_EQ(context->axisX.coef[3], c.weights[3]);  // that of 0.3, not of the float 0.3f
    }
  }
  // The context still holds the last case, b = 0. Only then does a row that lies right on a source
  // pixel take that pixel alone; with b = 1 its neighbours would have weights as well.
  EXPECT_EQ(coefs(context->axisY, 4), (std::vector<float>{0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0}));
  // Row r of the 5 has its taps at r - 1 to r + 2, so row 0 reaches before the source and rows 3
  // and 4 beyond it: the 1 and the 2 at the end.
  EXPECT_EQ(record(context), (Numbers{{0x4b617389, 6, 2, 0, 2, 2, 2, 2}, {5, 5, 1, 1, 1, 2}, {8, 16, 1, 2, 3, 3}}));
  EXPECT_EQ(reinterpret_cast<const uint8_t*>(context->axisY.coef), buffer.bytes + 224);
  // The rows' 5 * 4 floats fill 80 bytes, yet the columns' weights start 96 bytes after them, at a
  // multiple of 32 again.
  EXPECT_EQ(reinterpret_cast<const uint8_t*>(context->axisX.coef), buffer.bytes + 320);
}

TEST(ResizeContext, InitialisationChecksPointersThenSizes) {
  Buffer buffer;
  uint8_t* const context = buffer.bytes;
  const struct {
    ImageSize src, dst;
    // A length of 0 in either size wins over a negative one. Only then do the methods differ, by
    // the shortest source they take: 1 pixel for nearest, 2 for linear, 4 for cubic.
    StatusCode nearest, linear, cubic;
  } cases[] = {
      {{0, -1}, {1, 1}, qimStsNoOperation, qimStsNoOperation, qimStsNoOperation},
      {{-1, 0}, {1, 1}, qimStsNoOperation, qimStsNoOperation, qimStsNoOperation},
      {{9, 9}, {0, -1}, qimStsNoOperation, qimStsNoOperation, qimStsNoOperation},
      {{9, 9}, {-1, 0}, qimStsNoOperation, qimStsNoOperation, qimStsNoOperation},
      {{9, 9}, {-1, 1}, qimStsSizeErr, qimStsSizeErr, qimStsSizeErr},
      {{9, 9}, {1, -1}, qimStsSizeErr, qimStsSizeErr, qimStsSizeErr},
      {{9, 1}, {1, 1}, qimStsNoErr, qimStsSizeErr, qimStsSizeErr},
      {{3, 9}, {1, 1}, qimStsNoErr, qimStsNoErr, qimStsSizeErr},
      {{4, 4}, {1, 1}, qimStsNoErr, qimStsNoErr, qimStsNoErr},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(qimiResizeNearestInit_8u(c.src, c.dst, context), c.nearest);
    for (const auto init : {qimiResizeLinearInit_8u, qimiResizeLinearInit_16u, qimiResizeLinearInit_32f})
      EXPECT_EQ(init(c.src, c.dst, context), c.linear);
    EXPECT_EQ(qimiResizeCubicInit_32f(c.src, c.dst, 0, 0, context, context + 2048), c.cubic);
  }
  // The empty source would give qimStsNoOperation, so these show that pointers are looked at
  // first.
  EXPECT_EQ(qimiResizeNearestInit_8u({0, 0}, {1, 1}, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiResizeLinearInit_8u({0, 0}, {1, 1}, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiResizeCubicInit_32f({0, 0}, {1, 1}, 0, 0, context, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiResizeCubicInit_32f({0, 0}, {1, 1}, 0, 0, nullptr, context), qimStsNullPtrErr);
}

TEST(ResizeContext, WorkMemory) {
  Buffer nearest, linear, cubic, none;
  EXPECT_EQ(qimiResizeNearestInit_8u({4, 4}, {100, 40}, nearest.bytes), 0);
  EXPECT_EQ(qimiResizeLinearInit_8u({4, 4}, {100, 40}, linear.bytes), 0);
  EXPECT_EQ(qimiResizeCubicInit_32f({4, 4}, {100, 40}, 0, 0, cubic.bytes, none.bytes), 0);
  // It was scratch memory for the cubic context. The constructor fills it with sevens again, so it
  // has no valid tag.
  none = {};
  Buffer huge = nearest;
  // The destination must be that wide as well, or the tile would be cut to 100 columns and its
  // size would not be too large.
  reinterpret_cast<QimiResizeContext*>(huge.bytes)->axisX.dstLen = 1 << 29;
  // Contexts that no function of the library makes.
  const auto ofAnotherKind = [](int32_t interpolation, int32_t halfWidth) {
    Buffer buffer;
    EXPECT_EQ(qimiResizeNearestInit_8u({96, 6}, {72, 4}, buffer.bytes), 0);
    QimiResizeContext* const context = reinterpret_cast<QimiResizeContext*>(buffer.bytes);
    // The change comes after the init function, so the tag and the lengths, 72 by 4 for the
    // destination, stay valid and only the kind of kernel is different.
    context->interpolation = interpolation;
    context->halfWidth = halfWidth;
    return buffer;
  };
  const Buffer fourTap = ofAnotherKind(resizeInterpSixTap, 2), sixTap = ofAnotherKind(resizeInterpSixTap, 3);
  const Buffer eightTap = ofAnotherKind(resizeInterpSixTap, 4);
  const Buffer downscale = ofAnotherKind(resizeInterpDownscaleOnly, 0), unknown = ofAnotherKind(0, 0);
  const struct {
    const Buffer& context;
    ImageSize tile;
    int channels;
    StatusCode status;
    // Linear needs two rows of floats for each channel, cubic four, and nearest none; all three
    // add 4 bytes for each column and row, with lengths rounded up to 32. A tile beyond the
    // destination is cut first: 129 columns count as 100, so 128, which gives 4 * 2 * 128 and 4 *
    // (128 + 32).
    int size;
  } cases[] = {
      {nearest, {33, 32}, 1, qimStsNoErr, 4 * 96 + 64},
      {linear, {33, 32}, 3, qimStsNoErr, 4 * 3 * 128 + 4 * 96 + 64},
      {cubic, {33, 32}, 4, qimStsNoErr, 4 * 4 * 256 + 4 * 96 + 64},
      {linear, {129, 1}, 1, qimStsSizeWrn, 4 * 256 + 4 * 160 + 64},
      {linear, {1, 65}, 1, qimStsSizeWrn, 4 * 64 + 4 * 96 + 64},
      {none, {0, -1}, 2, qimStsNoOperation, 0},
      {none, {-1, 0}, 2, qimStsNoOperation, 0},
      {none, {1, -1}, 2, qimStsContextMatchErr, 0},
      {nearest, {1, -1}, 2, qimStsNumChannelsErr, 0},
      {nearest, {1, -1}, 1, qimStsSizeErr, 0},
      {nearest, {-1, 1}, 1, qimStsSizeErr, 0},
      {huge, {1 << 29, 1}, 1, qimStsSizeErr, 0},
      {fourTap, {33, 4}, 1, qimStsNoErr, 4 * 256 + 4 * 96 + 64},
      {sixTap, {33, 4}, 1, qimStsNoErr, 4 * 384 + 4 * 96 + 64},
      {eightTap, {33, 4}, 1, qimStsNotSupportedModeErr, 0},
      {downscale, {33, 4}, 3, qimStsNoErr, (4 * (2 + 3 * 64) + 8) * 2 + 64},
      {downscale, {71, 4}, 3, qimStsNoErr, (4 * (2 + 3 * 96) + 8) * 2 + 64},
      {unknown, {33, 4}, 1, qimStsNotSupportedModeErr, 0},
  };
  for (const auto getSize : {qimiResizeGetBufferSize_8u, qimiResizeGetBufferSize_16u, qimiResizeGetBufferSize_32f}) {
    for (const auto& c : cases) {
      int32_t size = 0;
      EXPECT_EQ(getSize(c.context.bytes, c.tile, c.channels, &size), c.status);
      EXPECT_EQ(size, c.size);
    }
    int32_t size;
    // The context has no tag and the tile is empty, yet the null pointer decides the status.
    EXPECT_EQ(getSize(none.bytes, {0, 0}, 2, nullptr), qimStsNullPtrErr);
    EXPECT_EQ(getSize(nullptr, {0, 0}, 2, &size), qimStsNullPtrErr);
  }
}

}  // namespace qim::QIM_CLASS
