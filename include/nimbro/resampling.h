/* Scaling, pyramids, warps and transforms. */
#ifndef NIMBRO_RESAMPLING_H
#define NIMBRO_RESAMPLING_H

#include "nimbro/core.h"

NIMBRO_BEGIN

NIMBRO_END

#endif
