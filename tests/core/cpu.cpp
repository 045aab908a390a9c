/*
 * Checks how features, processor class and cache size are derived from CPUID, and what the library
 * reports after a class is forced. The first two tests fill the global `imagined`, and `cpu`
 * passes its values to featureMask() and largestCache() as if a processor had answered. The last
 * two switch the class of the running library with initCpuByType(), so they hold a KeepClass that
 * puts the old one back. All of this is shared state: the tests can't run side by side in one
 * process.
 */
#include "core/cpu.h"

#include "tests/classes.h"
#include "tests/frame.h"

namespace qim::QIM_CLASS {

// The processor that a test makes up. Each starts with imagined = {}.
static struct Imagined {
  uint32_t maxLeaf = 13;
  const char* vendor = "GenuineOrlex";
  // savedStates stands for what XGETBV returns: bit 0 for x87, bit 1 for SSE, bit 2 for AVX. So 7
  // means that the system saves all three.
  uint32_t leaf1Eax = 0, leaf1Ecx = 0, leaf7Ebx = 0, savedStates = 7;
  CpuidRegisters leaf2 = {};
  std::vector<CpuidRegisters> leaf4;
} imagined;

// Every leaf starts with the answer of leaf 0, the highest leaf and the vendor's name in the order
// EBX, EDX, ECX. Leaves without a line of their own keep it.
static CpuidRegisters imaginedCpuid(uint32_t leaf, uint32_t subleaf) {
  CpuidRegisters r = {imagined.maxLeaf, 0, 0, 0};
  memcpy(&r.ebx, imagined.vendor, 4);
  memcpy(&r.edx, imagined.vendor + 4, 4);
  memcpy(&r.ecx, imagined.vendor + 8, 4);
  // EDX reports MMX, SSE and SSE2 in every case, which is why even the processor with "nothing"
  // has the features 7.
  if (leaf == 1) r = {imagined.leaf1Eax, 0, imagined.leaf1Ecx, 1 << 23 | 3 << 25};
  if (leaf == 2) r = imagined.leaf2;
  // Past the end of the list come zeros: a cache of type 0, which ends the enumeration.
  if (leaf == 4) r = subleaf < imagined.leaf4.size() ? imagined.leaf4[subleaf] : CpuidRegisters{};
  if (leaf == 7 && subleaf == 0) r = {0, imagined.leaf7Ebx, 0, 0};
  if (leaf == 0x20000001) r = {0, 0, 0, 2};
  return r;
}
// Both functions read `imagined` when they are called, so a test may change it at any time without
// making a new Cpu.
static constexpr Cpu cpu = {imaginedCpuid, [] { return imagined.savedStates; }};

enum : uint32_t {
  // Leaf 1, ECX.
  sse3 = 1,
  ssse3 = 1 << 9,
  fma = 1 << 12,
  sse41 = 1 << 19,
  sse42 = 1 << 20,
  movbe = 1 << 22,
  aes = 1 << 25,
  pclmulqdq = 1 << 1,
  osxsave = 1 << 27,
  avx = 1 << 28,
  f16c = 1 << 29,
  core2 = sse3 | ssse3,
  sse4 = core2 | sse41 | sse42,
  // What AVX needs from leaf 1. The AVX bit alone isn't enough: OSXSAVE tells that XGETBV may be
  // asked which registers the system saves.
  avxReady = sse4 | osxsave | avx,
  // Leaf 7, EBX.
  bmi1 = 1 << 3,
  avx2 = 1 << 5,
  bmi2 = 1 << 8,
};

// Most rows lack one thing that the next class needs, and must fall back to the class below. With
// savedStates = 3 the AVX state is missing, with 5 that of SSE: both give class 4 instead of 5.
// MOVBE adds 0x20 in classes 3 and 6, but not in the rows of classes 1, 4 and 5 that have it. In
// the last row, leaf 7 would report AVX2, but maxLeaf = 4 keeps it from counting.
TEST(Cpu, ClassFollowsFeatures) {
  const struct {
    const char* processor;
    uint32_t ecx, ebx, savedStates, maxLeaf;
    int processorClass;
    uint64_t enabled;
  } cases[] = {
      {"nothing", 0, 0, 7, 13, 0, 7},
      {"SSE3", sse3, 0, 7, 13, 1, 0xf},
      {"MOVBE without SSSE3", sse3 | movbe, 0, 7, 13, 1, 0xf},
      {"SSSE3", core2, 0, 7, 13, 2, 0x1f},
      {"low power", core2 | movbe, 0, 7, 13, 3, 0x3f},
      {"SSE4.1", core2 | sse41, 0, 7, 13, 4, 0x5f},
      {"SSE4.2 with MOVBE", sse4 | movbe, 0, 7, 13, 4, 0xdf},
      {"PCLMULQDQ", sse4 | pclmulqdq, 0, 7, 13, 4, 0x8df},
      {"AVX not saved by the system", avxReady, 0, 3, 13, 4, 0xdf},
      {"SSE not saved by the system", avxReady, 0, 5, 13, 4, 0xdf},
      {"AVX, but no XGETBV", sse4 | avx, 0, 7, 13, 4, 0xdf},
      {"AVX", avxReady | movbe, 0, 7, 13, 5, 0x3df},
      {"AES and F16C", avxReady | aes | f16c, 0, 7, 13, 5, 0x47df},
      {"AVX2 without BMI2", avxReady | fma, avx2 | bmi1, 7, 13, 5, 0x3df},
      {"AVX2 without BMI1", avxReady | fma, avx2 | bmi2, 7, 13, 5, 0x3df},
      {"AVX2 without FMA", avxReady, avx2 | bmi1 | bmi2, 7, 13, 5, 0x3df},
      {"FMA without AVX2", avxReady | fma, bmi1 | bmi2, 7, 13, 5, 0x3df},
      {"AVX2", avxReady | fma | movbe, avx2 | bmi1 | bmi2, 7, 7, 6, 0x83ff},
      {"AVX2 in a leaf that doesn't exist", avxReady | fma, avx2 | bmi1 | bmi2, 7, 4, 5, 0x3df},
  };
  for (const auto& c : cases) {
    // This brings back the defaults of the members, not zeros: maxLeaf is 13 again, and
    // savedStates 7.
    imagined = {};
    imagined.maxLeaf = c.maxLeaf;
    imagined.leaf1Ecx = c.ecx;
    imagined.leaf7Ebx = c.ebx;
    imagined.savedStates = c.savedStates;
    const ClassChoice choice = chooseClass(featureMask(cpu));
    EXPECT_EQ(choice.processorClass, c.processorClass) << c.processor;
    EXPECT_EQ(choice.enabledFeatures, c.enabled) << c.processor;
  }
  imagined = {};
  // The family is in bits 8 to 11: 0x100B00 has 0xB there, which adds 0x1000 to the basic 7.
  // Family 10, below, adds nothing.
  imagined.leaf1Eax = 0x100B00;  // family 11
  EXPECT_EQ(featureMask(cpu), 0x1007u);
  imagined.leaf1Eax = 0xA00;
  EXPECT_EQ(featureMask(cpu), 7u);
}

TEST(Cpu, LargestCache) {
  // Leaf 4 holds ways, partitions, line size and sets, each less 1. The two partitions are made up
  // for by halving the sets, so the size is ways * sets * 64: cache(3, 16, 8192) has 8 MiB.
  const auto cache = [](uint32_t type, uint32_t ways, uint32_t sets) {
    // Of the first level, with two partitions and lines of 64 bytes.
    return CpuidRegisters{1 << 5 | type, (ways - 1) << 22 | 1 << 12 | 63, sets / 2 - 1, 0};
  };
  imagined = {};
  const auto expect = [](StatusCode status, int bytes) {
    EXPECT_EQ(largestCache(cpu).status, status);
    EXPECT_EQ(largestCache(cpu).bytes, bytes);
  };
  imagined.maxLeaf = 4;
  expect(qimStsUnknownCacheSize, 0);
  // The size doesn't fit the int32_t result, and is clamped rather than wrapped to 0.
  imagined.leaf4 = {cache(3, 1024, 65536)};  // 2^32 bytes
  expect(qimStsNoErr, INT32_MAX);
  // Two entries of 64 MiB mustn't win: type 2 is an instruction cache, and type 0 ends the list.
  // Of the others, 8 MiB is the largest.
  imagined.leaf4 = {cache(1, 8, 64), cache(2, 16, 65536), cache(3, 8, 512), cache(3, 16, 8192), cache(0, 16, 65536)};
  expect(qimStsNoErr, 8 << 20);
  imagined.vendor = "GenuineOther";
  expect(qimStsNotSupportedCpu, 0);
  imagined.vendor = "GenuineOrlex";

  imagined.maxLeaf = 3;  // leaf 2 only
  expect(qimStsUnknownCacheSize, 0);
  // 16 MiB in each register in turn, smaller caches beside it, and a register that doesn't count.
  constexpr uint32_t with16 = 0x7A4D2100, without = 0x7A432100, ignored = 0x80EC0000;
  // The low byte of EAX is 1 in each set, and no descriptor. `ignored` has bit 31 set, by which
  // CPUID marks a register without valid descriptors.
  for (const CpuidRegisters& r : {CpuidRegisters{with16 | 1, without, ignored, without},
                                  {without | 1, with16, ignored, 0},
                                  {without | 1, ignored, with16, without},
                                  {without | 1, ignored, 0, with16}}) {
    imagined.leaf2 = r;
    expect(qimStsNoErr, 16 << 20);
  }
  imagined.maxLeaf = 2;
  // Now the low byte of EAX is 2, and the size counts as unknown, although EDX still lists 16 MiB.
  imagined.leaf2.eax++;
  expect(qimStsUnknownCacheSize, 0);
  imagined.maxLeaf = 1;
  expect(qimStsNotSupportedCpu, 0);

  EXPECT_EQ(getLargestCacheSize(nullptr), qimStsNullPtrErr);
  int32_t size = -1;
  // What this machine has can't be known here, so the two ways to ask are compared.
  // assumedCacheSize() must be positive even where detection fails.
  EXPECT_EQ(getLargestCacheSize(&size), largestCache(Cpu()).status);
  EXPECT_EQ(size, largestCache(Cpu()).bytes);
  EXPECT_GT(assumedCacheSize(), 0);
}

// Puts back the class that the test program runs in.
struct KeepClass {
  ~KeepClass() { useClass(kept); }
  // Read when the object is made, which must therefore happen before the first switch. The name
  // has to be one that useClass() lists, k3 to k7.
  const char* const kept = qimiGetLibVersion()->targetCpu;
};

TEST(Cpu, ClassByType) {
  const KeepClass keep;
  const struct {
    int code, processorClass;
    uint64_t enabled;
  } cases[] = {{0, 1, 0xf},   {32, 1, 0xf},  {33, 2, 0x1f},  {34, 2, 0x1f},   {36, 3, 0x3f}, {35, 4, 0x5f},
               {69, 4, 0xdf}, {37, 4, 0xdf}, {70, 5, 0xfdf}, {74, 6, 0xefff}, {38, 4, 0xcdf}};
  // The order matters: code 38 comes last, and the checks after the loop rely on its class 4 and
  // its features 0xcdf.
  for (const auto& c : cases) {
    EXPECT_EQ(initCpuByType(c.code), qimStsNoErr);
    EXPECT_EQ(processorClass, c.processorClass);
    EXPECT_EQ(getEnabledFeatures(), c.enabled);
  }
  // Codes that are refused come in two kinds, each with its own status. Neither changes the class.
  for (int code : {1, 11, 64, 65, 96}) EXPECT_EQ(initCpuByType(code), qimStsNotSupportedCpu);
  for (int code : {-2, 12, 1000}) EXPECT_EQ(initCpuByType(code), qimStsCpuMismatch);
  EXPECT_EQ(processorClass, 4);
  EXPECT_EQ(initCpuByType(-1), qimStsNonOrlexCpu);  // the machine is of another maker; forced features stay
  EXPECT_EQ(processorClass, 4);
  EXPECT_TRUE(testEnabledFeatures(featureSse3 | featureSse42));
  // All the features asked for must be enabled: SSE3 is, but AVX isn't, so the answer is false.
  EXPECT_FALSE(testEnabledFeatures(featureSse3 | featureAvx));

  uint64_t mask = featureInfoAsked;
  // With the tag in the mask, EAX and ECX choose the leaf and subleaf to read, here 13 and 1. The
  // call overwrites the mask with the enabled features, and so removes the tag for the next call.
  CpuidRegisters info = {13, 0, 1, 0};
  EXPECT_EQ(getCpuFeaturesEx(&mask, &info), qimStsNoErr);
  EXPECT_EQ(mask, 0xcdfu);
  EXPECT_EQ(info.eax, Cpu().cpuid(13, 1).eax);
  EXPECT_EQ(getCpuFeaturesEx(&mask, &info), qimStsNoErr);  // without the tag, leaf 1
  EXPECT_EQ(info.edx, Cpu().cpuid(1, 0).edx);
  EXPECT_EQ(getCpuFeaturesEx(&mask, nullptr), qimStsNoErr);
  EXPECT_EQ(getCpuFeaturesEx(nullptr, &info), qimStsNullPtrErr);
}

// Codes 68 and 71 share the class k5, and only the "+" in the name tells them apart.
TEST(Version, NamesTheClass) {
  const KeepClass keep;
  const struct {
    int code;
    const char *targetCpu, *image, *signal;
  } cases[] = {
      {66, "k3", "qimIP SSE3 (k3)", "qimSP SSE3 (k3)"},
      {67, "k4", "qimIP SSSE3 (k4)", "qimSP SSSE3 (k4)"},
      {36, "j4", "qimIP Nebu (j4)", "qimSP Nebu (j4)"},
      {68, "k5", "qimIP SSE4.1/4.2 (k5)", "qimSP SSE4.1/4.2 (k5)"},
      {71, "k5", "qimIP SSE4.1/4.2 (k5)+", "qimSP SSE4.1/4.2 (k5)+"},
      {73, "k6", "qimIP AVX (k6)", "qimSP AVX (k6)"},
      {74, "k7", "qimIP AVX2 (k7)", "qimSP AVX2 (k7)"},
  };
  const char* const version = qimiGetLibVersion()->version;
  for (const auto& c : cases) {
    initCpuByType(c.code);
    const LibraryVersionRecord *image = qimiGetLibVersion(), *signal = qimsGetLibVersion();
    EXPECT_STREQ(image->name, c.image);
    EXPECT_STREQ(signal->name, c.signal);
    for (const LibraryVersionRecord* record : {image, signal}) {
      EXPECT_STREQ(record->targetCpu, c.targetCpu);
      // Compares addresses, not text: every class must hand out the same version string.
      EXPECT_EQ(record->version, version);
      EXPECT_EQ(record->build, 37466);
    }
  }
  EXPECT_STREQ(version, "7.1.1 (r37466)");
  static_assert(sizeof(LibraryVersionRecord) == 48);
}

}  // namespace qim::QIM_CLASS
