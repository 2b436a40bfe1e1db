/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_FEATURES_KERNELS_H
#define NIMBRO_FEATURES_KERNELS_H

#include "nimbro/features.h"

/* The score of a corner that is found with the barrier. The offsets lead to its 16 neighbours on the circle,
 * in their order. */
typedef uint32_t nmbCornerScore(const uint8_t* centre, const int32_t* ringOffsets, uint32_t barrier);

/* Prepare the image of a call for the flood of one polarity. The result has no meaning. */
typedef uint32_t nmbMserMask(nmbMserHandle* handle);

/* The rectangles around regions whose points follow each other, or begin in a path where it is told. */
typedef void nmbMserBoxes(const uint16_t* xy, uint32_t numContours, const uint32_t* numPointsInContour,
                          uint16_t* recArray);
typedef uint32_t nmbMserPathBoxes(uint32_t numContours, const uint32_t* numPointsInContour,
                                  const uint32_t* staPointsInPath, const uint16_t* pathArray,
                                  uint16_t* recArray);

#endif
