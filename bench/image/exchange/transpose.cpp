#include "bench/frame.h"

template <int pixelBytes, class Element>
static void transpose(StatusCode (*function)(const Element*, int32_t, Element*, int32_t, ImageSize),
                      const Pictures& p) {
  function(reinterpret_cast<const Element*>(p.src), p.step(pixelBytes), reinterpret_cast<Element*>(p.dst),
           p.size.height * pixelBytes, p.size);
}

static const Timing timings[] = {
    {"Transpose_8u_C1R", 1, [](const Pictures& p) { transpose<1>(qimiTranspose_8u_C1R, p); }},
    {"Transpose_8u_C3R", 3, [](const Pictures& p) { transpose<3>(qimiTranspose_8u_C3R, p); }},
    {"Transpose_16u_C1R", 2, [](const Pictures& p) { transpose<2>(qimiTranspose_16u_C1R, p); }},
    {"Transpose_16u_C3R", 6, [](const Pictures& p) { transpose<6>(qimiTranspose_16u_C3R, p); }},
};
