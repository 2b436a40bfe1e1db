/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_FILTERS_KERNELS_H
#define NIMBRO_FILTERS_KERNELS_H

#include "nimbro/filters.h"

#endif
