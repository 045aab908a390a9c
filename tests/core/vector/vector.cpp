/*
 * Checks the vector operations lane by lane, from moving and loading lanes to rounding, clamping
 * and integer products. counting() makes inputs whose values tell their origin, and expectLanes()
 * compares a result with a formula for lane k. The typed tests run for each listed vector type, so
 * their formulas are written in terms of the number of lanes and of the blocks of 16 bytes within
 * which some operations stay. Partial loads and stores use the images of tests/frame.h, where
 * touching a byte too many is noticed.
 */
#include "core/vector.h"

#include <algorithm>
#include <cmath>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Numbers beyond the element's range wrap: counting<U32>(-9) starts at 2^32 - 9.
template <class V>
static V counting(int from) {
  V v;
  for (int k = 0; k < lanes<V>; k++) v[k] = Element<V>(from + k);
  return v;
}

// Whether lane k of a vector is expected(k), for all k.
template <class V, class Expected>
static void expectLanes(V v, Expected expected) {
  // The expected number is converted to the element type and may wrap there, so formulas for
  // clamped results must clamp first: 256 would pass as the byte 0.
  for (int k = 0; k < lanes<V>; k++) EXPECT_EQ(v[k], Element<V>(expected(k))) << "lane " << k;
}

template <class V>
class Vectors : public testing::Test {};
using Types = testing::Types<U8x16, U16x8, S32x4, F32x4, F64x2, F32, F64, U8, S16, S32>;
TYPED_TEST_SUITE(Vectors, Types);

TYPED_TEST(Vectors, MoveLanes) {
  using V = TypeParam;
  constexpr int n = lanes<V>, block = 16 / sizeof(Element<V>);
  const V a = counting<V>(0), b = counting<V>(n);
  const V low = interleaveLow(a, b), high = interleaveHigh(a, b);
  // With n = 8 and block = 4, low is 0 8 1 9 | 4 12 5 13 and high is 2 10 3 11 | 6 14 7 15.
  const auto interleaved = [](int k) { return k / block * block + k % block / 2 + k % 2 * n; };
  expectLanes(low, interleaved);
  expectLanes(high, [&](int k) { return interleaved(k) + block / 2; });
  // evens() and odds() also work block by block, which is why they undo the interleaving and give
  // a and b back.
  expectLanes(evens(low, high), [](int k) { return k; });
  expectLanes(odds(low, high), [](int k) { return n + k; });
  expectLanes(reverse(a), [](int k) { return n - 1 - k; });
  // Repeats one lane of each block throughout that block: 3 3 3 3 7 7 7 7 for eight lanes.
  expectLanes(spread<block - 1>(a), [](int k) { return k / block * block + block - 1; });
  // A window is n lanes of a followed by b, from the given lane on. It crosses the blocks; the
  // last one starts at a's last lane.
  expectLanes(window<0>(a, b), [](int k) { return k; });
  expectLanes(window<1>(a, b), [](int k) { return k + 1; });
  expectLanes(window<n - 1>(a, b), [](int k) { return k + n - 1; });
  // With eight lanes, the results are 0 to 3 and 8 to 11, then 4 to 7 and 12 to 15.
  expectLanes(lowHalves(a, b), [](int k) { return k < n / 2 ? k : k + n / 2; });
  expectLanes(highHalves(a, b), [](int k) { return k < n / 2 ? k + n / 2 : k + n; });
  if constexpr (sizeof(V) == 32) {
    EXPECT_EQ(highHalf(a)[0], n / 2);
    // The halves change places, so lane n / 2 is the first of a.
    EXPECT_EQ(join(highHalf(a), lowHalf(a))[n / 2], 0);
  }
  V row[n];
  for (int i = 0; i < n; i++) row[i] = counting<V>(i * 7);
  // Done in place. Lane k of row i must then hold what was lane i of row k.
  transpose(row);
  for (int i = 0; i < n; i++) expectLanes(row[i], [i](int k) { return k * 7 + i; });
}

TYPED_TEST(Vectors, SeparateChannels) {
  using V = TypeParam;
  // Elements of 8 bytes are left out.
  if constexpr (sizeof(Element<V>) < 8) {
    constexpr int block = 16 / sizeof(Element<V>);
    Element<V> pixels[3 * lanes<V>], back[3 * lanes<V>];
    for (int i = 0; i < 3 * lanes<V>; i++) pixels[i] = Element<V>(i);
    V v[3];
    // In a vector of 32 bytes, v[i] holds blocks i and i + 3. Three blocks are a whole number of
    // pixels, 4 for floats, so each half can be separated on its own and the planes still come out
    // in order.
    for (int i = 0; i < 3; i++) v[i] = loadBlocks<V>(pixels + i * block, pixels + (3 + i) * block);
    toPlanes(v);
    // Pixel k has the values 3k to 3k + 2, so plane c holds 3k + c.
    for (int c = 0; c < 3; c++) expectLanes(v[c], [c](int k) { return 3 * k + c; });
    toPixels(v);
    for (int i = 0; i < 3; i++) storeBlocks(back + i * block, back + (3 + i) * block, v[i]);
    EXPECT_EQ(memcmp(back, pixels, sizeof back), 0);
  }
}

TYPED_TEST(Vectors, LoadAndStoreAtAnyAddress) {
  using V = TypeParam;
  uint8_t from[65], to[65] = {};
  for (int i = 0; i < 65; i++) from[i] = uint8_t(i);
  store(to + 1, load<V>(from + 1));
  EXPECT_EQ(memcmp(to + 1, from + 1, sizeof(V)), 0);
  // A store that is too long would show here, since no source byte but the first is 0.
  EXPECT_EQ(to[1 + sizeof(V)], 0);
  storeHalf(to + 33, loadHalf<V>(from + 3));
  EXPECT_EQ(memcmp(to + 33, from + 3, sizeof(V) / 2), 0);
  EXPECT_EQ(to[33 + sizeof(V) / 2], 0);
  // The half that isn't loaded must be zero.
  EXPECT_EQ(loadHalf<V>(from + 3)[lanes<V> - 1], 0);
  // Unlike the addresses above, the target of stream() is aligned, to 32 bytes for the widest
  // vector.
  alignas(32) uint8_t aligned[sizeof(V)];
  stream(aligned, load<V>(from + 5));
  fence();
  EXPECT_EQ(memcmp(aligned, from + 5, sizeof(V)), 0);
}

// Against a page that may not be touched.
TYPED_TEST(Vectors, LoadAndStoreSomeLanes) {
  using V = TypeParam;
  forEachImage({1, 2, 3, 5, 7, 8, 9, 15, 16, 17, 31, 32}, {1}, [](ImageSize size, Layout layout) {
    const Image<Element<V>> src(size, layout);
    Image<Element<V>> dst(size, layout), expected = dst;
    // Images wider than the vector use all of its lanes, narrower ones only some. Where the slack
    // is 0, the forbidden page follows right after the last pixel.
    const int count = std::min(size.width, lanes<V>);
    const V v = loadFirst<V>(src.template data<void>(), count);
    storeFirst(dst.template data<void>(), v, count);
    uint8_t all[sizeof v], zeros[sizeof v] = {};
    memcpy(all, &v, sizeof v);
    // The lanes that weren't loaded are compared as bytes, so that -0 doesn't pass for 0.
    EXPECT_EQ(memcmp(all + count * sizeof v[0], zeros, (lanes<V> - count) * sizeof v[0]), 0);
    for (int x = 0; x < count; x++) expected.set(x, 0, src.get(x, 0));
    // expected was copied from dst before the store, so bytes behind the count must be unchanged
    // too.
    EXPECT_TRUE(same(dst, expected));
  });
}

template <class V, class Sample>
static void expectWidened() {
  Sample samples[lanes<V> + 1];
  // As bytes, these include numbers above 127, such as 182 for k = 1, which would turn negative if
  // the sign were extended.
  for (int k = 0; k <= lanes<V>; k++) samples[k] = Sample(k % 2 ? 3 - 77 * k : 77 * k);
  expectLanes(loadAs<V, Sample>(samples + 1), [&](int k) { return samples[k + 1]; });
  // One sample fewer than there are lanes: the last lane must be 0, not the sample that lies
  // there.
  expectLanes(loadFirstAs<V, Sample>(samples + 1, lanes<V> - 1),
              [&](int k) { return k < lanes<V> - 1 ? samples[k + 1] : 0; });
}

TEST(Vector, LoadsWidened) {
  expectWidened<S16, uint8_t>();
  expectWidened<U16, uint8_t>();
  expectWidened<S32, uint8_t>();
  expectWidened<S32x4, uint8_t>();
  expectWidened<F32, uint8_t>();
  expectWidened<F32x4, uint8_t>();
  expectWidened<F32, float>();
  expectWidened<F64, float>();
  const float four[] = {1, 2, 3, 4};
  // The first two floats repeat throughout the vector, while loadBlock() repeats all four.
  expectLanes(loadRepeated<F32>(four), [](int k) { return 1 + k % 2; });
  expectLanes(loadBlock<F32>(four), [](int k) { return 1 + k % 4; });
  expectLanes(collect<F32>([](int k) { return float(k * k); }), [](int k) { return k * k; });
}

TEST(Vector, FloatWords) {
  const float nan = NAN;
  const F32x4 a = {nan, 1, 2, -3}, b = {1, nan, 1, 4};
  // Where either operand is NaN, min() and max() return the second.
  EXPECT_EQ(min(a, b)[0], 1);  // the second operand
  EXPECT_TRUE(std::isnan(max(a, b)[1]));
  EXPECT_EQ(min(a, b)[2], 1);
  EXPECT_EQ(max(a, b)[3], 4);
  EXPECT_EQ(magnitude(a)[3], 3);
  // -0.0 equals 0.0, so only the sign bit tells them apart.
  EXPECT_FALSE(std::signbit(magnitude(broadcast<F64>(-0.0))[1]));
  EXPECT_TRUE(std::signbit(broadcast<F32>(-0.0f)[1]));
  // (1 + e)² - 1 - 2e is e² only where the product isn't rounded before the sum.
  const float e = 0x1p-20f, fused = level == AVX2 ? e * e : 0;
  // e² is 2^-40, while floats just above 1 are 2^-23 apart, so a rounded product loses it.
  EXPECT_EQ(mulAdd(1 + e, 1 + e, -1 - 2 * e), fused);
  EXPECT_EQ(mulAdd(broadcast<F32>(1 + e), broadcast<F32>(1 + e), broadcast<F32>(-1 - 2 * e))[3], fused);
  EXPECT_EQ(mulSubFrom(broadcast<F32x4>(1 + e), broadcast<F32x4>(1 + e), broadcast<F32x4>(1 + 2 * e))[3], -fused);
  // The product is taken from the third argument: 10 - 2 * 3.
  EXPECT_EQ(mulSubFrom(broadcast<F64>(2), broadcast<F64>(3), broadcast<F64>(10))[1], 4);
  // Even lanes are subtracted, odd ones added: -2, 3, 0, 5 and so on.
  expectLanes(subAdd(counting<F32>(0), broadcast<F32>(2)), [](int k) { return k % 2 ? k + 2 : k - 2; });
  expectLanes(subAdd(counting<F64>(0), broadcast<F64>(2)), [](int k) { return k % 2 ? k + 2 : k - 2; });
}

TEST(Vector, RoundAndClamp) {
  // Halves go to the even neighbour: 0.5 to 0, 1.5 to 2 and -2.5 to -2.
  const S32x4 rounded = roundToInt(F32x4{0.5f, 1.5f, -2.5f, 2.6f});
  const int expected[] = {0, 2, -2, 3};
  for (int k = 0; k < 4; k++) EXPECT_EQ(rounded[k], expected[k]);
  expectLanes(toFloats(counting<S32>(-2)), [](int k) { return k - 2; });
  expectLanes(toFloats(counting<U32>(1 << 20)), [](int k) { return k + (1 << 20); });

  const auto clamped = [](int x, int least, int greatest) { return std::clamp(x, least, greatest); };
  constexpr int n = lanes<S32>;
  const S32 a = counting<S32>(32760), b = counting<S32>(-32770);
  expectLanes(clampToS16(a, b), [&](int k) { return clamped(k < n ? 32760 + k : -32770 + k - n, -32768, 32767); });
  // Here each block takes four lanes of a, then four of b, so lane 4 comes from -32770. With eight
  // lanes in a, clampToS16() has 32764 there.
  EXPECT_EQ(clampBlocksToS16(a, b)[4], -32768);
  expectLanes(clampToU16(counting<S32>(65530), counting<S32>(-2)),
              [&](int k) { return clamped(k < n ? 65530 + k : -2 + k - n, 0, 65535); });
  // Subtracting 32768 to make use of a signed clamp would wrap INT32_MIN to a positive number, and
  // 65535 would come out instead of 0.
  const S32 far = {INT32_MAX, INT32_MIN};
  EXPECT_EQ(clampToU16(far, far)[0], 65535);
  EXPECT_EQ(clampToU16(far, far)[1], 0);
  expectLanes(clampToU8(counting<S16>(250), counting<S16>(-3)),
              [&](int k) { return clamped(k < 2 * n ? 250 + k : -3 + k - 2 * n, 0, 255); });
  expectLanes(clampToU8(counting<S32>(252), counting<S32>(-3), a, counting<S32>(7)), [&](int k) {
    // k / n chooses the vector and k % n its lane, so the four must follow each other in order,
    // across blocks too.
    const int starts[] = {252, -3, 32760, 7};
    return clamped(starts[k / n] + k % n, 0, 255);
  });
}

TEST(Vector, IntegerWords) {
  const S16 a = counting<S16>(32765), b = counting<S16>(3);  // the first goes on from -32768
  const auto as = [](int k) { return int16_t(32765 + k); };
  // Lane 0 is 32768, clamped to 32767. In lane 3, -32768 + 6 needs no clamping, but the difference
  // below does.
  expectLanes(addClamped(a, b), [&](int k) { return std::min(as(k) + 3 + k, 32767); });
  expectLanes(subClamped(a, b), [&](int k) { return std::max(as(k) - 3 - k, -32768); });
  expectLanes(mulHigh(a, b), [&](int k) { return as(k) * (3 + k) >> 16; });
  // The same bits as unsigned numbers: lane 3 is 32768 * 6 >> 16 = 3, where the signed product
  // gives -3.
  expectLanes(mulHigh((U16)a, (U16)b), [&](int k) { return uint32_t(32765 + k) * (3 + k) >> 16; });
  // Sums of two products have 32 bits: the first is 32765 * 3 + 32766 * 4 = 229359.
  expectLanes(mulAddPairs(a, b), [&](int k) { return as(2 * k) * (3 + 2 * k) + as(2 * k + 1) * (4 + 2 * k); });
  // Only lanes 0, 2, 4 and so on are multiplied, as unsigned numbers, and the products keep all 64
  // bits.
  expectLanes(mulEvens(counting<U32>(-9), counting<U32>(-5)),
              [](int k) { return uint64_t(uint32_t(2 * k - 9)) * uint32_t(2 * k - 5); });
  expectLanes(average((U16)a, (U16)b), [](int k) { return (32765 + k + 3 + k + 1) / 2; });
#if defined __SSSE3__
  // k ^ 3 reverses each group of four bytes.
  expectLanes(pickBytes(counting<U8>(0), counting<U8>(0) ^ 3), [](int k) { return k ^ 3; });
  // An index with its top bit set gives 0. Counting starts at 1 so that no byte picked by mistake
  // is 0.
  EXPECT_EQ(pickBytes(counting<U8>(1), broadcast<U8>(0x80))[2], 0);
#endif
#if defined __AVX2__
  // k ^ 5 takes lane 0 from lane 5, so lanes must cross the blocks.
  expectLanes(pickLanes(counting<F32>(0), counting<S32>(0) ^ 5), [](int k) { return k ^ 5; });
#endif
}

}  // namespace qim::QIM_CLASS
