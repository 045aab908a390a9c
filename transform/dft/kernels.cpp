#include "transform/dft/columns.h"

namespace qim::QIM_CLASS {

template <int n, bool inverse>
static void whole(const float* src, float* dst) {
  dft<n, inverse>([&](auto i) QIM_INLINE { return loadHalf<F32x4>(src + 2 * i); },
                  [&](auto k, F32x4 x) QIM_INLINE { storeHalf(dst + 2 * k, x); });
}

// The second half of the spectrum mirrors the first.
template <int n, bool inverse>
static void wholeReal(const float* src, float* dst) {
  const auto real = [&](int i) QIM_INLINE { return F32x4{load<float>(src + i)}; };
  if constexpr (inverse)
    dft<n, true>(
        [&](auto i) QIM_INLINE {
          if constexpr (i == 0) return real(0);
          else if constexpr (2 * i == n) return real(n - 1);
          else if constexpr (2 * i < n) return loadHalf<F32x4>(src + 2 * i - 1);
          else return loadHalf<F32x4>(src + 2 * (n - i) - 1) * F32x4{1, -1, 1, -1};
        },
        [&](auto k, F32x4 x) QIM_INLINE { store(dst + k, x[0]); });
  else
    dft<n, false>([&](auto i) QIM_INLINE { return real(i); },
                  [&](auto k, F32x4 x) QIM_INLINE {
                    if constexpr (k == 0) store(dst, x[0]);
                    else if constexpr (2 * k == n) store(dst + n - 1, x[0]);
                    else if constexpr (2 * k < n) storeHalf(dst + 2 * k - 1, x);
                  });
}

// 0 stands for the radices that the compiler doesn't know.
template <int radix>
QIM_INLINE inline auto radixOf(const Pass& pass) {
  if constexpr (radix == 0) return pass.radix;
  else return Index<radix>();
}
template <int radix, bool inverse>
static void next(const float* src, float* dst, int64_t n, const Pass& pass) {
  nextPass<inverse>(radixOf<radix>(pass), src, dst, n, pass.rows, pass.angles, pass.roots);
}
template <int radix, bool inverse>
static void nextOfColumns(Strips src, Strips dst, int64_t count, int64_t n, const Pass& pass) {
  nextColumns<inverse>(radixOf<radix>(pass), src, dst, count, n, pass);
}

template <int radix, bool inverse>
constexpr Kernels ofRadix() {
  Kernels k = {};
  if constexpr (radix > 0) {
    k.whole = whole<radix, inverse>;
    k.wholeReal = wholeReal<radix, inverse>;
    k.firstColumns = firstColumns<radix, inverse>;
  }
  if constexpr (radix > 1) {
    k.first = firstPass<radix, inverse, F32>;
    if (numbers > 2) k.firstOfFew = firstPass<radix, inverse, F32x4>;
  }
  if constexpr (radix != 1) {
    k.next = next<radix, inverse>;
    k.nextColumns = nextOfColumns<radix, inverse>;
  }
  return k;
}
template <int... radix>
constexpr KernelTable ofRadices(std::integer_sequence<int, radix...>) {
  return {{{ofRadix<radix, false>()...}, {ofRadix<radix, true>()...}}};
}
constexpr KernelTable kernels = ofRadices(std::make_integer_sequence<int, mostFixedRadix + 1>());

template <bool inverse, int n, int s, int radix, int... more>
QIM_INLINE inline void nextPasses(const float* from, float* between, float* dst, const Pass* pass) {
  float* const to = sizeof...(more) ? between : dst;
  nextPass<inverse>(Index<radix>(), from, to, n, s, pass->angles, nullptr);
  if constexpr (sizeof...(more)) nextPasses<inverse, n, s * radix, more...>(to, between, dst, pass + 1);
}
template <bool inverse, int radix, int... more>
static void fixedLine(const float* src, float* between, float* dst, const Columns& columns, const Pass* pass) {
  constexpr int apart = (more * ...);
  firstPass<radix, inverse, F32>(src, between, apart, columns);
  nextPasses<inverse, radix * apart, radix, more...>(between, between, dst, pass);
}
template <int... radix>
constexpr FixedLine fixed = {{radix...}, {fixedLine<false, radix...>, fixedLine<true, radix...>}};

constexpr FixedLine fixedLines[] = {fixed<4, 8>,    fixed<8, 8>,       fixed<8, 4, 4>,    fixed<8, 8, 4>,
                                    fixed<8, 8, 8>, fixed<8, 8, 4, 4>, fixed<4, 8, 8, 8>, fixed<8, 8, 8, 8>};

}  // namespace qim::QIM_CLASS
