/* Image analysis, motion, contours and segmentation. */
#ifndef NIMBRO_ANALYSIS_H
#define NIMBRO_ANALYSIS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

NIMBRO_END

#endif
