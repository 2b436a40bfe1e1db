/* What the library exports under names without its prefix. nimbro.h leaves this header out, so that programs
 * can use the same names for things of their own. */
#ifndef NIMBRO_UNPREFIXED_H
#define NIMBRO_UNPREFIXED_H

#include "nimbro/core.h"

NIMBRO_BEGIN

struct nmbBGCodeWord;
struct nmbMemStorage;

/* ======== Core ======== */

NIMBRO_API extern uint32_t HW_constraint_checks_enable; /* size and alignment tests of the DSP variant */
NIMBRO_API extern uint8_t libLogPrint;                  /* non-zero: every call is traced */
NIMBRO_API extern uint32_t nNmbAvailableProc;           /* online processors */

/* Mode tables of this library: write DSP and GPU choices for fixed lists of ids into the manager's table. */
NIMBRO_API unsigned uHWLowPowerModeTable(NMB_FUNC_MANAGER* manager);
NIMBRO_API unsigned uHWPerformanceModeTable(NMB_FUNC_MANAGER* manager);
NIMBRO_API unsigned uKCpuOffloadModeTable(NMB_FUNC_MANAGER* manager);
NIMBRO_API unsigned uHWLowPowerMode(void);
NIMBRO_API unsigned uHWPerformanceMode(void);
NIMBRO_API unsigned uKCpuOffloadMode(void);

/* Forwarded to the remote library; 0 without it. */
NIMBRO_API uint64_t probeKXTime(uint32_t first, uint32_t second);

/* Random numbers: n > 0 seeds and returns 0; else the next number. */
NIMBRO_API int randValue(int n);

/* ======== Arithmetic ======== */

/* The number of one bits in each byte value. */
NIMBRO_API extern const uint8_t precomputed[256];
/* Cosine and sine of k/256 of a full turn, 16384 being 1. */
NIMBRO_API extern const int16_t phasorLUT[256][2];

/* ======== Colour ======== */

/* 65536 / x, rounded; 0 for 0. */
NIMBRO_API extern const uint32_t OneByxLUT[256];
/* The sRGB decoding curve; 16384 stands for 1. */
NIMBRO_API extern const uint16_t POW2DOT4TABLE2[256];
/* The cube root of i / 256; 16384 stands for 1, which the last entry repeats. */
NIMBRO_API extern const uint16_t POW1O3TABLE[258];

/* A row of n pixels of four bytes, of which the first three are Y, Cb and Cr: to 4:2:2 with pairs (n is even,
 * the chroma of the even pixels stays), and to luma alone. */
NIMBRO_API void yuva_to_yyuvC(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, uint32_t n);
NIMBRO_API void yuva_to_yC(const uint8_t* src, uint8_t* dst, uint32_t n);

/* ======== Filters and edges ======== */

/* Copies an image with margins of half a kernel, rounded down, on every side: of zeros unless the border
 * type, an nmbBorderType, is FILL or CLAMP. Rows of dst are packed. */
NIMBRO_API void PadImageu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t kernelWidth, uint32_t kernelHeight, int32_t borderType,
                           uint8_t borderValue);

/* The weights of the Gaussian filters' windows, row by row. */
NIMBRO_API extern const int32_t knl5x5[25];
NIMBRO_API extern const int32_t knl11x11[121];
/* By how many bits nmbFilterCorrSepMxNu8 shifts the results of a row kernel to fit 16; the index is the
 * number of its taps. */
NIMBRO_API extern const uint32_t Shifts_Tbl[33];
/* The weights of the bilateral filters by the difference of grey levels, and by the pixel of the disc, row by
 * row. */
NIMBRO_API extern const float colorWeight[256], spaceWeight55[13], spaceWeight77[29], spaceWeight99[49];

/* ======== Analysis ======== */

/* For a window whose first pixel is (ix, iy): the columns and rows of it that lie in the image together with
 * their right and lower neighbours, and where the window's first column would begin in its first such row. */
NIMBRO_API const uint8_t* adjustRect(const uint8_t* src, int32_t* xBegin, int32_t* yBegin, int32_t* xEnd,
                                     int32_t* yEnd, int32_t srcWidth, int32_t srcHeight, int32_t srcStride,
                                     int32_t winWidth, int32_t winHeight, int32_t ix, int32_t iy);

/* i, i^2 and i^3. */
NIMBRO_API extern const int32_t idx_LUTs32[32], idxSq_LUTs32[32], idxCu_LUTs32[32];
NIMBRO_API extern const float idx_LUTf32[32], idxSq_LUTf32[32], idxCu_LUTf32[32];

/* For points a, b and c: whether the way over them turns counter-clockwise as seen in an image, and whether
 * they lie on a line. */
NIMBRO_API int32_t v_cross_sgn(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t x2, int32_t y2);
NIMBRO_API int32_t v_collinear(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t x2, int32_t y2);

/* The memory of a background model: a storage whose record and blocks come from the heap, and lists of unused
 * colours in it. */
NIMBRO_API struct nmbMemStorage* allocateMemStorage(void);
NIMBRO_API void freeMemStorage(struct nmbMemStorage** storage);
NIMBRO_API void* allocateMemBlock(struct nmbMemStorage* storage, uint32_t size);
NIMBRO_API struct nmbBGCodeWord* inmbBGCodeWordListAllocate(struct nmbMemStorage* storage);

/* ======== Geometry ======== */

/* The high half of a product. */
NIMBRO_API int32_t multh_32(int32_t a, int32_t b);
/* The mantissa of a sum of fixed-point numbers, whose exponent is stored in q. */
NIMBRO_API int32_t L_add_diffQ(int32_t a, int16_t qa, int32_t b, int16_t qb, uint16_t* q);
/* How many samples of modelPoints find one without outliers with this confidence. */
NIMBRO_API int updateNumIters(float confidence, float inlierRatio, int modelPoints, int maxIters);
/* The real roots of x^4 + k3 x^3 + k2 x^2 + k1 x + k0: returns 0, 2 or 4. */
NIMBRO_API int find_quartic_real_roots(float k3, float k2, float k1, float k0, float* roots);

NIMBRO_END

#endif
