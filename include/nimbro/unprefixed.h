/* Functions and tables that the library exports under names without its prefix, grouped as in the other
 * headers. nimbro.h doesn't include this header, so that programs can use the same names for things of their
 * own. */
#ifndef NIMBRO_UNPREFIXED_H
#define NIMBRO_UNPREFIXED_H

#include "nimbro/core.h"

NIMBRO_BEGIN

struct nmbBGCodeWord;

/* ---- Core ---- */

/* If this is 0, the DSP also gets small and unaligned images. */
NIMBRO_API extern uint32_t HW_constraint_checks_enable;
/* If this isn't 0, every call is logged. */
NIMBRO_API extern uint8_t libLogPrint;
/* The number of processors that were online when the mode was set. */
NIMBRO_API extern uint32_t nNmbAvailableProc;

/* For callers with tables of their own, which say where each function of the library runs. The functions
 * below write NIMBRO_IMPL_DSP or NIMBRO_IMPL_GPU to some entries. They return 0; 1 if implTable or
 * internalImplTable is null, or without a DSP. Without one uHWPerformanceModeTable returns 0 all the same. */

/* Chooses the DSP for the functions that nmbModeLowPower runs there. */
NIMBRO_API unsigned uHWLowPowerModeTable(NMB_FUNC_MANAGER* manager);
/* Chooses the DSP and the GPU for the functions that nmbModePerformance runs there. */
NIMBRO_API unsigned uHWPerformanceModeTable(NMB_FUNC_MANAGER* manager);
/* Chooses the DSP for the functions that nmbModeCpuOffload runs there. */
NIMBRO_API unsigned uKCpuOffloadModeTable(NMB_FUNC_MANAGER* manager);

/* Returns nmbAvailableHardware(nmbModeLowPower). */
NIMBRO_API unsigned uHWLowPowerMode(void);
/* Returns nmbAvailableHardware(nmbModePerformance). */
NIMBRO_API unsigned uHWPerformanceMode(void);
/* Returns nmbAvailableHardware(nmbModeCpuOffload). */
NIMBRO_API unsigned uKCpuOffloadMode(void);

/* Calls the remote library's probeKXTime, which measures times on the DSP and defines what arguments and
 * result mean. Returns 0 without the remote library. */
NIMBRO_API uint64_t probeKXTime(uint32_t first, uint32_t second);

/* Random numbers. With n > 0 it sets the seed and returns 0, else it returns the next number, 1 to
 * 2147483646. Until a seed is set it always returns 2147483647. */
NIMBRO_API int randValue(int n);

/* ---- Arithmetic ---- */

/* The number of one bits in each byte value. */
NIMBRO_API extern const uint8_t precomputed[256];
/* Cosine and sine of k / 256 of a full turn; 16384 stands for 1. */
NIMBRO_API extern const int16_t phasorLUT[256][2];

/* ---- Colour ---- */

/* 65536 / x, rounded; 0 for x = 0. */
NIMBRO_API extern const uint32_t OneByxLUT[256];
/* The linear intensity of each sRGB value; 16384 stands for 1. */
NIMBRO_API extern const uint16_t POW2DOT4TABLE2[256];
/* The cube root of i / 256; 16384 stands for 1. The last entry repeats the one before. */
NIMBRO_API extern const uint16_t POW1O3TABLE[258];

/* Conversions of a row of n pixels of four bytes: Y, Cb, Cr and an unused one. */

/* Writes luma, and the chroma of the even pixels as pairs (4:2:2). n is even. */
NIMBRO_API void yuva_to_yyuvC(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, uint32_t n);
/* Writes only luma. */
NIMBRO_API void yuva_to_yC(const uint8_t* src, uint8_t* dst, uint32_t n);

/* ---- Statistics ---- */

/* i, i^2 and i^3 for i from 0 to 31. */
NIMBRO_API extern const int32_t idx_LUTs32[32], idxSq_LUTs32[32], idxCu_LUTs32[32];
/* i, i^2 and i^3 for i from 0 to 31, as floats. */
NIMBRO_API extern const float idx_LUTf32[32], idxSq_LUTf32[32], idxCu_LUTf32[32];

/* ---- Filters ---- */

/* Copies an image into a larger one in packed rows, with margins of half the kernel's size, rounded down, on
 * each side. borderType is an nmbBorderType: FILL fills the margins with borderValue, CLAMP repeats the
 * outermost pixels, others give zeros. */
NIMBRO_API void PadImageu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t kernelWidth, uint32_t kernelHeight, int32_t borderType,
                           uint8_t borderValue);

/* The weights of the 5 x 5 Gaussian filters, row by row. */
NIMBRO_API extern const int32_t knl5x5[25];
/* The weights of the 11 x 11 Gaussian filter, row by row. */
NIMBRO_API extern const int32_t knl11x11[121];
/* nmbFilterCorrSepMxNu8 shifts the sums of its row kernel to the right by Shifts_Tbl[taps] bits, so that they
 * fit 16 bits. */
NIMBRO_API extern const uint32_t Shifts_Tbl[33];
/* The weights of the bilateral filters: colorWeight by the difference between two grey levels, the others by
 * the position in the round window of 5 x 5, 7 x 7 or 9 x 9 pixels, row by row. */
NIMBRO_API extern const float colorWeight[256], spaceWeight55[13], spaceWeight77[29], spaceWeight99[49];

/* ---- Shapes ---- */

/* Returns 1 if the path from the first point over the second to the third turns counter-clockwise, as one
 * sees it in an image, else 0. */
NIMBRO_API int32_t v_cross_sgn(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t x2, int32_t y2);
/* Returns 1 if the three points lie on a line, else 0. */
NIMBRO_API int32_t v_collinear(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t x2, int32_t y2);

/* ---- Geometry ---- */

/* The high 32 bits of a product. */
NIMBRO_API int32_t multh_32(int32_t a, int32_t b);
/* Returns the sum of the fixed-point numbers a / 2^qa and b / 2^qb as a number m, and stores its exponent in
 * q: the sum is m / 2^q. */
NIMBRO_API int32_t L_add_diffQ(int32_t a, int16_t qa, int32_t b, int16_t qb, uint16_t* q);
/* The number of samples that RANSAC must draw, so that with this confidence at least one sample has no
 * outliers; at most maxIters. Each sample has modelPoints random points. */
NIMBRO_API int updateNumIters(float confidence, float inlierRatio, int modelPoints, int maxIters);
/* The real roots of x^4 + k3 x^3 + k2 x^2 + k1 x + k0. Returns their number: 0, 2 or 4. */
NIMBRO_API int find_quartic_real_roots(float k3, float k2, float k1, float k0, float* roots);

/* ---- Motion ---- */

/* Returns an empty storage on the heap, for the memory of a background model; null if there is no memory. */
NIMBRO_API struct nmbMemStorage* allocateMemStorage(void);
/* Releases a storage with all its memory, and sets the pointer to null. */
NIMBRO_API void freeMemStorage(struct nmbMemStorage** storage);
/* Takes "size" bytes from a storage. Returns null on failure. */
NIMBRO_API void* allocateMemBlock(struct nmbMemStorage* storage, uint32_t size);
/* Takes a linked list of unused code words from a storage. Returns null on failure. */
NIMBRO_API struct nmbBGCodeWord* inmbBGCodeWordListAllocate(struct nmbMemStorage* storage);

/* ---- Resampling ---- */

/* Clips a window for bilinear interpolation, which reads the right and the lower neighbour of each pixel too.
 * The window has winWidth x winHeight pixels, the first one at column ix and row iy of the image. Sets the
 * range of columns and rows, counted from the window's first pixel, in which a pixel and both neighbours lie
 * in the image. Returns the address of column ix in the first of these rows; where ix is negative, that is
 * before the row. */
NIMBRO_API const uint8_t* adjustRect(const uint8_t* src, int32_t* xBegin, int32_t* yBegin, int32_t* xEnd,
                                     int32_t* yEnd, int32_t srcWidth, int32_t srcHeight, int32_t srcStride,
                                     int32_t winWidth, int32_t winHeight, int32_t ix, int32_t iy);

NIMBRO_END

#endif
