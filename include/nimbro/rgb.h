/* Packed RGB layouts, and RGB to and from YCbCr.
 *
 * RGB565 is a little-endian word with red in its low 5 bits and blue in its high 5; the other names spell the
 * order of the bytes. A stride of 0 means packed rows. An image that isn't accepted is logged and nothing is
 * written. */
#ifndef NIMBRO_RGB_H
#define NIMBRO_RGB_H

#include "nimbro/export.h"

#include <stdint.h>

/* Converts pictures between packed colour layouts, and between these and YCbCr with its chroma in
   two planes or in one plane of pairs. Each function goes from one layout to another in the
   caller's buffers; where no direct way is declared, chain two calls with a buffer between them.
   The ways to and from YCbCr don't mirror each other: the first takes a pixel's first component
   for blue, the second writes red first. So RGB888 sent there and back comes out with red and blue
   exchanged, while BGR888 comes out as RGB888. No function returns a result, so check sizes before
   the call: a picture that isn't accepted leaves the old contents in the destination. */
NIMBRO_BEGIN

/* ---- Packed RGB ---- */

/* Another layout, without arithmetic: 8 bits lose their low ones for 565, which come back as 0. Alpha is 255
 * unless both sides have it. */
NIMBRO_API void nmbColorRGB565ToBGR565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Two bytes become three. The bits that 565 lacks stay 0 and aren't filled by repeating the high
   ones, so white comes out as 248, 252, 248 and not as 255 three times. */
NIMBRO_API void nmbColorRGB565ToBGR888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* White becomes 248, 252, 248, 255: only alpha reaches the full value, because it is set and not
   widened from 5 or 6 bits. */
NIMBRO_API void nmbColorRGB565ToBGRA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The word 0x001F, full red, becomes the bytes 248, 0, 0. Converting back to RGB565 gives the same
   word again, since only zero bits were added. */
NIMBRO_API void nmbColorRGB565ToRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Rows double in size: 640 pixels take 1280 bytes in src and 2560 in dst, so a stride can't be
   handed on from one side to the other. */
NIMBRO_API void nmbColorRGB565ToRGBA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Red loses 3 bits, green 2 and blue 3, and red ends up in the high bits: 255, 0, 0 becomes
   0xF800. Values are cut, not rounded, so 200 to 207 all become 25, which widens to 200 again. */
NIMBRO_API void nmbColorRGB888ToBGR565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Exchanges the first and third byte of each pixel, so a second call restores the picture. It is
   the step to put before the RGB888 to YCbCr functions for a picture with red first. */
NIMBRO_API void nmbColorRGB888ToBGR888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Exchanges red and blue and adds an alpha of 255, so the result is opaque. A packed row grows
   from 3 to 4 bytes for each pixel. */
NIMBRO_API void nmbColorRGB888ToBGRA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The bytes 255, 128, 0 give red 31, green 32 and blue 0, thus 31 + 32 * 32 = 1055, or 0x041F.
   Without rounding, red and blue below 8 and green below 4 vanish. */
NIMBRO_API void nmbColorRGB888ToRGB565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Keeps the order of the colours and adds an alpha of 255. This gives the four interleaved
   channels that nmbRemapRGBA8888BLu8 and its nearest-neighbour twin in nimbro/resampling.h take. */
NIMBRO_API void nmbColorRGB888ToRGBA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Alpha is dropped, not multiplied into the colours: a fully transparent red pixel, 255, 0, 0, 0,
   still becomes 0xF800. Blend with a background before if transparency matters. */
NIMBRO_API void nmbColorRGBA8888ToBGR565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Alpha can't be brought back afterwards: the functions that add it set 255. Keep the source if
   its transparency is still needed. */
NIMBRO_API void nmbColorRGBA8888ToBGR888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The one conversion here that has alpha on both sides, so alpha is copied instead of set or
   dropped. As it only exchanges the first and third byte, it also turns BGRA8888 into RGBA8888. */
NIMBRO_API void nmbColorRGBA8888ToBGRA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Halves the size of a packed row, from 4 to 2 bytes for each pixel. Colours are cut as in
   nmbColorRGB888ToRGB565u8, and transparent pixels keep theirs. */
NIMBRO_API void nmbColorRGBA8888ToRGB565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Copies three bytes of every four. After nmbColorRGB888ToRGBA8888u8 it gives back the original
   picture exactly. */
NIMBRO_API void nmbColorRGBA8888ToRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ---- RGB to YCbCr ---- */

/* Full-range BT.601. These functions take a pixel's first component for BLUE, whatever the layout's name
 * says; put an image with red first into BGR order before.
 *
 * Chroma isn't averaged: a sample is that of the left (and upper) pixel it stands for. In 4:2:2 and 4:2:0 the
 * width must be even; rows of an odd width that have chroma are left unwritten. A chroma stride of 0 means
 * srcWidth / 2 here, rounded down, and (srcWidth + 1) / 2 in the way back, so for odd widths the two don't
 * chain. */
NIMBRO_API void nmbColorRGB565ToYCbCr444Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* In this layout the first component is the low 5 bits of the word, and these count as blue. For
   true colours, call nmbColorRGB565ToBGR565u8 first. Each row has chroma in 4:2:2, so an odd width
   leaves all rows unwritten. */
NIMBRO_API void nmbColorRGB565ToYCbCr422Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* Chroma sample (i, j) is that of pixel (2 * i, 2 * j). A picture of 640 x 480 needs 307200 bytes
   for Y and 320 * 240 = 76800 each for Cb and Cr, if rows are packed. */
NIMBRO_API void nmbColorRGB565ToYCbCr420Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* Each pixel has its own chroma, so odd widths are fine, and the three planes have the same size.
   The bytes 255, 0, 0 count as full blue and give a Y of about 0.114 * 255 = 29; as red they would
   give about 76. */
NIMBRO_API void nmbColorRGB888ToYCbCr444Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* Chroma comes from columns 0, 2, 4 and so on. A coloured line one pixel wide in an odd column
   thus changes Y but leaves no trace in Cb and Cr. Smooth the picture before if that matters. */
NIMBRO_API void nmbColorRGB888ToYCbCr422Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* Three of four pixels don't contribute to chroma, which can make thin coloured details flicker or
   vanish. Only every second row has chroma here, so with an odd width the planes can end up partly
   written. */
NIMBRO_API void nmbColorRGB888ToYCbCr420Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* YCbCr has no place for alpha, so it is lost. For a picture with red first,
   nmbColorRGBA8888ToBGRA8888u8 gives the order that is needed here. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr444Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                   uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                   uint32_t dstCrStride);
/* Both chroma planes have half the width but the full height: 640 x 480 pixels need 320 x 480
   samples in each. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr422Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                   uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                   uint32_t dstCrStride);
/* With packed rows and even sizes, the three planes together take 1.5 bytes for each pixel,
   against 4 in the source. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr420Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                   uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                   uint32_t dstCrStride);

/* The same with one plane of chroma pairs, Cb first. */
NIMBRO_API void nmbColorRGB565ToYCbCr444PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* A pair stands for two columns, so a row of chroma holds srcWidth / 2 pairs, which is srcWidth
   bytes, as many as a row of Y. The plane has srcHeight rows. */
NIMBRO_API void nmbColorRGB565ToYCbCr422PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* This is the layout widely known as NV12. For 640 x 480 pixels, dstC needs 240 rows of 320 pairs,
   thus 640 bytes in each. */
NIMBRO_API void nmbColorRGB565ToYCbCr420PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* With a pair for every pixel, a row of dstC takes 2 * srcWidth bytes, twice a row of dstY. A
   buffer made for 4:2:2 or 4:2:0 is too small. */
NIMBRO_API void nmbColorRGB888ToYCbCr444PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* Pair i of a row comes from column 2 * i and lies at bytes 2 * i (Cb) and 2 * i + 1 (Cr): bytes 4
   and 5 belong to columns 4 and 5, but show only the colour of column 4. */
NIMBRO_API void nmbColorRGB888ToYCbCr422PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* A consumer that wants NV21 expects Cr first, so the two bytes of each pair must be exchanged
   after this call. */
NIMBRO_API void nmbColorRGB888ToYCbCr420PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* Two planes replace the four channels: Y with one byte and chroma with two for each pixel. Alpha
   is dropped. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr444PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                         uint32_t srcHeight, uint32_t srcStride,
                                                         uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride,
                                                         uint32_t dstCStride);
NIMBRO_API void nmbColorRGBA8888ToYCbCr422PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                         uint32_t srcHeight, uint32_t srcStride,
                                                         uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride,
                                                         uint32_t dstCStride);
/* Pair (i, j) takes its colour from the pixel in column 2 * i and row 2 * j, whatever its alpha
   is: a transparent pixel there can colour the four pixels that share the pair. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr420PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                         uint32_t srcHeight, uint32_t srcStride,
                                                         uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride,
                                                         uint32_t dstCStride);

/* ---- YCbCr to RGB ---- */

/* Full-range BT.601, red first. Chroma isn't interpolated. Any size is converted whole. */
NIMBRO_API void nmbColorYCbCr444PlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* Where Cb and Cr are 128 the pixel is grey, and all three bytes equal Y. Strong chroma can lead
   outside 0 to 255: Y 255 with Cr 255 asks for a red of about 433, more than a byte can hold. */
NIMBRO_API void nmbColorYCbCr444PlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* The source has no transparency, so treat alpha as a filler that makes the picture opaque. */
NIMBRO_API void nmbColorYCbCr444PlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                   const uint8_t* srcCr, uint32_t srcWidth,
                                                   uint32_t srcHeight, uint32_t srcYStride,
                                                   uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dst,
                                                   uint32_t dstStride);
/* The pixel in column x takes chroma sample x / 2, rounded down. For an odd width the last sample
   serves one pixel only: 5 columns need (5 + 1) / 2 = 3 samples in each chroma row. */
NIMBRO_API void nmbColorYCbCr422PlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* Chroma is repeated, so colour edges fall on even columns even where Y has its edge on an odd
   one. */
NIMBRO_API void nmbColorYCbCr422PlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbColorYCbCr422PlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                   const uint8_t* srcCr, uint32_t srcWidth,
                                                   uint32_t srcHeight, uint32_t srcYStride,
                                                   uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dst,
                                                   uint32_t dstStride);
/* Pixel (x, y) uses the sample in column x / 2 and row y / 2, both rounded down. A picture of 5 x
   3 pixels therefore needs chroma planes of 3 x 2 samples. */
NIMBRO_API void nmbColorYCbCr420PlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* Takes I420 as it is. In YV12 the Cr plane is stored before the Cb plane, so set the pointers by
   content, not by their order in memory. The strides must then match the planes that they belong
   to. */
NIMBRO_API void nmbColorYCbCr420PlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* When planes were written for an odd width with a chroma stride of 0 meaning srcWidth / 2, pass
   that number here. For 5 columns, 0 would mean 3 bytes on this side and shift each further row. */
NIMBRO_API void nmbColorYCbCr420PlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                   const uint8_t* srcCr, uint32_t srcWidth,
                                                   uint32_t srcHeight, uint32_t srcYStride,
                                                   uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dst,
                                                   uint32_t dstStride);

/* The same from one plane of chroma pairs, Cb first. Of an odd width in 4:2:2 and 4:2:0, the last Cr
 * is read one byte behind the srcWidth bytes of its row; in the plane's last row the Cr before it serves.
 * nmbColorYCbCr422PseudoPlanarToRGB888u8 alone rejects a width of 1. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* A row of srcC has 2 * srcWidth bytes, and every Cb has its Cr, so odd widths need no extra byte
   here. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                         uint32_t srcWidth, uint32_t srcHeight,
                                                         uint32_t srcYStride, uint32_t srcCStride,
                                                         uint8_t* dst, uint32_t dstStride);
/* With 5 columns a row holds Cb0, Cr0, Cb1, Cr1, Cb2 in bytes 0 to 4, and Cr2 is read from byte 5.
   Give a stride of at least 6: with 5, that byte would be the first Cb of the next row. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* A picture of one column is logged and dst keeps its old contents.
   nmbColorYCbCr422PseudoPlanarToRGBA8888u8 accepts this width, and nmbColorRGBA8888ToRGB888u8 can
   then drop the alpha. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                         uint32_t srcWidth, uint32_t srcHeight,
                                                         uint32_t srcYStride, uint32_t srcCStride,
                                                         uint8_t* dst, uint32_t dstStride);
/* For an odd width, the last column of the rows that use the plane's last row gets the Cr of the
   pair before. With 5 columns this is Cb2 with Cr1, so its colour can differ slightly from that of
   the rows above. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* Takes NV12. Fed with NV21 it would read each Cr as Cb and the other way round, which gives false
   colours but no message, since sizes are the same. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* Two rows of Y share one row of pairs. An odd height thus needs (srcHeight + 1) / 2 rows in srcC:
   3 rows of pixels read 2 rows of chroma. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                         uint32_t srcWidth, uint32_t srcHeight,
                                                         uint32_t srcYStride, uint32_t srcCStride,
                                                         uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
