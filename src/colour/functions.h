// Declares what functions.def names: the variants of this folder's functions, its kernels, and the pointers
// through which they are called. nmb::colour is the namespace for all private names of this folder.
#pragma once

#include "colour/kernels.h"

#define NMB_ROWS "colour/functions.def"
#include "core/declarations.def"

namespace nmb::colour {
using namespace nmb; // so that "using namespace nmb::colour" is enough
}
