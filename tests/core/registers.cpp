/*
 * Checks the helpers that classify doubles, drive the SSE and x87 control and status words, and
 * fill a processor record from CPUID answers. Several setters return the previous value, so that
 * one call's result proves what the call before it left. The floating-point tests change state of
 * the whole thread, so they save the control words first and put them back.
 */
#include "core/registers.h"

#include <math.h>

#include <limits>

#include "tests/frame.h"

namespace qim::QIM_CLASS {

TEST(Registers, NanAndInfinity) {
  using Limits = std::numeric_limits<double>;
  const struct {
    double x;
    int nan, finite;
  } cases[] = {{Limits::quiet_NaN(), 1, 0},
               {-Limits::signaling_NaN(), 1, 0},
               {Limits::infinity(), 0, 0},
               {-Limits::infinity(), 0, 0},
               {Limits::max(), 0, 1},
               {-Limits::denorm_min(), 0, 1},
               {0, 0, 1}};
  for (const auto& c : cases) {
    EXPECT_EQ(isNan_64f(c.x), c.nan) << c.x;
    EXPECT_EQ(isFinite_64f(c.x), c.finite) << c.x;
  }
}

TEST(Registers, SseRounding) {
  const uint32_t before = mxcsrReset();
  EXPECT_EQ(mxcsrSetRounding(0x6000), 0x1F80u);
  EXPECT_EQ(mxcsrSetRounding(0), 0x7F80u);
  // Only the bits of the mask 0x6000 are taken: 0xC000 & 0x6000 is 0x4000, rounding up, so 0x1F80
  // becomes 0x5F80 and 1.2 becomes 2.
  EXPECT_EQ(mxcsrSetMasked(0xC000, 0x6000), 0x1F80u);
  EXPECT_EQ(mxcsrGet(), 0x5F80u);
  volatile float x = 1.2f;
  EXPECT_EQ(lrintf(x), 2);
  mxcsrRestore(before);
}

TEST(Registers, X87Words) {
  const uint16_t before = x87SetControlWordMasked(0x37F, 0xFFFF);  // as a new thread has it
  x87GetAndClearStatusWord();
  EXPECT_EQ(x87ControlAbstract(0, 0), 0x8001Fu);
  EXPECT_EQ(x87GetControlWord(), 0x37F);
  EXPECT_EQ(x87ControlAbstract(0x10100, 0x30300), 0x9011Fu);
  EXPECT_EQ(x87SetControlWordIfDifferent(0x800, 0xC00), 0x67F);  // 53 bits, down
  EXPECT_EQ(x87GetControlWord(), 0xA7F);
  // The precision asked for, 0x30000, reads back as 0x20000. Rounding up, 0x200, stays from the
  // call before.
  EXPECT_EQ(x87ControlAbstract(0x70000, 0x70000), 0xE021Fu);  // 24 bits, and infinity control
  const struct {
    uint32_t abstract;
    uint16_t x87;
  } exceptions[] = {{0x1, 0x20}, {0x2, 0x10}, {0x4, 0x8}, {0x8, 0x4}, {0x10, 0x1}, {0x80000, 0x2}};
  for (const auto& e : exceptions) {  // all are masked but one
    // Otherwise the exception unmasked in the last round would still be so.
    x87Restore(0x37F);
    EXPECT_EQ(x87ControlAbstract(0, e.abstract), 0x8001F - e.abstract);
    EXPECT_EQ(x87GetControlWord(), 0x37F - e.x87);
  }
  x87Restore(before);

  // volatile leaves the divisions to run time: 1 / 0 raises 8, and 1 / 3, which is inexact, raises
  // 1.
  volatile long double zero = 0, three = 3, quotient = 1 / zero + 1 / three;
  (void)quotient;
  EXPECT_EQ(x87StatusAbstract(), 9u);
  EXPECT_EQ(x87ClearStatusAbstract(), 9u);
  EXPECT_EQ(x87StatusAbstract(), 0u);
}

TEST(Registers, ProcessorRecord) {
  const Cpu cpu = {[](uint32_t leaf, uint32_t) -> CpuidRegisters {
    switch (leaf) {
      case 0: return {4, 0, 0, 0};
      // The first number packs stepping 0xD, model 7, family 0xC, type 2, extended model 0xB and
      // extended family 0xA5.
      case 1: return {0x0A5B2C7D, 8 << 16, 1 << 0 | 1 << 19 | 1 << 22 | 1 << 28, 1 << 4 | 1 << 23 | 1 << 26 | 1 << 28};
      case 2: return {0x11, 0x12, 0x13, 0x14};
      case 4: return {5u << 26, 0, 0, 0};
      case 0x80000000: return {0x80000001, 0, 0, 0};
      case 0x80000001: return {0, 0, 0, 1 << 29};
      default: return {};
    }
  }};
  CpuInfo info;
  // Shows which fields are left alone: the ninth is still 0xEEEEEEEE.
  memset(&info, 0xEE, sizeof info);
  EXPECT_EQ(fillCpuInfo(&info, cpu), 0x11u);
  const std::array<uint32_t, 23> expected = {12, 13, 7, 2, 0x14800010, 0x11, 0x14, 1,   0xEEEEEEEE, 0, 1, 1,
                                             1,  1,  0, 6, 1,          0,    0xA5, 0xB, 1,          1, 0};
  std::array<uint32_t, 23> actual;
  static_assert(sizeof info == sizeof actual);
  memcpy(&actual, &info, sizeof actual);
  EXPECT_EQ(actual, expected);
  EXPECT_EQ(cpuHasTsc(cpu), 1);

  // Leaves that don't exist, and a package with a single thread.
  const Cpu old = {[](uint32_t, uint32_t) { return CpuidRegisters{0, 0x1010000, 0, ~0u}; }};
  // The feature bits are all set here, but the highest leaf is 0 and the thread count in ebx is 1,
  // which must prevail.
  EXPECT_EQ(cpuHas64BitMode(old), 0);
  EXPECT_EQ(cpuHasHyperThreads(old), 0);

  EXPECT_EQ(cpuHas64BitMode(), 1);  // of the processor at hand
  EXPECT_EQ(cpuHasDenormalsAreZero(), 1);
  const uint64_t now = readTimeStampCounter();
  EXPECT_GT(readTimeStampCounter(), now);
}

}  // namespace qim::QIM_CLASS
