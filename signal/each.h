// Vectors changed element by element.
#pragma once
#include "core/vector.h"

namespace qim::QIM_CLASS {

// dst[i] = rule(src[i]), as many at a time as a vector holds. dst may be src.
template <class T, class Rule>
QIM_INLINE inline void forEach(const T* src, T* dst, int64_t length, Rule rule) {
  using V = Vector<T, (std::is_integral_v<T> ? integerBytes : floatBytes) / sizeof(T)>;
  int64_t i = 0;
#pragma GCC unroll 4
  for (; i + lanes<V> <= length; i += lanes<V>) store(dst + i, V(rule(load<V>(src + i))));
  if (i < length) storeFirst(dst + i, V(rule(loadFirst<V>(src + i, length - i))), length - i);
}

}  // namespace qim::QIM_CLASS
