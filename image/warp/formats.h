// The kernels for each format, which is a type and a layout of pixels.
#pragma once
#include "image/warp/groups.h"
#include "image/warp/right_angles.h"
#include "image/warp/smooth_edge.h"

namespace qim::QIM_CLASS {

// Fills the covered pixels of a tile.
using WarpAffineKernel = void (*)(const WarpSource& src, const AffineCoeffs& toSource, const WarpTile& tile);

// Formats that exports pass are done in groups of pixels, all others pixel by pixel.
template <class T, PixelLayout layout, WarpInterpolation how>
void warpTile(const WarpSource& src, const AffineCoeffs& toSource, const WarpTile& tile) {
  if constexpr ((layout == C1 && sizeof(T) == 1) || (std::is_same_v<T, float> && (layout == C1 || layout == C3)))
    warpTileInGroups<T, layout, how>(src, toSource, tile);
  else
    for (int i = 0; i < tile.rows; i++)
      for (int64_t k = tile.span[i].first; k <= tile.span[i].last; k++)
        warpPixel<T, layout, how>(src, toSource({double(k), double(tile.top + i)}),
                                  tile.dst + i * tile.dstStep + k * PixelOf<T, layout>::bytes);
}

struct PixelFormat {
  int planes, pixelBytes, channels;  // see PixelOf
  WarpAffineKernel warp[4];          // by WarpInterpolation
  TurnSamples transpose, reverse;
  BlendSamples blend;
};
template <class T, PixelLayout layout>
constexpr PixelFormat formatOf = {
    PixelOf<T, layout>::planes,
    PixelOf<T, layout>::bytes,
    PixelOf<T, layout>::channels,
    {warpTile<T, layout, Nearest>, warpTile<T, layout, Linear>, warpTile<T, layout, Cubic>,
     warpTile<T, layout, CatmullRom>},
    transposeSamples<T, layout>,
    reverseSamples<T, layout>,
    blendSamples<T>,
};

// All formats: by type (8u, 32f, 16u, 64f), then by layout. The exports name theirs directly instead, so that the
// library holds the kernels of no others.
template <class T>
constexpr PixelFormat layoutsOf[] = {formatOf<T, C1>, formatOf<T, C3>, formatOf<T, AC4>,
                                     formatOf<T, P3>, formatOf<T, C4>, formatOf<T, P4>};
constexpr const PixelFormat* warpAffineKernelTable[] = {layoutsOf<uint8_t>, layoutsOf<float>, layoutsOf<uint16_t>,
                                                        layoutsOf<double>};

}  // namespace qim::QIM_CLASS
