#include "signal/threshold.h"

#include <cmath>
#include <limits>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

// Compares a threshold with its rule for one element, over vectors of many lengths and addresses, apart and in place.
template <class T, class Threshold, class Rule>
static void followsRule(const std::vector<T>& elements, Threshold threshold, Rule rule) {
  forEachImage(widths, {1}, [&](ImageSize size, Layout layout) {
    Image<T> src(size, layout), dst(size, layout), expected = dst;
    for (int x = 0; x < size.width; x++) {
      const T element = elements[(x + size.width) % elements.size()];
      src.set(x, 0, element);
      expected.set(x, 0, rule(element));
    }
    threshold(src.data(), dst.data(), size.width);
    EXPECT_TRUE(same(dst, expected));
    Image<T> inPlace = src;
    for (int x = 0; x < size.width; x++) src.set(x, 0, expected.get(x, 0));
    threshold(inPlace.data(), inPlace.data(), size.width);
    EXPECT_TRUE(same(inPlace, src));
  });
}

constexpr float infinity = std::numeric_limits<float>::infinity();
static const std::vector<float> floats = {NAN, -0.f, 0, 1, 2, -3, 2.5f, -NAN, infinity, -infinity, 1e-40f};

// What becomes of NaNs and of zeros with the other sign depends on the class, but never on the place in the vector.
TEST(Threshold, Export) {
  for (float limit : {2.f, 0.f, -0.f, NAN, -infinity})
    for (ThresholdRelation relation : {relationLess, relationGreater})
      followsRule(
          floats,
          [=](const float* src, float* dst, int length) {
            if (src != dst) memcpy((void*)dst, (const void*)src, size_t(length) * 4);
            EXPECT_EQ(qimsThreshold_32f_I(dst, length, limit, relation), qimStsNoErr);
          },
          [=](float x) {
            if (relation == relationGreater) return level < AVX ? (x < limit ? x : limit) : (limit < x ? limit : x);
            return level < AVX ? (x > limit ? x : limit) : (limit > x ? limit : x);
          });

  float x = 1;
  EXPECT_EQ(qimsThreshold_32f_I(nullptr, 0, 0, ThresholdRelation(1)), qimStsNullPtrErr);
  for (int length : {0, -1}) EXPECT_EQ(qimsThreshold_32f_I(&x, length, 0, ThresholdRelation(1)), qimStsSizeErr);
  for (int relation : {-1, 1, 3, 5})
    EXPECT_EQ(qimsThreshold_32f_I(&x, 1, 0, ThresholdRelation(relation)), qimStsBadArgErr);
  EXPECT_EQ(x, 1);
}

template <class T>
static void followsRules(const std::vector<T>& elements, T limit) {
  const auto check = [&](auto threshold, auto rule) { followsRule(elements, threshold, rule); };
  using P = const T*;
  check([=](P src, T* dst, int n) { threshold(src, dst, n, limit, true); }, [=](T x) { return x < limit ? x : limit; });
  check([=](P src, T* dst, int n) { threshold(src, dst, n, limit, false); },
        [=](T x) { return x > limit ? x : limit; });
  check([=](P src, T* dst, int n) { thresholdGreaterAbs(src, dst, n, limit); },
        [=](T x) {
          if (x < -limit) return T(0 - limit);
          return x < limit ? x : limit;
        });
  check([=](P src, T* dst, int n) { thresholdLessAbs(src, dst, n, limit); },
        [=](T x) {
          const bool negative = std::is_integral_v<T> ? x < 0 : std::signbit(double(x));
          if (negative) return x < -limit ? x : T(0 - limit);
          return x > limit ? x : limit;
        });
  check([=](P src, T* dst, int n) { thresholdLessValue(src, dst, n, limit, T(9)); },
        [=](T x) { return limit <= x ? x : T(9); });
  check([=](P src, T* dst, int n) { thresholdGreaterValue(src, dst, n, limit, T(9)); },
        [=](T x) { return limit < x ? T(9) : x; });
  check([=](P src, T* dst, int n) { thresholdLessGreaterValues(src, dst, n, T(0), T(7), limit, T(9)); },
        [=](T x) {
          if (limit < x) return T(9);
          return 0 <= x ? x : T(7);
        });
}

TEST(Threshold, OfRealNumbers) {
  followsRules<int16_t>({-7, -3, 0, 6, 5, -5, -32768, 32767, 1}, 5);
  followsRules<int32_t>({-7, -3, 0, 6, 5, -5, INT32_MIN, INT32_MAX, 1}, 5);
  followsRules<float>(floats, 2);
  followsRules<float>(floats, 0);
  followsRules<double>({floats.begin(), floats.end()}, 2);
}

template <class T>
static bool near(Complex<T> a, Complex<T> b) {
  return std::abs(a.re - b.re) <= 1e-6 * std::abs(b.re) && std::abs(a.im - b.im) <= 1e-6 * std::abs(b.im);
}

template <class T>
static void movesMagnitudes() {
  using Z = Complex<T>;
  const struct {
    Z z;
    T limit;
    bool greater;
    Z expected;
  } cases[] = {
      {{3, 4}, 5, true, {3, 4}},    {{45, 60}, 65, true, {39, 52}}, {{6, -8}, 0, true, {0, 0}},
      {{0, 0}, 10, false, {10, 0}}, {{3, 4}, 10, false, {6, 8}},    {{0, 0}, -10, false, {-10, 0}},
      {{-3, 4}, 0, false, {-3, 4}},
  };
  for (const auto& c : cases) {
    Z result[2] = {c.z, {100, 0}};
    threshold(&c.z, result, 1, c.limit, c.greater);
    EXPECT_TRUE(near(result[0], c.expected)) << c.z.re << ", " << c.z.im << " at " << c.limit;
    EXPECT_EQ(result[1].re, 100);
  }
  const Z src[] = {{300, 300}, {300, 400}, {500, 1}}, value = {1, 2};
  Z dst[3];
  thresholdLessValue(src, dst, 3, T(500), value);
  EXPECT_TRUE(near(dst[0], value) && near(dst[1], src[1]) && near(dst[2], src[2]));
  thresholdGreaterValue(src, dst, 3, T(500), value);
  EXPECT_TRUE(near(dst[0], src[0]) && near(dst[1], src[1]) && near(dst[2], value));
}

TEST(Threshold, OfComplexNumbers) {
  movesMagnitudes<int16_t>();
  movesMagnitudes<float>();
  movesMagnitudes<double>();

  // The square of a large magnitude is no float.
  const Complex32f large = {3e20f, 4e20f};
  Complex32f z;
  threshold(&large, &z, 1, 5.f, true);
  EXPECT_TRUE(near(z, {3, 4}));
  thresholdLessValue(&large, &z, 1, 4e20f, {1, 2});
  EXPECT_TRUE(near(z, large));
  thresholdGreaterValue(&large, &z, 1, 4e20f, {1, 2});
  EXPECT_TRUE(near(z, {1, 2}));
  // With a NaN, the magnitude is unknown. The number stays, only thresholdGreaterValue() replaces it.
  const Complex32f unknown = {NAN, 3};
  threshold(&unknown, &z, 1, 5.f, true);
  EXPECT_EQ(z.im, 3);
  thresholdLessValue(&unknown, &z, 1, 5.f, {1, 2});
  EXPECT_EQ(z.im, 3);
  thresholdGreaterValue(&unknown, &z, 1, 5.f, {1, 2});
  EXPECT_EQ(z.im, 2);
  // The magnitude of integers is lowered to the limit or a little below it, and raised to it or a little above.
  const Complex16s integers = {-32768, 100}, close = {2672, 386}, small = {5, 0}, ones = {1, 1};
  Complex16s w;
  threshold(&integers, &w, 1, int16_t(1000), true);
  EXPECT_EQ(w.re, -999);
  EXPECT_EQ(w.im, 3);
  threshold(&close, &w, 1, int16_t(1752), true);  // to 1733.999999994
  EXPECT_EQ(w.re, 1733);
  threshold(&integers, &w, 1, int16_t(32767), false);
  EXPECT_EQ(w.re, -32768);
  threshold(&small, &w, 1, int16_t(-32768), false);
  EXPECT_EQ(w.re, 32767);
  threshold(&ones, &w, 1, int16_t(10), false);  // to 7.07
  EXPECT_EQ(w.re, 8);
}

}  // namespace qim::QIM_CLASS
