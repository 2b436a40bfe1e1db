/* Linear filters, medians, morphology and thresholds. */
#ifndef NIMBRO_FILTERS_H
#define NIMBRO_FILTERS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

NIMBRO_END

#endif
