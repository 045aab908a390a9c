// The exports that have a body for each processor class. Each is a jump through its row of bodies, by the class in use.
#include "core/cpu.h"
#include "core/export.h"
#include "uQIM.h"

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

// Rows are in the order of processorClass. For C++, a jump is a function of its own without parameters, or each would
// have to repeat its export's parameters. For the linker, it has the export's name.
//
// A jump leaves the caller's arguments where they are. Flags like -fstack-protector-all or -pg have the compiler put
// code of its own at the start of functions, naked ones, too, and that would overwrite the arguments: hence the
// attributes.
#define EXPORT(number, name)                                                                          \
  DECLARE_BODY(k3, name)                                                                              \
  DECLARE_BODY(k4, name)                                                                              \
  DECLARE_BODY(k5, name)                                                                              \
  DECLARE_BODY(k6, name)                                                                              \
  DECLARE_BODY(k7, name)                                                                              \
  extern "C" __attribute__((used)) decltype(name)* const name##_row[] = {                             \
      NAMESPACE_OF(k3)::name, NAMESPACE_OF(k3)::name, NAMESPACE_OF(k4)::name, NAMESPACE_OF(k4)::name, \
      NAMESPACE_OF(k5)::name, NAMESPACE_OF(k6)::name, NAMESPACE_OF(k7)::name};                        \
  extern "C" QIM_EXPORTED void name##_jump() __asm__(#name);                                          \
  __attribute__((naked, no_stack_protector, no_instrument_function,                                   \
                 no_profile_instrument_function)) void name##_jump() {                                \
    __asm__(                                                                                          \
        "movslq processorClass(%rip), %rax\n"                                                         \
        "lea " #name                                                                                  \
        "_row(%rip), %r11\n"                                                                          \
        "jmp *(%r11, %rax, 8)");                                                                      \
  }
#define CORE_EXPORT(number, name)

#include "core/exports.def"
