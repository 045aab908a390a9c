// Resizing by linear and cubic interpolation: first across, along the rows of the source, then down, between them.
#include "image/resize/context.h"
#include "image/resize/filters.h"
#include "image/resize/halve.h"

namespace qim::QIM_CLASS {

// Pixels of one axis, both ends included.
struct PixelRange {
  int64_t first, last;
  int64_t clamp(int64_t place) const { return max(first, min(last, place)); }
};

// Makes a tile, in units of as many columns as fill a vector of the destination. Most units read the source where it
// lies. Those at either end of the tile may want pixels beyond the ones there are; they read copies of the rows' ends,
// in which the outermost pixels are repeated. So every pixel goes the same way, and tiles join without seams.
template <class Filter>
class Interpolation {
  using V = typename Filter::V;
  using Sample = typename Filter::Sample;
  static constexpr int64_t sampleBytes = sizeof(Sample);
  static constexpr int taps = 2 * Filter::halfWidth, coefs = Filter::coefs;
  static constexpr int parts = 4 / sizeof(Sample);   // vectors of floats in one of samples
  static constexpr int64_t unit = parts * lanes<V>;  // columns that are made at once

 public:
  // Of the source, only these rows and columns may be read.
  Interpolation(const ResizeCall& call, const ResizeTile& tile, PixelRange rows, PixelRange readable)
      : call(call),
        tile(tile),
        rows(rows),
        width(max(tile.width, unit)),
        columns{tile.columns, tile.columnCoef, nullptr},
        large(tile.isLarge(taps, sampleBytes)) {
    if (tile.width < unit) widen();
    uint32_t* const places = static_cast<uint32_t*>(alignUp(call.work, 64));
    for (int i = 0; i < taps; i++) kept[i] = reinterpret_cast<float*>(places + (i + 1) * padded(width));
    columns.places = places;
    pixels = {readable.clamp(firstTap(0)), readable.clamp(firstTap(width - 1) + taps - 1)};
    for (int together : {8, 4, 1})
      if (arrange(together, places)) break;
  }

  void run() {
    uint8_t* dst = static_cast<uint8_t*>(call.dst);
    int64_t last = INT64_MIN;  // of the source's rows that have been interpolated across
    for (int64_t y = 0; y < tile.height;) {
      int64_t row[taps];
      int fresh = 0;
      for (int i = 0; i < taps; i++) {
        row[i] = rows.clamp(int64_t(tile.rows[y]) + i + 1 - Filter::halfWidth);
        fresh += row[i] > last;
      }
      last = row[taps - 1];
      const bool two = fresh < 2 && y + 1 < tile.height && tile.rows[y + 1] == tile.rows[y];
      unroll<taps + 1>([&](auto n) {
        if (fresh != n) return;
        if (!two) makeRows<n, 1>(row, y, dst);
        else if constexpr (n < 2) makeRows<n, 2>(row, y, dst);
      });
      y += 1 + two;
      dst += (1 + two) * ptrdiff_t(call.dstStep);
    }
  }

 private:
  int64_t firstTap(int64_t x) const { return int64_t(columns.index[x]) - Filter::halfWidth + 1; }

  // The first column of a unit. The last unit may overlap the one before.
  int64_t start(int64_t i) const { return min(i * unit, width - unit); }

  // The pixels of a source's row that a unit reads.
  PixelRange reads(int64_t i) const {
    const int64_t x = start(i);
    if (group == 1) return {firstTap(x), firstTap(x + unit - 1) + taps - 1};
    return {firstTap(x), firstTap(x + unit - group) + Filter::window(group) - 1};
  }

  // A tile narrower than a unit is made as wide as one, by repeating its last column.
  void widen() {
    for (int64_t x = 0; x < unit; x++) {
      const int64_t from = min(x, tile.width - 1);
      wideIndex[x] = tile.columns[from];
      memcpy(wideCoef + coefs * x, tile.columnCoef + coefs * from, coefs * sizeof(float));
    }
    columns = {wideIndex, wideCoef, nullptr};
  }

  // Divides the tile into sections and finds the places of its taps. False if those of so many columns don't always lie
  // in one window.
  bool arrange(int together, uint32_t* places) {
    group = together;
    if (group > 1 && Filter::window(group) == 0) return false;
    const int64_t units = (width + unit - 1) / unit;
    section[0] = section[1] = 0;
    section[2] = section[3] = units - 1;
    section[4] = units;
    while (section[1] < section[3] && reads(section[1]).first < pixels.first) section[1]++;
    while (section[2] > section[1] && reads(section[2] - 1).last > pixels.last) section[2]--;
    ends[0] = section[1] > 0 ? PixelRange{reads(0).first, reads(section[1] - 1).last} : pixels;
    ends[1] = {reads(section[2]).first, reads(units - 1).last};
    if (group == 1) return true;
    for (int64_t i = 0; i < units; i++, places += unit) {
      const int32_t* const index = columns.index + start(i);
      for (int64_t x = 0; x < unit; x++) {
        const int64_t tap = index[x] - index[x & -group];
        if (tap + taps > Filter::window(group)) return false;
        places[x] = Filter::place(tap);
      }
    }
    return true;
  }

  const uint8_t* address(int64_t row, int64_t column) const {
    const uint8_t* const src = static_cast<const uint8_t*>(call.src);
    return src + (row - tile.srcY) * call.srcStep + (column - tile.srcX) * sampleBytes;
  }

  // A row of the source, by where its column 0 lies for each section.
  struct Row {
    const uint8_t* column0[3];
    uint8_t ends[2][256];  // a unit and its windows take 170 bytes at most
  };
  // Not inlined: thirty functions call it.
  __attribute__((noinline)) void findRow(int64_t number, Row& row) const {
    const uint8_t* const column0 = address(number, 0);
    row.column0[0] = copyEnd(column0, ends[0], row.ends[0]);
    row.column0[1] = column0;
    row.column0[2] = copyEnd(column0, ends[1], row.ends[1]);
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
    for (int64_t x = last + 1; x <= min(range.last, last + Filter::halfWidth); x++) copy(x, last, 1);
    return copy0;
  }

  // Makes one or two rows of the destination between these of the source, of which the last are fresh: they are
  // interpolated across on the way, and kept. The others were kept before.
  template <int fresh, int count>
  void makeRows(const int64_t (&number)[taps], int64_t y, uint8_t* dst) {
    if (fresh == 0 || group == 1) return makeRows<fresh, count, 1>(number, y, dst);
    if constexpr (fresh > 0 && Filter::window(4) > 0)
      if (group == 4) return makeRows<fresh, count, 4>(number, y, dst);
    if constexpr (fresh > 0 && Filter::window(8) > 0) makeRows<fresh, count, 8>(number, y, dst);
  }
  template <int fresh, int count, int group>
  void makeRows(const int64_t (&number)[taps], int64_t y, uint8_t* dst) {
    Row found[fresh + 1];
    const uint8_t* row[fresh + 1];
    for (int i = 0; i < fresh; i++) findRow(number[taps - fresh + i], found[i]);
    float* kept[taps];
    for (int i = 0; i < taps; i++) kept[i] = this->kept[number[i] & (taps - 1)];
    const Filter filter[] = {Filter(tile.rowCoef + coefs * y), Filter(tile.rowCoef + coefs * (y + count - 1))};
    uint8_t narrow[count][sizeof(V)];
    uint8_t* const to = tile.width < unit ? narrow[0] : dst;
    const ptrdiff_t step = tile.width < unit ? sizeof narrow[0] : call.dstStep;

    // In large images, each row that is read asks for the one that will take its place among the taps.
    const int64_t next = min(y + count, tile.height - 1);
    const ptrdiff_t ahead = max(int64_t(taps), int64_t(tile.rows[next]) - tile.rows[y]) * call.srcStep;
    const FilteredColumns columns = this->columns;
    const auto makeUnit = [&](auto asksAhead, int64_t i, int64_t x) QIM_INLINE {
      V result[count][parts];
      unroll<parts>([&](auto part) QIM_INLINE {
        constexpr int64_t offset = part * lanes<V>;
        V value[taps];
        unroll<taps>([&](auto tap) QIM_INLINE {
          constexpr int k = tap - (taps - fresh);
          float* const place = kept[tap] + x + offset;
          if constexpr (k < 0) {
            value[tap] = load<V>(place);
          } else {
            if (asksAhead) __builtin_prefetch(row[k] + columns.index[x + offset] * sampleBytes + ahead);
            value[tap] =
                Filter::template across<group>(columns, row[k], x + offset, columns.places + i * unit + offset);
            store(place, value[tap]);
          }
        });
        for (int r = 0; r < count; r++) result[r][part] = filter[r].down(value);
      });
      for (int r = 0; r < count; r++) store(to + r * step + x * sampleBytes, toSamples(result[r]));
    };
    for (int s = 0; s < 4; s++) {
      for (int i = 0; i < fresh; i++) row[i] = found[i].column0[min(s, 2)];
      const int64_t first = section[s], shift = start(first) - first * unit;
      if (fresh > 0 && large)
        for (int64_t i = first; i < section[s + 1]; i++) makeUnit(Index<true>(), i, i * unit + shift);
      else
        for (int64_t i = first; i < section[s + 1]; i++) makeUnit(Index<false>(), i, i * unit + shift);
    }
    if (to == dst) return;
    for (int r = 0; r < count; r++)
      memcpy(dst + r * ptrdiff_t(call.dstStep), narrow[r], size_t(tile.width * sampleBytes));
  }

  const ResizeCall& call;
  const ResizeTile& tile;
  const PixelRange rows;
  const int64_t width;
  FilteredColumns columns;
  PixelRange pixels;   // of the source's rows, what the tile's taps lie in
  int64_t section[5];  // the first unit of the left end, the middle and the right end, the last unit, and their number
  PixelRange ends[2];  // what the units of the left and of the right end read
  float* kept[taps];   // rows interpolated across: row r of the source in place r modulo taps
  const bool large;
  int group;  // of columns whose taps are picked out of one window
  int32_t wideIndex[unit];
  float wideCoef[unit * coefs];
};

// The pixels of an axis that may be read: those of the source, and on a side that continues in memory all.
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
