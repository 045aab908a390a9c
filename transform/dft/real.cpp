#include "transform/dft/real.h"

#include "signal/each.h"
#include "transform/dft/pass.h"

namespace qim::QIM_CLASS {

template <class V>
using Numbers = Vector<double, lanes<V> / 2>;  // the same vector, with a complex number in each lane

// A vector of complex numbers in falling order, of which `last` points to the first: it lies last in memory.
template <class V>
QIM_INLINE static inline V loadBackwards(const float* last) {
  return (V)reverse(load<Numbers<V>>(last + 2 - lanes<V>));
}
template <class V>
QIM_INLINE static inline void storeBackwards(float* last, V v) {
  store(last + 2 - lanes<V>, reverse((Numbers<V>)v));
}

void RealTransform::layOut(BlockLayout& layout) {
  if (isShort()) return;
  complex.layOut(layout);
  if (!halvesWidth()) return;
  const int64_t count = width / 4, together = count < complexLanes ? 2 : complexLanes,
                pieces = (count + together - 1) / together;
  float* to = layout.take<float>(pieces * 4 * together);
  angles = to;
  if (layout.counts()) return;
  for (int64_t i = 0; i < pieces; i++, to += 4 * together)
    for (int64_t l = 0; l < together; l++) {
      const int64_t k = 1 + l + min(i * together, count - together);
      storeMultiples(to + 2 * l, int(2 * together), 2, 2 * M_PI * (double(k) / double(width) + 0.25));
    }
}

// Copies a few complex numbers.
QIM_INLINE static inline void copyFew(const float* src, float* dst, int64_t count) {
  if (count == 1) return store(dst, load<double>(src));
  forEachPiece<2>(count, [=](int64_t i) QIM_INLINE { store(dst + 2 * i, load<F32x4>(src + 2 * i)); });
}

// Transforms real numbers as complex ones, and packs the result. The inverse unpacks only half of the spectrum, without
// the conjugates that make up the other half: that halves the real parts of the result, and leaves imaginary ones.
template <bool inverse>
void RealTransform::asComplex(const float* src, float* dst, float* work) const {
  const int64_t width = this->width, height = this->height;  // Members would be loaded again after every store.
  float* const more = work + complexFloats();
  if constexpr (inverse) {
    memset(work, 0, size_t(size()) * 8);
  } else {
    interleave(src, nullptr, work, size());
    complex.line<false>(work, work, more);
  }
  // Numbers 1 to (width - 1) / 2 of a row lie in the packed row as they are.
  for (int64_t y = 0; y < height; y++) {
    float* const numbers = work + 2 * (y * width + 1);
    if constexpr (inverse) copyFew(src + y * width + 1, numbers, (width - 1) / 2);
    else copyFew(numbers, dst + y * width + 1, (width - 1) / 2);
  }
  // Those of the first column, and of the last column of an even width, stand upright: both parts of a number lie one
  // below the other. Real numbers are their own conjugates, so the inverse takes half of them.
  const auto copyPart = [=](float& part, int64_t packed, bool isReal) QIM_INLINE {
    if constexpr (inverse) part = (isReal ? 0.5f : 1) * load<float>(src + packed);
    else store(dst + packed, part);
  };
  const auto copyUpright = [=](float* number, int64_t packed) QIM_INLINE {
    copyPart(number[0], packed, true);
    for (int64_t y = 1; y < height; y += 2) {
      const bool isReal = y + 1 == height;
      number += 2 * width;
      copyPart(number[0], packed + y * width, isReal);
      if (!isReal) copyPart(number[1], packed + (y + 1) * width, false);
    }
  };
  copyUpright(work, 0);
  if (width % 2 == 0) copyUpright(work + width, width - 1);
  if constexpr (inverse) {
    complex.line<true>(work, work, more);
    separate(work, dst, nullptr, size());
    forEach(dst, dst, size(), [](F32 x) QIM_INLINE { return x + x; });
  }
}

// Transforms real numbers as n = width / 2 complex ones a row (see exchangePair). In an image, number k of row y
// belongs together with number n - k of row height - y.
template <bool inverse>
void RealTransform::withHalfWidth(const float* src, float* dst, float* work) const {
  const int64_t n = width / 2, last = width - 1;
  float* const more = work + complexFloats();
  const float* from = work;
  float* to = dst - 1;  // Number k of a packed row begins at float 2 * k - 1.
  if constexpr (inverse) from = src - 1, to = work;
  else complex.line<false>(src, work, more);
  const auto exchangeRows = [=](auto zero) QIM_INLINE {
    using V = decltype(zero);
    for (int64_t y = 0; y < height; y++) {
      const int64_t row = y * width, mirrored = (y ? height - y : 0) * width;
      const float* angle = angles;
      forEachPiece<lanes<V> / 2>(n / 2, [&](int64_t i) QIM_INLINE {
        const int64_t k = row + 2 * (i + 1), partner = mirrored + 2 * (n - i - 1);
        V a = load<V>(from + k), b = loadBackwards<V>(from + partner);
        exchangePair<inverse>(a, b, load<V>(angle), load<V>(angle + lanes<V>));
        store(to + k, a);
        storeBackwards(to + partner, b);
        angle += 2 * lanes<V>;
      });
    }
  };
  if (n / 2 >= complexLanes) exchangeRows(F32{});
  else exchangeRows(F32x4{});
  // Numbers 0 and n of all rows stand upright in the first and the last column. Those of row 0 and, for an even height,
  // of the middle row are real; all others take two rows, and their conjugates none.
  for (int64_t y = 0; 2 * y <= height; y++) {
    float *const number = work + y * width, *const mirrored = work + (height - y) * width;
    const int64_t re = y ? (2 * y - 1) * width : 0, im = re + width;
    if (y == 0 || 2 * y == height) {
      const float a = load<float>(inverse ? src + re : number), b = load<float>(inverse ? src + re + last : number + 1);
      store(inverse ? number : dst + re, a + b);
      store(inverse ? number + 1 : dst + re + last, a - b);
      continue;
    }
    F32x4 a = loadHalf<F32x4>(number), b = loadHalf<F32x4>(mirrored);
    if constexpr (inverse) {
      a = F32x4{load<float>(src + re), load<float>(src + im)};
      b = F32x4{load<float>(src + re + last), -load<float>(src + im + last)};
    }
    exchangePair<inverse>(a, b, F32x4{}, alternate<F32x4>(-1));
    if constexpr (inverse) {
      storeHalf(number, a);
      storeHalf(mirrored, b);
    } else {
      store(dst + re, a[0]);
      store(dst + im, a[1]);
      store(dst + re + last, b[0]);
      store(dst + im + last, -b[1]);
    }
  }
  if constexpr (inverse) complex.line<true>(work, dst, more);
}

// Transforms one line as the real parts and the other as the imaginary parts of complex numbers.
template <bool inverse>
void RealTransform::linePair(const float* a, const float* b, float* toA, float* toB, float* work) const {
  float* const more = work + complexFloats();
  if constexpr (inverse) {
    work[0] = load<float>(a);
    work[1] = load<float>(b);
    forEachPiece<complexLanes>(width / 2, [&](int64_t i) QIM_INLINE {
      const int64_t k = 2 * (i + 1);
      const F32 x = load<F32>(a + k - 1), y = exchangeParts(load<F32>(b + k - 1));
      store(work + k, subAdd(x, y));
      storeBackwards(work + 2 * width - k, subAdd(x, -y) * alternate<F32>(-1));
    });
    complex.line<true>(work, work, more);
    return separate(work, toA, toB, width);
  }
  interleave(a, b, work, width);
  complex.line<false>(work, work, more);
  forEachPiece<complexLanes>(width / 2, [&](int64_t i) QIM_INLINE {
    const int64_t k = 2 * (i + 1);
    const F32 z = load<F32>(work + k), w = loadBackwards<F32>(work + 2 * width - k);
    store(toA + k - 1, subAdd(z, -w) * 0.5f);
    store(toB + k - 1, exchangeParts(subAdd(z, w)) * alternate<F32>(-0.5f));
  });
  store(toA, work[0]);
  store(toB, work[1]);
}

template void RealTransform::asComplex<false>(const float*, float*, float*) const;
template void RealTransform::asComplex<true>(const float*, float*, float*) const;
template void RealTransform::withHalfWidth<false>(const float*, float*, float*) const;
template void RealTransform::withHalfWidth<true>(const float*, float*, float*) const;
template void RealTransform::linePair<false>(const float*, const float*, float*, float*, float*) const;
template void RealTransform::linePair<true>(const float*, const float*, float*, float*, float*) const;

}  // namespace qim::QIM_CLASS
