/* All functions of nimbro for image processing and computer vision, for C and C++.
 *
 * An image is a pointer to its first pixel, a width and height in pixels, and a stride: the bytes from the
 * start of a row to that of the next. Where a function doesn't say otherwise, a stride of 0 stands for packed
 * rows, and an image has one channel: nimbro/filters.h shows what to do with a colour picture. To crop an
 * image, pass the address of the part's first pixel, the part's width and height, and the stride of the
 * whole. Names contain the element type, u8, s8, u16, s16, u32, s32 or f32, followed by that of the result if
 * it is another one.
 *
 * Several threads may call functions at once, unless one writes what another uses. A search tree, model or
 * handle serves one call at a time. To use all cores, give each thread a band of the image's rows:
 *
 *     nmbColorRGB888ToGrayu8(rgb + 3 * width * top, width, bottom - top, 0, grey + width * top, 0);
 *
 * In frames with half as many rows of chroma (4:2:0), bands begin at even rows. Where a filter doesn't write
 * the outermost n rows, also give it the n rows before and after the band. Where results depend on other rows
 * in another way, give each thread an image or a channel of its own. */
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
