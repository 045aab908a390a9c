/*
 * Resizes random images and tiles with the library's functions and compares the pixels with a slow
 * calculation in doubles. Resizing makes the context and the work memory, Place and TileTaps work
 * out which source pixels count and how much, and resizeTile brings these together for one call;
 * resizesJustTheTile draws its arguments. The later tests need no such model: they use values
 * worked out by hand, compare tiles with the whole image, place sources beyond 2 GB in memory, and
 * check which status wins.
 */
#include <math.h>

#include <algorithm>
#include <memory>

#include "core/registers.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// The values are the library's own, so a Method can be passed as the interpolation.
enum Method { nearest = resizeInterpNearest, linear = resizeInterpLinear, cubic = resizeInterpCubic };
static int tapsOf(Method method) { return method == nearest ? 1 : method == linear ? 2 : 4; }

// The buffers that a resizing needs: as large as the library asks for, and a forbidden page behind them.
struct Resizing {
  // The order matters: work is sized by a call that reads context, so context must be initialised
  // first.
  Image<uint8_t> context, work;

  // With work memory for tiles up to a size.
  Resizing(Method method, ImageSize src, ImageSize dst, ImageSize tile)
      : context(makeContext(method, src, dst)), work({workSize(tile), 1}, {}) {}
  Resizing(Method method, ImageSize src, ImageSize dst) : Resizing(method, src, dst, dst) {}

 private:
  // It is static because it runs while the members are still being made. The scratch memory ends
  // with this function, so a context may not depend on it later.
  static Image<uint8_t> makeContext(Method method, ImageSize src, ImageSize dst) {
    int32_t contextSize = 0, initSize = 0;
    EXPECT_EQ(qimiResizeGetSize_8u(src, dst, method, 0, &contextSize, &initSize), 0);
    Image<uint8_t> context({contextSize, 1}, {});
    const Image<uint8_t> init({initSize, 1}, {0, false, 1, false});  // at an odd address
    // Cubic has b = 0 and c = 0.5 here, the same curve as in Place. Other values would need other
    // polynomials there.
    EXPECT_EQ(method == nearest  ? qimiResizeNearestInit_8u(src, dst, context.data())
              : method == linear ? qimiResizeLinearInit_8u(src, dst, context.data())
                                 : qimiResizeCubicInit_32f(src, dst, 0, 0.5f, context.data(), init.data()),
              0);
    return context;
  }
  // One channel is asked for even when the pixels have three. Only nearest is run with such
  // pixels, and linear and cubic are run with one channel.
  int workSize(ImageSize tile) const {
    int32_t size = 0;
    EXPECT_EQ(qimiResizeGetBufferSize_8u(context.data(), tile, 1, &size), 0);
    return size;
  }
};

// Where a pixel of the destination lies along one axis of the source, from the plain formulas.
struct Place {
  // It can be negative or lie beyond the source; TileTaps clamps it later. Only the first taps
  // entries of weight are set.
  int64_t first;  // of the taps
  int taps;
  double weight[4];

  Place(Method method, int at, int src, int dst) {
    // Centres are mapped to centres: pixel 0 of 8 from a source of 4 lies at 0.5 * 0.5 - 0.5 =
    // -0.25. So the first tap is -1, f is 0.75, and linear weighs the two taps 0.25 and 0.75.
    const double ratio = double(src) / dst, place = (at + 0.5) * ratio - 0.5;
    const double f = place - floor(place);
    first = int64_t(floor(place));
    taps = tapsOf(method);
    if (method == nearest) {
      // Nearest takes the pixel that holds the centre, without the half subtracted. The tiny
      // amount sends ties down: pixel 1 of 2 from a source of 4 has its centre at 3 and takes
      // pixel 2.
      first = int64_t((at + 0.5) * ratio - 1e-10);
      weight[0] = 1;
    } else if (method == linear) {
      weight[0] = 1 - f;
      weight[1] = f;
    } else {
      // Four taps lie around the place, two on either side, so they begin one before its floor.
      first--;
      // The curve for distances from 1 to 2, and below it the one for 0 to 1. With f = 0.75 the
      // first weight is outer(1.75) = -0.0234375, as the test of the cubic context expects for b =
      // 0 and c = 0.5.
      const auto outer = [](double d) { return ((-0.5 * d + 2.5) * d - 4) * d + 2; };
      const auto inner = [](double d) { return (1.5 * d - 2.5) * d * d + 1; };
      const double weights[] = {outer(1 + f), inner(f), inner(1 - f), outer(2 - f)};
      memcpy(weight, weights, sizeof weight);
    }
  }
};

// The taps of a tile along one axis: what a caller must have.
struct TileTaps {
  std::vector<Place> places;
  int64_t least, most;  // the source's own pixels, or without bounds where more lies in memory
  int64_t first, last;

  // before and after tell whether the caller has source pixels in memory beyond that end. If so,
  // taps are left unclamped there; if not, the edge pixel is repeated. count must be at least 1.
  TileTaps(Method method, int offset, int count, int src, int dst, bool before, bool after) {
    for (int i = 0; i < count; i++) places.emplace_back(method, offset + i, src, dst);
    least = before ? INT32_MIN : 0;
    most = after ? INT32_MAX : src - 1;
    // Places never decrease along the axis, so the first pixel's first tap and the last pixel's
    // last tap enclose all the others. For linear from 4 to 8, the taps -1 to 4 are clamped to 0
    // to 3.
    first = clamp(places[0].first);
    last = clamp(places.back().first + places.back().taps - 1);
  }
  int64_t clamp(int64_t tap) const { return std::min(std::max(tap, least), most); }
};

template <class Pixel>
constexpr int channels = 1;
// A pixel that is an array has one channel for each element, so the loops over channels serve both
// kinds of pixel.
template <class T, size_t n>
constexpr int channels<std::array<T, n>> = int(n);

// A call of an export: (src, srcStep, dst, dstStep, offset, size, border, context, work).
template <class Element>
using Call = StatusCode (*)(const Element*, int32_t, Element*, int32_t, ImagePoint, ImageSize, int, const void*, void*);

// Makes a source of just the pixels that the tile's taps touch, calls the export with a pointer
// worked out as a caller would, and checks each pixel against the weighted sum of its taps.
template <class Pixel, class Element>
static void resizeTile(Method method, Call<Element> call, ImageSize from, ImageSize to, ImagePoint offset,
                       ImageSize size, int border, Layout layout) {
  SCOPED_TRACE(testing::Message() << from << " to " << to << ", tile " << size << " at " << offset.x << ", " << offset.y
                                  << ", border " << border);
  // The low three bits are the kind of border, and the bits above say which sides have pixels in
  // memory: 0x10 above, 0x20 below, 0x40 left and 0x80 right. A border from the source means all
  // four.
  const int inMemory = (border & 7) == resizeBorderFromSource ? 0xF0 : border;
  const TileTaps x(method, offset.x, size.width, from.width, to.width, inMemory & 0x40, inMemory & 0x80);
  const TileTaps y(method, offset.y, size.height, from.height, to.height, inMemory & 0x10, inMemory & 0x20);
  // Nothing but the pixels under the taps.
  Image<Pixel> src({int(x.last - x.first + 1), int(y.last - y.first + 1)}, layout);
  if constexpr (std::is_same_v<Element, float>)
    for (int row = 0; row <= y.last - y.first; row++)
      for (int column = 0; column <= x.last - x.first; column++) {
        Pixel pixel;
        // Whole numbers up to 1 << 20 make the float tolerance of 1 below about a millionth of the
        // range.
        for (int c = 0; c < channels<Pixel>; c++) reinterpret_cast<float*>(&pixel)[c] = float(randomFrom(0, 1 << 20));
        src.set(column, row, pixel);
      }

  // expected is a copy from before the call and later takes over the checked pixels, so a
  // difference at the end can only lie outside the tile.
  Image<Pixel> dst(size, layout.other()), expected = dst;
  const Resizing resizing(method, from, to, size);
  // The export wants the address of the source pixel at the offset times the ratio, rounded down,
  // which needn't be one that is read. For nearest from 30 to 10, the tile at 0 has its first tap
  // at 1, so the pointer lies one pixel before the image.
  const int64_t originX = int64_t(double(from.width) / to.width * offset.x) - x.first;
  const int64_t originY = int64_t(double(from.height) / to.height * offset.y) - y.first;
  const uint8_t* const origin = src.template data<uint8_t>() + originY * src.step() + originX * int(sizeof(Pixel));
  EXPECT_EQ(call(reinterpret_cast<const Element*>(origin), src.step(), dst.data(), dst.step(), offset, size, border,
                 resizing.context.data(), resizing.work.data()),
            0);

  // Nearest copies, so it must be exact. Integers may be off by the half that rounding costs and a
  // little for the arithmetic in floats.
  const double tolerance = method == nearest ? 0 : std::is_same_v<Element, float> ? 1 : 0.51;
  for (int row = 0; row < size.height; row++)
    for (int column = 0; column < size.width; column++) {
      const Place &across = x.places[size_t(column)], &down = y.places[size_t(row)];
      const Pixel actual = dst.get(column, row);
      double sum[4] = {};
      for (int i = 0; i < down.taps; i++)
        for (int j = 0; j < across.taps; j++) {
          // The tap is clamped in the coordinates of the whole source first, and only then moved
          // into the small image, which begins at x.first and y.first.
          const Pixel tap = src.get(int(x.clamp(across.first + j) - x.first), int(y.clamp(down.first + i) - y.first));
          for (int c = 0; c < channels<Pixel>; c++)
            sum[c] += double(reinterpret_cast<const Element*>(&tap)[c]) * across.weight[j] * down.weight[i];
        }
      for (int c = 0; c < channels<Pixel>; c++)
        ASSERT_NEAR(double(reinterpret_cast<const Element*>(&actual)[c]), sum[c], tolerance)
            << "column " << column << ", row " << row;
      expected.set(column, row, actual);
    }
  EXPECT_TRUE(same(dst, expected));
}

// Random sizes, ratios and tiles. Every third is a reduction: often by 2 both ways, which has a kernel of its own, else
// by up to 3. From 2.2 to 2.4, the taps of some columns fit a vector and those of others don't.
template <class Pixel, class Element>
static void resizesJustTheTile(Method method, Call<Element> call) {
  // It stops at the first failure, so the log shows one bad case rather than hundreds.
  for (int i = 0; i < 400 && !testing::Test::HasFailure(); i++) {
    const auto length = [&](int& from, int& to) {
      const int tenths = std::array{20, 20, 20, 22, 24, 30}[size_t(randomFrom(0, 5))];
      to = randomFrom(1, i % 3 ? 300 : 70);
      // The init functions refuse sources shorter than the taps, hence the lower limits. For a
      // reduction, a destination of 35 and 22 tenths give a source of 77.
      from = i % 3 ? randomFrom(tapsOf(method), i % 2 ? 30 : 300) : std::max(tapsOf(method), to * tenths / 10);
    };
    ImageSize from, to;
    length(from.width, to.width);
    length(from.height, to.height);
    ImagePoint offset = {0, 0};
    ImageSize size = to;
    // Every fourth round makes the whole destination, the others a random tile that stays within
    // it.
    if (i % 4) {
      offset = {randomFrom(0, to.width - 1), randomFrom(0, to.height - 1)};
      size = {randomFrom(1, to.width - offset.x), randomFrom(1, to.height - offset.y)};
    }
    // Nearest takes no border, and every fifth round has no side in memory. Otherwise the upper
    // four bits choose the sides at random, and the low bits are 6 in one round of five.
    const int border = method == nearest || i % 5 == 0 ? 1 : randomFrom(0, 15) << 4 | (i % 5 == 1 ? 6 : 1);
    // Gaps are whole elements, since a step that isn't a multiple of the element's size would be
    // an error for floats.
    const auto gap = [] { return randomFrom(0, 5) * int(sizeof(Element)); };
    const int slack = randomFrom(0, 1) * randomFrom(0, 70);
    resizeTile<Pixel, Element>(method, call, from, to, offset, size, border,
                               {gap(), randomFrom(0, 1) == 1, slack, randomFrom(0, 1) == 1, gap()});
  }
}

// The export is a template argument, so each wrapper is a plain function that fits Call. This one
// drops the border, which nearest doesn't have.
template <class Element,
          StatusCode (*resize)(const Element*, int32_t, Element*, int32_t, ImagePoint, ImageSize, const void*, void*)>
static StatusCode withoutBorder(const Element* src, int32_t srcStep, Element* dst, int32_t dstStep, ImagePoint offset,
                                ImageSize size, int, const void* context, void* work) {
  return resize(src, srcStep, dst, dstStep, offset, size, context, work);
}
template <class Element, StatusCode (*resize)(const Element*, int32_t, Element*, int32_t, ImagePoint, ImageSize,
                                              int32_t, const Element*, const void*, void*)>
static StatusCode withBorder(const Element* src, int32_t srcStep, Element* dst, int32_t dstStep, ImagePoint offset,
                             ImageSize size, int border, const void* context, void* work) {
  return resize(src, srcStep, dst, dstStep, offset, size, border, nullptr, context, work);
}

TEST(Resize, Nearest) {
  resizesJustTheTile<uint8_t>(nearest, withoutBorder<uint8_t, qimiResizeNearest_8u_C1R>);
  resizesJustTheTile<Rgb8>(nearest, withoutBorder<uint8_t, qimiResizeNearest_8u_C3R>);
  // In sources wider than a million pixels, ties are no longer told from what lies beside them. So the pixels of two
  // neighbouring columns once lie further apart than a vector reaches.
  resizeTile<Rgb8, uint8_t>(nearest, withoutBorder<uint8_t, qimiResizeNearest_8u_C3R>, {1 << 22, 3}, {1 << 20, 3},
                            {(1 << 18) - 21, 0}, {40, 3}, 0, {});
  resizesJustTheTile<float>(nearest, withoutBorder<float, qimiResizeNearest_32f_C1R>);
  resizesJustTheTile<std::array<float, 3>>(nearest, withoutBorder<float, qimiResizeNearest_32f_C3R>);
}
TEST(Resize, Linear) {
  resizesJustTheTile<uint8_t>(linear, withBorder<uint8_t, qimiResizeLinear_8u_C1R>);
  resizesJustTheTile<uint16_t>(linear, withBorder<uint16_t, qimiResizeLinear_16u_C1R>);
  resizesJustTheTile<float>(linear, withBorder<float, qimiResizeLinear_32f_C1R>);
}
TEST(Resize, Cubic) { resizesJustTheTile<float>(cubic, withBorder<float, qimiResizeCubic_32f_C1R>); }

TEST(Resize, WorkedExamples) {
  // The images are packed, so a row's step is its width in bytes.
  const auto run = [](ImageSize from, ImageSize to, std::vector<uint8_t> src) {
    Resizing resizing(linear, from, to);
    std::vector<uint8_t> dst(size_t(to.width * to.height));
    EXPECT_EQ(qimiResizeLinear_8u_C1R(src.data(), from.width, dst.data(), to.width, {0, 0}, to, resizeBorderReplicate,
                                      nullptr, resizing.context.data(), resizing.work.data()),
              0);
    return dst;
  };
  // Pixel 1 of row 1 lies at 0.25 both ways: row 0 gives 25, row 1 gives 213.75, and 0.75 * 25 +
  // 0.25 * 213.75 = 72.19 becomes 72.
  EXPECT_EQ(run({2, 2}, {4, 4}, {0, 100, 200, 255}),
            (std::vector<uint8_t>{0, 25, 75, 100, 50, 72, 117, 139, 150, 167, 200, 216, 200, 214, 241, 255}));
  EXPECT_EQ(run({4, 2}, {2, 1}, {0, 1, 2, 3, 0, 1, 2, 3}), (std::vector<uint8_t>{0, 2}));  // halves become even
  // The one column averages each row to 220 and 65. The rows lie at -0.3, 0.1, 0.5, 0.9 and 1.3,
  // so 204.5, 142.5 and 80.5 are ties and go to the even numbers.
  EXPECT_EQ(run({2, 2}, {1, 5}, {220, 220, 90, 40}), (std::vector<uint8_t>{220, 204, 142, 80, 65}));  // from 80.5
}

template <class T, StatusCode (*resize)(const T*, int32_t, T*, int32_t, ImagePoint, ImageSize, int32_t, const T*,
                                        const void*, void*)>
static void halvesLikeAnyRatio() {
  constexpr ImageSize from = {150, 12}, to = {75, 6};
  constexpr int srcStep = from.width * sizeof(T), dstStep = to.width * sizeof(T);
  std::vector<T> src(from.width * from.height), whole(to.width * to.height), tiles(whole.size());
  // The factor gives floats with fractions, whose sums depend on the rounding; integers are cut to
  // whole numbers.
  for (T& pixel : src) pixel = T(0.7f * randomFrom(0, sizeof(T) == 1 ? 255 : 65535));
  Resizing resizing(linear, from, to);
  for (const uint32_t rounding : {0x0000, 0x2000, 0x4000, 0x6000}) {  // to nearest, down, up, towards zero
    const uint32_t before = mxcsrSetRounding(rounding);
    const auto make = [&](int x, int width, std::vector<T>& dst) {
      // The source column is twice the destination's, as the ratio is exactly 2.
      EXPECT_EQ(resize(&src[2 * x], srcStep, &dst[x], dstStep, {x, 0}, {width, to.height}, resizeBorderReplicate,
                       nullptr, resizing.context.data(), resizing.work.data()),
                0);
    };
    make(0, to.width, whole);
    // 75 columns make 25 tiles of 3, so the tiles cover the whole image.
    for (int x = 0; x < to.width; x += 3) make(x, 3, tiles);
    // The mode is put back before the comparison, so that a failure is reported under the usual
    // rounding.
    mxcsrRestore(before);
    EXPECT_EQ(tiles, whole);
  }
}

// Tiles that are too narrow for the kernel that halves take the general way. Both give the same bits, however the host
// has the processor round.
TEST(Resize, HalvesLikeAnyRatio) {
  halvesLikeAnyRatio<uint8_t, qimiResizeLinear_8u_C1R>();
  halvesLikeAnyRatio<uint16_t, qimiResizeLinear_16u_C1R>();
  halvesLikeAnyRatio<float, qimiResizeLinear_32f_C1R>();
}

// The whole is so large that rows of the source are asked for ahead. The context of the tiles is a copy, and the first
// one is gone. The tiles at rows 300 and 600 begin a row higher in the source than exact division would say.
TEST(Resize, TilesJoinWithoutSeams) {
  constexpr ImageSize from = {611, 627}, to = {2000, 1100};
  std::vector<float> src(from.width * from.height), whole(to.width * to.height), tiles(whole.size());
  for (float& pixel : src) pixel = float(randomFrom(0, 1 << 20)) / 3;
  const auto resize = [&](Method method, ImagePoint offset, ImageSize size, std::vector<float>& dst, void* context,
                          void* work) {
    // The product is taken in doubles and in this order, and then cut. Row 300 is 300 * 627 / 1100
    // = 171 exactly, but comes out a hair less and gives 170; with integer arithmetic the pointer
    // would be a row off from what the library assumes.
    const int column = int(double(from.width) / to.width * offset.x);
    const int row = int(double(from.height) / to.height * offset.y);
    const float* const origin = &src[size_t(row * from.width + column)];
    float* const tile = &dst[size_t(offset.y * to.width + offset.x)];
    const int srcStep = 4 * from.width, dstStep = 4 * to.width;
    if (method == nearest)
      return qimiResizeNearest_32f_C1R(origin, srcStep, tile, dstStep, offset, size, context, work);
    return (method == linear ? qimiResizeLinear_32f_C1R : qimiResizeCubic_32f_C1R)(
        origin, srcStep, tile, dstStep, offset, size, resizeBorderReplicate, nullptr, context, work);
  };
  for (const Method method : {nearest, linear, cubic}) {
    auto first = std::make_unique<Resizing>(method, from, to);
    EXPECT_EQ(resize(method, {0, 0}, to, whole, first->context.data(), first->work.data()), 0);
    const Resizing copy = *first;
    // From here on, pointers into the first context would lead to freed memory, so the copy must
    // work with its own tables.
    first.reset();
    // The last tiles stick out: those at 1989 have 11 columns left of 153, and those at 1050 have
    // 50 rows left of 150. The library cuts them and still returns 0.
    for (int y = 0; y < to.height; y += 150)
      for (int x = 0; x < to.width; x += 153)
        EXPECT_EQ(resize(method, {x, y}, {153, 150}, tiles, copy.context.data(), copy.work.data()), 0);
    for (int y = 7; y < to.height; y += 50)  // single rows are made in a way of their own
      EXPECT_EQ(resize(method, {0, y}, {to.width, 1}, tiles, copy.context.data(), copy.work.data()), 0);
    // Bytes are compared, so even 0 and -0 would count as different.
    EXPECT_EQ(memcmp(tiles.data(), whole.data(), tiles.size() * sizeof(float)), 0);
  }
}

// Rows of 3.6 GB, all in the same place. The centre of pixel 10, where the tile begins, lies at three quarters of them.
template <class T>
static void takesWideRows(Method method, Call<T> call) {
  // More than a signed 32-bit number holds, so offsets in bytes overflow if they are kept in one,
  // while the number of columns still fits an int.
  constexpr size_t bytes = 3600000000;
  constexpr ImageSize from = {bytes / sizeof(T), 4}, to = {14, 1}, tile = {4, 1};
  // Pages that aren't touched read as 0 and take no memory of their own, which makes a block of
  // this size affordable.
  void* const block = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  ASSERT_NE(block, MAP_FAILED);
  T* const row = static_cast<T*>(block);
  // The centre is at 10.5 / 14 of the width, on the border between two pixels. These four are the
  // taps of cubic and include those of linear and nearest, so each method must give 7.
  for (int i = -2; i < 2; i++) row[from.width / 4 * 3 + i] = 7;
  const T* const origin = row + int64_t(double(from.width) / to.width * 10);
  T dst[tile.width];
  const Resizing resizing(method, from, to, tile);
  // A source step of 0 lets all four rows share the one in memory.
  EXPECT_EQ(call(origin, 0, dst, sizeof dst, {10, 0}, tile, resizeBorderReplicate, resizing.context.data(),
                 resizing.work.data()),
            0);
  EXPECT_EQ(dst[0], 7);
  munmap(block, bytes);
}

TEST(Resize, TakesSourcesBeyondTwoGigabytes) {
  constexpr size_t side = 60000;
  constexpr ImageSize from = {side, side}, to = {2, 2};
  void* const block =
      mmap(nullptr, side * side, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  ASSERT_NE(block, MAP_FAILED);
  uint8_t* const src = static_cast<uint8_t*>(block);
  // Pixel 1 of 2 has its centre at 1.5 * 30000 = 45000, between these two pixels on each axis. So
  // nearest gives 7 whichever it takes, and linear averages four sevens; the other centres, at
  // 15000, lie among zeros.
  for (size_t row : {44999, 45000})  // the only pages that aren't empty
    for (size_t column : {44999, 45000}) src[row * side + column] = 7;
  uint8_t dst[2][4];
  Resizing one(nearest, from, to), other(linear, from, to);
  EXPECT_EQ(qimiResizeNearest_8u_C1R(src, side, dst[0], 2, {0, 0}, to, one.context.data(), one.work.data()), 0);
  EXPECT_EQ(qimiResizeLinear_8u_C1R(src, side, dst[1], 2, {0, 0}, to, resizeBorderReplicate, nullptr,
                                    other.context.data(), other.work.data()),
            0);
  for (const auto& pixels : dst) EXPECT_EQ(std::vector<int>(pixels, pixels + 4), (std::vector<int>{0, 0, 0, 7}));
  munmap(block, side * side);

  takesWideRows<float>(nearest, withoutBorder<float, qimiResizeNearest_32f_C1R>);
  takesWideRows<uint16_t>(linear, withBorder<uint16_t, qimiResizeLinear_16u_C1R>);
  takesWideRows<float>(linear, withBorder<float, qimiResizeLinear_32f_C1R>);
  takesWideRows<float>(cubic, withBorder<float, qimiResizeCubic_32f_C1R>);
}

TEST(Resize, ChecksInOrder) {
  constexpr ImageSize from = {200, 16}, to = {100, 8};
  constexpr int srcStep = 200 * sizeof(float), step = 100 * sizeof(float);
  constexpr Method methods[] = {nearest, linear, cubic};
  Resizing resizing[] = {{nearest, from, to}, {linear, from, to}, {cubic, from, to}};
  // The source is all zeros, which sets the pixels that a call makes apart from the sevens that
  // dst is filled with.
  std::vector<float> source(200 * 32), dst(800);
  const float* const src = &source[200 * 8];  // the source's first pixel in some cases, its last in others
  const struct {
    ImagePoint offset;
    ImageSize size;
    int srcStep, dstStep, border;
    // Nearest has a status of its own because it has no border to check. The early rows are wrong
    // in several ways, and each status shows what is looked at first: empty sizes, negative sizes,
    // steps, the offset, then the border.
    StatusCode status, nearestStatus;
  } cases[] = {
      {{-1, 0}, {0, -1}, 7, 7, 9, qimStsNoOperation, qimStsNoOperation},
      {{-1, 0}, {-1, 0}, 7, 7, 9, qimStsNoOperation, qimStsNoOperation},
      {{-1, 0}, {1, -1}, 7, 7, 9, qimStsSizeErr, qimStsSizeErr},
      {{-1, 0}, {-1, 1}, 7, 7, 9, qimStsSizeErr, qimStsSizeErr},
      {{-1, 0}, {1, 1}, srcStep, 7, 9, qimStsStepErr, qimStsStepErr},
      {{-1, 0}, {1, 1}, 7, step, 9, qimStsStepErr, qimStsStepErr},
      {{-1, 0}, {1, 1}, srcStep, step, 9, qimStsOutOfRangeErr, qimStsOutOfRangeErr},
      {{0, -1}, {1, 1}, srcStep, step, 9, qimStsOutOfRangeErr, qimStsOutOfRangeErr},
      {{0, 8}, {1, 1}, srcStep, step, 9, qimStsOutOfRangeErr, qimStsOutOfRangeErr},
      {{100, 0}, {1, 1}, srcStep, step, 9, qimStsOutOfRangeErr, qimStsOutOfRangeErr},
      {{0, 0}, {1, 1}, srcStep, step, 0x102, qimStsBorderErr, qimStsNoErr},
      {{0, 0}, {1, 1}, srcStep, step, 9, qimStsBorderErr, qimStsNoErr},
      {{0, 0}, {1, 1}, srcStep, step, 2, qimStsNotSupportedModeErr, qimStsNoErr},
      {{99, 7}, {10, 10}, srcStep, step, 1, qimStsSizeWrn, qimStsSizeWrn},  // more rows than the destination has
      {{0, 0}, {101, 1}, srcStep, step, 1, qimStsSizeWrn, qimStsSizeWrn},   // more columns
      {{99, 7}, {10, 8}, srcStep, step, 1, qimStsNoErr, qimStsNoErr},       // only the offset makes it stick out
  };
  for (int own = 0; own < 3; own++) {
    // Gives the three exports one form, with untyped pointers so that null can stand for either
    // image.
    const auto call = [&](const void* src, int srcStep, void* dst, int dstStep, ImagePoint offset, ImageSize size,
                          int border, const void* context, void* work) {
      const float* const from = static_cast<const float*>(src);
      float* const to = static_cast<float*>(dst);
      if (own == 0) return qimiResizeNearest_32f_C1R(from, srcStep, to, dstStep, offset, size, context, work);
      const auto resize = own == 1 ? qimiResizeLinear_32f_C1R : qimiResizeCubic_32f_C1R;
      return resize(from, srcStep, to, dstStep, offset, size, border, nullptr, context, work);
    };
    // Cubic needs the most work memory of the three, so its buffer serves all of them.
    void* const work = resizing[2].work.data();
    for (const auto& c : cases) {
      const StatusCode status = own == 0 ? c.nearestStatus : c.status;
      std::fill(dst.begin(), dst.end(), 7.f);
      EXPECT_EQ(
          call(src, c.srcStep, dst.data(), c.dstStep, c.offset, c.size, c.border, resizing[own].context.data(), work),
          status);
      const bool made = status == qimStsNoErr || status == qimStsSizeWrn;  // then its pixels are 0, like the source's
      // A row that is too wide is cut to the destination's 100 columns. In the other cases that
      // succeed, just one pixel of the tile lies inside the destination.
      EXPECT_EQ(std::count(dst.begin(), dst.end(), 0.f), !made ? 0 : c.size.width > 100 ? 100 : 1);
    }
    // A context of another method is refused before the negative height, the steps and the border
    // are looked at.
    for (int other : {(own + 1) % 3, (own + 2) % 3})
      EXPECT_EQ(call(src, 7, dst.data(), 7, {0, 0}, {1, -1}, 9, resizing[other].context.data(), work),
                qimStsContextMatchErr);
    // Each number of the 176 bytes is the interpolation, so the field is right wherever it lies
    // and only the tag can give the context away.
    const std::vector<int32_t> none((64 + 112) / 4, methods[own]);  // the right interpolation, but no tag
    EXPECT_EQ(call(src, 7, dst.data(), 7, {0, 0}, {1, 1}, 9, none.data(), work), qimStsContextMatchErr);
    // An empty tile is noticed before the context's tag, and in the calls below a null pointer
    // before either.
    EXPECT_EQ(call(src, 7, dst.data(), 7, {0, 0}, {0, 1}, 9, none.data(), work), qimStsNoOperation);
    EXPECT_EQ(call(nullptr, 8, dst.data(), 8, {0, 0}, {0, 1}, 1, none.data(), work), qimStsNullPtrErr);
    EXPECT_EQ(call(src, 8, nullptr, 8, {0, 0}, {0, 1}, 1, none.data(), work), qimStsNullPtrErr);
    EXPECT_EQ(call(src, 8, dst.data(), 8, {0, 0}, {0, 1}, 1, nullptr, work), qimStsNullPtrErr);
    EXPECT_EQ(call(src, 8, dst.data(), 8, {0, 0}, {0, 1}, 1, none.data(), nullptr), qimStsNullPtrErr);
  }
}

}  // namespace qim::QIM_CLASS
