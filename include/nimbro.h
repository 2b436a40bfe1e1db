/* The function interface of nimbro: image processing and computer vision, usable from C and C++.
 *
 * Images are pointers to their first pixel with width, height and the bytes between row starts (0: packed
 * rows). The element types stand in the names: u8, s8, u16, s16, u32, s32, f32, input before output. */
#ifndef NIMBRO_H
#define NIMBRO_H

#include "nimbro/arithmetic.h"
#include "nimbro/channels.h"
#include "nimbro/chroma.h"
#include "nimbro/colorBlocks.h"
#include "nimbro/colorSpaces.h"
#include "nimbro/frame.h"
#include "nimbro/layout.h"
#include "nimbro/products.h"
#include "nimbro/rgb.h"
#include "nimbro/statistics.h"

#endif
