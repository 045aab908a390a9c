// Registers of the processor that plain C++ doesn't reach, and what CPUID says bit by bit.
//
// How the processor rounds belongs to the calling thread. The compiler doesn't know that arithmetic depends on it, and
// may move an operation on values that it holds in registers past these calls. It keeps the order where the operands
// are loaded from the host's memory after one call and the results stored there before the next.
#pragma once
#include "core/cpu.h"

namespace qim {

int isNan_64f(double x);
int isFinite_64f(double x);

// MXCSR: how SSE and AVX instructions round, and their exceptions. Functions that set it return its old value.
// Rounding is 0 to nearest, 0x2000 down, 0x4000 up or 0x6000 towards zero.
uint32_t mxcsrGet();
uint32_t mxcsrSetRounding(uint32_t rounding);
uint32_t mxcsrSetMasked(uint32_t bits, uint32_t mask);
uint32_t mxcsrReset();
void mxcsrRestore(uint32_t saved);

// The x87 unit's control and status words, unchanged. Functions that set the control word return its old value.
uint16_t x87GetControlWord();
uint16_t x87SetControlWordMasked(uint16_t bits, uint16_t mask);
uint16_t x87SetControlWordIfDifferent(uint16_t bits, uint16_t mask);
void x87Restore(uint16_t word);
uint16_t x87GetStatusWord();
uint16_t x87GetAndClearStatusWord();

// The same two words in an encoding of their own. From bit 0: inexact result, underflow, overflow, division by zero,
// invalid operation. Bits 8 and 9: rounding. 16 and 17: precision. 18: infinity control. 19: denormal operand.
uint32_t x87ControlAbstract(uint32_t bits, uint32_t mask);  // returns the new word
uint32_t x87StatusAbstract();
uint32_t x87ClearStatusAbstract();

uint64_t readTimeStampCounter();

int cpuHasTsc(const Cpu& cpu = Cpu());
int cpuHasMmx(const Cpu& cpu = Cpu());
int cpuHasSse(const Cpu& cpu = Cpu());
int cpuHasSse2(const Cpu& cpu = Cpu());
int cpuHasSse3(const Cpu& cpu = Cpu());
int cpuHasSsse3(const Cpu& cpu = Cpu());
int cpuHasSse41(const Cpu& cpu = Cpu());
int cpuHasSse42(const Cpu& cpu = Cpu());
int cpuHasMovbe(const Cpu& cpu = Cpu());
int cpuHas64BitMode(const Cpu& cpu = Cpu());
int cpuHasHyperThreads(const Cpu& cpu = Cpu());
int cpuCoresPerPackage(const Cpu& cpu = Cpu());
int cpuHasDenormalsAreZero();

struct CpuInfo {
  uint32_t family, stepping, model, type;
  uint32_t leaf1Edx, leaf2Eax, leaf2Edx;
  uint32_t mmx, unused, sse, sse2, hyperThreads, sse3, mode64Bit, ssse3, coresPerPackage, sse41, sse42;
  uint32_t extendedFamily, extendedModel;
  uint32_t movbe, avx, osxsave;
};
// Fills all but the unused word. Returns what leaf 2 gives in EAX.
uint32_t fillCpuInfo(CpuInfo* info, const Cpu& cpu = Cpu());

}  // namespace qim
