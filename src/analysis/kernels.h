/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_ANALYSIS_KERNELS_H
#define NIMBRO_ANALYSIS_KERNELS_H

#include "nimbro/analysis.h"

#endif
