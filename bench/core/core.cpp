#include <benchmark/benchmark.h>

#include "uQIM.h"

// What it costs to reach the body of a processor class.
static void getLibVersion(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(qimiGetLibVersion());
}
BENCHMARK(getLibVersion);

static void getStatusString(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(qimGetStatusString(qimStsSizeErr));
}
BENCHMARK(getStatusString);

static void mallocAndFree(benchmark::State& state) {
  int32_t step;
  for (auto _ : state) qimiFree(qimiMalloc_8u_C1(640, 480, &step));
}
BENCHMARK(mallocAndFree);
