#include "image/warp/rotate.h"
#include "tests/image/warp/reference.h"

namespace qim::QIM_CLASS {

constexpr Layout plain = {0, false, 0, false}, upwards = {3, true, 0, true};

template <class T, PixelLayout pixelLayout>
struct Format {
  using Sample = T;
  static constexpr PixelLayout layout = pixelLayout;
};
template <class T, class Test>
static void forEachLayout(Test test) {
  test(Format<T, C1>());
  test(Format<T, C3>());
  test(Format<T, AC4>());
  test(Format<T, P3>());
  test(Format<T, C4>());
  test(Format<T, P4>());
}
template <class Test>
static void forEachFormat(Test test) {
  forEachLayout<uint8_t>(test);
  forEachLayout<uint16_t>(test);
  forEachLayout<float>(test);
  forEachLayout<double>(test);
}

// All three drivers with every format and interpolation: a map that turns, stretches and mirrors.
template <class T, PixelLayout layout>
static void warps() {
  const AffineCoeffs toSource = {0.7, -0.55, 9.25, -0.4, -0.9, 33.5};
  const Quadrangle corners = cornersOf({0, 0, 36, 29});
  const PixelFormat& format = formatByCode<T, layout>();
  Warp warp = {{37, 30}, {0, 0, 37, 30}, {70, 50}, {1, 1, 60, 48}, toSource, 0};
  for (int interpolation : {warpInterpNearest, warpInterpLinear, warpInterpCubic, warpInterpCatmullRom}) {
    SCOPED_TRACE("type " + std::to_string(sizeof(T)) + ", layout " + std::to_string(layout) + ", interpolation " +
                 std::to_string(interpolation));
    warp.interpolation = interpolation;
    expectWarp<T, layout>(warp, upwards, [&](WarpImages images) {
      return qimiWarpAffineFwdGeneric(images, format, toSource.inverse(), interpolation);
    });
    if (interpolation == warpInterpCatmullRom) continue;
    expectWarp<T, layout>(warp, plain, [&](WarpImages images) {
      return qimiWarpAffineBackGeneric(images, format, toSource, interpolation);
    });
    expectWarp<T, layout>(warp, plain, [&](WarpImages images) {
      return qimiWarpQuadGeneric(images, format, corners, map(toSource.inverse(), corners), interpolation);
    });
  }
}
TEST(Warp, WarpsEveryFormat) {
  forEachFormat([](auto format) { warps<typename decltype(format)::Sample, format.layout>(); });
}

// Right angles of every format, with a region of the destination that cuts off a part.
template <class T, PixelLayout layout>
static void copiesByRightAngles() {
  const auto sizes = {ImageSize{1, 1}, {3, 2}, {33, 70}, {130, 40}};
  for (const ImageSize& size : sizes)
    for (int quarter : {1, 2, 3, -1})
      for (const Layout& where : {Layout{0, false, 0, false}, Layout{3, true, 0, true}}) {
        SCOPED_TRACE(std::to_string(size.width) + " x " + std::to_string(size.height) + ", quarter " +
                     std::to_string(quarter) + ", type " + std::to_string(sizeof(T)) + ", layout " +
                     std::to_string(layout));
        const int side = size.width + size.height, middle = side / 2;
        const int cut = size.width > 3;
        expectWarp<T, layout>({size,
                               {cut, 0, size.width, size.height},
                               {side, side},
                               {cut, 0, side - 2 * cut, side},
                               rotatedBack(quarter * 90, {double(middle), double(middle)}),
                               warpInterpNearest},
                              where, [&](const WarpImages& images) {
                                return qimiRotateGeneric(images, formatByCode<T, layout>(), quarter * 90, middle,
                                                         middle, 3);
                              });
      }
}
TEST(Warp, CopiesByRightAngles) {
  forEachFormat([](auto format) { copiesByRightAngles<typename decltype(format)::Sample, format.layout>(); });
}

// A pixel out of an image of one channel, of which the others are copies.
template <class T, PixelLayout layout, WarpInterpolation how>
static int pixelAt(Point at, int width, std::vector<T> samples) {
  constexpr int channels = PixelOf<T, layout>::channels;
  std::vector<T> image;
  for (T sample : samples) image.insert(image.end(), channels, sample);
  const int rowBytes = width * PixelOf<T, layout>::bytes;
  T pixel[channels];
  warpPixel<T, layout, how>(
      {reinterpret_cast<const uint8_t*>(image.data()), rowBytes, width - 1, int(samples.size()) / width - 1}, at,
      reinterpret_cast<uint8_t*>(pixel));
  return pixel[channels - 1];
}

TEST(Warp, RoundsByItsRules) {
  // Bytes of one channel: halves up. Shorts: to even.
  EXPECT_EQ((pixelAt<uint8_t, C1, Linear>({0.5, 0}, 2, {0, 1, 0, 1})), 1);
  EXPECT_EQ((pixelAt<uint16_t, C1, Linear>({0.5, 0}, 2, {0, 1, 0, 1})), 0);
  EXPECT_EQ((pixelAt<uint16_t, C3, Linear>({0.5, 0}, 2, {1, 2, 1, 2})), 2);
  // In integers, the sum of each row is cut off before they are added up: rounded once, these would be 135 and 8.
  EXPECT_EQ((pixelAt<uint8_t, C3, Linear>({0.9296875, 0.4140625}, 2, {157, 218, 94, 17})), 134);
  const std::vector<uint8_t> steep = {30, 20, 20, 30, 20, 20, 10, 255, 200, 30, 30, 255, 30, 10, 10, 0};
  EXPECT_EQ((pixelAt<uint8_t, C1, Cubic>({1.75, 1.75}, 4, steep)), 7);
  const std::vector<uint8_t> rough = {191, 241, 35, 85, 52, 115, 178, 241, 169, 245, 65, 141, 30, 119, 208, 41};
  EXPECT_EQ((pixelAt<uint8_t, C4, Cubic>({1.25, 1.75}, 4, rough)), 187);
  // The smoother cubic: to even where all neighbours lie in the image, up at its border, and always up in k3.
  const std::vector<uint8_t> hill = {0, 4, 4, 0, 0, 4, 4, 0, 0, 4, 4, 0, 0, 4, 4, 0};
  EXPECT_EQ((pixelAt<uint8_t, C1, CatmullRom>({1.5, 1}, 4, hill)), level == SSE3 ? 5 : 4);
  EXPECT_EQ((pixelAt<uint8_t, C1, CatmullRom>({0.5, 0}, 4, {9, 0, 0, 0})), 5);
}

// Near the border, where pixels are computed one by one, they mustn't differ from those in groups.
TEST(Warp, ComputesGroupsAsSinglePixels) {
  constexpr int side = 150;
  std::vector<uint8_t> src(side * side), groups(side * side), singles(side * side);
  for (uint8_t& sample : src) sample = uint8_t(rand());
  const WarpSource source = {src.data(), side, side - 1, side - 1};
  const AffineCoeffs toSource = {0.8, 0.6, -20, -0.6, 0.8, 70};
  WarpTile tile = {};
  tile.dst = groups.data();
  tile.dstStep = side;
  tile.rows = WarpTile::height;
  for (int y = 0; y < tile.rows; y++) {
    tile.span[y] = {30, 120};
    for (int x = 30; x <= 120; x++)
      warpPixel<uint8_t, C1, Cubic>(source, toSource({double(x), double(y)}), &singles[y * side + x]);
  }
  formatOf<uint8_t, C1>.warp[Cubic](source, toSource, tile);
  EXPECT_EQ(groups, singles);
}

// What the source's region cuts off a quadrangle isn't warped.
TEST(Warp, WarpsBetweenQuadrangles) {
  const AffineCoeffs mirrored = {0, 1.5, 3, 1.25, 0.25, 2}, moved = {1, 0, 3, 0, 1, 2};
  const struct {
    AffineCoeffs map;
    ImageRect region;
    Quadrangle corners;
  } cases[] = {
      {mirrored, {3, 0, 30, 29}, {{{10, 2}, {30, 12}, {20, 28}, {0, 18}}}},
      {mirrored, {3, 0, 30, 29}, {{{10, -7}, {45, 12}, {20, 35}, {-15, 16}}}},
      {moved, {5, 7, 20, 1}, {{{0, 0}, {36, 0}, {36, 29}, {0, 29}}}},
  };
  for (const auto& c : cases)
    expectWarp<float, C3>({{37, 30}, c.region, {60, 70}, {0, 4, 60, 60}, c.map.inverse(), warpInterpLinear, c.corners},
                          upwards, [&](WarpImages images) {
                            return qimiWarpQuadGeneric(images, formatOf<float, C3>, c.corners, map(c.map, c.corners),
                                                       warpInterpLinear);
                          });
}

// A map that shrinks or stretches by far more than an image.
TEST(Warp, TakesExtremeMaps) {
  for (double factor : {1e-12, 1e-6, 1e6, 1e12}) {
    const Warp warp = {{37, 30}, {0, 0, 37, 30}, {50, 40}, {0, 0, 50, 40}, {factor, 0, 7.25, 0, factor, 8.5}, 0};
    for (int interpolation : {warpInterpNearest, warpInterpLinear, warpInterpCubic}) {
      Warp w = warp;
      w.interpolation = interpolation;
      expectWarp<uint8_t, C1>(w, plain, [&](WarpImages images) {
        return qimiWarpAffineBackGeneric(images, formatOf<uint8_t, C1>, w.toSource, interpolation);
      });
    }
  }
}

TEST(Warp, ChecksItsArguments) {
  uint8_t image[100] = {}, out[100] = {};
  const AffineCoeffs identity = {1, 0, 0, 0, 1, 0};
  const ImageRect all = {0, 0, 10, 10};
  const struct {
    ImageRect srcRegion, dstRegion;
    AffineCoeffs coeffs;
    int interpolation;
    StatusCode forward, back;
  } cases[] = {
      {all, all, identity, 6, qimStsNoErr, qimStsInterpolationErr},
      {all, all, identity, 0, qimStsInterpolationErr, qimStsInterpolationErr},
      {all, all, {1, 1, 0, 1, 1, 0}, 1, qimStsCoeffErr, qimStsCoeffErr},
      {all, all, {0, 1, 0, -1, 0, 9}, 1, qimStsNoErr, qimStsNoErr},
      {{3, 3, 1, 5}, all, identity, 1, qimStsRectErr, qimStsCoeffErr},
      {{10, 0, 1, 1}, all, identity, 1, qimStsWrongIntersectROI, qimStsWrongIntersectROI},
      {all, all, {1, 0, NAN, 0, 1, 0}, 1, qimStsWrongIntersectQuad, qimStsWrongIntersectQuad},
      {all, all, {1, 0, 20, 0, 1, 0}, 1, qimStsWrongIntersectQuad, qimStsWrongIntersectQuad},
      {all, {0, 0, 1, 1}, {1, 0, -9, 0, 1, -9}, 1, qimStsNoErr, qimStsWrongIntersectQuad},  // a corner touches
      {{0, 0, 10, 2}, all, {1, 0, 0, 0, 0.5, 2.2}, 1, qimStsWrongIntersectQuad, qimStsWrongIntersectQuad},  // between
                                                                                                            // two rows
  };
  for (const auto& c : cases) {
    WarpImages images = {image, {10, 10}, 10, c.srcRegion, out, 10, c.dstRegion}, same = images;
    EXPECT_EQ(qimiWarpAffineFwdGeneric(images, formatOf<uint8_t, C1>, c.coeffs, c.interpolation), c.forward)
        << "case " << &c - cases;
    EXPECT_EQ(qimiWarpAffineBackGeneric(same, formatOf<uint8_t, C1>, c.coeffs, c.interpolation), c.back)
        << "case " << &c - cases;
  }
  const Quadrangle square = cornersOf({1, 1, 6, 6}), crossed = {{{1, 1}, {6, 6}, {6, 1}, {1, 6}}};
  const auto warpQuads = [&](const Quadrangle& from, const Quadrangle& to, int interpolation) {
    WarpImages images = {image, {10, 10}, 10, all, out, 10, all};
    return qimiWarpQuadGeneric(images, formatOf<uint8_t, C1>, from, to, interpolation);
  };
  EXPECT_EQ(warpQuads(square, square, 2 | warpInterpSmoothEdgeFlag), qimStsNoErr);
  EXPECT_EQ(warpQuads(square, square, 6), qimStsInterpolationErr);
  EXPECT_EQ(warpQuads(crossed, square, 1), qimStsQuadErr);
  EXPECT_EQ(warpQuads(square, crossed, 1), qimStsQuadErr);
  EXPECT_EQ(warpQuads(square, {{{1, 1}, {6, 1}, {6, 6}, {1, 7}}}, 1), qimStsAffineQuadChanged);
  EXPECT_EQ(warpQuads(square, cornersOf({11, 1, 16, 6}), 1), qimStsWrongIntersectQuad);
  EXPECT_EQ(warpQuads(cornersOf({11, 1, 16, 6}), square, 1), qimStsWrongIntersectQuad);
  EXPECT_EQ(warpQuads(square, {{{1, 1}, {6, 1}, {6, INFINITY}, {1, 7}}}, 1), qimStsWrongIntersectQuad);
}

TEST(Warp, FindsMapsBetweenQuadrangles) {
  const AffineCoeffs map = {1.5, -0.25, 3, 0.75, 2, -7};
  const PixelBounds rect = {2, 3, 12, 9};
  const Quadrangle target = qim::QIM_CLASS::map(map, cornersOf(rect));
  const auto expectMap = [](const AffineCoeffs& actual, const AffineCoeffs& expected) {
    for (const Point& p : {Point{0, 0}, Point{1, 0}, Point{0, 1}}) {
      EXPECT_NEAR(actual(p).x, expected(p).x, 1e-12);
      EXPECT_NEAR(actual(p).y, expected(p).y, 1e-12);
    }
  };
  expectMap(affineCoeffsFromRectQuad(rect, target, true), map);
  expectMap(affineCoeffsFromRectQuad(rect, target, false), map.inverse());
  expectMap(affineCoeffsFromQuads(target, cornersOf(rect)), map);
}

// A white square by 30 degrees on black: outside of an edge, pixels are as bright as they are near.
template <PixelLayout layout>
static void softensSlantedEdges() {
  using P = PixelOf<uint8_t, layout>;
  constexpr int side = 60, white = 200, alpha = 7;
  std::vector<uint8_t> src(side * side * P::bytes, white), dst(side * side * P::bytes);
  if (layout == AC4)
    for (int i = 3; i < int(dst.size()); i += 4) dst[i] = alpha;
  const double c = cos(M_PI / 6), s = 0.5, last = 29;
  const AffineCoeffs turn = {c, s, 10, -s, c, 25};
  const ImageRect all = {0, 0, side, side};
  WarpImages images = {src.data(),      {side, side}, side * P::bytes, {0, 0, int(last) + 1, int(last) + 1}, dst.data(),
                       side * P::bytes, all};
  ASSERT_EQ(qimiWarpAffineFwdGeneric(images, formatOf<uint8_t, layout>, turn, 1 | warpInterpSmoothEdgeFlag),
            qimStsNoErr);
  int softened = 0;
  for (int y = 0; y < side; y++)
    for (int x = 0; x < side; x++) {
      const Point at = turn.inverse()({double(x), double(y)});
      const double beyondX = std::max(-at.x, at.x - last), beyondY = std::max(-at.y, at.y - last);
      if (fabs(beyondX) < 2 && fabs(beyondY) < 2) continue;               // near a corner two edges meet
      const double away = std::max(0.0, std::max(beyondX, beyondY)) / c;  // along the row or column
      const int expected = away < 1 ? int(white * (1 - away) + 0.5) : 0;
      softened += away > 0 && away < 1;
      const uint8_t* const pixel = &dst[(y * side + x) * P::bytes];
      for (int i = 0; i < P::channels; i++) ASSERT_EQ(pixel[i], expected) << "column " << x << ", row " << y;
      if (layout == AC4) {
        ASSERT_EQ(pixel[3], alpha);
      }
    }
  EXPECT_GT(softened, 80);
}
TEST(Warp, SoftensSlantedEdges) {
  softensSlantedEdges<C1>();
  softensSlantedEdges<AC4>();
}

}  // namespace qim::QIM_CLASS
