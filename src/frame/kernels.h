/* The kernels behind writable cells: their prototypes, and the cells with the same types. */
#ifndef NIMBRO_KERNELS_H
#define NIMBRO_KERNELS_H

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN
#pragma GCC visibility push(hidden)

/* A family's kernels are declared here, those of one type in one declaration. */

#define NMB_KERNEL(kernel, portable, vector, arguments) extern __typeof__(portable) vector;
#include "frame/kernels.def"

#pragma GCC visibility pop

#define NMB_KERNEL(kernel, portable, vector, arguments) NIMBRO_API extern __typeof__(portable)* kernel##_;
#include "frame/kernels.def"

NIMBRO_END

#ifdef __cplusplus
namespace nmb {

// The kernel that a cell holds now. The operation mode may change while calls run: read it once for each row.
template <class Kernel>
inline Kernel* current(Kernel* const& cell)
{
    return __atomic_load_n(&cell, __ATOMIC_RELAXED);
}

} // namespace nmb
#endif

#endif
