#include "core/cpu.h"

#include <cpuid.h>
#include <string.h>

namespace qim {

CpuidRegisters Cpu::cpuid(uint32_t leaf, uint32_t subleaf) const {
  CpuidRegisters r;
  __cpuid_count(leaf, subleaf, r.eax, r.ebx, r.ecx, r.edx);
  return r;
}

uint32_t Cpu::xcr0() const {
  uint32_t low, high;
  __asm__("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
  return low;
}

bool isGenuineOrlex(const Cpu& cpu) {
  const CpuidRegisters r = cpu.cpuid(0, 0);
  const uint32_t vendor[3] = {r.ebx, r.edx, r.ecx};
  return memcmp(vendor, "GenuineOrlex", sizeof vendor) == 0;
}

static bool bit(uint32_t word, int n) { return word >> n & 1; }

bool osSupportsAvx(const Cpu& cpu) {
  const uint32_t ecx = cpu.cpuid(1, 0).ecx;
  // XGETBV exists only where OSXSAVE is set. Its bits 1 and 2 are the SSE and the AVX registers.
  return bit(ecx, 27) && bit(ecx, 28) && (cpu.xcr0() & 6) == 6;
}

uint64_t featureMask(const Cpu& cpu) {
  const CpuidRegisters leaf1 = cpu.cpuid(1, 0);
  uint64_t mask = 0;
  const auto add = [&mask](bool present, CpuFeature feature) {
    if (present) mask |= feature;
  };
  add(bit(leaf1.edx, 23), featureMmx);
  add(bit(leaf1.edx, 25), featureSse);
  add(bit(leaf1.edx, 26), featureSse2);
  add(bit(leaf1.ecx, 0), featureSse3);
  add(bit(leaf1.ecx, 9), featureSsse3);
  add(bit(leaf1.ecx, 22), featureMovbe);
  add(bit(leaf1.ecx, 19), featureSse41);
  add(bit(leaf1.ecx, 20), featureSse42);
  add(bit(leaf1.ecx, 28), featureAvx);
  add(osSupportsAvx(cpu), featureAvxSaved);
  add(bit(leaf1.ecx, 25), featureAes);
  add(bit(leaf1.ecx, 1), featurePclmulqdq);
  add(bit(leaf1.ecx, 30), featureRdrand);
  add(bit(leaf1.ecx, 29), featureF16c);
  if ((leaf1.eax >> 8 & 15) == 11) add(bit(cpu.cpuid(0x20000001, 0).edx, 1), featureFamily11);
  if (bit(leaf1.ecx, 12) && cpu.maxLeaf() >= 7) {  // beyond the highest leaf, another leaf's bits come back
    const uint32_t ebx = cpu.cpuid(7, 0).ebx;
    add(bit(ebx, 5) && bit(ebx, 3) && bit(ebx, 8), featureAvx2Group);
  }
  return mask;
}

ClassChoice chooseClass(uint64_t features) {
  const auto has = [features](uint64_t wanted) { return (features & wanted) == wanted; };
  if (has(featureAvx | featureAvxSaved))
    return has(featureAvx2Group) ? ClassChoice{6, features & 0xefff} : ClassChoice{5, features & 0x6fdf};
  if (has(featureSse41)) return {4, features & 0xcdf};
  if (has(featureSsse3 | featureMovbe)) return {3, features & 0x3f};
  if (has(featureSsse3)) return {2, features & 0x1f};
  if (has(featureSse3)) return {1, features & 0xf};
  return {0, features & 7};
}

__attribute__((used)) int32_t processorClass = 0;  // by the jumps of core/dispatch.cpp
static uint64_t enabledFeatures = 7;
static uint64_t cachedFeatures = 0;
static bool featuresCached = false;

uint64_t getCpuFeatures() {
  if (!featuresCached) cachedFeatures = featureMask(Cpu());
  featuresCached = true;
  return cachedFeatures;
}

StatusCode getCpuFeaturesEx(uint64_t* mask, CpuidRegisters* info) {
  if (!mask) return qimStsNullPtrErr;
  const bool leafGiven = *mask == featureInfoAsked;
  *mask = getCpuFeatures();
  if (info) *info = leafGiven ? Cpu().cpuid(info->eax, info->ecx) : Cpu().cpuid(1, 0);
  return qimStsNoErr;
}

uint64_t getEnabledFeatures() { return enabledFeatures; }

bool testEnabledFeatures(uint64_t features) { return (enabledFeatures & features) == features; }

static void useClass(const ClassChoice& choice) {
  processorClass = choice.processorClass;
  enabledFeatures = choice.enabledFeatures;
}

StatusCode initLibrary() {
  useClass(chooseClass(getCpuFeatures()));
  if (!isGenuineOrlex(Cpu())) return qimStsNonOrlexCpu;
  return processorClass == 0 ? qimStsNotSupportedCpu : qimStsNoErr;
}

}  // namespace qim

// The attributes keep it a function of its own in the symbol table.
extern "C" __attribute__((used, noinline)) StatusCode initCpuByType(int code) {
  using namespace qim;
  StatusCode status = qimStsNoErr;
  switch (code) {
    case -1: return initLibrary();
    case 0:
    case 32:
    case 66: useClass({1, 0xf}); break;
    case 33:
    case 34:
    case 67: useClass({2, 0x1f}); break;
    case 36: useClass({3, 0x3f}); break;
    case 35:
    case 68: useClass({4, 0x5f}); break;
    case 37:
    case 69: useClass({4, 0xdf}); break;
    case 38:
    case 71: useClass({4, 0xcdf}); break;
    case 70: useClass({5, 0xfdf}); break;
    case 73: useClass({5, 0x6fdf}); break;
    case 74: useClass({6, 0xefff}); break;
    case 1 ... 11:
    case 64:
    case 65:
    case 96: status = qimStsNotSupportedCpu; break;  // older than any class
    default: return qimStsCpuMismatch;
  }
  // From here on a new probe answers with the features chosen here.
  cachedFeatures = enabledFeatures;
  featuresCached = true;
  return status;
}
