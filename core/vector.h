// The words in which kernels speak of vectors. The types are the compiler's own: + - * < ?: and [] work on them. These
// files have the rest, for 16 and 32 bytes alike, and grow when a family needs a word.
#pragma once
#include "core/vector/arithmetic.h"
#include "core/vector/lanes.h"
#include "core/vector/memory.h"
