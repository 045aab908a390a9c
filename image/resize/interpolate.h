// Resizing by linear and cubic interpolation: first across, along the rows of the source, then down, between them.
#pragma once

#include "image/resize/context.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// What interpolating across needs for each column of the tile.
struct InterpolatedColumns {
  int64_t width;
  const int32_t* index;
  const float* coef;
  const uint32_t* places;  // of the taps in the vector that they are picked from
};

template <class V, class F, int... k>
QIM_INLINE inline V collect(F f, std::integer_sequence<int, k...>) {
  return V{f(k)...};
}
// The vector whose lane k is f(k).
template <class V, class F>
QIM_INLINE inline V collect(F f) {
  return collect<V>(f, std::make_integer_sequence<int, lanes<V>>());
}

// a + (b - a) * f, in this order: results of integers depend on it.
template <class V>
QIM_INLINE inline V between(V a, V b, V f) {
  return mulAdd(b - a, f, a);
}

// The filters: how a vector of columns is interpolated across, how it is interpolated down. Where the taps of 8 or of 4
// columns lie close together, they are picked out of a window of the source's row.

template <class SampleType>
struct Linear {
  using Sample = SampleType;
  using V = Vector<float, integerBytes / 4>;
  static constexpr int halfWidth = 1, coefs = 1;
  static constexpr int bits = 8 * sizeof(Sample);

  // The pixels of the source that as many columns are picked from, or 0.
  static constexpr int window(int columns) {
    return level >= SSSE3 && columns <= lanes<V> ? 16 / int(sizeof(Sample)) : 0;
  }
  // A lane of 32 bits holds both taps, the first in its lower half.
  static uint32_t place(int64_t tap) {
    return uint32_t(bits == 8 ? 0x80018000 + 0x00010001 * tap : 0x03020100 + 0x02020202 * tap);
  }
  template <int group>
  static QIM_INLINE V across(const InterpolatedColumns& columns, const uint8_t* row, int64_t x,
                             [[maybe_unused]] int64_t place) {
    const auto tap = [&](int k) QIM_INLINE { return row + columns.index[x + k] * int64_t(sizeof(Sample)); };
    U32 pairs;
    if constexpr (group == 1) {
      using Pair = std::conditional_t<bits == 8, uint16_t, uint32_t>;
      pairs = collect<U32>([&](int k) QIM_INLINE { return uint32_t(load<Pair>(tap(k))); });
      if (bits == 8) pairs = (pairs | pairs << 8) & 0xFF00FF;
    }
#if defined __SSSE3__
    else {
      const U32 window = group == lanes<V> ? loadBlock<U32>(tap(0)) : loadBlocks<U32>(tap(0), tap(4));
      pairs = pickBytes(window, load<U32>(columns.places + place));
    }
#endif
    const V first = toFloats(pairs & 0xFFFF), f = load<V>(columns.coef + x);
    if constexpr (bits == 8) return mulAdd(toFloats(mulAddPairs((S16)pairs, (S16)broadcast<U32>(0x1FFFF))), f, first);
    else return between(first, toFloats(pairs >> 16), f);
  }

  V fraction;
  explicit Linear(const float* coef) : fraction(broadcast<V>(*coef)) {}
  QIM_INLINE V down(const V (&row)[2]) const { return between(row[0], row[1], fraction); }
};

template <>
struct Linear<float> {
  using Sample = float;
  using V = F32;
  static constexpr int halfWidth = 1, coefs = 1;

  static constexpr int window(int columns) { return level < AVX2 ? 0 : columns == 8 ? 9 : 8; }
  static uint32_t place(int64_t tap) { return uint32_t(tap); }
  static constexpr int lowThenHigh(int k) { return k < lanes<V> / 2 ? k : k + lanes<V>; }
  template <int group>
  static QIM_INLINE V across(const InterpolatedColumns& columns, const uint8_t* row, int64_t x,
                             [[maybe_unused]] int64_t place) {
    const auto tap = [&](int k) QIM_INLINE { return row + columns.index[x + k] * int64_t(sizeof(Sample)); };
    V first, second;
    if constexpr (group == 1) {
      constexpr int n = lanes<V> / 4;  // blocks of 16 bytes
      const auto pairs = [&](int k) QIM_INLINE {
        const auto two = [&](int k) QIM_INLINE { return F64x2{load<double>(tap(k)), load<double>(tap(k + 1))}; };
        if constexpr (n == 1) return (V)two(k);
        else return (V)join(two(k), two(k + 4));
      };
      const V low = pairs(0), high = pairs(2);
      first = evens(low, high);
      second = odds(low, high);
    }
#if defined __AVX2__
    else {
      const S32 places = load<S32>(columns.places + place);
      const V low = load<V>(tap(0));
      if constexpr (group == 8) {
        first = pickLanes(low, places);
        second = pickLanes(load<V>(tap(0) + sizeof(Sample)), places);
      } else {
        const V high = load<V>(tap(4));
        first = shuffle<lowThenHigh>(pickLanes(low, places), pickLanes(high, places));
        second = shuffle<lowThenHigh>(pickLanes(low, places + 1), pickLanes(high, places + 1));
      }
    }
#endif
    return between(first, second, load<V>(columns.coef + x));
  }

  V fraction;
  explicit Linear(const float* coef) : fraction(broadcast<V>(*coef)) {}
  QIM_INLINE V down(const V (&row)[2]) const { return between(row[0], row[1], fraction); }
};

struct Cubic {
  using Sample = float;
  using V = F32;
  static constexpr int halfWidth = 2, coefs = 4;

  static constexpr int window(int) { return 0; }
  static uint32_t place(int64_t) { return 0; }
  static QIM_INLINE V sumsOfNeighbours(V a, V b) { return evens(a, b) + odds(a, b); }
  static constexpr int inOrder(int k) { return lanes<V> == 4 ? k : k / 2 + k % 2 * 4; }
  template <int>
  static QIM_INLINE V across(const InterpolatedColumns& columns, const uint8_t* row, int64_t x, int64_t) {
    const auto taps = [&](int64_t k) QIM_INLINE { return row + (columns.index[x + k] - 1) * int64_t(sizeof(Sample)); };
    constexpr int n = lanes<V> / 4;
    const auto weighted = [&](int k) QIM_INLINE {
      return loadBlocks<V>(taps(k), taps(k + 1)) * load<V>(columns.coef + 4 * (x + k));
    };
    const V sums = sumsOfNeighbours(sumsOfNeighbours(weighted(0), weighted(n)),
                                    sumsOfNeighbours(weighted(2 * n), weighted(3 * n)));
    return shuffle<inOrder>(sums, sums);
  }

  V weight[4];
  explicit Cubic(const float* coef) {
    for (int i = 0; i < 4; i++) weight[i] = broadcast<V>(coef[i]);
  }
  QIM_INLINE V down(const V (&row)[4]) const {
    return mulAdd(row[0], weight[0], row[1] * weight[1]) + mulAdd(row[2], weight[2], row[3] * weight[3]);
  }
};

// Vectors of floats as one of the destination's samples.
template <class V>
QIM_INLINE inline auto toSamples(const V (&v)[4]) {
  return clampToU8(roundToInt(v[0]), roundToInt(v[1]), roundToInt(v[2]), roundToInt(v[3]));
}
template <class V>
QIM_INLINE inline auto toSamples(const V (&v)[2]) {
  return clampToU16(roundToInt(v[0]), roundToInt(v[1]));
}
template <class V>
QIM_INLINE inline V toSamples(const V (&v)[1]) {
  return v[0];
}

// Pixels of one axis, both ends included.
struct PixelRange {
  int64_t first, last;
  int64_t clamp(int64_t place) const { return max(first, min(last, place)); }
};

template <class Filter>
class Interpolation {
  using V = typename Filter::V;
  using Sample = typename Filter::Sample;
  static constexpr int64_t sampleBytes = sizeof(Sample);
  static constexpr int taps = 2 * Filter::halfWidth;
  static constexpr int parts = 4 / sizeof(Sample);   // vectors of floats in one of samples
  static constexpr int64_t unit = parts * lanes<V>;  // columns that are made at once

 public:
  // The ranges are those of the source that may be read.
  Interpolation(const ResizeCall& call, const ResizeTile& tile, PixelRange rows, PixelRange readable)
      : call(call),
        tile(tile),
        rows(rows),
        columns{tile.width, tile.columns, tile.columnCoef, nullptr},
        large(tile.isLarge(taps, sampleBytes)) {
    if (tile.width < unit) widen();
    uint32_t* const places = static_cast<uint32_t*>(roundUpTo(64, call.work));
    const int64_t padded = (columns.width + 31) & ~31;
    for (int i = 0; i < taps; i++) work[i] = reinterpret_cast<float*>(places + (i + 1) * padded);
    columns.places = places;
    group = findPlaces(8, places) ? 8 : findPlaces(4, places) ? 4 : 1;

    const int64_t units = (columns.width + unit - 1) / unit, last = columns.width - 1;
    pixels = {readable.clamp(columns.index[0] - Filter::halfWidth + 1),
              readable.clamp(columns.index[last] + Filter::halfWidth)};
    section[0] = 0;
    section[1] = 0;
    while (section[1] < units && reads(section[1]).first < pixels.first) section[1]++;
    section[2] = section[3] = units;
    while (section[2] > section[1] && reads(section[2] - 1).last > pixels.last) section[2]--;
  }

  void run() {
    uint8_t* dst = static_cast<uint8_t*>(call.dst);
    int64_t held = INT64_MIN;  // the last row of the source that has been interpolated across
    for (int64_t y = 0; y < tile.height;) {
      int64_t row[taps];
      int fresh = 0;
      for (int i = 0; i < taps; i++) {
        row[i] = rows.clamp(tile.rows[y] + i + 1 - Filter::halfWidth);
        fresh += row[i] > held;
      }
      held = row[taps - 1];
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
  // The last unit may overlap the one before.
  int64_t start(int64_t i) const { return min(i * unit, columns.width - unit); }

  // The pixels that a unit reads.
  PixelRange reads(int64_t i) const {
    const int32_t* const index = columns.index + start(i);
    const int64_t first = index[0] - Filter::halfWidth + 1;
    if (group > 1) return {first, index[unit - group] + Filter::window(group) - 1};
    return {first, index[unit - 1] + Filter::halfWidth};
  }

  // A tile narrower than a unit is made as wide as one, by repeating its last column.
  void widen() {
    for (int64_t x = 0; x < unit; x++) {
      const int64_t from = min(x, tile.width - 1);
      wideIndex[x] = tile.columns[from];
      memcpy(wideCoef + Filter::coefs * x, tile.columnCoef + Filter::coefs * from, Filter::coefs * sizeof(float));
    }
    columns = {unit, wideIndex, wideCoef, nullptr};
  }

  // Whether so many columns always lie in one window; then also where.
  bool findPlaces(int group, uint32_t* places) const {
    if (Filter::window(group) == 0) return false;
    for (int64_t x = 0; x < columns.width; x += unit)
      for (int64_t k = 0; k < unit; k++) {
        const int32_t* const index = columns.index + start(x / unit);
        const int64_t tap = index[k] - index[k - k % group];
        if (tap + 2 > Filter::window(group)) return false;
        places[x + k] = Filter::place(tap);
      }
    return true;
  }

  const uint8_t* address(int64_t row, int64_t column) const {
    return static_cast<const uint8_t*>(call.src) + (row - tile.srcY) * call.srcStep +
           (column - tile.srcX) * sampleBytes;
  }

  // Where column 0 of a source's row lies for each section of the tile. The outer ones read beyond the pixels there
  // are: from copies, in which the outermost pixels are repeated.
  struct Row {
    const uint8_t* column0[3];
    uint8_t ends[2][256];
  };
  void copyEnd(const uint8_t* row, PixelRange range, uint8_t* end, const uint8_t*& column0) const {
    column0 = end - range.first * sampleBytes;
    const PixelRange there = {pixels.clamp(range.first), pixels.clamp(range.last)};
    const auto place = [&](int64_t column) { return end + (column - range.first) * sampleBytes; };
    copyRun(row + there.first * sampleBytes, place(there.first), (there.last - there.first + 1) * sampleBytes, false);
    for (int64_t x = range.first; x < there.first; x++) memcpy(place(x), place(there.first), sampleBytes);
    for (int64_t x = there.last + 1; x <= min(range.last, there.last + Filter::halfWidth); x++)
      memcpy(place(x), place(there.last), sampleBytes);
  }
  void findRow(int64_t number, Row& row) const {
    const uint8_t* const column0 = row.column0[1] = address(number, 0);
    if (section[1] > 0) copyEnd(column0, {reads(0).first, reads(section[1] - 1).last}, row.ends[0], row.column0[0]);
    if (section[2] < section[3])
      copyEnd(column0, {reads(section[2]).first, reads(section[3] - 1).last}, row.ends[1], row.column0[2]);
  }

  // Asks for what the next units will need a row further down: their part of the next row of the destination, and of
  // the rows that come from the source then. Beyond the caches this saves up to half of the time. Returns where they
  // end.
  __attribute__((noinline)) int64_t fetchAhead(int64_t first, int64_t end, int64_t held, int64_t y,
                                               uint8_t* dst) const {
    end = min(first + 16, end);
    if (y == tile.height) return end;
    const int64_t from = start(first), to = start(end - 1) + unit;
    fetchLines<true>(dst + from * sampleBytes, dst + to * sampleBytes);
    const int64_t next = rows.clamp(tile.rows[y] + Filter::halfWidth);
    for (int64_t row = max(held + 1, next - taps + 1); row <= next; row++)
      fetchLines<false>(address(row, columns.index[from]), address(row, columns.index[to - 1] + 1));
    return end;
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
    float* kept[taps];
    for (int i = 0; i < taps; i++) kept[i] = work[number[i] & (taps - 1)];
    for (int i = 0; i < fresh; i++) findRow(number[taps - fresh + i], found[i]);
    const InterpolatedColumns columns = this->columns;
    const Filter filter[] = {Filter(tile.rowCoef + Filter::coefs * y),
                             Filter(tile.rowCoef + Filter::coefs * (y + count - 1))};
    uint8_t narrow[count][sizeof(V)];
    uint8_t* const to = tile.width < unit ? narrow[0] : dst;
    const ptrdiff_t step = tile.width < unit ? sizeof narrow[0] : call.dstStep;
    for (int s = 0; s < 3; s++) {
      const uint8_t* row[fresh + 1];
      for (int i = 0; i < fresh; i++) row[i] = found[i].column0[s];
      for (int64_t i = section[s], end; i < section[s + 1];) {
        end = section[s + 1];
        if (large) end = fetchAhead(i, end, number[taps - 1], y + count, to + count * step);
        for (; i < end; i++) {
          const int64_t x = min(i * unit, columns.width - unit);
          V result[count][parts];
          unroll<parts>([&](auto part) QIM_INLINE {
            constexpr int64_t offset = part * lanes<V>;
            V value[taps];
            unroll<taps>([&](auto tap) QIM_INLINE {
              constexpr int k = tap - (taps - fresh);
              if constexpr (k < 0) {
                value[tap] = load<V>(kept[tap] + x + offset);
              } else {
                value[tap] = Filter::template across<group>(columns, row[k], x + offset, i * unit + offset);
                store(kept[tap] + x + offset, value[tap]);
              }
            });
            for (int r = 0; r < count; r++) result[r][part] = filter[r].down(value);
          });
          for (int r = 0; r < count; r++) store(to + r * step + x * sampleBytes, toSamples(result[r]));
        }
      }
    }
    if (to == dst) return;
    for (int r = 0; r < count; r++)
      memcpy(dst + r * ptrdiff_t(call.dstStep), narrow[r], size_t(tile.width * sampleBytes));
  }

  const ResizeCall& call;
  const ResizeTile& tile;
  const PixelRange rows;
  InterpolatedColumns columns;
  PixelRange pixels;   // the columns of the source that the tile's taps lie in
  int64_t section[4];  // units that read beyond them on the left, that don't, that do on the right: where each begins
  float* work[taps];   // row r of the source is kept in r modulo taps
  const bool large;
  int group;  // the columns whose taps are picked out of one window, or 1
  int32_t wideIndex[unit];
  float wideCoef[unit * Filter::coefs];
};

}  // namespace qim::QIM_CLASS
