/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_EDGES_KERNELS_H
#define NIMBRO_EDGES_KERNELS_H

#include "nimbro/edges.h"

#endif
