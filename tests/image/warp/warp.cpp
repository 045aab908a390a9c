/*
 * Runs the warp drivers over all formats and compares the results with expectWarp, then tests the
 * parts below them: single pixels, tiles, coverage of rows, crossings of edges and the finding of
 * maps. The reference takes the map from destination to source. The backward driver takes that
 * same map, the forward driver its inverse, and the quadrangle driver a pair of quadrangles that
 * the inverse connects, so each test derives all of these from one set of coefficients.
 */
#include "image/warp/rotate.h"
#include "tests/image/warp/reference.h"

namespace qim::QIM_CLASS {

constexpr Layout plain = {0, false, 0, false, 5}, upwards = {3, true, 0, false, 0};

// The test gets type and layout as one code. Types are multiples of 8, so expectWarp can take the
// code apart again by dividing by 8. The loop ends at the first format that fails, which a fatal
// assertion inside the test couldn't bring about by itself.
template <class Test>
static void forEachFormat(Test test) {
  for (int type : {Type8u, Type32f, Type16u, Type64f})
    for (int layout : {C1, C3, AC4, P3, C4, P4}) {
      SCOPED_TRACE(testing::Message() << "type " << type << ", layout " << layout);
      test(type + layout);
      if (testing::Test::HasFailure()) return;
    }
}

// All three drivers with every format and interpolation: a map that turns, stretches and mirrors.
TEST(Warp, WarpsEveryFormat) {
  // The determinant is 0.7 * -0.9 - 0.55 * 0.4 = -0.85; being negative, it mirrors.
  const AffineCoeffs toSource = {0.7, -0.55, 9.25, -0.4, -0.9, 33.5};
  // Bounds include their last pixel, so 36 and 29 span the whole image of 37 by 30. As the
  // quadrangle cuts nothing off, the reference needn't be told of it.
  const Quadrangle corners = cornersOf({0, 0, 36, 29});
  forEachFormat([&](int code) {
    // The destination's region leaves a margin on each side, where expectWarp finds any byte
    // written by mistake.
    Warp warp = {code, {37, 30}, {0, 0, 37, 30}, {70, 50}, {1, 1, 60, 48}, toSource, 0};
    for (int interpolation : interpolations) {
      SCOPED_TRACE(testing::Message() << "interpolation " << interpolation);
      const int smooth = interpolation | warpInterpSmoothEdgeFlag;
      warp.interpolation = smooth;
      expectWarp(warp, upwards, [&](WarpImages& images, const PixelFormat& format) {
        return qimiWarpAffineFwdGeneric(images, format, toSource.inverse(), smooth);
      });
      if (interpolation == warpInterpCatmullRom) continue;
      expectWarp(warp, plain, [&](WarpImages& images, const PixelFormat& format) {
        return qimiWarpQuadGeneric(images, format, corners, map(toSource.inverse(), corners), smooth);
      });
      // The backward driver is passed the flag for smooth edges as well, but is expected to leave
      // the edges hard.
      warp.interpolation = interpolation;
      expectWarp(warp, plain, [&](WarpImages& images, const PixelFormat& format) {
        return qimiWarpAffineBackGeneric(images, format, toSource, smooth);
      });
    }
  });
}

// Right angles of every format, with a region of the destination that cuts off a part.
TEST(Warp, CopiesByRightAngles) {
  const auto sizes = {ImageSize{1, 1}, {3, 2}, {9, 40}, {37, 12}};
  forEachFormat([&](int code) {
    for (const ImageSize& size : sizes)
      for (int quarter : {1, 2, -1})
        for (const Layout& where : {plain, upwards}) {
          SCOPED_TRACE(testing::Message() << size << ", quarter " << quarter);
          // The source's pixel (0, 0) lands on (middle, middle), from where the turned image
          // extends to a different side for each quarter.
          const int side = size.width + size.height, middle = side / 2;
          // Images wider than 3 pixels get regions that cut. For 9 by 40, the source's region is
          // {2, 1, 9, 37}, which reaches beyond the last column, and the destination's is {1, 2,
          // 47, 44} of 49 by 49. The small ones are copied whole.
          const int cut = size.width > 3;
          const Warp warp = {code,
                             size,
                             {2 * cut, cut, size.width, size.height - 3 * cut},
                             {side, side},
                             {cut, 2 * cut, side - 2 * cut, side - 5 * cut},
                             rotatedBack(quarter * 90, {double(middle), double(middle)}),
                             warpInterpNearest};
          expectWarp(warp, where, [&](WarpImages& images, const PixelFormat& format) {
            // Right angles don't look at the interpolation, so the 3, which is refused at 30
            // degrees, does no harm.
            return qimiRotateGeneric(images, format, quarter * 90, middle, middle, 3);
          });
        }
  });
}

// A pixel out of an image of one channel, of which the others are copies.
template <class T, PixelLayout layout, WarpInterpolation how>
static int pixelAt(Point at, int width, std::vector<T> samples) {
  // The samples fill whole rows of the given width. Each is repeated for all channels, and the
  // last channel is returned, so one expected number serves every layout.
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
  // In integers, the sum of each row is cut off before they are added up: rounded once, these would be 84, 8 and 159.
  const Point at = {0.7297210693359375, 0.720855712890625};
  // The rows come to 201.51 and 37.81, and weighted with 0.279 and 0.721 they add up to 83.51.
  // Rounding that once gives 84; with the fractions of the rows cut off first, it is 83.
  EXPECT_EQ((pixelAt<uint8_t, C3, Linear>(at, 2, {157, 218, 94, 17})), 83);
  EXPECT_EQ((pixelAt<uint8_t, C1, Linear>(at, 2, {157, 218, 94, 17})), 84);  // in floating point
  const std::vector<uint8_t> steep = {30, 20, 20, 30, 20, 20, 10, 255, 200, 30, 30, 255, 30, 10, 10, 0};
  EXPECT_EQ((pixelAt<uint8_t, C1, Cubic>({1.71875, 1.841796875}, 4, steep)), 7);
  const std::vector<uint8_t> rough = {191, 241, 35, 85, 52, 115, 178, 241, 169, 245, 65, 141, 30, 119, 208, 41};
  EXPECT_EQ((pixelAt<uint8_t, C4, Cubic>({1.724609375, 1.060546875}, 4, rough)), 158);
  // The smoother cubic: to even where all neighbours lie in the image, up at its borders, and always up in k3.
  const std::vector<uint8_t> hill = {0, 4, 4, 0, 0, 4, 4, 0, 0, 4, 4, 0, 0, 4, 4, 0};
  const std::vector<uint8_t> edge = {9, 0, 0, 0, 9, 0, 0, 0, 9, 0, 0, 0, 9, 0, 0, 0};
  // All three points come to exactly 4.5. Halfway between two pixels the weights are -0.0625,
  // 0.5625, 0.5625 and -0.0625: on the hill, 2 * 4 * 0.5625. At the edge, the column left of the
  // image repeats the 9, which gives 9 * (0.5625 - 0.0625).
  EXPECT_EQ((pixelAt<uint8_t, C1, CatmullRom>({1.5, 1}, 4, hill)), level == SSE3 ? 5 : 4);
  EXPECT_EQ((pixelAt<uint8_t, C1, CatmullRom>({1.5, 0}, 4, hill)), 5);
  EXPECT_EQ((pixelAt<uint8_t, C1, CatmullRom>({0.5, 1}, 4, edge)), 5);
  // Points beyond the image count as the nearest in it.
  EXPECT_EQ((pixelAt<uint8_t, C1, Nearest>({-9, 9}, 2, {1, 2, 3, 4})), 3);
  // The point (9, -9) is moved to column 1 of row 0, whose sample is 2.
  EXPECT_EQ((pixelAt<uint8_t, C1, Linear>({9, -9}, 2, {1, 2, 3, 4})), 2);
}

// Near the border, where pixels are computed one by one, they mustn't differ from those in groups.
TEST(Warp, ComputesGroupsAsSinglePixels) {
  constexpr int side = 150, first = 30, last = 120;
  std::vector<uint8_t> src(side * side);
  for (uint8_t& sample : src) sample = uint8_t(randomBits());
  const struct {
    WarpInterpolation how;
    AffineCoeffs toSource;
  } cases[] = {{Cubic, {0.8, 0.6, -20, -0.6, 0.8, 70}},
               {Linear, {0.75, 0.5, -20, -0.5, 0.75, 70}},  // quarters of pixels: many results are halves
               {CatmullRom, {0.75, 0.5, -20, -0.5, 0.75, 70}}};
  for (const auto& c : cases) {
    // Warps columns 30 to 120 in spans of the given width: one pixel at a time for 1, all in one
    // span for 150. Spans include their last column and count from the start of the destination,
    // so tile.dst stays the same for every span and both results can be compared whole.
    const auto warped = [&](int columns) {
      std::vector<uint8_t> dst(side * WarpTile::height);
      for (int x = first; x <= last; x += columns) {
        WarpTile tile = {};
        tile.dst = dst.data();
        tile.dstStep = side;
        tile.rows = WarpTile::height;
        for (Span& span : tile.span) span = {x, std::min(x + columns - 1, last)};
        formatOf<uint8_t, C1>.warp[c.how]({src.data(), side, side - 1, side - 1}, c.toSource, tile);
      }
      return dst;
    };
    EXPECT_EQ(warped(1), warped(side)) << "interpolation " << c.how;
  }
}

// What the source's region cuts off a quadrangle isn't warped, and the edges of what is left aren't smoothed. The
// destination's fourth corner is where the map takes it, whatever was asked for.
TEST(Warp, WarpsBetweenQuadrangles) {
  const Quadrangle inside = {{{10, 2}, {30, 12}, {20, 28}, {0, 18}}};
  const AffineCoeffs mirrored = {0, 1.5, 3, 1.25, 0.25, 2}, moved = {1, 0, 3, 0, 1, 12};
  const int smooth = warpInterpLinear | warpInterpSmoothEdgeFlag;
  // The quadrangle's corners are (10, 2), (30, 12), (20, 28) and (0, 18). The second to fifth
  // regions each leave out just one of them, such as column 0 with (0, 18), and the sixth leaves
  // out all four. The driver is asked for smooth edges each time, but they are expected just where
  // the region cuts nothing off.
  const struct {
    AffineCoeffs map;
    ImageSize size;
    ImageRect region;
    Quadrangle corners;
    int interpolation;
    double off;  // from where the fourth corner belongs to where it is asked for
  } cases[] = {
      {mirrored, {37, 30}, {0, 0, 37, 30}, inside, smooth, 3},
      {mirrored, {37, 30}, {1, 0, 90, 90}, inside, warpInterpLinear, 1e-6},  // the region leaves out a corner
      {mirrored, {37, 30}, {0, 3, 90, 90}, inside, warpInterpLinear, 0},
      {mirrored, {37, 30}, {0, 0, 30, 30}, inside, warpInterpLinear, 0},
      {mirrored, {37, 30}, {0, 0, 37, 28}, inside, warpInterpLinear, 0},
      {mirrored, {37, 30}, {6, 8, 15, 12}, inside, warpInterpLinear, 0},  // all corners
      {moved, {37, 1}, {5, 0, 20, 1}, cornersOf({0, 0, 36, 29}), warpInterpLinear, 0},
  };
  for (const auto& c : cases) {
    Quadrangle target = map(c.map, c.corners);
    // The reference keeps the unchanged map, so a corner moved by 3 must change the status but not
    // a single pixel. Even 1e-6 is enough for that status.
    target.vertex[3].x += c.off;
    Warp warp = {Type32f + C3, c.size, c.region, {60, 70}, {0, 4, 60, 60}, c.map.inverse(), c.interpolation};
    warp.within = c.corners;
    warp.status = c.off ? qimStsAffineQuadChanged : qimStsNoErr;
    expectWarp(warp, upwards, [&](WarpImages& images, const PixelFormat& format) {
      return qimiWarpQuadGeneric(images, format, c.corners, target, smooth);
    });
  }
}

TEST(Warp, ForgivesRounding) {
  for (double off : {5e-14, 1e-12}) {
    // The edges lie just inside columns 2 and 7. At a distance of 5e-14 these columns still count
    // as covered; at 1e-12 they don't, and 3 to 6 are left.
    const bool forgiven = off < 1e-13;
    Coverage coverage({0, 0, 9, 9});
    coverage.keep({{{2 + off, 0}, {7 - off, 0}, {7 - off, 9}, {2 + off, 9}}});
    EXPECT_EQ(coverage.row(3).first, forgiven ? 2 : 3);
    EXPECT_EQ(coverage.row(3).last, forgiven ? 7 : 6);
  }
  // Both slanted edges pass between two pixels in rows 1, 3, 5 and 7, and through a pixel's centre in the others.
  for (double off : {-5e-14, 5e-14}) {
    int mixed = 0;
    forEachCrossing({1, 0.5, off, 0, 1, off}, cornersOf({0, 1, 6, 7}), {0, 0, 19, 9},
                    [&](Point, double, Point) { mixed++; });
    // Two slanted edges in four rows make 8. In the other rows, and along the level edges, pixel
    // centres miss the edge by no more than rounding does, which mustn't count as a crossing.
    EXPECT_EQ(mixed, 8) << off;
  }
}

// Maps that shrink or stretch by far more than an image, and two for which a tile needs more rows of the source than
// are prefetched, in the second because rows lie aslant; that is only done from 2 MiB on.
TEST(Warp, TakesExtremeMaps) {
  // With 1e-12, all of the destination reads practically one point of the source, (7.25, 8.5);
  // with 1e12, pixel (0, 0) alone falls inside it. In the two cases of 1500 by 1500, which is just
  // over 2 MiB, one step down or to the right in the destination moves 16 rows in the source.
  const struct {
    double across, aslant, down;
    int side;
  } cases[] = {{1e-12, 0, 1e-12, 37}, {1e-6, 0, 1e-6, 37}, {1, 0, 16, 1500},
               {1, 16, 1, 1500},      {1e6, 0, 1e6, 37},   {1e12, 0, 1e12, 37}};
  for (const auto& c : cases)
    for (int interpolation : {warpInterpNearest, warpInterpLinear, warpInterpCubic}) {
      const AffineCoeffs toSource = {c.across, 0, 7.25, c.aslant, c.down, 8.5};
      const ImageRect all = {0, 0, c.side, c.side};
      expectWarp({Type8u + C1, {c.side, c.side}, all, {50, 40}, {0, 0, 50, 40}, toSource, interpolation}, plain,
                 [&](WarpImages& images, const PixelFormat& format) {
                   return qimiWarpAffineBackGeneric(images, format, toSource, interpolation);
                 });
    }
}

TEST(Warp, ChecksItsArguments) {
  uint8_t image[100] = {}, out[100] = {};
  const AffineCoeffs identity = {1, 0, 0, 0, 1, 0};
  const ImageRect all = {0, 0, 10, 10};
  // Both drivers get the same coefficients, but the forward one reads them as source to
  // destination and the other as the reverse. With shifts of -9, the source's corner (9, 9) goes
  // forward to (0, 0), which is in the region, while backward (0, 0) would come from (-9, -9). The
  // third map has a determinant of 1e-11, too close to 0 to be inverted.
  const struct {
    ImageRect srcRegion, dstRegion;
    AffineCoeffs coeffs;
    int interpolation;
    StatusCode forward, back;
  } cases[] = {
      {all, all, identity, 6, qimStsNoErr, qimStsInterpolationErr},
      {all, all, identity, 0, qimStsInterpolationErr, qimStsInterpolationErr},
      {all, all, {1, 1, 0, 1, 1 + 1e-11, 0}, 1, qimStsCoeffErr, qimStsCoeffErr},
      {{10, 0, 1, 1}, all, {0, 1, 0, 0, 1, 0}, 1, qimStsCoeffErr, qimStsCoeffErr},
      {all, all, {0, 1, 0, -1, 0, 9}, 1, qimStsNoErr, qimStsNoErr},
      {{3, 3, 1, 5}, all, identity, 1, qimStsRectErr, qimStsCoeffErr},
      {{10, 0, 1, 1}, all, identity, 1, qimStsWrongIntersectROI, qimStsWrongIntersectROI},
      {all, all, {1, 0, NAN, 0, 1, 0}, 1, qimStsWrongIntersectQuad, qimStsWrongIntersectQuad},
      {all, all, {1, 0, 9.5, 0, 1, 0}, 1, qimStsWrongIntersectQuad, qimStsWrongIntersectQuad},
      {all, {0, 0, 1, 1}, {1, 0, -9, 0, 1, -9}, 1, qimStsNoErr, qimStsWrongIntersectQuad},  // a corner touches
      {{0, 0, 10, 2}, all, {1, 0, 0, 0, 0.5, 2.2}, 1, qimStsWrongIntersectQuad, qimStsWrongIntersectQuad},  // between
                                                                                                            // two rows
  };
  for (const auto& c : cases) {
    // The drivers take the images by a reference through which they may change them, so the second
    // gets a copy made before the first call.
    WarpImages images = {image, {10, 10}, 10, c.srcRegion, out, 10, c.dstRegion}, same = images;
    EXPECT_EQ(qimiWarpAffineFwdGeneric(images, formatOf<uint8_t, C1>, c.coeffs, c.interpolation), c.forward)
        << "case " << &c - cases;
    EXPECT_EQ(qimiWarpAffineBackGeneric(same, formatOf<uint8_t, C1>, c.coeffs, c.interpolation), c.back)
        << "case " << &c - cases;
  }
  // In the dented one, (3, 3) lies inside the line from (6, 1) to (1, 6). In the triangle below,
  // it lies on the line from (6, 6) to (1, 1), so three corners are in line. Neither is accepted,
  // as source or as target.
  const Quadrangle square = cornersOf({1, 1, 6, 6}), dented = {{{1, 1}, {6, 1}, {3, 3}, {1, 6}}};
  const Quadrangle triangle = {{{1, 1}, {6, 1}, {6, 6}, {3, 3}}}, endless = {{{1, 1}, {INFINITY, 1}, {6, 6}, {1, 6}}};
  const auto warpQuads = [&](const Quadrangle& from, const Quadrangle& to, int interpolation) {
    WarpImages images = {image, {10, 10}, 10, all, out, 10, all};
    return qimiWarpQuadGeneric(images, formatOf<uint8_t, C1>, from, to, interpolation);
  };
  // The fourth corner is 3e-10 away from where the map takes it, which still counts as the same
  // place; a whole pixel, as tested further down, doesn't.
  const Quadrangle atOrigin = cornersOf({0, 0, 6, 6}), nearlyThere = {{{0, 0}, {6, 0}, {6, 6}, {1e-11, 6 + 3e-10}}};
  EXPECT_EQ(warpQuads(atOrigin, nearlyThere, 2 | warpInterpSmoothEdgeFlag), qimStsNoErr);
  EXPECT_EQ(warpQuads(square, square, 6), qimStsInterpolationErr);
  EXPECT_EQ(warpQuads(dented, square, 1), qimStsQuadErr);
  EXPECT_EQ(warpQuads(square, triangle, 1), qimStsQuadErr);
  EXPECT_EQ(warpQuads(square, {{{1, 1}, {6, 1}, {6, 6}, {1, 7}}}, 1), qimStsAffineQuadChanged);
  EXPECT_EQ(warpQuads(square, cornersOf({11, 1, 16, 6}), 1), qimStsWrongIntersectQuad);
  // Between columns 1.2 and 1.8 there is no pixel centre, so nothing could be written.
  EXPECT_EQ(warpQuads(square, {{{1.2, 1}, {1.8, 1}, {1.8, 6}, {1.2, 6}}}, 1), qimStsWrongIntersectQuad);
  EXPECT_EQ(warpQuads(cornersOf({11, 1, 16, 6}), square, 1), qimStsWrongIntersectQuad);
  EXPECT_EQ(warpQuads(endless, square, 1), qimStsWrongIntersectQuad);
  EXPECT_EQ(warpQuads(square, {{{1, 1}, {6, 1}, {6, INFINITY}, {1, 7}}}, 1), qimStsWrongIntersectQuad);
  // Each coordinate is finite, but the product of two is infinite.
  const Quadrangle huge = {{{0, 0}, {4e307, 0}, {4e307, 4e307}, {0, 4e307}}};
  EXPECT_EQ(warpQuads(atOrigin, huge, 1), qimStsWrongIntersectQuad);

  // The first four pointers are the planes of the source, the others those of the destination, and
  // each is missing once. A bad size is reported before a missing plane, and so is a refused
  // interpolation at 30 degrees.
  for (int missing = 0; missing < 8; missing++) {
    const void* planes[8] = {image, image, image, image, out, out, out, out};
    planes[missing] = nullptr;
    const auto rotate = [&](double angle, int interpolation, int width = 10) {
      return qimiRotateGeneric({planes, {width, 10}, 10, all, planes + 4, 10, all}, formatOf<uint8_t, P4>, angle, 0, 9,
                               interpolation);
    };
    EXPECT_EQ(rotate(90, 1), qimStsNullPtrErr);
    EXPECT_EQ(rotate(90, 1, 0), qimStsSizeErr);
    EXPECT_EQ(rotate(30, 1), qimStsNullPtrErr);
    EXPECT_EQ(rotate(30, 3), qimStsInterpolationErr);
  }
}

TEST(Warp, FindsMapsBetweenQuadrangles) {
  const AffineCoeffs map = {1.5, -0.25, 3, 0.75, 2, -7};
  const PixelBounds rect = {2, 3, 12, 9};
  // The qualified name is needed because the local variable hides the function.
  const Quadrangle target = qim::QIM_CLASS::map(map, cornersOf(rect));
  const auto expectMap = [](const AffineCoeffs& actual, const AffineCoeffs& expected) {
    // An affine map is settled by three points that aren't in line, so agreement at these means
    // agreement everywhere, and no coefficients need comparing.
    for (const Point& p : {Point{0, 0}, Point{1, 0}, Point{0, 1}}) {
      EXPECT_NEAR(actual(p).x, expected(p).x, 1e-12);
      EXPECT_NEAR(actual(p).y, expected(p).y, 1e-12);
    }
  };
  // With true, the map leads from the rectangle to the quadrangle, with false back again. The
  // function for two quadrangles leads from its second argument to its first.
  expectMap(affineCoeffsFromRectQuad(rect, target, true), map);
  expectMap(affineCoeffsFromRectQuad(rect, target, false), map.inverse());
  expectMap(affineCoeffsFromQuads(target, cornersOf(rect)), map);
}

}  // namespace qim::QIM_CLASS
