// Transforms built in guarded memory, and what they should compute.
#pragma once
#include <algorithm>
#include <complex>

#include "tests/frame.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

using Numbers = std::vector<std::complex<double>>;

// The transform of numbers by its definition, split by the factors of its length.
inline Numbers expectedTransform(const Numbers& x, double sign) {
  const size_t n = x.size();
  // Finds the smallest prime factor. A prime length is its own radix, which leaves rows of 1 and
  // the plain sum.
  size_t radix = 2;
  while (radix < n && n % radix) radix++;
  const size_t rows = n / radix;
  Numbers turn(n), result(n), part(rows);
  for (size_t k = 0; k < n; k++) turn[k] = std::polar(1.0, sign * 2 * M_PI * double(k) / double(n));
  // Here radix is 2 and rows is 0, so this must return before anything is taken modulo rows.
  if (n == 1) return x;
  for (size_t i = 0; i < radix; i++) {
    for (size_t k = 0; k < rows; k++) part[k] = x[i + k * radix];
    if (rows > 1) part = expectedTransform(part, sign);
    // Part i repeats after rows numbers. For n = 6, with radix 2 and rows 3, result[4] is part 0
    // [1] * turn[0] + part 1 [1] * turn[4].
    for (size_t k = 0; k < n; k++) result[k] += part[k % rows] * turn[i * k % n];
  }
  return result;
}

inline Numbers randomNumbers(size_t count) {
  // The state lasts between calls, so the numbers depend on the calls made before.
  static uint32_t random = 1;
  // The upper 24 bits, divided by 2^23 and less 1, lie from -1 up to but not including 1, and fit
  // a float exactly.
  const auto next = [] { return double((random = random * 1664525 + 1013904223) >> 8) / (1 << 23) - 1; };
  Numbers x(count);
  for (auto& number : x) number = {double(float(next())), double(float(next()))};
  return x;
}

// The greatest error that rounding may cause.
inline double tolerance(const Numbers& expected) {
  double most = 0;
  for (const auto& number : expected) most = std::max(most, std::abs(number));
  return 6e-7 * most;
}

template <class Transform>
struct Built {
  // Counts the bytes first, then fills a block of just that size.
  explicit Built(int length) : block({std::max(int(counted(length).bytes()), 1), 1}, atEnd) {
    // The scratch memory ends with the constructor, so the transform may use it only in layOut.
    std::vector<uint8_t> scratch(size_t(counted(length).scratchBytes()));
    BlockLayout layout(block.template data<void>(), scratch.data());
    transform.choose(length);
    transform.layOut(layout);
  }
  const Transform* operator->() const { return &transform; }

  static constexpr Layout atEnd = {0, false, 0, false};

 private:
  static BlockLayout counted(int length) {
    BlockLayout layout;
    Transform transform;
    // The choice has to come before the layout, and be the same as in the constructor, for the
    // counted size to fit.
    transform.choose(length);
    transform.layOut(layout);
    return layout;
  }
  Image<uint8_t> block;
  Transform transform;
};

struct GuardedWork {
  // A transform may need no work memory, but the image gets at least one float.
  explicit GuardedWork(int64_t floats) : memory({int(std::max(floats, int64_t(1))), 1}, {0, false, 0, false}) {}
  operator float*() const { return memory.data<float>(); }
  Image<float> memory;
};

// Every length up to 300, and some of each kind above.
inline std::vector<int> lengths() {
  std::vector<int> all = {808, 1000, 1024, 1859, 2000, 2048, 3264, 4096, 4099, 8192, 19683, 1 << 16, 78608};
  for (int n = 1; n <= 300; n++) all.push_back(n);
  return all;
}

}  // namespace qim::QIM_CLASS
