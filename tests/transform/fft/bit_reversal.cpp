/*
 * Checks the bit reversal against places computed bit by bit, first between two lines and then in
 * place, where a second reversal must restore the source.
 */
#include "transform/fft/bit_reversal.h"

#include "tests/frame.h"

namespace qim::QIM_CLASS {

template <class Element>
static void reversesPlaces() {
  for (int order = 0; order <= 12; order++)
    for (const Layout& layout : {Layout{0, false, 0, false}, Layout{0, false, 3, true}}) {
      SCOPED_TRACE(std::to_string(order) + " bits, " + std::to_string(sizeof(Element)) + " bytes");
      const int count = 1 << order;
      const Image<Element> src({count, 1}, layout);
      Image<Element> dst({count, 1}, layout), expected = dst;
      for (int i = 0; i < count; i++) {
        int place = 0;
        // Bit b moves to order - 1 - b: with 3 bits, 3 = 011 goes to 110 = 6. With order 0 the
        // loop is empty and the one element stays.
        for (int bit = 0; bit < order; bit++) place |= (i >> bit & 1) << (order - 1 - bit);
        expected.set(place, 0, src.get(i, 0));
      }
      fftBitReverse(src.template data<Element>(), dst.template data<Element>(), count);
      ASSERT_TRUE(same(dst, expected));
      fftBitReverse(dst.template data<Element>(), dst.template data<Element>(), count);
      for (int i = 0; i < count; i++) ASSERT_EQ(dst.get(i, 0), src.get(i, 0)) << i;
    }
}

// The elements have 4, 8 and 16 bytes.
TEST(BitReversal, ApartAndInPlace) {
  reversesPlaces<uint32_t>();
  reversesPlaces<uint64_t>();
  reversesPlaces<std::array<uint64_t, 2>>();
}

}  // namespace qim::QIM_CLASS
