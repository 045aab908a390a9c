// Vectors changed element by element.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// dst[i] = value(at), where at(src) stands for src[i] in any vector src. Both functions return as many elements at a
// time as the processor's vectors hold. dst may be one of the sources.
template <class T, class Value>
QIM_INLINE inline void forEach(T* dst, int64_t length, Value value) {
  using V = Vector<T, (std::is_integral_v<T> ? integerBytes : floatBytes) / sizeof(T)>;
  int64_t i = 0;
#pragma GCC unroll 4
  for (; i + lanes<V> <= length; i += lanes<V>)
    store(dst + i, V(value([=](const T* src) QIM_INLINE { return load<V>(src + i); })));
  const int64_t rest = length - i;
  if (rest > 0)
    storeFirst(dst + i, V(value([=](const T* src) QIM_INLINE { return loadFirst<V>(src + i, rest); })), rest);
}

// dst[i] = rule(src[i])
template <class T, class Rule>
QIM_INLINE inline void forEach(const T* src, T* dst, int64_t length, Rule rule) {
  forEach(dst, length, [=](auto at) QIM_INLINE { return rule(at(src)); });
}

}  // namespace qim::QIM_CLASS
