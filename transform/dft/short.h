// Discrete Fourier transforms of a few complex numbers. A vector holds numbers of as many transforms, side by side:
// each number as it lies in memory, the real part first.
#pragma once
#include <math.h>

#include "signal/complex.h"

namespace qim::QIM_CLASS {

// The vector -odd odd -odd odd …
template <class V>
QIM_INLINE inline V alternate(float odd) {
  V v = {};
  for (int k = 0; k < lanes<V>; k++) v[k] = k % 2 ? odd : -odd;
  return v;
}

// Cosine and sine of k / n of a full turn, computed by the compiler. The angle is reduced to at most an eighth of a
// turn, where eleven terms of the series are enough.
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

// b turned by k / n of a full turn, backwards and for the inverse forwards, and divided by the cosine of that angle:
// this takes one multiplication less.
template <int k, int n, bool inverse, class V>
QIM_INLINE inline V turn(V b) {
  constexpr float tangent = float((inverse ? 1 : -1) * sinOf(k, n) / cosOf(k, n));
  return mulAdd(exchangeParts(b), alternate<V>(tangent), b);
}
// a and b become a + c and a - c, where c is b turned.
template <int k, int n, bool inverse, class V>
QIM_INLINE inline void butterfly(V& a, V& b) {
  const V first = a;
  if constexpr (k == 0) {
    a = first + b;
    b = first - b;
  } else if constexpr (4 * k == n) {  // one sum on the adders, one on the multipliers
    const V c = exchangeParts(b);
    (inverse ? a : b) = subAdd(first, c);
    (inverse ? b : a) = mulAdd(c, alternate<V>(-1), first);
  } else {
    const V c = turn<k, n, inverse>(b), cosine = broadcast<V>(float(cosOf(k, n)));
    a = mulAdd(c, cosine, first);
    b = mulSubFrom(c, cosine, first);
  }
}

// The transform of n numbers. in(i) returns number i, and out(k, number) takes number k of the result. All numbers are
// read before the first result is written. So it is in all functions below.
template <int n, bool inverse, class In, class Out>
QIM_INLINE inline void dft(In in, Out out);

// The transform of numbers in registers, in place. Longer transforms are made of these: In and Out are other types in
// every kernel, and the compiler would take half as long again if they were passed on.
template <bool inverse, int n, class V>
QIM_INLINE inline void transformPart(V (&x)[n]) {
  V result[n];
  dft<n, inverse>([&](int i) QIM_INLINE { return x[i]; }, [&](int k, V number) QIM_INLINE { result[k] = number; });
  for (int i = 0; i < n; i++) x[i] = result[i];
}

// An even length: the numbers at even places and those at odd ones, then both together.
template <int n, bool inverse, class In, class Out>
QIM_INLINE inline void dftOfHalves(In in, Out out) {
  decltype(in(0)) even[n / 2], odd[n / 2];
  unroll<n / 2>([&](auto i) QIM_INLINE { even[i] = in(2 * i); });
  transformPart<inverse>(even);
  unroll<n / 2>([&](auto i) QIM_INLINE { odd[i] = in(2 * i + 1); });
  transformPart<inverse>(odd);
  unroll<n / 2>([&](auto k) QIM_INLINE {
    butterfly<k, n, inverse>(even[k], odd[k]);
    out(k, even[k]);
    out(k + n / 2, odd[k]);
  });
}

// Two such steps in one, on four numbers at a time: they stay in registers.
template <bool inverse, class In, class Out>
QIM_INLINE inline void dftOf16(In in, Out out) {
  using V = decltype(in(0));
  V part[4][4];
  unroll<4>([&](auto r) QIM_INLINE {
    unroll<4>([&](auto j) QIM_INLINE { part[r][j] = in(r + 4 * j); });
    transformPart<inverse>(part[r]);
  });
  unroll<4>([&](auto k) QIM_INLINE {
    butterfly<2 * k, 16, inverse>(part[0][k], part[2][k]);
    butterfly<2 * k, 16, inverse>(part[1][k], part[3][k]);
    butterfly<k, 16, inverse>(part[0][k], part[1][k]);
    butterfly<k + 4, 16, inverse>(part[2][k], part[3][k]);
    out(k, part[0][k]);
    out(k + 8, part[1][k]);
    out(k + 4, part[2][k]);
    out(k + 12, part[3][k]);
  });
}

// An odd prime: the numbers at one distance from both ends share their factors.
template <int n, bool inverse, class In, class Out>
QIM_INLINE inline void dftOfKnownPrime(In in, Out out) {
  using V = decltype(in(0));
  constexpr int pairs = n / 2;
  const V first = in(0);
  V sum[pairs], difference[pairs], total = first;
  unroll<pairs>([&](auto j) QIM_INLINE {
    const V x = in(j + 1), y = in(n - 1 - j);
    sum[j] = x + y;
    difference[j] = x - y;
    total = total + sum[j];
  });
  out(0, total);
  unroll<pairs>([&](auto k) QIM_INLINE {
    V even = first, odd = difference[0] * float(sinOf(k + 1, n));
    unroll<pairs>([&](auto j) QIM_INLINE {
      constexpr int turns = (j + 1) * (k + 1) % n;
      even = mulAdd(sum[j], broadcast<V>(float(cosOf(turns, n))), even);
      if constexpr (j != 0) odd = mulAdd(difference[j], broadcast<V>(float(sinOf(turns, n))), odd);
    });
    butterfly<1, 4, inverse>(even, odd);
    out(k + 1, even);
    out(n - 1 - k, odd);
  });
}

constexpr int remainderOf(int q, int a, int k, int b) {  // the number below a * b that leaves q by a and k by b
  while (k % a != q) k += b;
  return k;
}

// A length of a * b: a rows of b numbers, then b columns. If a and b are coprime, nothing is turned in between. Only 9
// = 3 * 3 has factors that aren't: there, number k of row r is turned by r * k ninths.
template <int a, int b, bool inverse, class In, class Out>
QIM_INLINE inline void dftOfProduct(In in, Out out) {
  using V = decltype(in(0));
  constexpr int n = a * b;
  constexpr bool coprime = n != 9;
  V row[a][b];
  unroll<a>([&](auto r) QIM_INLINE {
    unroll<b>([&](auto j) QIM_INLINE {
      constexpr int at = coprime ? (b * r + a * j) % n : r + a * j;
      row[r][j] = in(at);
    });
    transformPart<inverse>(row[r]);
    unroll<b>([&](auto k) QIM_INLINE {
      constexpr int ninths = coprime ? 0 : r * k;
      if constexpr (ninths != 0) row[r][k] = turn<ninths, n, inverse>(row[r][k]) * float(cosOf(ninths, n));
    });
  });
  unroll<b>([&](auto k) QIM_INLINE {
    V column[a];
    for (int r = 0; r < a; r++) column[r] = row[r][k];
    transformPart<inverse>(column);
    unroll<a>([&](auto q) QIM_INLINE {
      constexpr int at = coprime ? remainderOf(q, a, k, b) : k + b * q;
      out(at, column[q]);
    });
  });
}

constexpr int leastFactor(int n) {  // 12 as 3 * 4: coprime
  for (int i = n % 4 ? 2 : 3; i < n; i++)
    if (n % i == 0) return i;
  return n;
}

template <int n, bool inverse, class In, class Out>
QIM_INLINE inline void dft(In in, Out out) {
  constexpr int factor = leastFactor(n);
  if constexpr (n == 1) out(0, in(0));
  else if constexpr (n == 2 || n == 4 || n == 8) dftOfHalves<n, inverse>(in, out);
  else if constexpr (n == 16) dftOf16<inverse>(in, out);
  else if constexpr (factor == n) dftOfKnownPrime<n, inverse>(in, out);
  else dftOfProduct<factor, n / factor, inverse>(in, out);
}

// The same for an odd prime up to `most` that the compiler doesn't know. For all j and k from 0 to n / 2 - 1, number
// k * (n / 2) + j of `roots` is a pair: the cosine and the sine of (j + 1) * (k + 1) / n of a full turn.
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
      butterfly<1, 4, inverse>(even[i], odd[i]);
      out(int(k + 1 + i), even[i]);
      out(int(n - 1 - k - i), odd[i]);
    });
  });
}

}  // namespace qim::QIM_CLASS
