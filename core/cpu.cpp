/*
 * Reads what the processor can do through CPUID and XCR0, condenses it into a feature mask, and
 * picks from that mask the class of code that the exports jump to. The probe is cached, and the
 * class and its enabled features are process-wide variables written without a lock. initLibrary()
 * goes the whole way from probe to class, while initCpuByType() can take both from a table instead
 * and then puts them in place of the cached probe.
 */
#include "core/cpu.h"

#include <cpuid.h>
#include <string.h>

namespace qim {

CpuidRegisters readCpuid(uint32_t leaf, uint32_t subleaf) {
  CpuidRegisters r;
  __cpuid_count(leaf, subleaf, r.eax, r.ebx, r.ecx, r.edx);
  return r;
}

uint32_t readXcr0() {
  uint32_t low, high;
  __asm__("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
  return low;
}

bool isGenuineOrlex(const Cpu& cpu) {
  const CpuidRegisters r = cpu.cpuid(0, 0);
  // CPUID spreads the vendor's name over ebx, edx and ecx, in this order. The 12 bytes are
  // compared without the string's terminating zero.
  const uint32_t vendor[3] = {r.ebx, r.edx, r.ecx};
  return memcmp(vendor, "GenuineOrlex", sizeof vendor) == 0;
}

static bool bit(uint32_t word, int n) { return word >> n & 1; }

bool osSupportsAvx(const Cpu& cpu) {
  const uint32_t ecx = cpu.cpuid(1, 0).ecx;
  const bool osxsave = bit(ecx, 27), avx = bit(ecx, 28);
  if (!osxsave || !avx) return false;  // without OSXSAVE, the processor has no instruction that reads XCR0
  const uint32_t saved = cpu.xcr0();
  const bool lowerHalves = bit(saved, 1), upperHalves = bit(saved, 2);  // the lower ones are the SSE registers
  return lowerHalves && upperHalves;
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
  const bool fma = bit(leaf1.ecx, 12);
  if (fma && cpu.maxLeaf() >= 7) {  // beyond the highest leaf, another leaf's bits come back
    const uint32_t ebx = cpu.cpuid(7, 0).ebx;
    const bool avx2 = bit(ebx, 5), bmi1 = bit(ebx, 3), bmi2 = bit(ebx, 8);
    add(avx2 && bmi1 && bmi2, featureAvx2Group);
  }
  return mask;
}

// What the code of each class may use. The newest processors of a class have all of it.
constexpr uint64_t forAny = featureMmx | featureSse | featureSse2;
constexpr uint64_t forK3 = forAny | featureSse3;
constexpr uint64_t forK4 = forK3 | featureSsse3;
constexpr uint64_t forJ4 = forK4 | featureMovbe;
// Leaves out MOVBE, though forJ4 and forK7 have it: when chooseClass() picks class 4 or 5, MOVBE
// isn't enabled even if the probe found it.
constexpr uint64_t forK5 = forK4 | featureSse41 | featureSse42 | featureAes | featurePclmulqdq;
constexpr uint64_t forK6 = forK5 | featureAvx | featureAvxSaved | featureRdrand | featureF16c;
constexpr uint64_t forK7 = forK6 | featureMovbe | featureAvx2Group;

ClassChoice chooseClass(uint64_t features) {
  const auto has = [features](uint64_t wanted) { return (features & wanted) == wanted; };
  // The newest class is tested first, since a newer processor passes the older tests, too. AVX
  // counts only together with featureAvxSaved: a processor with AVX and SSE4.1 under a system that
  // doesn't save the AVX registers ends in class 4, where the mask strips the AVX bit.
  if (has(featureAvx | featureAvxSaved))
    return has(featureAvx2Group) ? ClassChoice{6, features & forK7} : ClassChoice{5, features & forK6};
  if (has(featureSse41)) return {4, features & forK5};
  if (has(featureSsse3 | featureMovbe)) return {3, features & forJ4};
  if (has(featureSsse3)) return {2, features & forK4};
  if (has(featureSse3)) return {1, features & forK3};
  return {0, features & forAny};
}

// The jumps use it as an unchecked index into rows of seven bodies, so it must stay within 0 to 6.
// Until a class is chosen, 0 leads to the SSE3 code.
__attribute__((used)) int32_t processorClass = 0;  // by the jumps of core/dispatch.cpp
static uint64_t enabledFeatures = forAny;
static uint64_t cachedFeatures = 0;
static bool featuresCached = false;

uint64_t getCpuFeatures() {
  if (!featuresCached) cachedFeatures = featureMask(Cpu());
  featuresCached = true;
  return cachedFeatures;
}

StatusCode getCpuFeaturesEx(uint64_t* mask, CpuidRegisters* info) {
  if (!mask) return qimStsNullPtrErr;
  // Must be read before the next line overwrites it: *mask is a request on entry and the result on
  // return. In the same way, info's eax and ecx are arguments before the registers replace them.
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
  // The class is set before any status is returned, so that the exports have a fitting body
  // whatever the caller does with the status.
  useClass(chooseClass(getCpuFeatures()));
  if (!isGenuineOrlex(Cpu())) return qimStsNonOrlexCpu;
  return processorClass == 0 ? qimStsNotSupportedCpu : qimStsNoErr;
}

// Processor types by their codes. Several codes may stand for one type.
static constexpr struct {
  int code;
  ClassChoice choice;
} processorTypes[] = {
    {0, {1, forK3}},
    {32, {1, forK3}},
    {66, {1, forK3}},
    {33, {2, forK4}},
    {34, {2, forK4}},
    {67, {2, forK4}},
    {36, {3, forJ4}},
    {35, {4, forK4 | featureSse41}},
    {68, {4, forK4 | featureSse41}},
    {37, {4, forK4 | featureSse41 | featureSse42}},
    {69, {4, forK4 | featureSse41 | featureSse42}},
    {38, {4, forK5}},
    {71, {4, forK5}},
    {70, {5, forK5 | featureAvx | featureAvxSaved}},
    {73, {5, forK6}},
    {74, {6, forK7}},
};

static bool olderThanAnyClass(int code) { return (code >= 1 && code <= 11) || code == 64 || code == 65 || code == 96; }

static StatusCode useProcessorType(int code) {
  for (const auto& type : processorTypes)
    if (type.code == code) {
      useClass(type.choice);
      return qimStsNoErr;
    }
  return olderThanAnyClass(code) ? qimStsNotSupportedCpu : qimStsCpuMismatch;
}

}  // namespace qim

// "used" and "noinline" keep it a function of its own in the symbol table.
extern "C" __attribute__((used, noinline)) StatusCode initCpuByType(int code) {
  using namespace qim;
  if (code == -1) return initLibrary();
  const StatusCode status = useProcessorType(code);
  // An unknown code changes nothing. A code of an older processor, such as 5, keeps the class as
  // it is but goes on to pin the features in use.
  if (status == qimStsCpuMismatch) return status;
  // From here on a new probe answers with the features chosen here.
  cachedFeatures = enabledFeatures;
  // Without the flag, a first probe made after this call would overwrite the pinned features with
  // the processor's own.
  featuresCached = true;
  return status;
}
