/*
 * Checks rotations by comparing them with a reference computed in doubles, with themselves under
 * other conditions (in tiles, without memory, with rows far apart), and by the status that bad
 * arguments give. For the reference, expectRotation turns angle and shift into a map from
 * destination to source and hands expectWarp a callback that rotates by the same angle and shift,
 * so the two must agree. Functions that take a centre instead of a shift go through an adapter
 * with the same signature.
 */
#include "tests/image/warp/reference.h"

namespace qim::QIM_CLASS {

// The signature that expectRotation calls: the source with its size, step and region, the
// destination with its step and region, then the angle in degrees, the shift in x and y, and the
// interpolation.
template <class T>
using Rotate = StatusCode (*)(const T*, ImageSize, int32_t, ImageRect, T*, int32_t, ImageRect, double, double, double,
                              int32_t);

// The warp is taken by value, as its map and interpolation are filled in here; callers set format,
// sizes and regions. T must fit the format, since the callback casts the untyped images to it.
template <class T>
static void expectRotation(Rotate<T> function, Warp warp, const Layout& where, double degrees, Point shift) {
  warp.toSource = rotatedBack(degrees, shift);
  // Nearest and cubic run with smooth edges, the other two without. The casts give all four
  // elements the same type, without which the list couldn't be deduced.
  for (int interpolation : {warpInterpNearest | warpInterpSmoothEdgeFlag, int(warpInterpLinear),
                            warpInterpCubic | warpInterpSmoothEdgeFlag, int(warpInterpCatmullRom)}) {
    SCOPED_TRACE(testing::Message() << degrees << " degrees, interpolation " << interpolation);
    warp.interpolation = interpolation;
    expectWarp(warp, where, [&](const WarpImages& i, const PixelFormat&) {
      return function(static_cast<const T*>(i.src), i.srcSize, i.srcStep, i.srcRegion, static_cast<T*>(i.dst),
                      i.dstStep, i.dstRegion, degrees, shift.x, shift.y, interpolation);
    });
  }
}

// Turns about a centre that leaves the shift in the middle of the destination.
static StatusCode rotateByShift_32f_C1R(const float* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRegion,
                                        float* dst, int32_t dstStep, ImageRect dstRegion, double angle, double xShift,
                                        double yShift, int32_t interpolation) {
  // The centre c of a rotation R about it has the shift c - R c.
  const AffineCoeffs r = rotatedBack(angle, {0, 0}).inverse();
  // As the shift is (1 - R) c, the centre is the inverse of 1 - R applied to the shift. At 90
  // degrees R takes (x, y) to (y, -x), so a shift of (3.25, 45.5) asks for x - y = 3.25 and x + y
  // = 45.5: the centre is (24.375, 21.125). For whole turns 1 - R is zero and has no inverse.
  const Point centre = AffineCoeffs{1 - r.a00, -r.a01, 0, -r.a10, 1 - r.a11, 0}.inverse()({xShift, yShift});
  return qimiRotateCenter_32f_C1R(src, srcSize, srcStep, srcRegion, dst, dstStep, dstRegion, angle, centre.x, centre.y,
                                  interpolation);
}

TEST(Rotate, FillsWhatTheRegionCovers) {
  const Layout layouts[] = {{5, false, 0, false, 0}, {0, false, 0, true, 5}, {0, true, 0, false, 8}};
  const struct {
    ImageSize src;
    ImageRect srcRegion;
    ImageSize dst;
    ImageRect dstRegion;
    double degrees;
    Point shift;
  } cases[] = {
      {{60, 40}, {0, 0, 60, 40}, {80, 70}, {0, 0, 80, 70}, 17, {3, 20.5}},
      {{60, 40}, {5, 3, 50, 30}, {80, 70}, {2, 5, 60, 60}, -134.99, {60, 20}},
      {{60, 40}, {5, 3, 900, 900}, {80, 70}, {0, 0, 80, 70}, 80, {10, 62}},           // the region ends with the image
      {{200, 200}, {0, 0, 200, 200}, {300, 100}, {0, 0, 300, 100}, 45, {-20, 90}},    // several tiles
      {{256, 143}, {0, 0, 256, 143}, {211, 134}, {0, 0, 211, 134}, 135, {140, 210}},  // floats: tiles copied first
      {{256, 50}, {0, 0, 256, 50}, {220, 220}, {0, 0, 220, 220}, 45, {2, 183}},       // with all corners
      {{300, 3}, {0, 0, 300, 3}, {300, 20}, {0, 0, 300, 20}, 1, {0, 6}},              // too low for a cubic
      {{40, 2}, {0, 0, 40, 2}, {50, 9}, {0, 0, 50, 9}, 720, {1, 3}},                  // and for any in groups
      {{4, 4}, {0, 0, 4, 4}, {9, 9}, {0, 0, 9, 9}, 45, {2, 4.25}},    // rounding makes edges steeper than they are
      {{40, 2}, {0, 0, 40, 2}, {50, 9}, {30, 0, 1, 9}, 720, {1, 3}},  // one column
      {{40, 9}, {0, 0, 40, 9}, {20, 50}, {0, 0, 20, 50}, 90, {3.25, 45.5}},           // no edge is slanted
      {{40, 9}, {0, 0, 40, 9}, {20, 50}, {0, 0, 20, 50}, 90 + 5e-8, {3, 45}},         // all are
      {{9, 9}, {0, 0, 2, 3}, {20000, 9}, {19990, 0, 9, 9}, 45, {19992.3, 4.25}},      // far from pixel (0, 0)
      {{2, 30}, {0, 0, 2, 30}, {50, 50}, {0, 0, 50, 50}, 270 + 3e-11, {35.75, 5.5}},  // the last pixel comes first
  };
  for (const auto& c : cases)
    for (const Layout& layout : layouts) {
      Warp warp = {Type8u + C1, c.src, c.srcRegion, c.dst, c.dstRegion};
      expectRotation(qimiRotate_8u_C1R, warp, layout, c.degrees, c.shift);
      warp.format = Type32f + C3;
      expectRotation(qimiRotate_32f_C3R, warp, layout, c.degrees, c.shift);
      warp.format = Type32f + C1;
      // A turn by 720 degrees moves nothing about any centre, so no centre could give its shift.
      if (c.degrees != 720) expectRotation(rotateByShift_32f_C1R, warp, layout, c.degrees, c.shift);
      // A fatal failure in expectWarp leaves just that function, so the loops have to be ended
      // here.
      if (HasFailure()) return;
    }
}

// Beyond a few megabytes, the memory of a tile is fetched ahead.
TEST(Rotate, FillsPartsOfLargeImages) {
  // The source has 2.25 million bytes, a little over 2 MiB. Its pixel (0, 0) lands on (150, 45),
  // the middle of the destination, so each angle covers another part of it.
  for (double degrees : {17, 120, 260})
    expectRotation(qimiRotate_8u_C1R, {Type8u + C1, {1500, 1500}, {0, 0, 1500, 1500}, {300, 90}, {0, 0, 300, 90}},
                   {0, true, 0, true}, degrees, {150, 45});
}

// Tiles that begin at multiples of 128 columns join without a difference in the last bit. The whole destination is made
// from copies of the source's parts, as their rows lie 1024 bytes apart; the tiles, and all without memory, aren't.
TEST(Rotate, GivesTheSameInTilesAndWithoutMemory) {
  constexpr int side = 256;
  // All destinations begin as zeros, because pixels that the turned source doesn't cover stay as
  // they were and are compared too.
  std::vector<float> src(side * side), whole(side * side), tiles = whole, refused = whole;
  for (float& sample : src) sample = float(randomNumber());
  const auto rotate = [&](const ImageRect& region, std::vector<float>& dst) {
    qimiRotateCenter_32f_C1R(src.data(), {side, side}, side * 4, {0, 0, side, side}, dst.data(), side * 4, region, 40,
                             side / 2, side / 2, warpInterpLinear);
  };
  rotate({0, 0, side, side}, whole);
  for (int y = 0; y < side; y += 32)
    for (int x = 0; x < side; x += 128) rotate({x, y, 128, 32}, tiles);
  EXPECT_TRUE(tiles == whole);
  mallocsUntilRefusal = 0;
  rotate({0, 0, side, side}, refused);
  // The count falls to -1 when an allocation has been refused. Without this check, a rotation that
  // asked for no memory would pass as well.
  EXPECT_EQ(mallocsUntilRefusal, -1);
  EXPECT_TRUE(refused == whole);
}

// Rows a gibibyte apart, of which few pages are ever touched, give the same as rows side by side.
TEST(Rotate, TakesImagesBeyondTwoGibibytes) {
  constexpr int width = 2000, height = 7, step = 1 << 30;
  constexpr size_t bytes = size_t(height) * step;
  // The mapping spans 7 GiB of addresses, but without a reservation, memory is used just for the
  // pages that are touched: those of seven short rows.
  void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (memory == MAP_FAILED) GTEST_SKIP() << "no room for such addresses";
  const auto far = static_cast<uint8_t*>(memory);
  std::vector<uint8_t> image(width * height);
  for (uint8_t& sample : image) sample = uint8_t(randomBits());
  for (double angle : {0, 30, 80, 90, 180, 270})
    for (int interpolation : interpolations) {
      const auto rotate = [=](const uint8_t* src, int srcStep, uint8_t* dst, int dstStep) {
        const ImageRect all = {0, 0, width, height};
        // This adds the shift of a turn about (1992, 4) to a shift of (0, 2). At 0 degrees the
        // shift stays (0, 2), so the first two rows of the destination keep what they held.
        double x = 0, y = 2;
        qimiAddRotateShift(width - 8, 4, angle, &x, &y);
        EXPECT_EQ(qimiRotate_8u_C1R(src, {width, height}, srcStep, all, dst, dstStep, all, angle, x, y,
                                    interpolation | warpInterpSmoothEdgeFlag),
                  qimStsNoErr);
      };
      std::vector<uint8_t> expected = image, fromFar = image, toFar(image.size());
      // The far rows serve as the source of the second rotation and as the destination of the
      // third, which overwrites them. They are filled anew each time, and hold the image
      // beforehand just as the other destinations do, so that uncovered pixels agree. The row
      // number has 64 bits because y * step exceeds 32 from the second row on.
      for (int64_t y = 0; y < height; y++) memcpy(far + y * step, &image[y * width], width);
      rotate(image.data(), width, expected.data(), width);
      rotate(far, step, fromFar.data(), width);
      rotate(image.data(), width, far, step);
      for (int64_t y = 0; y < height; y++) memcpy(&toFar[y * width], far + y * step, width);
      EXPECT_TRUE(fromFar == expected && toFar == expected) << angle << " degrees, interpolation " << interpolation;
    }
  munmap(memory, bytes);
}

TEST(Rotate, ChecksItsArguments) {
  const double nan = NAN, infinite = INFINITY;
  constexpr int smooth = warpInterpLinear | warpInterpSmoothEdgeFlag;
  uint8_t image[100] = {}, out[100], before[100];
  const ImageRect all = {0, 0, 10, 10};
  // Many cases have several faults, and their status tells which is found first: an angle that
  // isn't finite comes before null pointers. Right angles with whole shifts go a way of their own,
  // which ignores the interpolation, while 90 degrees with a shift of 0.5 is treated as any other
  // angle. The region that begins at 2 and is INT32_MAX wide has an end that overflows 32 bits,
  // and must still be cut to what the source covers.
  const struct {
    const uint8_t* src;
    uint8_t* dst;
    ImageSize size;
    ImageRect srcRegion, dstRegion;
    double angle, xShift, yShift;
    int interpolation;
    StatusCode status;
  } cases[] = {
      {nullptr, nullptr, {0, 0}, all, all, nan, 0, 0, 1, qimStsOutOfRangeErr},
      {nullptr, nullptr, {0, 0}, all, all, -infinite, 0, 0, 1, qimStsOutOfRangeErr},
      // right angles
      {image, nullptr, {0, 0}, all, all, 90, 0, 0, 1, qimStsNullPtrErr},
      {image, out, {10, 10}, {10, 0, 1, 1}, {0, 0, 1, 0}, 90, 0, 0, 1, qimStsSizeErr},
      {image, out, {8, 10}, {8, 0, 1, 1}, all, 90, 0, 0, 1, qimStsWrongIntersectROI},
      {image, out, {10, 10}, all, all, 180, 0, -1, 1, qimStsWrongIntersectROI},
      {image, out, {10, 10}, all, all, 180, 1e30, 9, 1, qimStsWrongIntersectROI},
      {image, out, {10, 10}, all, all, 270, infinite, 9, 1, qimStsWrongIntersectROI},
      {image, out, {10, 10}, all, {2, 2, INT32_MAX, INT32_MAX}, 270, 9, 0, 3, qimStsNoErr},
      // all others
      {nullptr, out, {10, 10}, all, all, 30, 0, 0, 3, qimStsNullPtrErr},
      {image, out, {10, 10}, all, all, 30, 0, 0, 17, qimStsInterpolationErr},
      {image, out, {10, 10}, all, all, 90, 0, 0.5, smooth | 1, qimStsInterpolationErr},
      {image, out, {10, 8}, {0, 8, 1, 1}, all, 30, 0, 0, 1, qimStsWrongIntersectROI},
      {image, out, {10, 10}, {9, 0, 5, 5}, all, 30, 0, 0, 1, qimStsRectErr},
      {image, out, {10, 10}, {0, 9, 5, 5}, all, 180.00000000001, 9, 9, 1, qimStsRectErr},
      {image, out, {10, 10}, all, all, 30, -40, 0, 1, qimStsWrongIntersectQuad},
      {image, out, {10, 10}, all, all, 45, -12.4, 2.5, smooth, qimStsWrongIntersectQuad},  // a corner between two rows
      {image, out, {10, 10}, all, all, 30, nan, 0, 1, qimStsWrongIntersectQuad},
      {image, out, {10, 10}, all, all, 90, 0.5, infinite, 1, qimStsWrongIntersectQuad},
      {image, out, {10, 10}, all, all, 30, 0, 0, smooth, qimStsNoErr},
  };
  for (const auto& c : cases) {
    // The source is all zeros and no byte here is 0, so a single written pixel shows. The
    // destination must change exactly when the status is qimStsNoErr.
    for (int i = 0; i < 100; i++) out[i] = before[i] = uint8_t(i + 1);
    EXPECT_EQ(qimiRotate_8u_C1R(c.src, c.size, 10, c.srcRegion, c.dst, 10, c.dstRegion, c.angle, c.xShift, c.yShift,
                                c.interpolation),
              c.status)
        << "case " << &c - cases;
    EXPECT_EQ(memcmp(out, before, 100) == 0, c.status != 0) << "case " << &c - cases;
  }

  // One angle for each of the two ways. The interpolation of 3 is refused at 30 degrees, but the
  // size is checked before it.
  for (double angle : {30, 90}) {
    const auto expectSizeError = [&](ImageSize size, ImageRect srcRegion, ImageRect dstRegion) {
      EXPECT_EQ(qimiRotate_8u_C1R(image, size, 10, srcRegion, out, 10, dstRegion, angle, 0, 9, 3), qimStsSizeErr);
    };
    for (ImageSize size : impossibleSizes) {
      SCOPED_TRACE(testing::Message() << size << ", " << angle << " degrees");
      const ImageRect empty = {0, 0, size.width, size.height};
      expectSizeError(size, all, all);
      expectSizeError({10, 10}, empty, all);
      expectSizeError({10, 10}, all, empty);
    }
    // A region that begins at -1 counts as a bad size, though most of it overlaps the image.
    for (ImageRect outside : {ImageRect{-1, 0, 9, 9}, ImageRect{0, -1, 9, 9}}) {
      expectSizeError({10, 10}, outside, all);
      expectSizeError({10, 10}, all, outside);
    }
  }
}

TEST(Rotate, AddsTheShiftAboutACentre) {
  // The shift about c = (10, 20) is c - R c: at 90 degrees R c is (20, -10), which leaves (-10,
  // 30). The comparison is exact, so right angles can't rely on cos(M_PI / 2), which isn't quite 0
  // in doubles.
  const struct {
    double angle, x, y;
  } cases[] = {{0, 0, 0}, {90, -10, 30}, {-90, 30, 10}, {450, -10, 30}, {180, 20, 40}, {360, 0, 0}, {-1e-17, 0, 0}};
  for (const auto& c : cases) {
    double x = 0, y = 0;
    EXPECT_EQ(qimiAddRotateShift(10, 20, c.angle, &x, &y), qimStsNoErr);
    EXPECT_EQ(x, c.x) << c.angle;
    EXPECT_EQ(y, c.y) << c.angle;
  }
  double x = 1, y = 1;
  EXPECT_EQ(qimiAddRotateShift(10, 20, 30, &x, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimiAddRotateShift(10, 20, 30, nullptr, &y), qimStsNullPtrErr);
  // The sum starts from the 1 in x and y, which the two refused calls must have left alone.
  qimiAddRotateShift(10, 20, 30, &x, &y);
  EXPECT_NEAR(x, 1 + 10 - 10 * cos(M_PI / 6) - 20 * 0.5, 1e-12);
  EXPECT_NEAR(y, 1 + 20 - 20 * cos(M_PI / 6) + 10 * 0.5, 1e-12);
}

}  // namespace qim::QIM_CLASS
