// Images for tests, in memory where no byte can be touched unseen: they lie against a page that may not be
// touched at all, and whoever compares two images compares every byte around their pixels too.
#pragma once
#include <gtest/gtest.h>
#include <stdint.h>
#include <string.h>
#include <sys/mman.h>

#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "core/class.h"

// How many of the library's next requests for memory are granted before one is refused; -1 where none will be.
extern int mallocsUntilRefusal;

// How traces and failures name a size.
inline std::ostream& operator<<(std::ostream& out, ImageSize size) { return out << size.width << " x " << size.height; }

namespace qim::QIM_CLASS {

using Rgb8 = std::array<uint8_t, 3>;
using Rgb16 = std::array<uint16_t, 3>;

// Pseudo-random numbers, the same ones in every run: 24 bits, integers between limits that are both included, and
// numbers from -1 to 1.
inline uint32_t randomBits() {
  static uint32_t state = 1;
  state = state * 1664525 + 1013904223;
  return state >> 8;
}
inline int randomFrom(int least, int greatest) {
  const int64_t count = int64_t(greatest) - least + 1;
  return int(least + (randomBits() * count >> 24));  // the upper bits: the lower ones soon repeat
}
inline double randomNumber() { return double(randomBits()) / (1 << 23) - 1; }

// The address of an image's first pixel, as a pointer of whatever type an export takes.
struct PixelPointer {
  void* address;
  template <class Element>
  operator Element*() const {
    return static_cast<Element*>(address);
  }
};

struct Layout {
  int gap;       // bytes between rows
  bool upwards;  // a negative step: the first row is the last in memory
  int slack;     // bytes between the image and the forbidden page
  bool atStart;  // that page lies before the image, not behind it

  // Of a test's second image. Its gaps differ, else nobody would notice that the steps of the two change places.
  int otherGap = 0;
  Layout other() const { return {otherGap, upwards, slack, atStart, gap}; }
};

template <class Pixel>
class Image {
 public:
  // Starts with pseudo-random bytes, in the pixels and around them.
  Image(ImageSize size, Layout layout) : size(size) {
    const int rowBytes = size.width * int(sizeof(Pixel));
    const size_t used = size_t(rowBytes + layout.gap) * (size.height - 1) + rowBytes + layout.slack;
    allocate((used + page - 1) & -page);
    for (size_t i = 0; i < bytes; i++) start[i] = uint8_t(randomBits() >> 16);
    distance = layout.upwards ? -(rowBytes + layout.gap) : rowBytes + layout.gap;
    first = layout.atStart ? start + layout.slack : start + bytes - used;
    if (layout.upwards) first -= ptrdiff_t(distance) * (size.height - 1);
  }
  Image(const Image& other) : size(other.size), distance(other.distance) {
    allocate(other.bytes);
    memcpy(start, other.start, bytes);
    first = start + (other.first - other.start);
  }
  ~Image() { munmap(start - page, bytes + 2 * page); }
  Image& operator=(const Image&) = delete;

  // As the exports take them: a pointer, and the step in bytes.
  PixelPointer data() const { return {first}; }
  template <class Element>
  Element* data() const {
    return reinterpret_cast<Element*>(first);
  }
  int32_t step() const { return distance; }

  Pixel get(int x, int y) const {
    Pixel pixel;
    memcpy(&pixel, at(x, y), sizeof pixel);
    return pixel;
  }
  void set(int x, int y, Pixel pixel) { memcpy(at(x, y), &pixel, sizeof pixel); }

  // Whether two images of one layout are the same in every byte, around the pixels too.
  friend testing::AssertionResult same(const Image& actual, const Image& expected) {
    for (size_t i = 0; i < actual.bytes; i++)
      if (actual.start[i] != expected.start[i])
        return testing::AssertionFailure() << "byte " << actual.start + i - actual.first << " from the first pixel is "
                                           << int(actual.start[i]) << ", not " << int(expected.start[i]);
    return testing::AssertionSuccess();
  }

  // Whether the floats of two images, one or several a pixel, differ by no more than the tolerance, and every byte
  // around the pixels is the same.
  friend testing::AssertionResult near(const Image& actual, const Image& expected, double tolerance) {
    constexpr int n = sizeof(Pixel) / sizeof(float);
    Image around = actual;
    for (int y = 0; y < expected.size.height; y++)
      for (int x = 0; x < expected.size.width; x++) {
        const Pixel a = actual.get(x, y), b = expected.get(x, y);
        float is[n], wanted[n];
        memcpy(is, &a, sizeof is);
        memcpy(wanted, &b, sizeof wanted);
        for (int i = 0; i < n; i++)
          if (!(std::abs(double(is[i]) - wanted[i]) <= tolerance))
            return testing::AssertionFailure()
                   << "float " << i << " of column " << x << ", row " << y << " is " << is[i] << ", not " << wanted[i];
        around.set(x, y, b);
      }
    return same(around, expected);
  }

 private:
  static constexpr size_t page = 4096;

  void allocate(size_t wanted) {
    bytes = wanted;
    void* const block = mmap(nullptr, bytes + 2 * page, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    start = static_cast<uint8_t*>(block) + page;
    mprotect(start, bytes, PROT_READ | PROT_WRITE);
  }
  uint8_t* at(int x, int y) const { return first + ptrdiff_t(y) * distance + ptrdiff_t(x) * sizeof(Pixel); }

  ImageSize size;
  int32_t distance;
  size_t bytes;
  uint8_t *start, *first;
};

// Sizes that a loop over vectors can get wrong.
inline const std::vector<int> widths = {1, 2, 3, 5, 7, 8, 9, 15, 16, 17, 31, 32, 33, 63, 64, 65, 100, 129, 200, 257};
inline const std::vector<int> heights = {1, 2, 5};

// Sizes that no image has, each with one side that an image could have.
constexpr ImageSize impossibleSizes[] = {{0, 2}, {2, 0}, {-1, 2}, {2, -1}};

// Calls test(size, layout) for all of these sizes, with rows that touch, rows with gaps, odd addresses, negative
// steps and both ends of the memory.
template <class Test>
void forEachImage(const std::vector<int>& widths, const std::vector<int>& heights, Test test) {
  const Layout layouts[] = {{0, false, 0, false, 0},  {5, false, 3, false, 0}, {0, true, 0, false, 5},
                            {64, true, 16, false, 8}, {1, false, 0, true, 4},  {0, false, 64, true, 16}};
  for (int width : widths)
    for (int height : heights)
      for (const Layout& layout : layouts) {
        const ImageSize size = {width, height};
        SCOPED_TRACE(testing::Message() << size << ", gap " << layout.gap << ", slack " << layout.slack
                                        << (layout.upwards ? ", upwards" : ""));
        test(size, layout);
        if (testing::Test::HasFailure()) return;  // one image tells enough
      }
}

// Calls run() with its first request for memory refused, then with the second, and so on, until none is left to refuse.
// Expects qimStsMemAllocErr each time, and qimStsNoErr from the last call.
template <class Run>
void refuseMemory(Run run) {
  for (int granted = 0;; granted++) {
    mallocsUntilRefusal = granted;
    const StatusCode status = run();
    const bool refused = mallocsUntilRefusal < 0;
    mallocsUntilRefusal = -1;
    EXPECT_EQ(status, refused ? qimStsMemAllocErr : qimStsNoErr) << "after " << granted << " requests";
    if (!refused) return;
  }
}

}  // namespace qim::QIM_CLASS
