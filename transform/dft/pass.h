// The passes along a line. plan.h tells how a transform is made of them.
#pragma once
#include "transform/dft/kernels.h"
#include "transform/dft/short.h"

namespace qim::QIM_CLASS {

// The transform of `radix` numbers: a constant up to 16, or a prime above.
template <bool inverse, int radix, class In, class Out>
QIM_INLINE inline void dftOf(Index<radix>, const float*, In in, Out out) {
  dft<radix, inverse>(in, out);
}
template <bool inverse, class In, class Out>
QIM_INLINE inline void dftOf(int radix, const float* roots, In in, Out out) {
  dftOfPrime<inverse, mostRadix>(radix, roots, in, out);
}

// Stores the first `count` complex numbers of a vector.
template <int count, class V>
QIM_INLINE inline void storeSome(float* to, V v) {
  if constexpr (2 * count >= lanes<V>) store(to, v);
  else if constexpr (lanes<V> == 4) storeHalf(to, v);
  else {
    if constexpr (count >= 2) storeHalf(to, v);
    if constexpr (count % 2) storeHalf(to + 2 * (count - 1), count == 1 ? lowHalf(v) : highHalf(v));
  }
}

// The first pass (see FirstPass), with as many columns at a time as V holds complex numbers. All of them are transposed
// in registers, so that each row is stored in whole vectors. `apart` is pass.apart, in lines of a fixed length a
// constant.
template <int radix, bool inverse, class V>
QIM_INLINE inline void firstPass(const float* src, float* dst, int64_t apart, const FirstPass& pass) {
  using Numbers = Vector<double, lanes<V> / 2>;
  constexpr int count = lanes<Numbers>, blocks = (radix + count - 1) / count;
  for (const int32_t* column = pass.order; column < pass.end; column++) {
    Numbers row[blocks][count] = {};
    const float* const from = src + 2 * int64_t(*column);
    const int32_t* const place = pass.place + *column;
    dft<radix, inverse>([&](int i) QIM_INLINE { return load<V>(from + 2 * apart * i); },
                        [&](int j, V x) QIM_INLINE { row[j / count][j % count] = (Numbers)x; });
    unroll<blocks>([&](auto b) QIM_INLINE { transpose(row[b]); });
    unroll<count>([&](auto l) QIM_INLINE {
      float* const to = dst + 2 * int64_t(place[l]);
      unroll<blocks>([&](auto b) QIM_INLINE { storeSome<radix - b * count>(to + 2 * b * count, (V)row[b][l]); });
    });
  }
}

// The same for prime radices above 16, with 1, 2 or as many columns at a time as a vector holds.
template <int count, bool inverse>
QIM_INLINE inline void firstPassOfPrime(const float* src, float* dst, const FirstPass& pass) {
  using V = std::conditional_t<count <= 2, F32x4, F32>;
  for (const int32_t* column = pass.order; column < pass.end; column++) {
    const float* const from = src + 2 * int64_t(*column);
    const int32_t* const place = pass.place + *column;
    dftOfPrime<inverse, mostFirstRadix>(
        pass.radix, pass.roots,
        [&](int i) QIM_INLINE {
          const float* const number = from + 2 * pass.apart * i;
          if constexpr (count == 1) return loadHalf<V>(number);
          else return load<V>(number);
        },
        [&](int j, V x) QIM_INLINE {
          unroll<count>([&](auto l) QIM_INLINE {
            store(dst + 2 * (int64_t(place[l]) + j), ((Vector<double, lanes<V> / 2>)x)[l.value]);
          });
        });
  }
}

// Complex numbers a turned by their angles: backwards, and for the inverse forwards. c and s are kept as storeMultiples
// writes them, c c … and s -s ….
template <bool inverse, class V>
QIM_INLINE inline V turned(V a, V c, V s) {
  asm("" : "+x"(a));  // a stays in a register. Else it is loaded for each use, and loads limit these passes.
  return inverse ? mulSubFrom(exchangeParts(a), s, a * c) : mulAdd(exchangeParts(a), s, a * c);
}

// A line of 2 n real numbers is transformed as n complex ones: the numbers at even places are their real parts, those
// at odd places their imaginary parts. This takes numbers k and n - k of the result, a and b, to the same numbers of
// the real line's spectrum; the inverse takes them back. c and s belong to the angle of i exp(pi i k / n).
template <bool inverse, class V>
QIM_INLINE inline void exchangePair(V& a, V& b, V c, V s) {
  const V even = subAdd(a, -b), odd = turned<inverse>(subAdd(a, b), c, s);  // a + conj b, a - conj b
  a = (even + odd) * (inverse ? 1 : 0.5f);
  b = (even - odd) * alternate<V>(inverse ? -1 : -0.5f);
}

// A later pass (see Pass) over n numbers, with rows of s numbers of which the first `count` are taken. dst may be src
// only where `count` fills whole vectors: else the last vector of a row overlaps the one before.
template <bool inverse, class Radix>
QIM_INLINE inline void nextPass(Radix radix, const float* src, float* dst, int64_t n, int64_t s, int64_t count,
                                const float* angles, const float* roots) {
  for (const float* const end = src + 2 * n; src < end; src += 2 * s * radix, dst += 2 * s * radix) {
    const float* w = angles;
    forEachPiece<complexLanes>(count, [&](int64_t q) QIM_INLINE {
      const float* const from = src + 2 * q;
      float* const to = dst + 2 * q;
      dftOf<inverse>(
          radix, roots,
          [&](int i) QIM_INLINE {
            const F32 x = load<F32>(from + 2 * s * i);
            const float* const c = w + (2 * i - 2) * lanes<F32>;
            return i == 0 ? x : turned<inverse>(x, load<F32>(c), load<F32>(c + lanes<F32>));
          },
          [&](int j, F32 x) QIM_INLINE { store(to + 2 * s * j, x); });
      w += (2 * radix - 2) * lanes<F32>;
    });
  }
}

}  // namespace qim::QIM_CLASS
