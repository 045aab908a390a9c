/*
 * Times the sum of a vector of floats, by hint, and a threshold applied in place. Lengths arrive
 * as images of one row, so the width is the number of elements.
 */
#include "bench/frame.h"

static const std::vector<int32_t> lengths = {1000, 640 * 480, 8000 * 8000};

template <QimsHint hint>
static void sum(const Pictures& p) {
  float sum;
  qimsSum_32f(reinterpret_cast<const float*>(p.src), p.size.width, &sum, hint);
}

static void threshold(const Pictures& p) {
  qimsThreshold_32f_I(reinterpret_cast<float*>(p.dst), p.size.width, 0.5f, relationLess);
}

static const Timing timings[] = {
    {"Sum_32f", 4, lengths, sum<preferSpeed>, nullptr},
    {"Sum_32f, accurate", 4, lengths, sum<preferAccuracy>, nullptr},
    {"Threshold_32f_I", 4, lengths, threshold, nullptr},
};
