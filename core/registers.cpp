/*
 * Reads and changes the floating-point control and status registers of SSE and x87, and answers
 * single questions about the processor. The setters that work on raw words return the word from
 * before, which a caller can hand to the matching restore function later. The abstract functions
 * translate x87 words to and from a second bit layout, with one table of exceptions for both
 * directions. Queries that take a Cpu can be answered for an imagined processor, and fillCpuInfo()
 * gathers many of them in one record.
 */
#include "core/registers.h"

#include <string.h>
#include <x86intrin.h>

namespace qim {

int isNan_64f(double x) { return __builtin_isnan(x); }
int isFinite_64f(double x) { return __builtin_isfinite(x); }

uint32_t mxcsrGet() {
  uint32_t word;
  __asm__ volatile("stmxcsr %0" : "=m"(word) : : "memory");
  return word;
}

void mxcsrRestore(uint32_t saved) { __asm__ volatile("ldmxcsr %0" : : "m"(saved) : "memory"); }

uint32_t mxcsrSetMasked(uint32_t bits, uint32_t mask) {
  const uint32_t before = mxcsrGet();
  // Only the bits in mask change. From 0x1F80, with bits and mask both 0x6000, comes 0x7F80, which
  // rounds toward zero.
  mxcsrRestore((before & ~mask) | (bits & mask));
  return before;
}

uint32_t mxcsrSetRounding(uint32_t rounding) {
  constexpr uint32_t mask = 0x6000;
  const uint32_t before = mxcsrGet();
  return (before & mask) == rounding ? before : mxcsrSetMasked(rounding, mask);
}

uint32_t mxcsrReset() { return mxcsrSetMasked(0x1F80, ~0u); }

uint16_t x87GetControlWord() {
  uint16_t word;
  __asm__ volatile("fnstcw %0" : "=m"(word) : : "memory");
  return word;
}

void x87Restore(uint16_t word) { __asm__ volatile("fldcw %0" : : "m"(word) : "memory"); }

uint16_t x87SetControlWordMasked(uint16_t bits, uint16_t mask) {
  const uint16_t before = x87GetControlWord();
  x87Restore(uint16_t((before & ~mask) | (bits & mask)));
  return before;
}

uint16_t x87SetControlWordIfDifferent(uint16_t bits, uint16_t mask) {
  const uint16_t before = x87GetControlWord();
  // Unlike in x87SetControlWordMasked(), bits isn't cut to the mask, so it must lie within it.
  // From 0x037F, with bits and mask both 0x0C00, comes 0x0F7F.
  if ((before & mask) != bits) x87Restore(uint16_t((before & ~mask) | bits));
  return before;
}

uint16_t x87GetStatusWord() {
  uint16_t word;
  __asm__ volatile("fnstsw %0" : "=a"(word) : : "memory");
  return word;
}

uint16_t x87GetAndClearStatusWord() {
  // The flags must be read first, since fnclex wipes them.
  const uint16_t word = x87GetStatusWord();
  __asm__ volatile("fnclex" : : : "memory");
  return word;
}

// The exceptions' bits, which are the same in the x87 control word (masks) and status word (flags), and their bits in
// the abstract encoding.
static constexpr struct {
  uint16_t x87;
  uint32_t abstract;
} exceptions[] = {{0x20, 0x1}, {0x10, 0x2}, {0x8, 0x4}, {0x4, 0x8}, {0x1, 0x10}, {0x2, 0x80000}};

static uint32_t abstractExceptions(uint16_t word) {
  uint32_t abstract = 0;
  for (const auto& e : exceptions)
    if (word & e.x87) abstract |= e.abstract;
  return abstract;
}

// The precisions of 64, 53 and 24 bits are 3, 2 and 0 in the control word, but 0, 1 and 2 in the abstract one.
static uint32_t abstractControl(uint16_t word) {
  static constexpr uint32_t precisions[] = {2, 2, 1, 0};
  // For 0x027F, the six exception masks give 0x8001F, the rounding field gives 0, and the
  // precision field of 2 gives 1 << 16, together 0x9001F.
  return abstractExceptions(word) | (word & 0xC00u) >> 2 | precisions[word >> 8 & 3] << 16 | (word & 0x1000u) << 6;
}

static uint16_t controlFromAbstract(uint32_t abstract) {
  static constexpr uint32_t precisions[] = {3, 2, 0, 0};
  uint32_t word = (abstract & 0x300) << 2 | precisions[abstract >> 16 & 3] << 8 | (abstract & 0x40000) >> 6;
  for (const auto& e : exceptions)
    if (abstract & e.abstract) word |= e.x87;
  return uint16_t(word);
}

uint32_t x87ControlAbstract(uint32_t bits, uint32_t mask) {
  constexpr uint16_t translated = 0x1F3F;
  const uint32_t abstract = (abstractControl(x87GetControlWord()) & ~mask) | (bits & mask);
  // Bits outside the translated ones, such as 0x40, have no abstract counterpart and must keep
  // their value in the register. The word is read anew afterwards, so that the result shows what
  // the register holds and not what was asked for.
  x87SetControlWordMasked(controlFromAbstract(abstract), translated);
  return abstractControl(x87GetControlWord());
}

uint32_t x87StatusAbstract() {
  // Lets a pending unmasked exception be raised before the flags are read.
  __asm__ volatile("fwait" : : : "memory");
  return abstractExceptions(x87GetStatusWord());
}

uint32_t x87ClearStatusAbstract() { return abstractExceptions(x87GetAndClearStatusWord()); }

uint64_t readTimeStampCounter() { return __rdtsc(); }

static int has(const Cpu& cpu, CpuFeature feature) { return (featureMask(cpu) & feature) != 0; }

int cpuHasMmx(const Cpu& cpu) { return has(cpu, featureMmx); }
int cpuHasSse(const Cpu& cpu) { return has(cpu, featureSse); }
int cpuHasSse2(const Cpu& cpu) { return has(cpu, featureSse2); }
int cpuHasSse3(const Cpu& cpu) { return has(cpu, featureSse3); }
int cpuHasSsse3(const Cpu& cpu) { return has(cpu, featureSsse3); }
int cpuHasSse41(const Cpu& cpu) { return has(cpu, featureSse41); }
int cpuHasSse42(const Cpu& cpu) { return has(cpu, featureSse42); }
int cpuHasMovbe(const Cpu& cpu) { return has(cpu, featureMovbe); }
int cpuHasTsc(const Cpu& cpu) { return cpu.cpuid(1, 0).edx >> 4 & 1; }

int cpuHas64BitMode(const Cpu& cpu) {
  // Leaf 0x80000000 names the highest extended leaf, and the next one is asked only where it
  // exists.
  return cpu.cpuid(0x80000000, 0).eax >= 0x80000001 && (cpu.cpuid(0x80000001, 0).edx >> 29 & 1);
}

int cpuHasHyperThreads(const Cpu& cpu) {
  const CpuidRegisters leaf1 = cpu.cpuid(1, 0);
  return (leaf1.edx >> 28 & 1) && (leaf1.ebx >> 16 & 0xff) > 1;
}

// The field holds the number of core IDs minus one: 0x1C004121 >> 26 is 7, which makes 8. Without
// leaf 4, a single core is assumed.
int cpuCoresPerPackage(const Cpu& cpu) { return cpu.maxLeaf() < 4 ? 1 : int(cpu.cpuid(4, 0).eax >> 26) + 1; }

int cpuHasDenormalsAreZero() {
  // fxsave needs 512 bytes at a multiple of 16. It stores the mask of valid MXCSR bits at byte 28;
  // a processor that reports no mask leaves 0 there, so bit 6 reads as unsupported.
  alignas(16) uint8_t state[512] = {};
  __asm__ volatile("fxsave %0" : "+m"(state));
  uint32_t mxcsrMask;
  memcpy(&mxcsrMask, state + 28, sizeof mxcsrMask);
  return mxcsrMask >> 6 & 1;
}

uint32_t fillCpuInfo(CpuInfo* info, const Cpu& cpu) {
  const CpuidRegisters leaf1 = cpu.cpuid(1, 0), leaf2 = cpu.cpuid(2, 0);
  // Family and model stay as the raw fields, apart from their extensions: 0x306A9 gives family 6,
  // model 10, extended model 3 and stepping 9.
  info->family = leaf1.eax >> 8 & 15;
  info->stepping = leaf1.eax & 15;
  info->model = leaf1.eax >> 4 & 15;
  info->type = leaf1.eax >> 12 & 3;
  info->leaf1Edx = leaf1.edx;
  info->leaf2Eax = leaf2.eax;
  info->leaf2Edx = leaf2.edx;
  info->mmx = cpuHasMmx(cpu);
  info->sse = cpuHasSse(cpu);
  info->sse2 = cpuHasSse2(cpu);
  info->hyperThreads = cpuHasHyperThreads(cpu);
  info->sse3 = cpuHasSse3(cpu);
  info->mode64Bit = cpuHas64BitMode(cpu);
  info->ssse3 = cpuHasSsse3(cpu);
  info->coresPerPackage = cpuCoresPerPackage(cpu);
  info->sse41 = cpuHasSse41(cpu);
  info->sse42 = cpuHasSse42(cpu);
  info->extendedFamily = leaf1.eax >> 20 & 0xff;
  info->extendedModel = leaf1.eax >> 16 & 15;
  info->movbe = cpuHasMovbe(cpu);
  // This is the processor's bit alone. Whether the system saves the AVX registers is what
  // featureAvxSaved tells.
  info->avx = has(cpu, featureAvx);
  info->osxsave = leaf1.ecx >> 27 & 1;
  return leaf2.eax;
}

}  // namespace qim
