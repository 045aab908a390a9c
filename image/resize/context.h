// What all resizing shares: contexts, the checks of arguments, and the part of the destination that a call makes.
//
// The centre of each row and column of the destination has a position in the source, mostly between two pixels. A
// context holds these positions for one source's size, one destination's size and one interpolation. It stands in the
// caller's memory, at the first multiple of 64 bytes, and consists of the record below and the tables behind it.
#pragma once
#include "core/round.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Contexts lie in hosts' memory, and may have been stored or come from another version of the library: the layout of
// the two records is fixed. This version reads neither the two counts nor sideTaps.
struct ResizeAxisTable {
  int32_t srcLen, dstLen;
  int32_t srcReduced, dstReduced;  // the same lengths over their greatest common divisor
  // For each row or column of the destination. Nearest: the source's pixel. Otherwise the pixel at or before the
  // position, from -1 to srcLen - 1.
  int32_t* index;
  // Linear: how far the position lies beyond that pixel, from 0 to 1. Cubic: the weights of the four pixels around it.
  float* coef;
  int32_t leadCount, trailCount;  // how many positions at the start and at the end need pixels beyond the source
};

struct QimiResizeContext {
  int32_t tag;
  int32_t interpolation;
  int32_t halfWidth;  // how many pixels on either side of a position have weights
  int32_t reserved;
  int32_t sideTaps[4];  // halfWidth again, for each side of the image
  ResizeAxisTable axisY, axisX;
};
static_assert(sizeof(QimiResizeContext) == 112);

constexpr int32_t resizeTag = 0x4b617389;

// The elements that a table of count elements takes in a buffer.
inline int64_t padded(int64_t count) { return roundUp(count, 32); }

inline const QimiResizeContext* contextIn(const void* buffer) {
  return static_cast<const QimiResizeContext*>(alignUp(buffer, 64));
}

// The tables behind the record. The addresses in the record are those of the buffer that the context was made in. A
// host may have copied the context to another one since, so the tables are found by their distances from the record.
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

// The arguments that all resizing functions have in common.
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
    if (record->tag != resizeTag || record->interpolation != interpolation) return qimStsContextMatchErr;
    if (size.width < 0 || size.height < 0) return qimStsSizeErr;
    if (srcStep % elementBytes || dstStep % elementBytes) return qimStsStepErr;
    if (offset.x < 0 || offset.x >= record->axisX.dstLen) return qimStsOutOfRangeErr;
    if (offset.y < 0 || offset.y >= record->axisY.dstLen) return qimStsOutOfRangeErr;
    return qimStsNoErr;
  }
};

// The part of the caller's tile that lies in the destination. The tables begin with the tile's first row and column.
struct ResizeTile {
  int64_t width, height;
  const int32_t *rowIndex, *columnIndex;
  const float *rowCoef, *columnCoef;
  int64_t srcX, srcY;  // column and row of the pixel that the caller's source pointer addresses
  StatusCode status;   // a warning where the caller's tile is larger than the whole destination

  explicit ResizeTile(const ResizeCall& call) {
    const QimiResizeContext* const context = contextIn(call.context);
    const ResizeAxisTable &y = context->axisY, &x = context->axisX;
    const ResizeTables tables(context);
    width = min(call.size.width, x.dstLen - call.offset.x);
    height = min(call.size.height, y.dstLen - call.offset.y);
    rowIndex = tables.indexY + call.offset.y;
    columnIndex = tables.indexX + call.offset.x;
    const int64_t coefs = context->interpolation == resizeInterpCubic ? 4 : 1;
    rowCoef = tables.coefY + coefs * call.offset.y;
    columnCoef = tables.coefX + coefs * call.offset.x;
    srcX = origin(x, call.offset.x);
    srcY = origin(y, call.offset.y);
    status = call.size.width > x.dstLen || call.size.height > y.dstLen ? qimStsSizeWrn : qimStsNoErr;
  }

  // Whether the caches are too small for what is read or written, so that it pays to ask for memory ahead of its use.
  // What is read of a source's row reaches from the first tap to the last. Sizes are doubles, which can't overflow.
  bool isLarge(int64_t taps, int64_t pixelBytes) const {
    const double rowsRead = double(min(int64_t(rowIndex[height - 1]) - rowIndex[0] + taps, taps * height));
    const double columnsRead = double(int64_t(columnIndex[width - 1]) - columnIndex[0] + taps);
    return max(rowsRead * columnsRead, double(height * width)) * double(pixelBytes) > 8 << 20;
  }

 private:
  // Callers compute the same, so the order counts: from 30 to 22 pixels, offset 11 gives 14 (1.3636… * 11 is just below
  // 15), where 11 * 30 / 22 would give 15.
  static int64_t origin(const ResizeAxisTable& axis, int32_t offset) {
    return int64_t(double(axis.srcReduced) / axis.dstReduced * offset);
  }
};

}  // namespace qim::QIM_CLASS
