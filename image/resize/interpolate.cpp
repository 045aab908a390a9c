// Resizing by linear and cubic interpolation. Each pixel of the destination has a position in the source, and becomes a
// weighted sum of the 2 x 2 or 4 x 4 pixels around it, its taps. The sum is done in two steps:
//
//     across(row, x) = the sum of the row's taps around x's position, each times its weight
//     dst(x, y)      = the sum of across(row, x) over the rows around y's position, each times its weight
//
// A row that has been interpolated across is kept, as floats, until no row of the destination needs it any more.
#include "image/resize/context.h"
#include "image/resize/filters.h"
#include "image/resize/halve.h"

namespace qim::QIM_CLASS {

// Rows or columns of the source, both ends included.
struct PixelRange {
  int64_t first, last;
  int64_t clamp(int64_t pixel) const { return max(first, min(last, pixel)); }
};

// Makes a tile, in units of as many columns as fill a vector of the destination.
//
// Most units read the source where it lies. The taps of the outermost ones may lie beyond the source, and a vector may
// reach beyond what may be read; these units read a copy of the row's end, in which the outermost pixel is repeated. So
// all columns are computed in the same way, and tiles join without seams.
template <class Filter>
class Interpolation {
  using V = typename Filter::V;
  using Sample = typename Filter::Sample;
  static constexpr int64_t sampleBytes = sizeof(Sample);
  static constexpr int taps = 2 * Filter::halfWidth, coefs = Filter::coefs;
  static constexpr int parts = 4 / sizeof(Sample);   // vectors of floats that become one vector of samples
  static constexpr int64_t unit = parts * lanes<V>;  // columns

 public:
  // Only the readable rows and columns of the source are touched.
  Interpolation(const ResizeCall& call, const ResizeTile& tile, PixelRange readableRows, PixelRange readableColumns)
      : call(call),
        tile(tile),
        readableRows(readableRows),
        width(max(tile.width, unit)),
        columns{tile.columnIndex, tile.columnCoef},
        picks(static_cast<uint32_t*>(alignUp(call.work, 64))),
        large(tile.isLarge(taps, sampleBytes)) {
    if (tile.width < unit) repeatLastColumn();
    for (int i = 0; i < taps; i++) kept[i] = reinterpret_cast<float*>(picks + (i + 1) * padded(width));
    // In tiles of one or two rows, it takes longer to find picks than to do without them.
    group = tile.height < 3 ? 1 : findPicks(8) ? 8 : findPicks(4) ? 4 : 1;
    pixels = {readableColumns.clamp(firstTap(0)), readableColumns.clamp(lastTap(width - 1))};
    divide();
  }

  void run() {
    uint8_t* dst = static_cast<uint8_t*>(call.dst);
    int64_t lastKept = INT64_MIN;  // the last row of the source that has been interpolated across
    for (int64_t y = 0; y < tile.height;) {
      int64_t rows[taps];  // of the source, around y's position
      int fresh = 0;       // how many of them, the last ones, haven't been interpolated across yet
      for (int i = 0; i < taps; i++) {
        rows[i] = readableRows.clamp(int64_t(tile.rowIndex[y]) + i + 1 - Filter::halfWidth);
        fresh += rows[i] > lastKept;
      }
      lastKept = rows[taps - 1];
      // Two rows of the destination between the same rows of the source are made at once.
      const bool two = fresh < 2 && y + 1 < tile.height && tile.rowIndex[y + 1] == tile.rowIndex[y];
      unroll<taps + 1>([&](auto n) {  // so that fresh is a constant in makeRows
        if (fresh != n) return;
        if (!two) makeRows<n, 1>(rows, y, dst);
        else if constexpr (n < 2) makeRows<n, 2>(rows, y, dst);
      });
      y += 1 + two;
      dst += (1 + two) * ptrdiff_t(call.dstStep);
    }
  }

 private:
  // Where units read a row of the source: in a copy of its left or right end, or where it lies.
  enum Place { leftEnd, rightEnd, inPlace };
  struct Section {
    int64_t begin, end;  // units, the end not included
    Place place;
  };
  struct SourceRow {
    const uint8_t* column0[3];  // for each Place, the address at which column 0 lies or would lie
    // 170 bytes at most are used: a unit and its windows. Units whose taps lie further apart need no copies, since none
    // of their taps lies beyond the source.
    uint8_t endCopies[2][256];
  };

  // Columns of the source.
  int64_t firstTap(int64_t x) const { return int64_t(columns.index[x]) - Filter::halfWidth + 1; }
  int64_t lastTap(int64_t x) const { return int64_t(columns.index[x]) + Filter::halfWidth; }

  // The first column of a unit. The last unit may overlap the one before.
  int64_t start(int64_t i) const { return min(i * unit, width - unit); }

  // A tile narrower than a unit is made as wide as one, by repeating its last column.
  void repeatLastColumn() {
    for (int64_t x = 0; x < unit; x++) {
      const int64_t from = min(x, tile.width - 1);
      wideIndex[x] = tile.columnIndex[from];
      memcpy(wideCoef + coefs * x, tile.columnCoef + coefs * from, coefs * sizeof(float));
    }
    columns = {wideIndex, wideCoef};
  }

  // For groups of that many columns, finds the places of their taps in the windows. False if some lie outside.
  bool findPicks(int count) {
    uint32_t* pick = picks;
    for (int64_t i = 0; i * unit < width; i++, pick += unit) {
      const int32_t* const index = columns.index + start(i);
      for (int64_t x = 0; x < unit; x++) {
        const int64_t tap = index[x] - index[x & -count];
        if (tap + taps > Filter::windowPixels(count)) return false;
        pick[x] = Filter::pick(tap);
      }
    }
    return true;
  }

  // What a unit reads of a source's row.
  PixelRange reads(int64_t i) const {
    const int64_t x = start(i), end = x + unit;
    return {firstTap(x), group == 1 ? lastTap(end - 1) : firstTap(end - group) + Filter::windowPixels(group) - 1};
  }

  // Finds the units that must read copies of the rows' ends, since they would read more than `pixels`.
  void divide() {
    const int64_t units = (width + unit - 1) / unit, last = units - 1;
    int64_t left = 0, right = last;
    while (left < last && reads(left).first < pixels.first) left++;
    while (right > left && reads(right - 1).last > pixels.last) right--;
    sections[0] = {0, left, leftEnd};
    sections[1] = {left, right, inPlace};
    sections[2] = {right, last, rightEnd};
    sections[3] = {last, units, rightEnd};  // by itself, since it may overlap the unit before
    endRanges[leftEnd] = left > 0 ? PixelRange{reads(0).first, reads(left - 1).last} : pixels;
    endRanges[rightEnd] = {reads(right).first, reads(last).last};
  }

  const uint8_t* address(int64_t row, int64_t column) const {
    const uint8_t* const src = static_cast<const uint8_t*>(call.src);
    return src + (row - tile.srcY) * call.srcStep + (column - tile.srcX) * sampleBytes;
  }

  // Not inlined: thirty functions call it.
  __attribute__((noinline)) void findRow(int64_t row, SourceRow& found) const {
    found.column0[inPlace] = address(row, 0);
    for (int end = leftEnd; end <= rightEnd; end++)
      found.column0[end] = copyEnd(found.column0[inPlace], endRanges[end], found.endCopies[end]);
  }
  const uint8_t* copyEnd(const uint8_t* column0, PixelRange range, uint8_t* end) const {
    if (range.first >= pixels.first && range.last <= pixels.last) return column0;
    uint8_t* const copy0 = end - range.first * sampleBytes;
    const auto copy = [=](int64_t to, int64_t from, int64_t count) {
      memcpy(copy0 + to * sampleBytes, column0 + from * sampleBytes, size_t(count * sampleBytes));
    };
    const int64_t first = max(range.first, pixels.first), last = min(range.last, pixels.last);
    copy(first, first, last + 1 - first);
    for (int64_t x = range.first; x < first; x++) copy(x, first, 1);
    // Windows may reach further, but no taps.
    for (int64_t x = last + 1; x <= min(range.last, last + Filter::halfWidth); x++) copy(x, last, 1);
    return copy0;
  }

  // Makes count rows of the destination, from row y on, out of the given rows of the source. The last ones of these are
  // fresh: they are interpolated across on the way. The first function makes the group a constant, too.
  template <int fresh, int count>
  void makeRows(const int64_t (&rows)[taps], int64_t y, uint8_t* dst) {
    if (fresh == 0 || group == 1) return makeRows<fresh, count, 1>(rows, y, dst);
    if constexpr (fresh > 0 && Filter::windowPixels(4) > 0)
      if (group == 4) return makeRows<fresh, count, 4>(rows, y, dst);
    if constexpr (fresh > 0 && Filter::windowPixels(8) > 0) makeRows<fresh, count, 8>(rows, y, dst);
  }
  template <int fresh, int count, int group>
  void makeRows(const int64_t (&rows)[taps], int64_t y, uint8_t* dst) {
    SourceRow source[fresh + 1];  // one more than needed, since an array can't be empty
    for (int i = 0; i < fresh; i++) findRow(rows[taps - fresh + i], source[i]);
    float* kept[taps];
    for (int i = 0; i < taps; i++) kept[i] = this->kept[rows[i] & (taps - 1)];  // taps is a power of two
    const Filter filter[] = {Filter(tile.rowCoef + coefs * y), Filter(tile.rowCoef + coefs * (y + count - 1))};
    uint8_t narrow[count][sizeof(V)];
    uint8_t* const to = tile.width < unit ? narrow[0] : dst;
    const ptrdiff_t step = tile.width < unit ? sizeof narrow[0] : call.dstStep;

    // In large images, each fresh row asks the memory for the row that will take its place among the taps. That saves
    // a tenth of the time; in small images it would cost as much.
    const int64_t next = min(y + count, tile.height - 1);
    const ptrdiff_t ahead = max(int64_t(taps), int64_t(tile.rowIndex[next]) - tile.rowIndex[y]) * call.srcStep;

    const FilteredColumns columns = this->columns;
    const uint32_t* const picks = this->picks;
    const uint8_t* column0[fresh + 1];
    const auto makeUnit = [&](auto asksAhead, int64_t i, int64_t start) QIM_INLINE {
      V result[count][parts];
      unroll<parts>([&](auto part) QIM_INLINE {
        const int64_t offset = part * lanes<V>, x = start + offset;
        V across[taps];
        unroll<taps>([&](auto tap) QIM_INLINE {
          constexpr int k = tap - (taps - fresh);  // the number of a fresh row, or below 0
          if constexpr (k < 0) {
            across[tap] = load<V>(kept[tap] + x);
          } else {
            if (asksAhead) __builtin_prefetch(column0[k] + columns.index[x] * sampleBytes + ahead);
            across[tap] = Filter::template across<group>(columns, x, column0[k], picks + i * unit + offset);
            store(kept[tap] + x, across[tap]);
          }
        });
        for (int r = 0; r < count; r++) result[r][part] = filter[r].down(across);
      });
      for (int r = 0; r < count; r++) store(to + r * step + start * sampleBytes, toSamples(result[r]));
    };
    for (const Section& section : sections) {
      for (int k = 0; k < fresh; k++) column0[k] = source[k].column0[section.place];
      const auto makeUnits = [&](auto asksAhead) QIM_INLINE {
        const int64_t end = section.end;
        int64_t x = start(section.begin);
        for (int64_t i = section.begin; i < end; i++, x += unit) makeUnit(asksAhead, i, x);
      };
      if (fresh > 0 && large) makeUnits(Index<true>());
      else makeUnits(Index<false>());
    }
    if (to == dst) return;
    for (int r = 0; r < count; r++)
      memcpy(dst + r * ptrdiff_t(call.dstStep), narrow[r], size_t(tile.width * sampleBytes));
  }

  const ResizeCall& call;
  const ResizeTile& tile;
  const PixelRange readableRows;
  const int64_t width;  // of the tile, but at least a unit
  FilteredColumns columns;
  int group;                // columns whose taps are picked out of one window: 8, 4, or 1 where they lie too far apart
  uint32_t* const picks;    // in work memory, for each column of each unit: where the window has its taps
  float* kept[taps];        // in work memory, rows interpolated across: the source's row r in kept[r modulo taps]
  PixelRange pixels;        // the readable columns of the source that the tile's taps touch
  PixelRange endRanges[2];  // what the units at either end read of a row
  Section sections[4];
  const bool large;  // the caches don't hold the images
  int32_t wideIndex[unit];
  float wideCoef[unit * coefs];
};

// The rows or columns that may be read: the source's own, and any number more on a side where it continues in memory.
static PixelRange readable(const ResizeAxisTable& axis, bool before, bool after) {
  constexpr int64_t all = int64_t(1) << 32;
  return {before ? -all : 0, after ? all : axis.srcLen - 1};
}

template <class Filter>
static StatusCode interpolate(const ResizeCall& call, int32_t border) {
  constexpr int32_t interpolation = Filter::halfWidth == 1 ? resizeInterpLinear : resizeInterpCubic;
  if (const StatusCode status = call.check(interpolation, sizeof(typename Filter::Sample))) return status;
  constexpr int32_t sides =
      resizeBorderSourceTop | resizeBorderSourceBottom | resizeBorderSourceLeft | resizeBorderSourceRight;
  if (border & ~(sides | 7)) return qimStsBorderErr;
  if ((border & 7) == resizeBorderFromSource) border |= sides;
  else if ((border & 7) != resizeBorderReplicate) return qimStsNotSupportedModeErr;

  const ResizeTile tile(call);
  if constexpr (Filter::halfWidth == 1)
    if (halve<typename Filter::Sample>(call, tile)) return tile.status;
  const QimiResizeContext* const context = contextIn(call.context);
  Interpolation<Filter>(call, tile,
                        readable(context->axisY, border & resizeBorderSourceTop, border & resizeBorderSourceBottom),
                        readable(context->axisX, border & resizeBorderSourceLeft, border & resizeBorderSourceRight))
      .run();
  return tile.status;
}

StatusCode qimiResizeLinear_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                   ImagePoint offset, ImageSize size, int32_t border, const uint8_t*,
                                   const void* context, void* work) {
  return interpolate<LinearFilter<uint8_t>>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}
StatusCode qimiResizeLinear_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                    ImagePoint offset, ImageSize size, int32_t border, const uint16_t*,
                                    const void* context, void* work) {
  return interpolate<LinearFilter<uint16_t>>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}
StatusCode qimiResizeLinear_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                    ImageSize size, int32_t border, const float*, const void* context, void* work) {
  return interpolate<LinearFilter<float>>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}
StatusCode qimiResizeCubic_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                   ImageSize size, int32_t border, const float*, const void* context, void* work) {
  return interpolate<CubicFilter>({src, srcStep, dst, dstStep, offset, size, context, work}, border);
}

}  // namespace qim::QIM_CLASS
