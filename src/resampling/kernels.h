/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_RESAMPLING_KERNELS_H
#define NIMBRO_RESAMPLING_KERNELS_H

#include "nimbro/resampling.h"

#endif
