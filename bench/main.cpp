// bench [CLASS] [--benchmark_filter=…]: times the exports in one processor class (k3 … k7), or in the one that the
// library chooses by itself.
#include <benchmark/benchmark.h>
#include <stdio.h>
#include <string.h>

#include <chrono>

#include "bench/frame.h"
#include "core/memory.h"
#include "tests/classes.h"

static void run(benchmark::State& state, const Timing& timing, ImageSize size) {
  const int64_t pixels = int64_t(size.width) * size.height;
  const int64_t bytes = pixels * timing.pixelBytes;
  static uint8_t* const memory = [] {
    constexpr int64_t most = INT32_MAX;
    uint8_t* const block = static_cast<uint8_t*>(qim::alignedMalloc(most));
    memset(block, 1, most);
    return block;
  }();
  const Pictures pictures = {size, memory, memory + (1 << 30)};
  const auto now = std::chrono::steady_clock::now;
  const auto start = now();
  for (auto _ : state) timing.call(pictures);
  const auto middle = now();
  for (int64_t i = 0; i < int64_t(state.iterations()); i++) {
    memcpy(pictures.dst, pictures.src, size_t(bytes));
    benchmark::ClobberMemory();
  }
  const auto end = now();
  state.counters["ns/pixel"] = double((middle - start).count()) / double(state.iterations() * pixels);
  state.counters["copies"] = double((middle - start).count()) / double((end - middle).count());
}

int main(int argc, char** argv) {
  if (argc > 1 && argv[1][0] != '-') {
    if (!useClass(argv[1])) {
      fprintf(stderr, "This processor can't run the class %s.\n", argv[1]);
      return 1;
    }
    argv[1] = argv[0];
    argv++, argc--;
  }
  printf("%s\n", qimiGetLibVersion()->name);
  for (const Timing* timing : Timing::all())
    for (ImageSize size : {ImageSize{640, 480}, ImageSize{8000, 8000}})
      benchmark::RegisterBenchmark((timing->name + ("/" + std::to_string(size.width))).c_str(),
                                   [timing, size](benchmark::State& state) { run(state, *timing, size); });
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
  benchmark::RunSpecifiedBenchmarks();
}
