// The exports that have a body for each processor class. Each is a jump through its row of bodies, by the class in use.
// The jump is written in assembly: C++ would have to repeat the parameters of every function.
#include "core/cpu.h"
#include "uQIM.h"

__asm__(R"(
.macro jump_by_class name
  .pushsection .text  # left again at the end: what the compiler writes next belongs elsewhere
  .balign 16
  .globl \name
  .type \name, @function
\name:
  .cfi_startproc
  endbr64
  movslq processorClass(%rip), %rax
  lea \name\()_row(%rip), %r11
  jmp *(%r11, %rax, 8)
  .cfi_endproc
  .size \name, . - \name
  .popsection
.endm
)");

#ifdef QIM_CLASS  // compiled for the tests of one class, which hold no other
#define NAMESPACE_OF(processorClass) qim::QIM_CLASS
#else
#define NAMESPACE_OF(processorClass) qim::processorClass
#endif

// A body has the parameters of the public function: one with others is missing when the library is linked.
#define DECLARE_BODY(processorClass, name) \
  namespace NAMESPACE_OF(processorClass) { \
    decltype(::name) name;                 \
  }

// Rows are in the order of processorClass.
#define EXPORT(name)                                                                                  \
  DECLARE_BODY(k3, name)                                                                              \
  DECLARE_BODY(k4, name)                                                                              \
  DECLARE_BODY(k5, name)                                                                              \
  DECLARE_BODY(k6, name)                                                                              \
  DECLARE_BODY(k7, name)                                                                              \
  extern "C" __attribute__((used, visibility("hidden"))) decltype(name)* const name##_row[] = {       \
      NAMESPACE_OF(k3)::name, NAMESPACE_OF(k3)::name, NAMESPACE_OF(k4)::name, NAMESPACE_OF(k4)::name, \
      NAMESPACE_OF(k5)::name, NAMESPACE_OF(k6)::name, NAMESPACE_OF(k7)::name};                        \
  __asm__("jump_by_class " #name);

#include "core/exports.def"
