/* Declares all variants of the library's functions, and of the kernels (routines that functions share): for
 * the tables, and for the test and the benchmark of all functions. */
#ifndef NIMBRO_TABLES_EVERYTHING_H
#define NIMBRO_TABLES_EVERYTHING_H

#include "colour/kernels.h"
#include "features/kernels.h"
#include "filters/kernels.h"
#include "matching/kernels.h"
#include "motion/kernels.h"
#include "nimbro/arithmetic.h"
#include "nimbro/edges.h"
#include "nimbro/geometry.h"
#include "resampling/kernels.h"
#include "shapes/kernels.h"
#include "statistics/kernels.h"
#include "transforms/kernels.h"

#define NMB_ROWS "tables/manifest.def"
#include "core/declarations.def"

#endif
