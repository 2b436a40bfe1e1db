/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_FEATURES_KERNELS_H
#define NIMBRO_FEATURES_KERNELS_H

#include "nimbro/features.h"

/* The score of a corner that is found with the barrier. The offsets lead to its 16 neighbours on the circle,
 * in their order. */
typedef uint32_t nmbCornerScore(const uint8_t* centre, const int32_t* ringOffsets, uint32_t barrier);

#endif
