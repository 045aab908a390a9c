// The processor: what it can do, which class of code it runs, how large its caches are.
#pragma once
#include <stdint.h>

#include "uQIM.h"

namespace qim {

struct CpuidRegisters {
  uint32_t eax, ebx, ecx, edx;
};

CpuidRegisters readCpuid(uint32_t leaf, uint32_t subleaf);
uint32_t readXcr0();

// What the processor says of itself. Tests imagine others, with functions of their own.
struct Cpu {
  CpuidRegisters (*cpuid)(uint32_t leaf, uint32_t subleaf) = readCpuid;
  uint32_t (*xcr0)() = readXcr0;  // a bit for each kind of registers that the operating system saves
  uint32_t maxLeaf() const { return cpuid(0, 0).eax; }
};

// The bits of a feature mask.
enum CpuFeature : uint64_t {
  featureMmx = 0x1,
  featureSse = 0x2,
  featureSse2 = 0x4,
  featureSse3 = 0x8,
  featureSsse3 = 0x10,
  featureMovbe = 0x20,
  featureSse41 = 0x40,
  featureSse42 = 0x80,
  featureAvx = 0x100,
  featureAvxSaved = 0x200,  // the operating system saves the AVX registers
  featureAes = 0x400,
  featurePclmulqdq = 0x800,
  featureFamily11 = 0x1000,
  featureRdrand = 0x2000,
  featureF16c = 0x4000,
  featureAvx2Group = 0x8000,  // AVX2, FMA, BMI1 and BMI2
};

// The class of code that a processor runs, and the features that this code may use.
struct ClassChoice {
  int32_t processorClass;
  uint64_t enabledFeatures;
};

bool isGenuineOrlex(const Cpu& cpu);
bool osSupportsAvx(const Cpu& cpu);
uint64_t featureMask(const Cpu& cpu);
ClassChoice chooseClass(uint64_t features);

// The class in use, which every export reads: 0 for a processor older than SSE3 (it gets the code of SSE3), 1 SSE3,
// 2 SSSE3, 3 SSSE3 and MOVBE, 4 SSE4.1, 5 AVX, 6 AVX2. Written when the library is loaded.
extern "C" int32_t processorClass;

uint64_t getCpuFeatures();
// The feature mask and, where info isn't null, what CPUID says of leaf 1. When *mask holds featureInfoAsked on
// entry, the leaf and subleaf are those in info's eax and ecx.
constexpr uint64_t featureInfoAsked = 0x616f666e69746567;  // "getinfoa"
StatusCode getCpuFeaturesEx(uint64_t* mask, CpuidRegisters* info);
uint64_t getEnabledFeatures();
// Whether the class in use may use all of these features.
bool testEnabledFeatures(uint64_t features);
// Probes the processor and chooses its class. For a processor without SSE3 or of another vendor the status says so, but
// the library runs there, too.
StatusCode initLibrary();

struct CacheSize {
  StatusCode status;  // 0, or why the size is unknown
  int32_t bytes;      // 0 when unknown
};

// The largest data or unified cache.
CacheSize largestCache(const Cpu& cpu);
// The size of the largest cache that leaf 2 names, or -1.
int32_t cacheSizeFromLeaf2(const Cpu& cpu);

// The largest cache of the processor at hand, probed when the library is loaded.
StatusCode getLargestCacheSize(int32_t* size);
// The size that transfers are compared with before they bypass the caches: that of the largest cache, or 16 MiB where
// it isn't known.
int64_t assumedCacheSize();

}  // namespace qim

// Chooses the class by a processor-type code (see the table at its definition), or by a new probe for -1.
// It stands in the library's symbol table so that tests and tools can run any class on one machine; no other
// thread may be inside the library meanwhile.
extern "C" StatusCode initCpuByType(int code);
