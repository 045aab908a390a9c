/*
 * Checks the vector operations lane by lane, with the typed tests run for each listed vector type
 * and the others for particular ones. Inputs are mostly counting sequences, so that a lane's value
 * tells where it came from, and expectations are computed with plain integers.
 */
#include "core/vector.h"

#include <cmath>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

template <class V>
static V counting(int from) {
  V v;
  for (int k = 0; k < lanes<V>; k++) v[k] = Element<V>(from + k);
  return v;
}

template <class V>
class Vectors : public testing::Test {};
using Types = testing::Types<U8x16, U16x8, S32x4, F32x4, F64x2, F32, F64, U8, S16, S32>;
TYPED_TEST_SUITE(Vectors, Types);

TYPED_TEST(Vectors, MoveLanes) {
  using V = TypeParam;
  constexpr int n = lanes<V>, block = 16 / sizeof(Element<V>);
  const V a = counting<V>(0), b = counting<V>(n), back = reverse(a);
  const V low = interleaveLow(a, b), high = interleaveHigh(a, b);
  for (int k = 0; k < n; k++) {
    EXPECT_EQ(back[k], n - 1 - k);
    // Interleaving stays within blocks of 16 bytes, and b counts on from a. With n = 8 and block =
    // 4, k = 5 gives 4 + 0 + 8 = 12, which is lane 4 of b.
    const int source = k / block * block + k % block / 2 + k % 2 * n;
    EXPECT_EQ(low[k], source);
    EXPECT_EQ(high[k], source + block / 2);
  }
  if constexpr (sizeof(V) == 32) {
    EXPECT_EQ(highHalf(a)[0], n / 2);
    // The first argument of join() becomes the lower half.
    EXPECT_EQ(join(highHalf(a), lowHalf(a))[n / 2], 0);
  }
  V row[n];
  for (int i = 0; i < n; i++) row[i] = counting<V>(i * 7);
  // Lane k of row i goes from 7i + k to 7k + i. The greatest, 248 with 32 lanes, still fits a
  // byte.
  transpose(row);
  for (int i = 0; i < n; i++)
    for (int k = 0; k < n; k++) EXPECT_EQ(row[i][k], Element<V>(k * 7 + i));
}

TYPED_TEST(Vectors, LoadAndStoreAtAnyAddress) {
  using V = TypeParam;
  uint8_t from[65], to[65] = {};
  for (int i = 0; i < 65; i++) from[i] = uint8_t(i);
  store(to + 1, load<V>(from + 1));
  EXPECT_EQ(memcmp(to + 1, from + 1, sizeof(V)), 0);
  // Nothing may be written behind the vector.
  EXPECT_EQ(to[1 + sizeof(V)], 0);
  storeHalf(to + 33, loadHalf<V>(from + 3));
  EXPECT_EQ(memcmp(to + 33, from + 3, sizeof(V) / 2), 0);
  EXPECT_EQ(to[33 + sizeof(V) / 2], 0);
  EXPECT_EQ(loadHalf<V>(from + 3)[lanes<V> - 1], 0);
  alignas(32) uint8_t aligned[sizeof(V)];
  stream(aligned, load<V>(from + 5));
  fence();
  EXPECT_EQ(memcmp(aligned, from + 5, sizeof(V)), 0);
}

TEST(Vector, FloatWords) {
  const float nan = NAN;
  const F32x4 a = {nan, 1, 2, -3}, b = {1, nan, 1, 4};
  // Where either operand is NaN, the result is the second one, so the order of the arguments
  // matters.
  EXPECT_EQ(min(a, b)[0], 1);  // the second operand
  EXPECT_TRUE(std::isnan(max(a, b)[1]));
  EXPECT_EQ(min(a, b)[2], 1);
  EXPECT_EQ(max(a, b)[3], 4);
  // (1 + e)² - 1 - 2e is e² only where the product isn't rounded before the sum.
  const float e = 0x1p-20f, fused = level == AVX2 ? e * e : 0;
  // e² is 2^-40, far below the 2^-23 between floats just above 1, so a rounded product loses it.
  EXPECT_EQ(mulAdd(1 + e, 1 + e, -1 - 2 * e), fused);
  EXPECT_EQ(mulAdd(F32{} + 1 + e, F32{} + 1 + e, F32{} - 1 - 2 * e)[3], fused);
  EXPECT_EQ(mulSubFrom(F32x4{} + 1 + e, F32x4{} + 1 + e, F32x4{} + 1 + 2 * e)[3], -fused);
  EXPECT_EQ(mulSubFrom(F64{} + 2, F64{} + 3, F64{} + 10)[1], 4);
}

TEST(Vector, RoundAndClamp) {
  const S32x4 rounded = roundToInt(F32x4{0.5f, 1.5f, -2.5f, 2.6f});
  const int expected[] = {0, 2, -2, 3};
  for (int k = 0; k < 4; k++) EXPECT_EQ(rounded[k], expected[k]);
  // The first vector fills the lower lanes, the second the upper ones. -32770 and -32769 are
  // clamped.
  const S16 shorts = clampToS16(counting<S32>(32760), counting<S32>(-32770));
  const U8 bytes = clampToU8(counting<S16>(250), counting<S16>(-3));
  for (int k = 0; k < lanes<S32>; k++) {
    EXPECT_EQ(shorts[k], std::min(32760 + k, 32767));
    EXPECT_EQ(shorts[lanes<S32> + k], std::max(-32770 + k, -32768));
  }
  for (int k = 0; k < lanes<S16>; k++) {
    EXPECT_EQ(bytes[k], std::min(250 + k, 255));
    EXPECT_EQ(bytes[lanes<S16> + k], std::max(-3 + k, 0));
  }
}

}  // namespace qim::QIM_CLASS
