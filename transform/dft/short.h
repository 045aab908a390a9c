// Discrete Fourier transforms of a few complex numbers, as many side by side as a vector holds numbers. These stay as
// they lie in memory: the real part of each, then its imaginary part.
#pragma once
#include <math.h>

#include "signal/complex.h"

namespace qim::QIM_CLASS {

// -odd odd -odd odd …
template <class V>
QIM_INLINE inline V alternate(float odd) {
  V v = {};
  for (int k = 0; k < lanes<V>; k++) v[k] = k % 2 ? odd : -odd;
  return v;
}

// Cosine and sine of k / n of a full turn, as the compiler computes them. The series serves up to an eighth.
constexpr double cosOf(int k, int n) {
  k = (k % n + n) % n;
  const int quarter = (8 * k + n) / (2 * n);
  const double x = 2 * M_PI * (4 * k - quarter * n) / (4 * n);
  double sum = 0, term = quarter % 2 ? x : 1;
  for (int i = quarter % 2; i < 22; i += 2) {
    sum += term;
    term *= -x * x / ((i + 1) * (i + 2));
  }
  return (quarter + 1) / 2 % 2 ? -sum : sum;
}
constexpr double sinOf(int k, int n) { return cosOf(4 * k - n, 4 * n); }

// b turned by k / n of a full turn, but for the factor cos: the transform turns back, its inverse forward.
template <int k, int n, bool inverse, class V>
QIM_INLINE inline V turn(V b) {
  constexpr float tangent = float((inverse ? 1 : -1) * sinOf(k, n) / cosOf(k, n));
  return mulAdd(exchangeParts(b), alternate<V>(tangent), b);
}
// out(0, a + c) and out(1, a - c), where c is b turned.
template <int k, int n, bool inverse, class V, class Out>
QIM_INLINE inline void butterfly(V a, V b, Out out) {
  if constexpr (k == 0) {
    out(Index<0>(), a + b);
    out(Index<1>(), a - b);
  } else if constexpr (4 * k == n) {  // one sum on the adders, one on the multipliers
    const V c = exchangeParts(b);
    out(Index<!inverse>(), subAdd(a, c));
    out(Index<inverse>(), mulAdd(c, alternate<V>(-1), a));
  } else {
    const V c = turn<k, n, inverse>(b), cosine = broadcast<V>(float(cosOf(k, n)));
    out(Index<0>(), mulAdd(c, cosine, a));
    out(Index<1>(), mulSubFrom(c, cosine, a));
  }
}

constexpr int leastFactor(int n) {  // 12 as 3 * 4: coprime
  for (int i = n % 4 ? 2 : 3; i < n; i++)
    if (n % i == 0) return i;
  return n;
}
constexpr int withRemainders(int q, int a, int k, int b) {  // the number below a * b that leaves q by a and k by b
  while (k % a != q) k += b;
  return k;
}

// The transform of in(0) … in(n - 1), all read before out(k, number) takes the first result.
template <int n, bool inverse, class In, class Out>
QIM_INLINE inline void dft(In in, Out out) {
  using V = decltype(in(Index<0>()));
  constexpr int a = leastFactor(n), b = n / a;
  if constexpr (n == 1) {
    out(Index<0>(), in(Index<0>()));
  } else if constexpr (n == 2 || n == 4 || n == 8) {
    V even[n / 2], odd[n / 2];
    dft<n / 2, inverse>([&](auto i) QIM_INLINE { return in(Index<2 * i>()); },
                        [&](auto k, V x) QIM_INLINE { even[k] = x; });
    dft<n / 2, inverse>([&](auto i) QIM_INLINE { return in(Index<2 * i + 1>()); },
                        [&](auto k, V x) QIM_INLINE { odd[k] = x; });
    unroll<n / 2>([&](auto k) QIM_INLINE {
      butterfly<k, n, inverse>(even[k], odd[k], [&](auto half, V x) QIM_INLINE { out(Index<k + half * n / 2>(), x); });
    });
  } else if constexpr (n == 16) {  // two steps in one, on four numbers at a time: they stay in registers
    V part[4][4];
    unroll<4>([&](auto r) QIM_INLINE {
      dft<4, inverse>([&](auto j) QIM_INLINE { return in(Index<r + 4 * j>()); },
                      [&](auto k, V x) QIM_INLINE { part[r][k] = x; });
    });
    unroll<4>([&](auto k) QIM_INLINE {
      V even[2], odd[2];
      butterfly<2 * k, n, inverse>(part[0][k], part[2][k], [&](auto half, V x) QIM_INLINE { even[half] = x; });
      butterfly<2 * k, n, inverse>(part[1][k], part[3][k], [&](auto half, V x) QIM_INLINE { odd[half] = x; });
      unroll<2>([&](auto i) QIM_INLINE {
        butterfly<k + 4 * i, n, inverse>(even[i], odd[i],
                                         [&](auto half, V x) QIM_INLINE { out(Index<k + 4 * i + 8 * half>(), x); });
      });
    });
  } else if constexpr (b == 1) {  // an odd prime: numbers at one distance from both ends share their factors
    constexpr int pairs = n / 2;
    const V first = in(Index<0>());
    V sum[pairs], difference[pairs], total = first;
    unroll<pairs>([&](auto j) QIM_INLINE {
      const V x = in(Index<j + 1>()), y = in(Index<n - 1 - j>());
      sum[j] = x + y;
      difference[j] = x - y;
      total = total + sum[j];
    });
    out(Index<0>(), total);
    unroll<pairs>([&](auto k) QIM_INLINE {
      V even = first, odd = difference[0] * float(sinOf(k + 1, n));
      unroll<pairs>([&](auto j) QIM_INLINE {
        constexpr int turns = (j + 1) * (k + 1) % n;
        even = mulAdd(sum[j], broadcast<V>(float(cosOf(turns, n))), even);
        if constexpr (j != 0) odd = mulAdd(difference[j], broadcast<V>(float(sinOf(turns, n))), odd);
      });
      butterfly<1, 4, inverse>(even, odd, [&](auto half, V x) QIM_INLINE {
        constexpr int at = half ? n - 1 - k : k + 1;
        out(Index<at>(), x);
      });
    });
  } else {  // a rows of b numbers: without turns where a and b are coprime, which leaves only 9
    constexpr bool coprime = n != 9;
    V part[a][b];
    unroll<a>([&](auto r) QIM_INLINE {
      dft<b, inverse>(
          [&](auto j) QIM_INLINE {
            constexpr int at = coprime ? (b * r + a * j) % n : r + a * j;
            return in(Index<at>());
          },
          [&](auto k, V x) QIM_INLINE {
            constexpr int turns = coprime ? 0 : r * k;
            part[r][k] = turns ? turn<turns, n, inverse>(x) * float(cosOf(turns, n)) : x;
          });
    });
    unroll<b>([&](auto k) QIM_INLINE {
      dft<a, inverse>([&](auto r) QIM_INLINE { return part[r][k]; },
                      [&](auto q, V x) QIM_INLINE {
                        constexpr int at = coprime ? withRemainders(q, a, k, b) : k + b * q;
                        out(Index<at>(), x);
                      });
    });
  }
}

// The same for an odd prime that isn't known before. roots has the cosine and the sine of (j + 1) * (k + 1) / n of a
// full turn for each j below n / 2, for each such k.
template <bool inverse, int most, class In, class Out>
QIM_INLINE inline void dftOfPrime(int n, const float* roots, In in, Out out) {
  using V = decltype(in(0));
  const int pairs = n / 2;
  const V first = in(0);
  V sum[most / 2], difference[most / 2], total = first;
  for (int j = 0; j < pairs; j++) {
    const V x = in(j + 1), y = in(n - 1 - j);
    sum[j] = x + y;
    difference[j] = x - y;
    total = total + sum[j];
  }
  out(0, total);
  constexpr int together = 4;  // results that share what is loaded
  forEachPiece<together>(pairs, [&](int64_t k) QIM_INLINE {
    V even[together], odd[together];
    for (int i = 0; i < together; i++) even[i] = first, odd[i] = V{};
    const float* root = roots + 2 * k * pairs;
    for (int j = 0; j < pairs; j++, root += 2)
      unroll<together>([&](auto i) QIM_INLINE {
        even[i] = mulAdd(sum[j], broadcast<V>(root[2 * i * pairs]), even[i]);
        odd[i] = mulAdd(difference[j], broadcast<V>(root[2 * i * pairs + 1]), odd[i]);
      });
    unroll<together>([&](auto i) QIM_INLINE {
      butterfly<1, 4, inverse>(even[i], odd[i],
                               [&](auto half, V x) QIM_INLINE { out(int(half ? n - 1 - k - i : k + 1 + i), x); });
    });
  });
}

}  // namespace qim::QIM_CLASS
