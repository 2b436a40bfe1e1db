/* Function types of the kernels in functions.def: routines that portable functions call through exported
 * pointers, so that the operation mode can replace them. */
#ifndef NIMBRO_FEATURES_KERNELS_H
#define NIMBRO_FEATURES_KERNELS_H

#include "nimbro/features.h"

/* The FAST score of a pixel that is a corner at the given barrier: the largest barrier at which it still is
 * one. The offsets lead from the centre to its 16 neighbours, in their order on the circle. */
typedef uint32_t nmbCornerScore(const uint8_t* centre, const int32_t* ringOffsets, uint32_t barrier);

/* Prepares the flood fill that finds stable regions (MSER) in the handle's current image, either dark or
 * bright ones: writes its mask and empties its stacks of pixels. The result has no meaning. */
typedef uint32_t nmbMserMask(nmbMserHandle* handle);

/* Write the bounding rectangle of each region: its first and last column, its last and first row. The points
 * lie in xy, one region after the other, or in pathArray, where those of region i begin at
 * staPointsInPath[i]. */
typedef void nmbMserBoxes(const uint16_t* xy, uint32_t numContours, const uint32_t* numPointsInContour,
                          uint16_t* recArray);
typedef uint32_t nmbMserPathBoxes(uint32_t numContours, const uint32_t* numPointsInContour,
                                  const uint32_t* staPointsInPath, const uint16_t* pathArray,
                                  uint16_t* recArray);

#endif
