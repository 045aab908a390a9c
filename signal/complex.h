// Complex numbers as they lie in memory: the real part first.
#pragma once
#include "core/class.h"

namespace qim::QIM_CLASS {

template <class T>
struct Complex {
  T re, im;
};
using Complex16s = Complex<int16_t>;
using Complex32f = Complex<float>;
using Complex64f = Complex<double>;

}  // namespace qim::QIM_CLASS
