// Spatial moments of images, up to the third order.
#include "core/memory.h"
#include "signal/sum.h"

struct MomentState {
  int32_t tag;
  int32_t hint;            // kept, but nothing depends on it
  int32_t channels;        // -1 before the first image
  double moment[3][4][4];  // of each channel: [n][m] is the sum of x^m y^n times the pixel, where m + n <= 3
};

namespace qim::QIM_CLASS {

constexpr int32_t momentTag = 33, orders = 4;
using Moments = F64[orders][orders];

// Adds the moments of some rows, which share the powers of x. The lanes are summed up in the end.
template <int rows>
static void addRows(const float* src, ptrdiff_t step, int64_t width, int64_t y, Moments& moments) {
  constexpr int64_t n = lanes<F64>;
  F64 row[rows][orders] = {}, x;
  for (int k = 0; k < n; k++) x[k] = k;
  const auto add = [&](auto pixels) {
    const F64 x2 = x * x, x3 = x2 * x;
    unroll<rows>([&](auto r) {
      const F64 v = pixels(reinterpret_cast<const uint8_t*>(src) + r * step);
      row[r][0] += v;
      row[r][1] = mulAdd(v, x, row[r][1]);
      row[r][2] = mulAdd(v, x2, row[r][2]);
      row[r][3] = mulAdd(v, x3, row[r][3]);
    });
    x += double(n);
  };
  int64_t i = 0;
  for (; i + n <= width; i += n) add([=](const uint8_t* p) { return loadAs<F64, float>(p + 4 * i); });
  if (i < width) add([=](const uint8_t* p) { return loadFirstAs<F64, float>(p + 4 * i, width - i); });
  for (int r = 0; r < rows; r++)
    for (int ny = 0; ny < orders; ny++)
      for (int m = 0; m + ny < orders; m++) {
        moments[ny][m] += row[r][m];
        row[r][m] *= double(y + r);
      }
}

}  // namespace qim::QIM_CLASS

using namespace qim::QIM_CLASS;

extern "C" {

StatusCode QIM_BODY(qimiMomentInitAlloc_64f)(MomentState** state, QimsHint hint) {
  if (!state) return qimStsNullPtrErr;
  const auto created = static_cast<MomentState*>(qim::alignedMalloc(sizeof(MomentState)));
  if (!created) return qimStsMemAllocErr;
  created->tag = momentTag;
  created->hint = hint;
  created->channels = -1;
  *state = created;
  return qimStsNoErr;
}

StatusCode QIM_BODY(qimiMomentFree_64f)(MomentState* state) {
  if (!state) return qimStsNullPtrErr;
  if (state->tag != momentTag) return qimStsContextMatchErr;
  qim::alignedFree(state);
  return qimStsNoErr;
}

StatusCode QIM_BODY(qimiMoments64f_32f_C1R)(const float* src, int32_t srcStep, ImageSize size, MomentState* state) {
  if (!src || !state) return qimStsNullPtrErr;
  if (state->tag != momentTag) return qimStsContextMatchErr;
  if (srcStep <= 0) return qimStsStepErr;
  if (size.width <= 0 || size.height <= 0) return qimStsSizeErr;
  if (srcStep < int64_t(size.width) * 4) return qimStsStrideErr;

  Moments moments = {};
  const auto row = [=](int64_t y) {
    return reinterpret_cast<const float*>(reinterpret_cast<const uint8_t*>(src) + y * srcStep);
  };
  int64_t y = 0;
  for (; y + 2 <= size.height; y += 2) addRows<2>(row(y), srcStep, size.width, y, moments);
  if (y < size.height) addRows<1>(row(y), srcStep, size.width, y, moments);

  state->channels = 1;
  memset(state->moment, 0, sizeof state->moment);
  for (int n = 0; n < orders; n++)
    for (int m = 0; m + n < orders; m++) state->moment[0][n][m] = total(sumAcross(moments[n][m]));
  return qimStsNoErr;
}

StatusCode QIM_BODY(qimiGetSpatialMoment_64f)(const MomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                              ImagePoint offset, double* value) {
  if (!state || !value) return qimStsNullPtrErr;
  if (state->tag != momentTag) return qimStsContextMatchErr;
  if (mOrd < 0 || nOrd < 0 || int64_t(mOrd) + nOrd >= orders) return qimStsSizeErr;
  if (channel < 0 || channel >= state->channels) return qimStsChannelErr;

  // (x + x0)^m (y + y0)^n by the binomial theorem, and the powers of x0 and y0 by Horner's rule.
  constexpr int binomial[orders][orders] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
  double moment = 0;
  for (int m = 0; m <= mOrd; m++) {
    double ofPower = 0;
    for (int n = 0; n <= nOrd; n++) ofPower = ofPower * offset.y + binomial[nOrd][n] * state->moment[channel][n][m];
    moment = moment * offset.x + binomial[mOrd][m] * ofPower;
  }
  store(value, moment);
  return qimStsNoErr;
}
}
