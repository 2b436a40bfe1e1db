/* A C program that links the shared library, as users do, while a remote library links to it too. */
#include "nimbro.h"

#include <dlfcn.h>
#include <stdio.h>
#include <string.h>

#define EXPECT(condition)                                                                                    \
    if (!(condition)) {                                                                                      \
        printf("failed: %s\n", #condition);                                                                  \
        return 1;                                                                                            \
    }

/* The library exports these names too. A program may still use them for things of its own. */
const char precomputed[] = "mine";
static int randValue(void)
{
    return 4;
}
float updateNumIters(void)
{
    return 0;
}

/* The library calls a program's own hooks in place of its empty ones. */
static unsigned allocations, releases;
void nmbHeapStatsMalloc(void* block, unsigned size)
{
    allocations += block && size >= 100;
}
void nmbHeapStatsFree(void* block)
{
    releases += block != NULL;
}

int main(void)
{
    const uint8_t a[4] = {0, 9, 200, 255}, b[4] = {1, 9, 100, 0};
    uint8_t difference[4];

    EXPECT(nmbSetOperationMode(nmbModePerformance) == 0);
    EXPECT(nmbImplTable[5] == NIMBRO_IMPL_VECTOR);
    nmbAbsDiffu8(a, b, 4, 1, 0, difference, 0);
    EXPECT(!memcmp(difference, "\1\0\144\377", 4));
    /* These call the remote library's functions of the same names, if it has any. Here they must not find
     * themselves, through the remote library's link to ours. */
    EXPECT(nmbCleanUp() == 0);
    EXPECT(nmbMemInit() == 0 && nmbMemDeInit() == 0);
    EXPECT(!(nmbAvailableHardware(nmbModePerformance) & NIMBRO_HW_REMOTE_LIB));

    allocations = releases = 0;
    nmbMemAlignFree(nmbMemAlign(100, 16));
    EXPECT(allocations == 1 && releases == 1);
    nmbMemFree(nmbMemAlloc(100, 16));
    EXPECT(allocations == 2 && releases == 2);

    const float corners[] = {0, 0, 9, 0, 9, 9, 0, 9, 5, 4};
    const uint16_t indices[] = {0, 1, 2, 3, 4};
    const nmbCorrespondences same = {corners, corners, 2, 2, 5, indices, 5};
    float homography[9];
    EXPECT(nmbBitCountu8(a, 4) == 13 && precomputed[0] == 'm');
    EXPECT(nmbGeomHomographyRobustFitf32(&same, homography, -1) == NIMBRO_RESULT_OK);
    EXPECT(randValue() == 4 && updateNumIters() == 0);

    /* Remote libraries look these up by name. */
    const char* const published[] = {"nmbCopy_",           "ppnmbCopy",           "nmbCopyR_",
                                     "nmbSharedMemAlloc_", "ppnmbSharedMemAlloc", "fast9_corner_score_"};
    for (unsigned i = 0; i < sizeof published / sizeof *published; ++i)
        EXPECT(dlsym(dlopen(NULL, RTLD_NOW), published[i]));
    return 0;
}
