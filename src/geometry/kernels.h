/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_GEOMETRY_KERNELS_H
#define NIMBRO_GEOMETRY_KERNELS_H

#include "nimbro/geometry.h"

#endif
