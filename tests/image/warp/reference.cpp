#include "tests/image/warp/reference.h"

#include <math.h>

#include <algorithm>

namespace qim::QIM_CLASS {

// An image of any format, with the samples as doubles. Each plane is an image of bytes.
class Picture {
 public:
  Picture(int code, ImageSize size, const Layout& where)
      : type(code / 8), format(warpAffineKernelTable[type][code % 8]) {
    planes.reserve(4);
    for (int k = 0; k < format.planes; k++)
      planes.emplace_back(ImageSize{size.width * format.pixelBytes, size.height}, where);
    if (type % 2)  // noise as floating-point numbers would hold infinities
      for (int y = 0; y < size.height; y++)
        for (int x = 0; x < size.width; x++)
          for (int channel = 0; channel < format.planes * format.pixelBytes / bytes(); channel++)
            set(x, y, channel, 1000 * randomNumber());
  }

  // As the drivers take it.
  void* memory() {
    for (size_t k = 0; k < planes.size(); k++) pointer[k] = planes[k].data();
    return format.planes > 1 ? pointer : pointer[0];
  }
  int32_t step() const { return planes[0].step(); }

  double get(int x, int y, int channel) const {
    const uint8_t* const sample = at(x, y, channel);
    return type == 0   ? *sample
           : type == 1 ? load<float>(sample)
           : type == 2 ? load<uint16_t>(sample)
                       : load<double>(sample);
  }
  void set(int x, int y, int channel, double value) {
    if (type == 1) store(at(x, y, channel), float(value));
    else store(at(x, y, channel), value);
  }
  void copyFrom(const Picture& other, int x, int y, int channel) {
    memcpy(at(x, y, channel), other.at(x, y, channel), bytes());
  }
  friend void expectSame(const Picture& actual, const Picture& expected) {
    for (size_t k = 0; k < actual.planes.size(); k++) ASSERT_TRUE(same(actual.planes[k], expected.planes[k]));
  }

 private:
  int bytes() const { return type == 0 ? 1 : type == 1 ? 4 : type == 2 ? 2 : 8; }
  uint8_t* at(int x, int y, int channel) const {
    const Image<uint8_t>& plane = planes[format.planes > 1 ? channel : 0];
    return plane.data<uint8_t>() + ptrdiff_t(y) * plane.step() + x * format.pixelBytes +
           (format.planes > 1 ? 0 : channel * bytes());
  }

  int type;
  const PixelFormat& format;
  std::vector<Image<uint8_t>> planes;
  void* pointer[4];
};

// The pixels of a row or column that make up the value at a point, and their shares.
struct Shares {
  int count, from[4];
  double weight[4];
};
static Shares sharesAt(double x, int pixels, int interpolation) {
  x = std::clamp(x, 0.0, pixels - 1.0);
  const int before = int(x);
  if (interpolation == warpInterpNearest) return {1, {int(x + 0.5)}, {1}};
  if (interpolation == warpInterpLinear) {
    const int first = std::min(before, pixels - 2);
    return {2, {first, first + 1}, {1 - (x - first), x - first}};
  }
  Shares four = {4, {}, {}};
  for (int i = 0; i < 4; i++)
    if (interpolation == warpInterpCubic) {
      const int first = std::clamp(before - 1, 0, pixels - 4);
      four.from[i] = first + i;
      four.weight[i] = 1;
      for (int k = 0; k < 4; k++)
        if (k != i) four.weight[i] *= (x - first - k) / (i - k);
    } else {
      const double d = fabs(x - (before - 1 + i));
      four.from[i] = std::clamp(before - 1 + i, 0, pixels - 1);
      four.weight[i] = d < 1 ? (1.5 * d - 2.5) * d * d + 1 : ((2.5 - 0.5 * d) * d - 4) * d + 2;
    }
  return four;
}

// How far a sample may be from the exact value, and be right.
static double toleranceOf(int type, int interpolation) {
  if (interpolation == warpInterpNearest) return 0;
  if (type == Type64f) return 1e-9;
  if (type == Type32f) return 1e-3;                                    // samples go up to 1000
  if (type == Type8u && interpolation == warpInterpCubic) return 1.5;  // places are rounded to 512ths of a pixel
  return 0.55;
}

AffineCoeffs rotatedBack(double degrees, Point shift) {
  const bool exact = remainder(degrees, 90) == 0;
  const auto rounded = [exact](double x) { return exact ? floor(x + 0.5) : x; };
  const double c = rounded(cos(degrees * M_PI / 180)), s = rounded(sin(degrees * M_PI / 180));
  return {c, -s, s * shift.y - c * shift.x, s, c, -s * shift.x - c * shift.y};
}

// A side of what is read, as the distance of a point of the source from it: negative beyond it.
struct SourceSide {
  double across, down, constant;
  double operator()(Point at) const { return across * at.x + down * at.y + constant; }
};
static double distanceInside(const std::vector<SourceSide>& sides, Point at, const SourceSide* except = nullptr) {
  double least = INFINITY;
  for (const SourceSide& side : sides)
    if (&side != except) least = std::min(least, side(at));
  return least;
}

// Where a smooth edge gives a pixel beyond it a share of a neighbour: the one in the same row where the edge is steeper
// than 45 degrees, in the same column elsewhere.
struct Mixed {
  int edges = 0;  // none: the pixel stays as it was; several: their order decides
  int x = 0, y = 0;
  double own = 0;  // the share that the pixel keeps
};
static Mixed mixedAt(const std::vector<SourceSide>& sides, const AffineCoeffs& map, int x, int y) {
  Mixed result;
  for (const SourceSide& side : sides) {
    const double right = side.across * map.a00 + side.down * map.a10;  // how the distance grows to the right
    const double down = side.across * map.a01 + side.down * map.a11;
    const bool steep = fabs(right) > fabs(down) * (1 + 1e-12);
    const double step = steep ? right : down, away = -side(map({double(x), double(y)})) / fabs(step);
    if (fabs(right * down) < 1e-12 * step * step || !(away > 0 && away < 1)) continue;
    const int sign = step > 0 ? 1 : -1;
    const Point crossing = steep ? Point{x + sign * away, double(y)} : Point{double(x), y + sign * away};
    const double fromCorner = distanceInside(sides, map(crossing), &side);
    if (fromCorner < -1e-9) continue;
    result = {result.edges + (fromCorner > 1e-9 ? 1 : 2), steep ? x + sign : x, steep ? y : y + sign, away};
  }
  return result;
}

static std::vector<SourceSide> sidesOf(const Warp& warp) {
  const ImageRect& r = warp.srcRegion;
  const double right = std::min(r.x + r.width, warp.srcSize.width) - 1;
  const double bottom = std::min(r.y + r.height, warp.srcSize.height) - 1;
  std::vector<SourceSide> sides = {{1, 0, -double(r.x)}, {-1, 0, right}, {0, 1, -double(r.y)}, {0, -1, bottom}};
  for (int k = 0; k < 4 && warp.within.clockwise(); k++) {
    const Point corner = warp.within.vertex[k], way = warp.within.vertex[(k + 1) % 4] - corner;
    const double length = hypot(way.x, way.y);
    sides.push_back({-way.y / length, way.x / length, cross(corner, way) / length});
  }
  return sides;
}

void expectWarp(const Warp& warp, const Layout& where, const WarpCall& call) {
  const PixelFormat& format = warpAffineKernelTable[warp.format / 8][warp.format % 8];
  Picture src(warp.format, warp.srcSize, where), dst(warp.format, warp.dstSize, where.other()), expected = dst;
  WarpImages images = {src.memory(), warp.srcSize, src.step(),    warp.srcRegion,
                       dst.memory(), dst.step(),   warp.dstRegion};
  ASSERT_EQ(call(images, format), warp.status);

  const int written[] = {1, 3, 3, 3, 4, 4}, channels = written[warp.format % 8];  // by layout: not the alpha of AC4
  const int type = warp.format & ~7, least = std::min(warp.srcSize.width, warp.srcSize.height);
  int interpolation = warp.interpolation & ~warpInterpSmoothEdgeFlag;
  if (interpolation == warpInterpCubic && least < 4) interpolation = warpInterpLinear;
  if (least == 1) interpolation = warpInterpNearest;
  const AffineCoeffs& map = warp.toSource;
  const bool smooth = warp.interpolation & warpInterpSmoothEdgeFlag;
  const std::vector<SourceSide> sides = sidesOf(warp);
  // Where the map itself is rounded, it leaves open which pixels lie on an edge, and which of two is nearer.
  const double doubt = floor(map.a00) == map.a00 && floor(map.a01) == map.a01 ? 0 : 1e-9;
  const auto between = [doubt](double x) { return doubt > 0 && fabs(x - floor(x) - 0.5) < 1e-6; };

  const ImageRect& r = warp.dstRegion;
  for (int y = r.y; y < r.y + r.height; y++)
    for (int x = r.x; x < r.x + r.width; x++) {
      const Point at = map({double(x), double(y)});
      const double inside = distanceInside(sides, at);
      const bool covered = inside >= -doubt;
      bool open = covered && interpolation == warpInterpNearest && (between(at.x) || between(at.y));
      Mixed mixed;
      if (!covered) {
        if (smooth) mixed = mixedAt(sides, map, x, y);
        const bool inRegion = mixed.x >= r.x && mixed.x < r.x + r.width && mixed.y >= r.y && mixed.y < r.y + r.height;
        if (!mixed.edges || !inRegion) continue;
        open = mixed.edges > 1 || distanceInside(sides, map({double(mixed.x), double(mixed.y)})) < 0;
      }
      const Shares across = sharesAt(at.x, warp.srcSize.width, interpolation);
      const Shares down = sharesAt(at.y, warp.srcSize.height, interpolation);
      for (int channel = 0; channel < channels; channel++) {
        const double before = expected.get(x, y, channel), actual = dst.get(x, y, channel);
        double value = 0;
        if (covered) {
          for (int j = 0; j < down.count; j++)
            for (int i = 0; i < across.count; i++)
              value += down.weight[j] * across.weight[i] * src.get(across.from[i], down.from[j], channel);
          if (type == Type8u || type == Type16u) value = std::clamp(value, 0.0, type == Type8u ? 255.0 : 65535.0);
        } else {
          value = mixed.own * before + (1 - mixed.own) * dst.get(mixed.x, mixed.y, channel);
        }
        if (!open && !(covered && inside < doubt && (actual == before || smooth))) {
          ASSERT_NEAR(actual, value, toleranceOf(type, covered ? interpolation : warpInterpLinear))
              << "column " << x << ", row " << y << ", channel " << channel << ", from " << at.x << ", " << at.y;
        }
        expected.copyFrom(dst, x, y, channel);
      }
    }
  expectSame(dst, expected);
}

}  // namespace qim::QIM_CLASS
