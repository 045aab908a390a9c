/*
 * Instantiates the passes for both directions and gathers them in two constant tables, so that a
 * plan picks functions at run time while radices up to 16 stay constants inside them. Through one
 * table a plan calls its passes one by one; through the other, a single call runs all passes of a
 * line. Both read angles and places that the plan laid out before.
 */
#include "transform/dft/columns.h"

namespace qim::QIM_CLASS {

template <int n, bool inverse>
static void oneColumn(const float* src, float* dst, const FirstPass&) {
  dft<n, inverse>([&](int i) QIM_INLINE { return loadHalf<F32x4>(src + 2 * i); },
                  [&](int k, F32x4 x) QIM_INLINE { storeHalf(dst + 2 * k, x); });
}

template <int radix, bool inverse, class V>
static void first(const float* src, float* dst, const FirstPass& pass) {
  firstPass<radix, inverse, V>(src, dst, pass.apart, pass);
}

// 0 stands for the radices that the compiler doesn't know.
template <int radix, class AnyPass>
QIM_INLINE inline auto radixOf(const AnyPass& pass) {
  // The type picks the overload of dftOf: an Index leads to dft, an int to dftOfPrime, which needs
  // the roots.
  if constexpr (radix == 0) return pass.radix;
  else return Index<radix>();
}
template <int radix, bool inverse>
static void next(const float* src, float* dst, int64_t n, const Pass& pass) {
  nextPass<inverse>(radixOf<radix>(pass), src, dst, n, pass.rowLength, pass.count, pass.angles, pass.roots);
}
template <int radix, bool inverse>
static void firstOfColumns(Strips src, Strips dst, int64_t count, const FirstPass& pass) {
  firstColumns<inverse>(radixOf<radix>(pass), src, dst, count, pass);
}
template <int radix, bool inverse>
static void nextOfColumns(Strips src, Strips dst, int64_t count, int64_t n, const Pass& pass) {
  nextColumns<inverse>(radixOf<radix>(pass), src, dst, count, n, pass);
}

template <int radix, bool inverse>
constexpr Kernels ofRadix() {
  Kernels k = {};
  k.firstColumns = firstOfColumns<radix, inverse>;
  if constexpr (radix == 0) {
    k.first[0] = firstPassOfPrime<1, inverse>;
    // Three columns are taken as 0 and 1, then 1 and 2.
    k.first[1] = firstPassOfPrime<2, inverse>;
    k.first[2] = firstPassOfPrime<complexLanes, inverse>;
  } else {
    k.first[0] = oneColumn<radix, inverse>;
  }
  if constexpr (radix > 1) {
    k.first[1] = first<radix, inverse, F32x4>;
    k.first[2] = first<radix, inverse, F32>;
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

// s is the product of the radices so far: for 8, 4, 4 the passes join rows of 8, then of 32. All
// but the last work in place in between.
template <bool inverse, int n, int s, int radix, int... more>
QIM_INLINE inline void nextPasses(const float* from, float* between, float* dst, const Pass* pass) {
  float* const to = sizeof...(more) ? between : dst;
  nextPass<inverse>(Index<radix>(), from, to, n, s, s, pass->angles, nullptr);
  if constexpr (sizeof...(more)) nextPasses<inverse, n, s * radix, more...>(to, between, dst, pass + 1);
}
template <bool inverse, int radix, int... more>
static void fixedLine(const float* src, float* between, float* dst, const FirstPass& begin, const Pass* pass) {
  // For 8, 4, 4 this is 16, the value of begin.apart. between may be dst but not src, which the
  // first pass would overwrite while still reading it.
  constexpr int apart = (more * ...);
  firstPass<radix, inverse, F32>(src, between, apart, begin);
  nextPasses<inverse, radix * apart, radix, more...>(between, between, dst, pass);
}
template <int... radix>
constexpr FixedLine fixed = {{radix...}, {fixedLine<false, radix...>, fixedLine<true, radix...>}};

// Entry i is for 32 << i numbers. Plan::choose copies the radices up to the first 0, so the angles
// fit these passes.
constexpr FixedLine fixedLines[] = {fixed<4, 8>,    fixed<8, 8>,       fixed<8, 4, 4>,    fixed<8, 8, 4>,
                                    fixed<8, 8, 8>, fixed<8, 8, 4, 4>, fixed<4, 8, 8, 8>, fixed<8, 8, 8, 8>};

}  // namespace qim::QIM_CLASS
