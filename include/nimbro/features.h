/* Corners and stable regions. */
#ifndef NIMBRO_FEATURES_H
#define NIMBRO_FEATURES_H

#include "nimbro/core.h"

NIMBRO_BEGIN

NIMBRO_END

#endif
