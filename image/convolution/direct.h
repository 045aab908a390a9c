// Convolution from its definition, for images whose pixels are one, three or four floats. Each channel has its own
// convolution; the last of four (alpha) is left alone.
#pragma once
#include "core/round.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// One of the two images that are convolved.
struct Operand {
  const uint8_t* first;
  int64_t step;  // from row to row, in bytes
  int64_t width, height;
  int64_t pixels() const { return width * height; }
};
// A part of the full convolution, which is as wide as both operands together, less 1, and likewise as high.
struct Part {
  int64_t x, y, width, height;
};

// A block of the result stays in registers while the kernel passes over it, a band of its rows at a time: with these
// shapes each load serves many products.
template <int channels>
struct Block {
  static constexpr int rows = channels == 3 ? 4 : 5, vectors = channels == 3 ? 3 : 2, band = channels == 3 ? 1 : 5;
  static constexpr int pixelBytes = channels * sizeof(float), columns = vectors * sizeof(F32) / pixelBytes;
  F32 sum[rows][vectors];
};

template <int channels, class F>
QIM_INLINE inline void forEachVector(F f) {
  unroll<Block<channels>::rows>(
      [&](auto i) QIM_INLINE { unroll<Block<channels>::vectors>([&](auto v) QIM_INLINE { f(i, v); }); });
}

// A vector full of one pixel of the kernel. Three channels don't fill a vector evenly: there, vector number v of a
// block begins with another channel.
template <int first>
constexpr int ofThree(int k) {
  return (first + k) % 3;
}
template <int channels, int v>
QIM_INLINE inline F32 repeated(const uint8_t* pixel) {
  if constexpr (channels == 1) return broadcast<F32>(load<float>(pixel));
  else if constexpr (channels == 4) return loadBlocks<F32>(pixel, pixel);
  else {
    const F32x4 taps = loadFirst<F32x4>(pixel, 3);
    return shuffle<ofThree<v * lanes<F32> % 3>, F32x4, lanes<F32>>(taps, taps);
  }
}

// Adds the products with `band` rows of the kernel. `src` is read downwards and to the right, and `kernel`, the last
// pixel of the band, upwards and to the left.
template <int channels, int band>
QIM_INLINE inline void addProducts(Block<channels>& block, const uint8_t* src, int64_t step, const uint8_t* kernel,
                                   int64_t kernelStep, int64_t columns) {
  using B = Block<channels>;
  constexpr int patterns = channels == 3 ? 3 : 1;
  for (; columns > 0; columns--, src += B::pixelBytes, kernel -= B::pixelBytes) {
    F32 tap[band][patterns];
    unroll<band>([&](auto i) QIM_INLINE {
      unroll<patterns>([&](auto v) QIM_INLINE { tap[i][v] = repeated<channels, v>(kernel - i * kernelStep); });
    });
#pragma GCC unroll 16
    for (int row = 0; row < B::rows + band - 1; row++)
#pragma GCC unroll 16
      for (int v = 0; v < B::vectors; v++) {
        const F32 s = load<F32>(src + row * step + v * sizeof(F32));
#pragma GCC unroll 16
        for (int i = 0; i < band; i++)
          if (row >= i && row - i < B::rows)
            block.sum[row - i][v] = mulAdd(s, tap[i][v % patterns], block.sum[row - i][v]);
      }
  }
}

// Adds the products with the whole kernel, in bands of equal height but for the last. The kernel's last pixel is
// multiplied by the first one of `src`.
template <int channels>
QIM_INLINE inline void pass(Block<channels>& block, const uint8_t* src, int64_t step, const Operand& kernel) {
  using B = Block<channels>;
  if (kernel.height <= 0) return;
  const int64_t bands = (kernel.height + B::band - 1) / B::band, most = (kernel.height + bands - 1) / bands;
  for (int64_t end = kernel.height; end > 0; end -= most, src += most * step) {
    const int64_t band = min(end, most);
    const uint8_t* const last = kernel.first + (end - 1) * kernel.step + (kernel.width - 1) * B::pixelBytes;
    unroll<B::band>([&](auto i) QIM_INLINE {
      if (band == i + 1) addProducts<channels, i + 1>(block, src, step, last, kernel.step, kernel.width);
    });
  }
}

// Stores the first `floats` floats of a vector of pixels, and never alpha.
template <int channels>
QIM_INLINE inline void put(uint8_t* to, F32 v, int64_t floats) {
  if constexpr (channels < 4) return storeFirst(to, v, floats);
  F32x4 pixel[sizeof v / 16];
  store(pixel, v);
  for (int i = 0; i < int(sizeof v / 16) && 4 * i < floats; i++) storeFirst(to + 16 * i, pixel[i], 3);
}

// Stores the part of a block that lies within `rows` and `floats`, or adds it to what `to` holds.
template <int channels>
QIM_INLINE inline void put(Block<channels>& block, uint8_t* to, int64_t step, int64_t rows, int64_t floats,
                           bool adding) {
  using B = Block<channels>;
  constexpr int n = lanes<F32>;
  if (rows >= B::rows && floats >= B::vectors * n) {
    const auto at = [&](int i, int v) { return to + i * step + v * sizeof(F32); };
    if (adding) forEachVector<channels>([&](auto i, auto v) QIM_INLINE { block.sum[i][v] += load<F32>(at(i, v)); });
    forEachVector<channels>([&](auto i, auto v) QIM_INLINE { put<channels>(at(i, v), block.sum[i][v], n); });
    return;
  }
  F32 sum[B::rows][B::vectors];  // in memory, so that the block itself stays in registers
  forEachVector<channels>([&](auto i, auto v) QIM_INLINE { sum[i][v] = block.sum[i][v]; });
  for (int64_t i = 0; i < min(rows, int64_t(B::rows)); i++, to += step)
    for (int64_t v = 0; v < B::vectors && v * n < floats; v++) {
      uint8_t* const at = to + v * sizeof(F32);
      if (adding) sum[i][v] += loadFirst<F32>(at, floats - v * n);
      put<channels>(at, sum[i][v], floats - v * n);
    }
}

// The convolution where the whole kernel lies within the source. For the first result, the kernel's last pixel is
// multiplied by the first one of `src`. Whole blocks are computed, even if only a part of the last ones is stored:
// `src` must be readable that far.
//
// `inZeros` says where the source lies if it is a copy with zeros around. Then the rows and columns of the kernel that
// meet only zeros for a whole block are left out, which pays for large kernels.
template <int channels, bool omitsZeros>
inline void convolveInside(const uint8_t* src, int64_t step, const Part& inZeros, const Operand& kernel, uint8_t* dst,
                           int64_t dstStep, int64_t width, int64_t height, bool adding) {
  using B = Block<channels>;
  for (int64_t y = 0; y < height; y += B::rows, dst += B::rows * dstStep)
    for (int64_t x = 0; x < width; x += B::columns) {
      const uint8_t* from = src + y * step + x * B::pixelBytes;
      Operand taps = kernel;
      if constexpr (omitsZeros) {
        const int64_t left = max(inZeros.x - x - (B::columns - 1), int64_t(0));
        const int64_t top = max(inZeros.y - y - (B::rows - 1), int64_t(0));
        const int64_t right = min(inZeros.x + inZeros.width - x, kernel.width);
        const int64_t bottom = min(inZeros.y + inZeros.height - y, kernel.height);
        from += top * step + left * B::pixelBytes;
        taps = {kernel.first + (kernel.height - bottom) * kernel.step + (kernel.width - right) * B::pixelBytes,
                kernel.step, right - left, bottom - top};
      }
      B block;
      forEachVector<channels>([&](auto i, auto v) QIM_INLINE { block.sum[i][v] = F32{}; });
      pass(block, from, step, taps);
      put(block, dst + x * B::pixelBytes, dstStep, height - y, (width - x) * channels, adding);
    }
}

// Copies a window of the source to rows of whole vectors, with zeros where it reaches beyond an edge.
template <int channels>
inline void copyWindow(const Operand& source, Part window, uint8_t* dst, int64_t step) {
  constexpr int64_t pixel = Block<channels>::pixelBytes, n = lanes<F32>;
  const int64_t begin = max(window.x, int64_t(0)), end = min(window.x + window.width, source.width);
  const int64_t floats = (end - begin) * channels;
  for (int64_t y = window.y; y < window.y + window.height; y++, dst += step) {
    for (int64_t i = 0; i < step; i += sizeof(F32)) store(dst + i, F32{});
    if (floats <= 0 || y < 0 || y >= source.height) continue;
    const uint8_t* const from = source.first + y * source.step + begin * pixel;
    uint8_t* const to = dst + (begin - window.x) * pixel;
    if (floats < n) storeFirst(to, loadFirst<F32>(from, floats), floats);
    else forEachPiece<n>(floats, [&](int64_t i) { store(to + 4 * i, load<F32>(from + 4 * i)); });
  }
}

// A part of the result that needs pixels beyond the source's edges: it is computed from copies of the source with zeros
// around. Copies of 16 KiB stay in the first cache. They hold what 24 rows and columns of the kernel need, so larger
// kernels are taken in pieces.
constexpr int64_t mostTaps = 24, windowBytes = 16 << 10;
template <int channels>
inline void convolveAtEdge(const Operand& source, const Operand& kernel, Part part, uint8_t* dst, int64_t dstStep,
                           bool adding) {
  using B = Block<channels>;
  uint8_t window[windowBytes];
  for (int64_t bottom = kernel.height; bottom > 0; bottom -= mostTaps)
    for (int64_t right = kernel.width; right > 0; right -= mostTaps) {
      const int64_t rows = min(bottom, mostTaps), columns = min(right, mostTaps);
      const Operand piece = {kernel.first + (bottom - rows) * kernel.step + (right - columns) * B::pixelBytes,
                             kernel.step, columns, rows};
      // The window has room for all rows of a block if none has more pixels than this.
      const int64_t longest = windowBytes / (B::rows + rows - 1) / sizeof(F32) * sizeof(F32) / B::pixelBytes;
      const int64_t width = min(roundUp(part.width, B::columns), (longest - columns + 1) / B::columns * B::columns);
      const int64_t step = roundUp((width + columns - 1) * B::pixelBytes, sizeof(F32));
      const int64_t height = (windowBytes / step - rows + 1) / B::rows * B::rows;
      for (int64_t y = 0; y < part.height; y += height)
        for (int64_t x = 0; x < part.width; x += width) {
          const int64_t across = min(part.width - x, width), down = min(part.height - y, height);
          const Part copied = {part.x + x - (right - 1), part.y + y - (bottom - 1), width + columns - 1,
                               roundUp(down, B::rows) + rows - 1};
          const Part inCopy = {-copied.x, -copied.y, source.width, source.height};
          copyWindow<channels>(source, copied, window, step);
          const auto convolve = rows * columns > 64 ? convolveInside<channels, true> : convolveInside<channels, false>;
          convolve(window, step, inCopy, piece, dst + y * dstStep + x * B::pixelBytes, dstStep, across, down, adding);
        }
      adding = true;
    }
}

// Stores a part of the full convolution, or adds it to what dst holds.
template <int channels>
inline void convolve(const Operand& source, const Operand& kernel, Part part, uint8_t* dst, int64_t dstStep,
                     bool adding) {
  using B = Block<channels>;
  if (source.width <= 0 || source.height <= 0 || kernel.height <= 0) return;
  const auto atEdge = [&](int64_t x, int64_t y, int64_t width, int64_t height) {
    if (width > 0 && height > 0)
      convolveAtEdge<channels>(source, kernel, {part.x + x, part.y + y, width, height},
                               dst + y * dstStep + x * B::pixelBytes, dstStep, adding);
  };
  const int64_t left = max(kernel.width - 1 - part.x, int64_t(0)), top = max(kernel.height - 1 - part.y, int64_t(0));
  const uint8_t* const inner = source.first + (part.y + top - (kernel.height - 1)) * source.step +
                               (part.x + left - (kernel.width - 1)) * B::pixelBytes;
  const int64_t columnsInside = min(source.width - part.x, part.width) - left;
  // Blocks have several rows. A single row fills them in pieces that lie side by side and count as rows.
  if (part.height == 1 && kernel.height == 1) {
    const int64_t piece = columnsInside / (B::rows * B::columns) * B::columns;
    if (piece > 0) {
      const int64_t step = piece * B::pixelBytes, right = left + B::rows * piece;
      atEdge(0, 0, left, 1);
      convolve<channels>({inner, step, piece + kernel.width - 1, B::rows}, kernel,
                         {kernel.width - 1, 0, piece, B::rows}, dst + left * B::pixelBytes, step, adding);
      return atEdge(right, 0, part.width - right, 1);
    }
  }
  // The inner part, in whole blocks, needs only pixels of the source. Around it lie the parts at the edges.
  const int64_t width = columnsInside / B::columns * B::columns;
  const int64_t height = (min(source.height - part.y, part.height) - top) / B::rows * B::rows;
  const int64_t right = left + width, bottom = top + height;
  const bool fitsWindow = (part.width + kernel.width) * (part.height + kernel.height) <= windowBytes / B::pixelBytes;
  if (width <= 0 || height <= 0 || fitsWindow) return atEdge(0, 0, part.width, part.height);
  atEdge(0, 0, part.width, top);
  atEdge(0, top, left, height);
  convolveInside<channels, false>(inner, source.step, {}, kernel, dst + top * dstStep + left * B::pixelBytes, dstStep,
                                  width, height, adding);
  atEdge(right, top, part.width - right, height);
  atEdge(0, bottom, part.width, part.height - bottom);
}

// Convolutions of several channels are made of the functions below. Their steps count floats, not bytes.

inline const uint8_t* bytes(const float* pixels) { return reinterpret_cast<const uint8_t*>(pixels); }

// Adds the convolution of a row with a row of a kernel. Returns 0, with nothing done, for sources of fewer than four
// pixels and for three-channel rows that lie between the addresses of floats; else 1.
template <int channels>
inline int64_t convolveRow(const float* src, int32_t width, const float* kernel, int32_t kernelWidth, float* dst) {
  if (kernelWidth == 0) return 1;
  if (width < 4 || (channels == 3 && uintptr_t(dst) % sizeof(float))) return 0;
  convolve<channels>({bytes(src), 0, width, 1}, {bytes(kernel), 0, kernelWidth, 1},
                     {0, 0, int64_t(width) + kernelWidth - 1, 1}, reinterpret_cast<uint8_t*>(dst), 0, true);
  return 1;
}
inline int64_t convFullDirect_32f_C3(const float* srcRow, int32_t srcWidth, const float* kernelRow, int32_t kernelWidth,
                                     float* dstRow) {
  return convolveRow<3>(srcRow, srcWidth, kernelRow, kernelWidth, dstRow);
}
inline int64_t convFullDirect_32f_AC4(const float* srcRow, int32_t srcWidth, const float* kernelRow,
                                      int32_t kernelWidth, float* dstRow) {
  return convolveRow<4>(srcRow, srcWidth, kernelRow, kernelWidth, dstRow);
}

// The convolution with some columns of a kernel, where they lie within the source: that is larger than the destination
// by columns - 1 and rows - 1. `kernel` points to the last pixel of these columns in the last row. The result is stored
// if `first` is set, else added.
template <int channels>
inline void gatherRows(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize dstSize,
                       const float* kernel, int32_t kernelStep, int64_t columns, int64_t rows, bool first) {
  constexpr int64_t n = sizeof(float);
  const uint8_t* const topLeft = bytes(kernel) - (rows - 1) * kernelStep * n - (columns - 1) * channels * n;
  convolve<channels>({bytes(src), srcStep * n, dstSize.width + columns - 1, dstSize.height + rows - 1},
                     {topLeft, kernelStep * n, columns, rows}, {columns - 1, rows - 1, dstSize.width, dstSize.height},
                     reinterpret_cast<uint8_t*>(dst), dstStep * n, !first);
}
template <int columns>
inline void convFullRowsGather_32f_C3(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize dstSize,
                                      const float* kernel, int32_t kernelStep, ImageSize kernelSize, int32_t first) {
  gatherRows<3>(src, srcStep, dst, dstStep, dstSize, kernel, kernelStep, columns, kernelSize.height, first != 0);
}
template <int columns>
inline void convFullRowsGather_32f_AC4(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                       ImageSize dstSize, const float* kernel, int32_t kernelStep, ImageSize kernelSize,
                                       int32_t first) {
  gatherRows<4>(src, srcStep, dst, dstStep, dstSize, kernel, kernelStep, columns, kernelSize.height, first != 0);
}

// Adds the full convolution with some columns of a kernel. If `first` is set, the first `rows` rows of the result are
// stored instead: they still hold nothing.
template <int channels>
inline void scatterRows(const float* src, int32_t srcStep, ImageSize srcSize, const float* kernel, int32_t kernelStep,
                        int64_t columns, int64_t rows, float* dst, int32_t dstStep, bool first) {
  constexpr int64_t n = sizeof(float);
  const Operand source = {bytes(src), srcStep * n, srcSize.width, srcSize.height};
  const int64_t width = srcSize.width + columns - 1, stored = first ? rows : 0;
  uint8_t* const to = reinterpret_cast<uint8_t*>(dst);
  convolve<channels>(source, {bytes(kernel), kernelStep * n, columns, rows}, {0, 0, width, stored}, to, dstStep * n,
                     false);
  convolve<channels>(source, {bytes(kernel), kernelStep * n, columns, rows},
                     {0, stored, width, srcSize.height + rows - 1 - stored}, to + stored * dstStep * n, dstStep * n,
                     true);
}
template <int columns>
inline void convFullScatter_32f_C3(const float* src, int32_t srcStep, ImageSize srcSize, const float* kernel,
                                   int32_t kernelStep, ImageSize kernelSize, float* dst, int32_t dstStep,
                                   int32_t first) {
  scatterRows<3>(src, srcStep, srcSize, kernel, kernelStep, columns, kernelSize.height, dst, dstStep, first != 0);
}
template <int columns>
inline void convFullScatter_32f_AC4(const float* src, int32_t srcStep, ImageSize srcSize, const float* kernel,
                                    int32_t kernelStep, ImageSize kernelSize, float* dst, int32_t dstStep,
                                    int32_t first) {
  scatterRows<4>(src, srcStep, srcSize, kernel, kernelStep, columns, kernelSize.height, dst, dstStep, first != 0);
}

}  // namespace qim::QIM_CLASS
