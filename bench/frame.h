// Timings of the exports: on images within the caches and far beyond them, with gaps between rows, or by length.
#pragma once
#include <stdint.h>

#include <functional>
#include <string>
#include <type_traits>
#include <vector>

#include "uQIM.h"

// The memory that a call works on: regions of images of at most sixteen bytes a pixel, full of 0x3F: as floats 0.747.
struct Pictures {
  ImageSize size;
  int32_t imageWidth;  // the rows of the region lie that many pixels apart
  uint8_t *src, *dst;
  int32_t step(int pixelBytes) const { return imageWidth * pixelBytes; }
};

// Images of a few columns or a few rows, for what may be slow with them.
inline const std::vector<ImageSize> strips = {{16, 20000}, {20000, 16}, {1, 100000}};

// Defined at namespace scope, a Timing adds an export to the program. Its function is what is timed, or prepares that
// (a context, a plan, buffers) and returns it:
//
//     [](const Pictures& p) { qimiCopy_8u_C1R(p.src, p.step(1), p.dst, p.step(1), p.size); }
//     [](const Pictures& p) { auto plan = makePlan(p.size); return [=] { transform(plan.get(), p.src, p.dst); }; }
//
// It is compared with a plain copy of as many pixels and, where one is given, with another function.
struct Timing {
  using Call = std::function<void()>;
  using Prepare = std::function<Call(const Pictures&)>;

  std::string name;
  int pixelBytes;  // in the plain copy: usually those of source or destination, whichever has more
  Prepare prepare, other;
  std::vector<ImageSize> sizes;  // vectors are images of one row; without any, it is timed on images of usual sizes

  template <class Function>
  Timing(const char* name, int pixelBytes, Function function)
      : Timing(name, pixelBytes, std::vector<ImageSize>(), function, nullptr) {}
  template <class Function, class Other>
  Timing(const char* name, int pixelBytes, Function function, Other other)
      : Timing(name, pixelBytes, std::vector<ImageSize>(), function, other) {}
  template <class Function, class Other>
  Timing(const char* name, int pixelBytes, std::vector<int32_t> lengths, Function function, Other other)
      : Timing(name, pixelBytes, rowsOf(lengths), function, other) {}
  template <class Function, class Other>
  Timing(const char* name, int pixelBytes, std::vector<ImageSize> sizes, Function function, Other other)
      : name(name), pixelBytes(pixelBytes), prepare(prepared(function)), other(prepared(other)), sizes(sizes) {
    all().push_back(*this);
  }

  static std::vector<Timing>& all() {
    static std::vector<Timing> timings;
    return timings;
  }

 private:
  static std::vector<ImageSize> rowsOf(const std::vector<int32_t>& lengths) {
    std::vector<ImageSize> sizes;
    for (int32_t length : lengths) sizes.push_back({length, 1});
    return sizes;
  }
  static Prepare prepared(std::nullptr_t) { return {}; }
  template <class Function>
  static Prepare prepared(Function function) {
    if constexpr (std::is_void_v<std::invoke_result_t<Function, const Pictures&>>)
      return [function](const Pictures& p) { return [function, p] { function(p); }; };
    else return function;
  }
};
