/* The function interface of nimbro: image processing and computer vision, usable from C and C++.
 *
 * Images are pointers to their first pixel with width, height and the bytes between row starts (0: packed
 * rows). The element types stand in the names: u8, s8, u16, s16, u32, s32, f32, input before output. */
#ifndef NIMBRO_H
#define NIMBRO_H

#include "nimbro/arithmetic.h"
#include "nimbro/colour.h"
#include "nimbro/core.h"
#include "nimbro/edges.h"
#include "nimbro/features.h"
#include "nimbro/filters.h"
#include "nimbro/geometry.h"
#include "nimbro/matching.h"
#include "nimbro/motion.h"
#include "nimbro/resampling.h"
#include "nimbro/shapes.h"
#include "nimbro/statistics.h"
#include "nimbro/transforms.h"

#endif
