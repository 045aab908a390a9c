// Images warped by an affine map, which is given from source to destination, the other way or by two quadrangles.
#pragma once
#include "image/warp/coverage.h"
#include "image/warp/formats.h"

namespace qim::QIM_CLASS {

// What a warp reads and writes. src and dst point to the first pixel of the whole image, not of the region; for an
// image in planes, to an array of pointers to each plane's first pixel.
struct WarpImages {
  const void* src;
  ImageSize srcSize;
  int32_t srcStep;
  ImageRect srcRegion;
  void* dst;
  int32_t dstStep;
  ImageRect dstRegion;

  static uint8_t* plane(const void* image, const PixelFormat& format, int k) {
    if (format.planes == 1) return const_cast<uint8_t*>(static_cast<const uint8_t*>(image));
    return load<uint8_t*>(static_cast<const uint8_t*>(image) + k * sizeof(uint8_t*));
  }

  StatusCode check() const {
    const auto invalid = [](const ImageRect& r) { return r.x < 0 || r.y < 0 || r.width <= 0 || r.height <= 0; };
    if (!src || !dst) return qimStsNullPtrErr;
    if (srcSize.width <= 0 || srcSize.height <= 0 || invalid(srcRegion) || invalid(dstRegion)) return qimStsSizeErr;
    return qimStsNoErr;
  }
  StatusCode checkPlanes(const PixelFormat& format) const {
    for (int k = 0; k < format.planes; k++)
      if (!plane(src, format, k) || !plane(dst, format, k)) return qimStsNullPtrErr;
    return qimStsNoErr;
  }
  // Cuts off what of the source's region lies beyond the image.
  StatusCode narrowSource() {
    if (srcRegion.x >= srcSize.width || srcRegion.y >= srcSize.height) return qimStsWrongIntersectROI;
    srcRegion.width = min(srcRegion.width, srcSize.width - srcRegion.x);
    srcRegion.height = min(srcRegion.height, srcSize.height - srcRegion.y);
    return qimStsNoErr;
  }
};

// Whether a number names an interpolation, with or without the request for smooth edges.
inline bool isInterpolation(int32_t interpolation, bool withCatmullRom) {
  const int32_t how = interpolation & INT32_MAX;
  return how == warpInterpNearest || how == warpInterpLinear || how == warpInterpCubic ||
         (withCatmullRom && how == warpInterpCatmullRom);
}
// The interpolation that a number names or, for images that are too small for it, a simpler one.
inline WarpInterpolation interpolationFor(int32_t interpolation, ImageSize size) {
  const auto how = WarpInterpolation((interpolation & INT32_MAX) / 2);
  const int32_t side = min(size.width, size.height);
  return side == 1 ? Nearest : how == Cubic && side < 4 ? Linear : how;
}

// Fills the covered pixels, which lie in a polygon, tile by tile: the part of the source that a tile needs stays in the
// first caches.
inline StatusCode warp(const WarpImages& images, const PixelFormat& format, int32_t interpolation,
                       const Coverage& coverage, const Polygon& polygon, const AffineCoeffs& toSource) {
  const PixelBounds bounds = boundsOf(polygon);
  if (bounds.xMax < bounds.xMin || bounds.yMax < bounds.yMin) return qimStsWrongIntersectQuad;
  const WarpAffineKernel kernel = format.warp[interpolationFor(interpolation, images.srcSize)];
  constexpr int64_t smallImage = 2 << 20;  // bytes, up to which fetching ahead doesn't pay
  const bool large = int64_t(images.srcSize.width) * images.srcSize.height * format.pixelBytes > smallImage;
  const WarpPrefetch prefetch(toSource, format.pixelBytes, large);
  const auto pixelsOf = [](const ImageRect& r) { return int64_t(r.width) * r.height; };
  const bool severalTiles =  // for fewer, copies don't pay
      min(pixelsOf(images.srcRegion), pixelsOf(images.dstRegion)) > 2 * WarpTile::width * WarpTile::height;
  const WarpCopy copy(toSource, images.srcStep, format.pixelBytes, severalTiles);
  for (int64_t top = bounds.yMin; top <= bounds.yMax; top += WarpTile::height) {
    const int rows = int(min(int64_t(WarpTile::height), bounds.yMax + 1 - top));
    Span span[WarpTile::height], all = {INT64_MAX, -1};
    for (int i = 0; i < rows; i++) {
      span[i] = coverage.row(top + i);
      if (span[i].last < span[i].first) continue;
      all = {min(all.first, span[i].first), max(all.last, span[i].last)};
    }
    for (int k = 0; k < format.planes; k++) {
      const WarpSource src = {images.plane(images.src, format, k), images.srcStep, images.srcSize.width - 1,
                              images.srcSize.height - 1};
      WarpTile tile;
      tile.image = src;
      tile.dst = images.plane(images.dst, format, k) + top * images.dstStep;
      tile.dstStep = images.dstStep;
      tile.top = top;
      tile.rows = rows;
      tile.prefetch = prefetch.empty() ? nullptr : &prefetch;
      // Tiles begin at multiples of their width, wherever the region does: bands of a destination, made one by one, are
      // the same to the last bit as if they were made in one call.
      for (int64_t left = all.first & -int64_t(WarpTile::width); left <= all.last; left += WarpTile::width) {
        for (int i = 0; i < rows; i++)
          tile.span[i] = {max(span[i].first, left), min(span[i].last, left + WarpTile::width - 1)};
        tile.next = toSource({double(left + WarpTile::width), double(top)});
        if (copy) kernel(copy.around(src, toSource({double(left), double(top)})), toSource, tile);
        else kernel(src, toSource, tile);
      }
    }
  }
  return qimStsNoErr;
}

inline void smoothEdges(const WarpImages& images, const PixelFormat& format, const AffineCoeffs& toDestination,
                        const Quadrangle& source) {
  for (int k = 0; k < format.planes; k++) {
    uint8_t* const dst = images.plane(images.dst, format, k);
    const auto at = [&](Point p) { return dst + int64_t(p.y) * images.dstStep + int64_t(p.x) * format.pixelBytes; };
    forEachCrossing(toDestination, source, boundsOf(images.dstRegion), [&](Point outer, double share, Point inner) {
      format.blend(at(outer), share, at(inner), format.channels);
    });
  }
}

// The checks with which every warp begins.
inline StatusCode checkWarp(const WarpImages& images, const PixelFormat& format, int32_t interpolation,
                            bool withCatmullRom) {
  if (const StatusCode status = images.check()) return status;
  if (!isInterpolation(interpolation, withCatmullRom)) return qimStsInterpolationErr;
  return images.checkPlanes(format);
}

// Warps the source's region, which must lie in the image.
inline StatusCode warpRegion(const WarpImages& images, const PixelFormat& format, int32_t interpolation,
                             const AffineCoeffs& toDestination, const AffineCoeffs& toSource, bool smooth) {
  if (!toDestination.finite() || !toSource.finite()) return qimStsWrongIntersectQuad;
  const Quadrangle corners = cornersOf(boundsOf(images.srcRegion)), target = map(toDestination, corners);
  if (!target.convex()) return qimStsCoeffErr;
  const PixelBounds region = boundsOf(images.dstRegion);
  Coverage coverage(region);
  coverage.keep(target);
  const StatusCode status = warp(images, format, interpolation, coverage, clip(polygonOf(target), region), toSource);
  if (!status && smooth) smoothEdges(images, format, toDestination, corners);
  return status;
}

// Warps by a map from source to destination.
inline StatusCode qimiWarpAffineFwdGeneric(WarpImages& images, const PixelFormat& format, const AffineCoeffs& coeffs,
                                           int32_t interpolation) {
  if (const StatusCode status = checkWarp(images, format, interpolation, true)) return status;
  if (coeffs.singular()) return qimStsCoeffErr;
  if (const StatusCode status = images.narrowSource()) return status;
  if (images.srcRegion.width < 2 || images.srcRegion.height < 2) return qimStsRectErr;
  return warpRegion(images, format, interpolation, coeffs, coeffs.inverse(), interpolation & warpInterpSmoothEdgeFlag);
}

// Warps by a map from destination to source. Edges aren't smoothed, even when that is asked for.
inline StatusCode qimiWarpAffineBackGeneric(WarpImages& images, const PixelFormat& format, const AffineCoeffs& coeffs,
                                            int32_t interpolation) {
  if (const StatusCode status = checkWarp(images, format, interpolation, false)) return status;
  if (coeffs.singular()) return qimStsCoeffErr;
  if (const StatusCode status = images.narrowSource()) return status;
  return warpRegion(images, format, interpolation, coeffs.inverse(), coeffs, false);
}

// Warps what lies both in srcQuad and in the source's region by the map that takes the first three corners of srcQuad
// to those of dstQuad. Where that map takes the fourth corner elsewhere, qimStsAffineQuadChanged says so.
inline StatusCode qimiWarpQuadGeneric(WarpImages& images, const PixelFormat& format, const Quadrangle& srcQuad,
                                      const Quadrangle& dstQuad, int32_t interpolation) {
  if (const StatusCode status = checkWarp(images, format, interpolation, false)) return status;
  if (!srcQuad.finite() || !dstQuad.finite()) return qimStsWrongIntersectQuad;
  if (!srcQuad.convex() || !dstQuad.convex()) return qimStsQuadErr;
  const AffineCoeffs toDestination = affineCoeffsFromQuads(dstQuad, srcQuad);
  const AffineCoeffs toSource = affineCoeffsFromQuads(srcQuad, dstQuad);
  if (!toDestination.finite() || !toSource.finite()) return qimStsWrongIntersectQuad;

  const Point fourth = toDestination(srcQuad.vertex[3]), given = dstQuad.vertex[3];
  const bool asGiven = nearlyEqual(fourth.x, given.x) && nearlyEqual(fourth.y, given.y);
  const Quadrangle target = {{dstQuad.vertex[0], dstQuad.vertex[1], dstQuad.vertex[2], fourth}};
  if (const StatusCode status = images.narrowSource()) return status;

  const PixelBounds srcRegion = boundsOf(images.srcRegion), dstRegion = boundsOf(images.dstRegion);
  const bool inside = srcQuad.within(srcRegion);
  Coverage coverage(dstRegion);
  coverage.keep(target);
  Polygon polygon = polygonOf(target);
  if (!inside) {
    polygon = clip(polygonOf(srcQuad), srcRegion);
    for (Point& p : polygon.vertex) p = toDestination(p);
    coverage.keep(map(toDestination, cornersOf(srcRegion)));
  }
  const StatusCode status = warp(images, format, interpolation, coverage, clip(polygon, dstRegion), toSource);
  if (status) return status;
  if (inside && interpolation & warpInterpSmoothEdgeFlag) smoothEdges(images, format, toDestination, srcQuad);
  return asGiven ? qimStsNoErr : qimStsAffineQuadChanged;
}

}  // namespace qim::QIM_CLASS
