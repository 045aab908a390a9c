// Spatial moments of images, up to the third order.
#include "core/memory.h"
#include "signal/sum.h"

struct MomentState {
  int32_t tag;             // momentTag, or 0 once the state is released
  int32_t hint;            // nothing depends on it
  int32_t channels;        // -1 before the first image
  double moment[3][4][4];  // of each channel: [n][m] is the sum of x^m y^n times the pixel, where m + n <= 3
};

namespace qim::QIM_CLASS {

constexpr int32_t momentTag = 33, orders = 4;
using Moments = F64[orders][orders];
constexpr int rowsAtOnce = level >= AVX2 ? 3 : 2;  // the sums of more rows don't fit into the registers

// Adds the moments of a few rows, beginning with row y, and asks for the same number of rows below them. The rows share
// the powers of x. Each lane has moments of its own, which the caller adds up in the end.
template <int rows>
static void addRows(const uint8_t* src, ptrdiff_t step, int64_t width, int64_t y, Moments& moments) {
  F64 row[rows][orders] = {}, x;
  for (int k = 0; k < lanes<F64>; k++) x[k] = k;
  const auto add = [&](auto pixelsAt) QIM_INLINE {
    const F64 x2 = x * x, x3 = x2 * x;
    unroll<rows>([&](auto r) QIM_INLINE {
      const F64 v = pixelsAt(r * step);
      row[r][0] += v;
      row[r][1] = mulAdd(v, x, row[r][1]);
      row[r][2] = mulAdd(v, x2, row[r][2]);
      row[r][3] = mulAdd(v, x3, row[r][3]);
    });
    x += lanes<F64>;
  };
  for (; width >= lanes<F64>; width -= lanes<F64>, src += 4 * lanes<F64>)
    add([=](ptrdiff_t offset) QIM_INLINE {
      __builtin_prefetch(src + offset + rows * step);
      return loadAs<F64, float>(src + offset);
    });
  if (width) add([=](ptrdiff_t offset) QIM_INLINE { return loadFirstAs<F64, float>(src + offset, width); });

  for (int r = 0; r < rows; r++)
    for (int n = 0; n < orders; n++)
      for (int m = 0; m + n < orders; m++) {
        moments[n][m] += row[r][m];
        row[r][m] *= double(y + r);  // for the next power of y
      }
}

StatusCode qimiMomentInitAlloc_64f(MomentState** state, QimsHint hint) {
  if (!state) return qimStsNullPtrErr;
  const auto created = static_cast<MomentState*>(alignedMalloc(sizeof(MomentState)));
  if (!created) return qimStsMemAllocErr;
  created->tag = momentTag;
  created->hint = hint;
  created->channels = -1;
  *state = created;
  return qimStsNoErr;
}

StatusCode qimiMomentFree_64f(MomentState* state) {
  if (!state) return qimStsNullPtrErr;
  if (state->tag != momentTag) return qimStsContextMatchErr;
  state->tag = 0;
  alignedFree(state);
  return qimStsNoErr;
}

StatusCode qimiMoments64f_32f_C1R(const float* src, int32_t srcStep, ImageSize size, MomentState* state) {
  if (!src || !state) return qimStsNullPtrErr;
  if (state->tag != momentTag) return qimStsContextMatchErr;
  if (srcStep <= 0) return qimStsStepErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (srcStep < int64_t(size.width) * 4) return qimStsStrideErr;

  Moments moments = {};
  const auto pixels = reinterpret_cast<const uint8_t*>(src);
  int64_t y = 0;
  for (; y + rowsAtOnce <= size.height; y += rowsAtOnce)
    addRows<rowsAtOnce>(pixels + y * srcStep, srcStep, size.width, y, moments);
  for (; y < size.height; y++) addRows<1>(pixels + y * srcStep, srcStep, size.width, y, moments);

  state->channels = 1;
  memset(state->moment, 0, sizeof state->moment);
  for (int n = 0; n < orders; n++)
    for (int m = 0; m + n < orders; m++) state->moment[0][n][m] = total(sumAcross(moments[n][m]));
  return qimStsNoErr;
}

StatusCode qimiGetSpatialMoment_64f(const MomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                    ImagePoint offset, double* value) {
  if (!state || !value) return qimStsNullPtrErr;
  if (state->tag != momentTag) return qimStsContextMatchErr;
  if (mOrd < 0 || nOrd < 0 || int64_t(mOrd) + nOrd >= orders) return qimStsSizeErr;
  if (channel < 0 || channel >= state->channels) return qimStsChannelErr;

  // (x + x0)^m (y + y0)^n by the binomial theorem, and the powers of x0 and y0 by Horner's rule.
  constexpr int binomial[orders][orders] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
  double moment = 0;
  for (int m = 0; m <= mOrd; m++) {
    double ofRows = 0;  // the sum of x^m (y + y0)^nOrd times the pixel
    for (int n = 0; n <= nOrd; n++) ofRows = ofRows * offset.y + binomial[nOrd][n] * state->moment[channel][n][m];
    moment = moment * offset.x + binomial[mOrd][m] * ofRows;
  }
  store(value, moment);
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
