/* Every implementation and kernel of the library, for the tables and for programs that run through them. */
#ifndef NIMBRO_EVERYTHING_H
#define NIMBRO_EVERYTHING_H

#include "analysis/kernels.h"
#include "colour/kernels.h"
#include "edges/kernels.h"
#include "features/kernels.h"
#include "filters/kernels.h"
#include "geometry/kernels.h"
#include "nimbro/arithmetic.h"
#include "resampling/kernels.h"

#define NMB_ROWS "tables/manifest.def"
#include "core/theme.h"

#endif
