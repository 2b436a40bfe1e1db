/* Smoothing, gradients, edges and adaptive thresholds. */
#ifndef NIMBRO_EDGES_H
#define NIMBRO_EDGES_H

#include "nimbro/core.h"

NIMBRO_BEGIN

NIMBRO_END

#endif
