/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_FEATURES_KERNELS_H
#define NIMBRO_FEATURES_KERNELS_H

#include "nimbro/features.h"

#endif
