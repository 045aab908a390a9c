/*
 * Wraps the transforms of one processor class as a Line: a single block of memory and a plain
 * function that works on it.
 */
#include "bench/transform/dft/lines.h"
#include "transform/dft/real.h"

namespace qim::QIM_CLASS {

template <class Transform>
struct Prepared {
  // Taken first from the layout, as run casts the start of the block back to Prepared.
  Transform transform;
  float* work;
};

template <class Transform, bool inverse>
static Line prepare(int64_t length) {
  using P = Prepared<Transform>;
  void* const block = allocateLaidOut([=](BlockLayout& layout) {
    // Where take returns null there is no block yet, and the same steps work on a local object to
    // find the size.
    P counted, *const place = layout.take<P>(1), *const p = place ? place : &counted;
    // The length has to be chosen before tables and work memory can be laid out for it.
    p->transform.choose(length);
    p->transform.layOut(layout);
    p->work = layout.take<float>(p->transform.workFloats());
  });
  return {block, [](const void* memory, const float* src, float* dst) {
            const P* const p = static_cast<const P*>(memory);
            // Work memory belongs to the block, so one line mustn't run in two threads at once.
            p->transform.template line<inverse>(src, dst, p->work);
          }};
}

Line prepareLine(LineKind kind, int64_t length) {
  switch (kind) {
    case complexForward: return prepare<ComplexTransform, false>(length);
    case complexInverse: return prepare<ComplexTransform, true>(length);
    case realForward: return prepare<RealTransform, false>(length);
    default: return prepare<RealTransform, true>(length);
  }
}

}  // namespace qim::QIM_CLASS
