/* Declares every implementation that the manifest names, with the type of its function: a definition with
 * another signature doesn't compile. */
#ifndef NIMBRO_IMPLEMENTATIONS_H
#define NIMBRO_IMPLEMENTATIONS_H

#include "frame/kernels.h"
#include "nimbro.h"

NIMBRO_BEGIN
#pragma GCC visibility push(hidden)

#define NMB_FUNCTION(id, function, portable, vector, arguments) extern __typeof__(function) portable, vector;
#define NMB_PORTABLE(id, function, portable, arguments) extern __typeof__(function) portable;
#include "frame/functions.def"

#pragma GCC visibility pop
NIMBRO_END

#endif
