// bench [CLASS] [--benchmark_filter=…]: times the exports in one processor class (k3 … k7), or in the one that the
// library chooses by itself.
#include <benchmark/benchmark.h>
#include <stdio.h>
#include <string.h>

#include <chrono>

#include "bench/frame.h"
#include "core/memory.h"
#include "tests/classes.h"

// What a Timing is timed on. Streaming, the width of an image and gaps between rows each have faults of their own.
struct Extent {
  // Goes after the name of the timing and a slash, so that a filter can select it.
  std::string name;
  ImageSize size;
  int32_t imageWidth;
};
// Only the last has gaps: its rows are 500 pixels wide and lie 2000 apart.
static const std::vector<Extent> images = {{"640", {640, 480}, 640},
                                           {"4096", {4096, 4096}, 4096},
                                           {"8000", {8000, 8000}, 8000},
                                           {"region", {500, 32000}, 2000}};

// Allocated at the first call and shared by all timings, which therefore see what earlier ones
// have written. It is kept until the program ends.
static uint8_t* memory() {
  static uint8_t* const memory = [] {
    constexpr int64_t most = INT32_MAX;
    uint8_t* const block = static_cast<uint8_t*>(qim::alignedMalloc(most));
    // Also touches each page, so that no timing pays for its first use.
    memset(block, 0x3F, most);
    return block;
  }();
  return memory;
}

static void copyPlainly(const Pictures& p, int pixelBytes) {
  const size_t step = size_t(p.step(pixelBytes)), rowBytes = size_t(p.size.width) * pixelBytes;
  if (step == rowBytes) memcpy(p.dst, p.src, rowBytes * p.size.height);
  else
    for (int32_t y = 0; y < p.size.height; y++) memcpy(p.dst + y * step, p.src + y * step, rowBytes);
  // Makes the compiler treat the copied bytes as read, or it might drop the copy.
  benchmark::ClobberMemory();
}

static double nanoseconds(int64_t times, const Timing::Call& call) {
  const auto start = std::chrono::steady_clock::now();
  for (int64_t i = 0; i < times; i++) call();
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
}

// The library may call this several times with growing numbers of iterations, and each time
// everything is prepared anew, outside the measured span.
static void run(benchmark::State& state, const Timing& timing, const Extent& extent) {
  // Source and destination get about 1 << 30 bytes each. The largest images, of 64000000 pixels
  // with gaps included, take 1024000000 at sixteen bytes a pixel.
  const Pictures pictures = {extent.size, extent.imageWidth, memory(), memory() + (1 << 30)};
  const Timing::Call call = timing.prepare(pictures);
  const auto start = std::chrono::steady_clock::now();
  for (auto _ : state) call();
  const double taken = std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
  const int64_t times = int64_t(state.iterations());
  state.counters["ns/pixel"] = taken / (double(times) * extent.size.width * extent.size.height);
  // A ratio of times for equally many calls: 0.5 means that the export takes half as long as the
  // other function. The one below compares it with the plain copy in the same way.
  if (timing.other) state.counters["others"] = taken / nanoseconds(times, timing.other(pictures));
  state.counters["copies"] = taken / nanoseconds(times, [&] { copyPlainly(pictures, timing.pixelBytes); });
}

int main(int argc, char** argv) {
  if (argc > 1 && argv[1][0] != '-') {
    if (!useClass(argv[1])) {
      fprintf(stderr, "This processor can't run the class %s.\n", argv[1]);
      return 1;
    }
    // Removes the class from the arguments, as the benchmark library wouldn't recognize it: bench
    // k5 --x becomes bench --x.
    argv[1] = argv[0];
    argv++, argc--;
  }
  printf("%s\n", qimiGetLibVersion()->name);
  for (const Timing& timing : Timing::all()) {
    std::vector<Extent> extents = timing.sizes.empty() ? images : std::vector<Extent>();
    for (ImageSize size : timing.sizes) {
      const std::string width = std::to_string(size.width), height = std::to_string(size.height);
      // A vector is named by its length alone, 1000, an image by both sides, 1x100000.
      extents.push_back({size.height == 1 ? width : width + "x" + height, size, size.width});
    }
    // The timing may be captured by reference, as Timing::all() outlives the run; extents is gone
    // after this round of the loop, so extent is copied.
    for (const Extent& extent : extents)
      benchmark::RegisterBenchmark((timing.name + "/" + extent.name).c_str(),
                                   [&timing, extent](benchmark::State& state) { run(state, timing, extent); });
  }
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
  benchmark::RunSpecifiedBenchmarks();
}
