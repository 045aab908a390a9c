// Timings of the exports, each on an image within the caches and on one far beyond them.
#pragma once
#include <stdint.h>

#include <vector>

#include "uQIM.h"

// The memory that a call works on: images without gaps between rows, of at most sixteen bytes a pixel.
struct Pictures {
  ImageSize size;
  uint8_t *src, *dst;
  int32_t step(int pixelBytes) const { return size.width * pixelBytes; }
};

// Defined at namespace scope, a Timing adds an export to the program. It is compared with a plain copy of as many
// bytes a pixel.
struct Timing {
  const char* name;
  int pixelBytes;
  void (*call)(const Pictures&);

  Timing(const char* name, int pixelBytes, void (*call)(const Pictures&))
      : name(name), pixelBytes(pixelBytes), call(call) {
    all().push_back(this);
  }
  static std::vector<const Timing*>& all() {
    static std::vector<const Timing*> timings;
    return timings;
  }
};
