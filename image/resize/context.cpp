// What a host calls before it resizes: the sizes of the buffers, and the making of a context.
#include "image/resize/context.h"

namespace qim::QIM_CLASS {

// Euclid's algorithm: for 30 and 22 the rests are 8, 6, 2 and 0, so the answer is 2. Callers
// divide by the answer, so the lengths must be positive, which checkSizes has to establish first.
static int32_t greatestCommonDivisor(int32_t a, int32_t b) {
  while (b) {
    const int32_t rest = a % b;
    a = b;
    b = rest;
  }
  return a;
}

// A size of 0 anywhere is answered first, whatever else is wrong.
static StatusCode checkSizes(ImageSize src, ImageSize dst, int32_t leastSource) {
  if (!src.width || !src.height || !dst.width || !dst.height) return qimStsNoOperation;
  // leastSource is at least 1 in every call, so this catches negative source sizes too. The
  // destination needs a test of its own.
  const bool tooSmall = src.width < leastSource || src.height < leastSource || dst.width < 0 || dst.height < 0;
  return tooSmall ? qimStsSizeErr : qimStsNoErr;
}

// Where `length` pixels are divided into `count` equal parts: the most pixels that one part touches.
static int64_t pixelsPerPart(int64_t length, int64_t count) {
  // Dividing 15 into 11 leaves 4, so the answer is 1 + 2 = 3: a part that begins 10/11 into a
  // pixel reaches into two more. With a rest of 1, as for 5 into 4, the worst part begins at 3/4
  // and ends exactly on a boundary, which makes 2. Lengths with a common divisor can give too
  // much: 10 into 8 gives 3.
  const int64_t rest = length % count;
  return length / count + (rest > 1 ? 2 : rest);
}

// Hosts may have reserved what another version answered: the formulas stay, though less memory would do.
static StatusCode getSize(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode, int32_t* contextSize,
                          int32_t* initSize) {
  if (!contextSize || !initSize) return qimStsNullPtrErr;
  // Only sizes below 1 are refused here, which is enough for the divisions below. The least source
  // depends on the interpolation and is tested after the switch.
  if (const StatusCode status = checkSizes(src, dst, 1)) return status;
  const int64_t lists = padded(dst.width) + padded(dst.height);
  // One int32_t per destination row and column, the index tables, is counted for each
  // interpolation but the downscaling one. For nearest and a destination of 22 x 22, lists is 32 +
  // 32 = 64 and the context takes 176 + 256 + 64 = 496 bytes.
  int64_t context = 176 + 4 * lists + 64, init = 64;
  int32_t least = 1;
  switch (interpolation) {
    case 0: return qimStsNotSupportedModeErr;
    case resizeInterpNearest: break;
    case resizeInterpLinear:
      least = 2;
      // A second pair of tables, for one fraction per row and column.
      context += 4 * lists;
      break;
    case resizeInterpCubic:
      least = 4;
      context += 4 * (padded(4 * int64_t(dst.width) + 96) + padded(4 * int64_t(dst.height) + 96));
      // Room for the fractions of both axes, which initCubic keeps there until it has turned them
      // into weights.
      init += 4 * lists;
      break;
    case resizeInterpSixTap:
      least = 4;
      context += 4 * (padded(6 * int64_t(dst.width) + 162) + padded(6 * int64_t(dst.height) + 162));
      init += 4 * lists;
      break;
    case resizeInterpDownscaleOnly: {
      const auto taps = [](int32_t from, int32_t to) {
        // The positions repeat after each `to / divisor` pixels, so one period is enough. From 30
        // to 22 that is 11 pixels of at most 3 taps each, 33 in all.
        const int32_t divisor = greatestCommonDivisor(from, to);
        return to / divisor * pixelsPerPart(from / divisor, to / divisor);
      };
      const int64_t x = taps(src.width, dst.width), y = taps(src.height, dst.height);
      // This replaces the sum so far, index tables included, instead of adding to it.
      context = 176 + 4 * (padded(x) + x + y + padded(y)) + 64;
      break;
    }
    default: return qimStsInterpolationErr;
  }
  // Tested after the interpolation, so an unknown interpolation is reported first, whatever the
  // mode.
  if (mode) return qimStsNotSupportedModeErr;
  if (src.width < least || src.height < least) return qimStsSizeErr;
  // One axis that would grow is enough to refuse; equal lengths pass.
  if (interpolation == resizeInterpDownscaleOnly && (src.width < dst.width || src.height < dst.height))
    return qimStsSizeErr;
  if (context > INT32_MAX) return qimStsSizeErr;  // init is never larger
  *contextSize = int32_t(context);
  *initSize = int32_t(init);
  return qimStsNoErr;
}

// The bytes of work memory for a tile. An empty tile is answered before the context is read, a
// negative one only after the context and the channels have passed.
static StatusCode getBufferSize(const void* buffer, ImageSize tile, int32_t channels, int32_t* size) {
  if (!buffer || !size) return qimStsNullPtrErr;
  if (!tile.width || !tile.height) return qimStsNoOperation;
  const QimiResizeContext* const context = contextIn(buffer);
  if (context->tag != resizeTag) return qimStsContextMatchErr;
  if (channels != 1 && channels != 3 && channels != 4) return qimStsNumChannelsErr;
  if (tile.width < 0 || tile.height < 0) return qimStsSizeErr;

  const ResizeAxisTable &y = context->axisY, &x = context->axisX;
  // A tile larger than the destination is measured as the whole destination; the last line then
  // returns a warning along with the size.
  const int64_t width = min(tile.width, x.dstLen), height = min(tile.height, y.dstLen);
  int64_t bytes = 4 * (padded(width) + padded(height)) + 64;
  // Rows lie 32 elements apart, with no gap after the last. Cubic with one channel and a width of
  // 22 gives 4 * 54 - 32 = 184, padded to 192 elements or 768 bytes.
  const auto addRows = [&](int64_t rows) { bytes += 4 * channels * padded(rows * (width + 32) - 32); };
  // An interpolation without a case, such as nearest, keeps the sum so far.
  switch (context->interpolation) {  // this version makes no contexts of 0, 8 and 16, but answers for them
    case 0: return qimStsNotSupportedModeErr;
    case resizeInterpLinear: addRows(2); break;
    case resizeInterpCubic: addRows(4); break;
    case resizeInterpSixTap:
      if (context->halfWidth != 2 && context->halfWidth != 3) return qimStsNotSupportedModeErr;
      addRows(2 * context->halfWidth);
      break;
    case resizeInterpDownscaleOnly: {
      // Each dstReduced columns of the destination come from srcReduced columns of the source.
      // From 30 to 22 pixels, a width of 11 is one such group, 15 columns; a width of 13 counts as
      // three, 45 columns, which the source's length cuts to 30.
      const int64_t columns = min(int64_t(x.srcLen), x.srcReduced * pixelsPerPart(width, x.dstReduced));
      bytes = 4 * (pixelsPerPart(y.srcReduced, y.dstReduced) + channels * padded(columns)) + 8;
      // Both factors are below 2^31 here, so the product fits in 64 bits. A sum that is already
      // too large stays as it is and is refused below.
      if (bytes <= INT32_MAX) bytes = bytes * y.dstReduced + 64;
      break;
    }
  }
  if (bytes > INT32_MAX) return qimStsSizeErr;
  *size = int32_t(bytes);
  return tile.width > x.dstLen || tile.height > y.dstLen ? qimStsSizeWrn : qimStsNoErr;
}

// Writes the record; the tables are still to be filled.
static QimiResizeContext* startContext(void* buffer, ImageSize src, ImageSize dst, int32_t interpolation,
                                       int32_t halfWidth) {
  // contextIn rounds up in the same way, so later calls find the record in the same buffer.
  // Neither this nor its callers can see how long the buffer is: it must have the size that
  // getSize answers.
  QimiResizeContext* const context = static_cast<QimiResizeContext*>(alignUp(buffer, 64));
  context->tag = resizeTag;
  context->interpolation = interpolation;
  context->halfWidth = halfWidth;
  context->reserved = 0;
  for (int32_t& taps : context->sideTaps) taps = halfWidth;
  const auto start = [](ResizeAxisTable& axis, int32_t from, int32_t to) {
    const int32_t divisor = greatestCommonDivisor(from, to);
    axis.srcLen = from;
    axis.dstLen = to;
    axis.srcReduced = from / divisor;
    axis.dstReduced = to / divisor;
    // buildAxis counts upwards from these zeros.
    axis.leadCount = axis.trailCount = 0;
  };
  start(context->axisY, src.height, dst.height);
  start(context->axisX, src.width, dst.width);
  // ResizeTables reads the destination's lengths and the interpolation from the record, so all of
  // them must be set by now.
  const ResizeTables tables(context);
  context->axisY.index = tables.indexY;
  context->axisX.index = tables.indexX;
  // Nearest has no weights, and its coef pointers are left unset.
  if (interpolation != resizeInterpNearest) {
    context->axisY.coef = tables.coefY;
    context->axisX.coef = tables.coefX;
  }
  return context;
}

static double ratio(const ResizeAxisTable& axis) { return double(axis.srcLen) / axis.dstLen; }

// A position halfway between two pixels belongs to the first: hence the little that is taken off.
static void buildNearestAxis(ResizeAxisTable& axis) {
  const double step = ratio(axis);
  // From 6 to 3 pixels the products are 1, 3 and 5, each on the border of two pixels; a little
  // less truncates to 0, 2 and 4.
  for (int32_t i = 0; i < axis.dstLen; i++) axis.index[i] = int32_t(mulAdd(i + 0.5, step, -1e-10));
}

// For interpolation: the positions of the destination's pixels between the centres of the source's, as the pixel at or
// before, and the fraction of the way to the next.
static void buildAxis(ResizeAxisTable& axis, Unaligned<float>* fraction, int32_t halfWidth) {
  const double step = ratio(axis);
  for (int32_t i = 0; i < axis.dstLen; i++) {
    // Centres lie half a pixel in, on both sides. From 2 to 4 pixels the positions are -0.25,
    // 0.25, 0.75 and 1.25.
    const double position = (i + 0.5) * step - 0.5;
    // The conversion truncates, which is a step too high for negative positions: -0.25 becomes 0,
    // and the comparison takes it to -1, with a fraction of 0.75.
    const int32_t towardsZero = int32_t(position), floor = towardsZero - (position < towardsZero);
    axis.index[i] = floor;
    // Subtracted as doubles, since a float has no room left for a fraction from 2^23 on.
    fraction[i] = float(position - floor);
    // The first tap is pixel floor - halfWidth + 1 and the last is floor + halfWidth. For linear
    // from 2 to 4 pixels, -0.25 needs pixel -1 and 1.25 needs pixel 2, so both counts become 1.
    axis.leadCount += position < halfWidth - 1;
    axis.trailCount += position >= axis.srcLen - halfWidth;
  }
}

// The weight of a pixel by its distance from the position. b = 1 and c = 0 is the B-spline, b = 0 and c = 0.5 the
// spline of Catmull and Rom.
struct CubicKernel {
  double inner[4], outer[4];  // coefficients of the cubics for distances below 1 and from 1 to 2, the constant first

  // For any b and c the two cubics meet at distance 1 with the value b / 6, and the outer one
  // reaches 0 at distance 2. The four weights of a position add up to 1, but for rounding.
  CubicKernel(double b, double c)
      : inner{1 - b / 3, 0, c + (b - 3 + b), 2 - 1.5 * b - c},
        outer{4 * b / 3 + 4 * c, -(2 * b + 8 * c), 5 * c + b, -b / 6 - c} {}

  float weight(double distance) const {
    if (distance >= 2) return 0;
    const double* const k = distance < 1 ? inner : outer;
    return float(((k[3] * distance + k[2]) * distance + k[1]) * distance + k[0]);
  }
};

static void computeWeights(const CubicKernel& cubic, const Unaligned<float>* fraction, int64_t count, float* weights) {
  for (int64_t i = 0; i < count; i++)
    for (int tap = 0; tap < 4; tap++) {
      // The taps are the pixels from index - 1 to index + 2. A fraction of 0.5 gives distances of
      // -1.5, -0.5, 0.5 and 1.5, and with b = 0 and c = 0.5 the weights -0.0625, 0.5625, 0.5625
      // and -0.0625.
      const float distance = -1 - fraction[i] + float(tap);
      weights[4 * i + tap] = cubic.weight(distance < 0 ? -distance : distance);
    }
}

// As in the other two, all checks come before the first write, so a refused call leaves the buffer
// as it was.
static StatusCode initNearest(ImageSize src, ImageSize dst, void* buffer) {
  if (!buffer) return qimStsNullPtrErr;
  if (const StatusCode status = checkSizes(src, dst, 1)) return status;
  QimiResizeContext* const context = startContext(buffer, src, dst, resizeInterpNearest, 0);
  buildNearestAxis(context->axisY);
  buildNearestAxis(context->axisX);
  return qimStsNoErr;
}

static StatusCode initLinear(ImageSize src, ImageSize dst, void* buffer) {
  if (!buffer) return qimStsNullPtrErr;
  if (const StatusCode status = checkSizes(src, dst, 2)) return status;
  QimiResizeContext* const context = startContext(buffer, src, dst, resizeInterpLinear, 1);
  // For linear the fractions are themselves the table, so they go straight into the context and no
  // scratch memory is needed.
  buildAxis(context->axisY, context->axisY.coef, 1);
  buildAxis(context->axisX, context->axisX.coef, 1);
  return qimStsNoErr;
}

static StatusCode initCubic(ImageSize src, ImageSize dst, float b, float c, void* buffer, void* scratch) {
  if (!buffer || !scratch) return qimStsNullPtrErr;
  if (const StatusCode status = checkSizes(src, dst, 4)) return status;
  QimiResizeContext* const context = startContext(buffer, src, dst, resizeInterpCubic, 2);
  Unaligned<float>* const fractionsY = static_cast<Unaligned<float>*>(scratch);
  // The scratch memory holds one fraction per destination row, then one per column.
  Unaligned<float>* const fractionsX = fractionsY + dst.height;
  buildAxis(context->axisY, fractionsY, 2);
  buildAxis(context->axisX, fractionsX, 2);
  const CubicKernel cubic(b, b == 0.5f && c == 0.3f ? 0.3 : c);  // the float 0.3f isn't quite 0.3
  computeWeights(cubic, fractionsX, dst.width, context->axisX.coef);
  computeWeights(cubic, fractionsY, dst.height, context->axisY.coef);
  return qimStsNoErr;
}

// The three sample types share one answer, since the tables hold positions and weights, not
// samples.
StatusCode qimiResizeGetSize_8u(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode, int32_t* contextSize,
                                int32_t* initSize) {
  return getSize(src, dst, interpolation, mode, contextSize, initSize);
}
StatusCode qimiResizeGetSize_16u(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode,
                                 int32_t* contextSize, int32_t* initSize) {
  return getSize(src, dst, interpolation, mode, contextSize, initSize);
}
StatusCode qimiResizeGetSize_32f(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode,
                                 int32_t* contextSize, int32_t* initSize) {
  return getSize(src, dst, interpolation, mode, contextSize, initSize);
}

StatusCode qimiResizeNearestInit_8u(ImageSize src, ImageSize dst, void* context) {
  return initNearest(src, dst, context);
}
// The record doesn't tell the sample type: this and the next two make the same context from the
// same sizes.
StatusCode qimiResizeLinearInit_8u(ImageSize src, ImageSize dst, void* context) {
  return initLinear(src, dst, context);
}
StatusCode qimiResizeLinearInit_16u(ImageSize src, ImageSize dst, void* context) {
  return initLinear(src, dst, context);
}
StatusCode qimiResizeLinearInit_32f(ImageSize src, ImageSize dst, void* context) {
  return initLinear(src, dst, context);
}
// `init` is used only during this call; nothing in the context points to it.
StatusCode qimiResizeCubicInit_32f(ImageSize src, ImageSize dst, float b, float c, void* context, void* init) {
  return initCubic(src, dst, b, c, context, init);
}

// Work memory is counted at 4 bytes an element for each of the three sample types.
StatusCode qimiResizeGetBufferSize_8u(const void* context, ImageSize tile, int32_t channels, int32_t* size) {
  return getBufferSize(context, tile, channels, size);
}
StatusCode qimiResizeGetBufferSize_16u(const void* context, ImageSize tile, int32_t channels, int32_t* size) {
  return getBufferSize(context, tile, channels, size);
}
StatusCode qimiResizeGetBufferSize_32f(const void* context, ImageSize tile, int32_t channels, int32_t* size) {
  return getBufferSize(context, tile, channels, size);
}

}  // namespace qim::QIM_CLASS
