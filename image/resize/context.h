// The record and the checks that all resizing shares. A context holds, for one pair of sizes and one interpolation,
// where the rows and columns of the destination lie in the source. It stands in the caller's memory, at the first
// multiple of 64 bytes.
#pragma once
#include "core/round.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

struct ResizeAxisTable {
  int32_t srcLen, dstLen;
  int32_t srcReduced, dstReduced;  // the same lengths over their greatest common divisor
  int32_t* index;                  // for each place in the destination, the source pixel at or before it
  float* coef;  // linear: how far it lies beyond that pixel; cubic: the weights of the four pixels around it
  int32_t leadCount, trailCount;  // of the places at either end whose taps lie beyond the source
};

struct QimiResizeContext {
  int32_t magic;
  int32_t interpolation;
  int32_t halfWidth;  // the taps on either side of a place
  int32_t reserved;
  int32_t sideTaps[4];
  ResizeAxisTable axisY, axisX;
};
static_assert(sizeof(QimiResizeContext) == 112);

constexpr int32_t resizeMagic = 0x4b617389;

// The elements that a list takes in a buffer.
inline int64_t padded(int64_t count) { return roundUp(count, 32); }

inline const QimiResizeContext* contextIn(const void* buffer) {
  return static_cast<const QimiResizeContext*>(alignUp(buffer, 64));
}

// The tables that follow the record. Their addresses in it hold for the buffer that it was made in; a host may have
// copied it since, so they are found by their places.
struct ResizeTables {
  int32_t *indexY, *indexX;
  float *coefY, *coefX;

  explicit ResizeTables(const QimiResizeContext* context) {
    const int64_t height = context->axisY.dstLen, width = context->axisX.dstLen;
    indexY = reinterpret_cast<int32_t*>(const_cast<QimiResizeContext*>(context) + 1);
    indexX = indexY + height;
    coefY = reinterpret_cast<float*>(indexX + width);
    coefX = coefY + height;
    if (context->interpolation == resizeInterpCubic) {
      coefY = alignUp(coefY, 32);
      coefX = alignUp(coefY + 4 * height, 32);
    }
  }
};

// What a caller gives to all resizing calls.
struct ResizeCall {
  const void* src;
  int32_t srcStep;
  void* dst;
  int32_t dstStep;
  ImagePoint offset;  // of the tile in the context's destination
  ImageSize size;
  const void* context;
  void* work;

  StatusCode check(int32_t interpolation, int elementBytes) const {
    if (!src || !dst || !context || !work) return qimStsNullPtrErr;
    if (size.width == 0 || size.height == 0) return qimStsNoOperation;
    const QimiResizeContext* const record = contextIn(context);
    if (record->magic != resizeMagic || record->interpolation != interpolation) return qimStsContextMatchErr;
    if (size.width < 0 || size.height < 0) return qimStsSizeErr;
    if (srcStep % elementBytes || dstStep % elementBytes) return qimStsStepErr;
    if (offset.x < 0 || offset.x >= record->axisX.dstLen) return qimStsOutOfRangeErr;
    if (offset.y < 0 || offset.y >= record->axisY.dstLen) return qimStsOutOfRangeErr;
    return qimStsNoErr;
  }
};

// The part of the tile that lies in the destination, with the tables from its first row and column on.
struct ResizeTile {
  int64_t width, height;
  const int32_t *rows, *columns;
  const float *rowCoef, *columnCoef;
  int64_t srcX, srcY;  // the pixel that the caller's source pointer addresses
  StatusCode status;   // whether more was asked for than the destination has

  explicit ResizeTile(const ResizeCall& call) {
    const QimiResizeContext* const context = contextIn(call.context);
    const ResizeAxisTable &y = context->axisY, &x = context->axisX;
    const ResizeTables tables(context);
    width = min(call.size.width, x.dstLen - call.offset.x);
    height = min(call.size.height, y.dstLen - call.offset.y);
    rows = tables.indexY + call.offset.y;
    columns = tables.indexX + call.offset.x;
    const int64_t coefs = context->interpolation == resizeInterpCubic ? 4 : 1;
    rowCoef = tables.coefY + coefs * call.offset.y;
    columnCoef = tables.coefX + coefs * call.offset.x;
    srcX = origin(x, call.offset.x);
    srcY = origin(y, call.offset.y);
    status = call.size.width > x.dstLen || call.size.height > y.dstLen ? qimStsSizeWrn : qimStsNoErr;
  }

  // Whether it pays to ask for memory before its turn: more is read or written than the caches hold.
  bool isLarge(int64_t taps, int64_t pixelBytes) const {
    const double rowsRead = double(min(int64_t(rows[height - 1]) - rows[0] + taps, taps * height));
    const double columnsRead = double(int64_t(columns[width - 1]) - columns[0] + taps);
    return max(rowsRead * columnsRead, double(height * width)) * double(pixelBytes) > 8 << 20;
  }

 private:
  // Callers compute the same, ratio first: from 30 to 22 pixels, 11 gives 14, though 11 * 30 / 22 is 15.
  static int64_t origin(const ResizeAxisTable& axis, int32_t offset) {
    return int64_t(double(axis.srcReduced) / axis.dstReduced * offset);
  }
};

}  // namespace qim::QIM_CLASS
