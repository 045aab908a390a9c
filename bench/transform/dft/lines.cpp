/*
 * Times transforms of single lines, beside FFTW's. Since each processor class has its own
 * prepareLine, the name of the class in use selects one at run time; the line it returns is then
 * run on src and dst.
 */
#include "bench/transform/dft/lines.h"

#include <string.h>

#include <memory>

#include "bench/fftw.h"
#include "core/memory.h"

template <LineKind kind>
static Timing::Call prepare(const Pictures& p) {
  const char* const name = qimiGetLibVersion()->targetCpu;
  const auto is = [name](const char* other) { return strcmp(name, other) == 0; };
  // Any name that isn't matched falls to k3.
  const Line line = (is("k7")   ? qim::k7::prepareLine
                     : is("k6") ? qim::k6::prepareLine
                     : is("k5") ? qim::k5::prepareLine
                     : is("k4") ? qim::k4::prepareLine
                                : qim::k3::prepareLine)(kind, p.size.width);
  // The line's memory comes from alignedMalloc, so alignedFree has to release it, after the last
  // copy of the call.
  const std::shared_ptr<void> owner(line.memory, qim::alignedFree);
  const float* const src = reinterpret_cast<const float*>(p.src);
  float* const dst = reinterpret_cast<float*>(p.dst);
  return [=] { line.run(owner.get(), src, dst); };
}

// Powers of two come first, then products of small primes such as 360 and 2187 = 3^7, and the
// primes 509, 1009 and 4099.
static const std::vector<int32_t> lengths = {8,    16,   32,      64,      128,  256, 512,  1024, 2048,
                                             4096, 8192, 1 << 16, 1 << 20, 24,   360, 640,  1000, 1080,
                                             1920, 3000, 3264,    1125,    2187, 509, 1009, 4099};
static const Timing timings[] = {
    {"ComplexLine", 8, lengths, prepare<complexForward>, prepareFftw<false, false>},
    {"ComplexLineInverse", 8, lengths, prepare<complexInverse>, prepareFftw<false, true>},
    {"RealLine", 4, lengths, prepare<realForward>, prepareFftw<true, false>},
    {"RealLineInverse", 4, lengths, prepare<realInverse>, prepareFftw<true, true>},
};
