/* Descriptors, matching, geometry and solvers. */
#ifndef NIMBRO_GEOMETRY_H
#define NIMBRO_GEOMETRY_H

#include "nimbro/core.h"

NIMBRO_BEGIN

NIMBRO_END

#endif
