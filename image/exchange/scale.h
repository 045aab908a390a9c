// Rows of samples scaled to bytes: the least value of the sample's type becomes 0, the greatest 255.
#pragma once
#include "image/exchange/channels.h"
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Signed samples as unsigned ones: they are moved up by half their range.
template <class V>
inline auto toUnsigned(V v) {
  using T = std::make_unsigned_t<Element<V>>;
  constexpr T lift = std::is_signed_v<Element<V>> ? T(1) << (8 * sizeof(T) - 1) : 0;
  return Vector<T, lanes<V>>(v) ^ lift;
}

// The conversions, each of one vector of samples. A sample of 16 bits is divided by 257 = 65535 / 255, one of 32 bits
// by 0x1010101. That is nearly the same as to take a 256th part of the sample away and keep its upper byte.
//
// Fast: of the 65,536 samples of 16 bits, 128 that lie just below the middle between two bytes are rounded up.
template <class SampleType>
struct ScaleFast {
  using Sample = SampleType;
  template <class V>
  auto operator()(V samples) const {
    constexpr int shift = 8 * sizeof(Sample) - 8;
    constexpr std::make_unsigned_t<Sample> half = 1 << (shift - 1);
    const auto v = toUnsigned(samples);
    return (v - (v >> 8) + half) >> shift;
  }
};

// Accurate: every sample is rounded to nearest, however the host has set the processor to round.
template <class SampleType>
struct ScaleAccurate {
  using Sample = SampleType;
  template <class V>
  auto operator()(V samples) const {
    using T = std::make_unsigned_t<Sample>;
    constexpr int shift = 8 * sizeof(T) - 8;
    constexpr T half = T(-1) / 255 / 2;
    const auto v = toUnsigned(samples);
    const auto part = ((v >> 1) + T(half / 2)) >> 7;  // (v + half) >> 8, but that sum may need another bit
    return (v + half - part) >> shift;
  }
};

// Floats between two bounds; the host sets how they are rounded. A NaN counts as the upper bound.
struct ScaleRange32f {
  using Sample = float;
  float lower, upper, addend, factor;
  template <class V>
  auto operator()(V samples) const {
    return roundToInt(max(min(samples, broadcast<V>(upper)), broadcast<V>(lower)) * factor + addend);
  }
};

// A vector of bytes, from as many samples, or from the first `count`.
template <class Scale>
QIM_INLINE inline U8 scaleBlock(const uint8_t* src, const Scale& scale, int64_t count = lanes<U8>) {
  using V = Vector<typename Scale::Sample, integerBytes / sizeof(typename Scale::Sample)>;
  const auto part = [&](int64_t i) QIM_INLINE {
    return scale(loadFirst<V>(src + i * integerBytes, max(count - i * lanes<V>, int64_t(0))));
  };
  if constexpr (sizeof(typename Scale::Sample) == 2) return clampToU8((S16)part(0), (S16)part(1));
  else return clampToU8((S32)part(0), (S32)part(1), (S32)part(2), (S32)part(3));
}

// Scales a run of samples, also in place. A streamed run fetches its source `ahead` bytes before it is read, and the
// caller ends with a fence().
template <class Scale>
inline void scaleRow(const uint8_t* src, uint8_t* dst, int64_t count, const Scale& scale, bool streaming,
                     ptrdiff_t ahead = 0) {
  constexpr int64_t sampleBytes = sizeof(typename Scale::Sample);
  if (count < lanes<U8>) return storeFirst(dst, scaleBlock(src, scale, count), count);
  writeRun(dst, count, streaming, [=](int64_t i) {
    const uint8_t* const from = src + i * sampleBytes;
    if (streaming) __builtin_prefetch(from + ahead);
    return scaleBlock(from, scale);
  });
}

// Scales pixels of four samples, and leaves the destination's alpha untouched: another thread may be filling it.
template <class Scale>
inline void scaleRowAC4(const uint8_t* src, uint8_t* dst, int64_t width, const Scale& scale) {
  constexpr int64_t pieceLength = 128;
  uint8_t scaled[4 * pieceLength];
  for (int64_t x = 0; x < width; x += pieceLength) {
    const int64_t count = min(pieceLength, width - x);
    scaleRow(src + 4 * x * int64_t(sizeof(typename Scale::Sample)), scaled, 4 * count, scale, false);
    copyChannels<uint8_t, 3, 4, 4>(scaled, dst + 4 * x, count);  // clang 14 doesn't link copyRowAC4 from here
  }
}

}  // namespace qim::QIM_CLASS
