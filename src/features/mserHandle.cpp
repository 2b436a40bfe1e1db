/*
 * Creates, registers and releases the detector's handles. create() fills a zeroed handle, has
 * setUp() check it and allocate the arrays of both polarities, and only then links it into a
 * global list. isOurs() and nmbMserReleaseFxpC() look a pointer up in this list by its address, so
 * an unknown one is refused without being read. A mutex guards the list, but not what a detection
 * changes in a handle.
 */
#include "core/assertion.h"
#include "core/heap.h"
#include "features/mser.h"

#include <algorithm>

using namespace nmb::features;

namespace {

pthread_mutex_t handlesMutex = PTHREAD_MUTEX_INITIALIZER;
nmbMserHandle* handles; // the list of all existing handles

class Lock {
public:
    Lock() { pthread_mutex_lock(&handlesMutex); }
    ~Lock() { pthread_mutex_unlock(&handlesMutex); }
    // A copy would unlock the mutex a second time.
    Lock(const Lock&) = delete;
};

// Returns the link of the list that points to this handle: "handles" or the "next" of another handle. When
// the handle isn't in the list, returns the null link at its end.
nmbMserHandle** findLinkTo(const nmbMserHandle* handle)
{
    // The caller must hold a Lock. Walking along the links instead of the handles lets the first
    // handle be taken out like any other.
    nmbMserHandle** link = &handles;
    while (*link && *link != handle)
        link = &(*link)->next;
    return link;
}

bool allocate(MserFlood& flood, Size maskBytes, uint32_t pixels)
{
    flood.mask = maskBytes.fits() ? nmbMemAlign(maskBytes.value(), 32) : nullptr;
    // setMask() puts a zero entry below the stack of each of the 256 grey levels, so the boundary
    // needs 256 entries more than there are pixels.
    return flood.mask && allocateHeap(flood.pixels, pixels) &&
           allocateHeap(flood.boundary, Size(pixels) + 256) && allocateHeap(flood.history, pixels);
}

void release(nmbMserHandle* handle)
{
    for (const MserFlood* flood : {&handle->minus, &handle->plus}) {
        nmbMemAlignFree(flood->mask);
        freeHeap(flood->pixels);
        freeHeap(flood->boundary);
        freeHeap(flood->history);
        freeHeap(flood->regions);
    }
    freeHeap(handle);
}

void logMessage(const char* text)
{
    logPrint(logError, libraryTag, "%s", text);
}

// Checks a handle's settings and allocates its memory. On failure logs why and returns false.
bool setUp(nmbMserHandle* pHandle)
{
    if (pHandle->nWidth <= 50) {
        logMessage("ERROR: image width must be greater than 50 for MSER.\n");
        return false;
    }
    if (pHandle->nHeight <= 5) {
        logMessage("ERROR: image height must be greater than 5 for MSER.\n");
        return false;
    }
    // clang-format off
    NMB_ASSERT(mserSource, 179, false, ( ( pHandle->nStride&(32-1)) == 0 ) &&
               ( pHandle->nStride <= ((1<<8)-1)*32) && ( 0<pHandle->nDelta && pHandle->nDelta<256) &&
               ( pHandle->nMinSize < pHandle->nNumPixels) && ( pHandle->nMaxSize > 1) &&
               ( pHandle->nMinSize+1 < pHandle->nMaxSize) && ( pHandle->nMaxVar > 0) &&
               ( pHandle->nMinDiv < (1<<8)))
    // clang-format on
    const Size mask = Size(pHandle->nStride) * pHandle->nHeight *
                      (pHandle->isNN8 ? sizeof(MserMaskRecordNN8) : sizeof(MserMaskRecord));
    // When a later allocation fails, the earlier ones stay in the handle until create() releases
    // it.
    if (allocate(pHandle->plus, mask, pHandle->nNumPixels) &&
        allocate(pHandle->minus, mask, pHandle->nNumPixels))
        return true;
    logMessage("ERROR: out of memory initializing MSER.\n");
    return false;
}

uint32_t create(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize, uint32_t maxSize,
                float maxVariation, float minDiversity, nmbMserHandle** mserHandle, bool isNN8)
{
    nmbMserHandle* handle;
    // The zeros leave null in the pointers that a failed setUp() never reached, as release() goes
    // through all of them.
    if (!allocateHeap(handle, 1, Content::zeros)) {
        logMessage("ERROR: Cannot allocate MSER handle.\n");
    } else {
        width &= 0xFFFF;
        height &= 0xFFFF;
        handle->nWidth = width;
        handle->nHeight = height;
        // Rounded up to a multiple of 32: a width of 641 gives 672.
        handle->nStride = (width + 31) / 32 * 32;
        // Leaves out the image's outermost pixels: 640 x 480 gives 638 * 478 = 304964. For a width
        // or height below 2 this wraps, but setUp() rejects such sizes before it allocates.
        handle->nNumPixels = (width - 2) * (height - 2);
        handle->nDelta = delta;
        handle->nMinSize = minSize;
        handle->nMaxSize = maxSize;
        handle->nMaxVar = maxVariation;
        handle->nMinDiv = minDiversity;
        handle->isNN8 = isNN8;
        if (setUp(handle)) {
            // Linked only when complete, so isOurs() can't accept a half-made handle. On failure
            // *mserHandle isn't written.
            const Lock lock;
            handle->next = handles;
            handles = *mserHandle = handle;
            return 1;
        }
        release(handle);
    }
    logMessage("Failed to initialize MSER handle!\n");
    return 0;
}

} // namespace

// The lock ends with this call, so callers must keep the handle from being released while they use
// it.
bool nmb::features::isOurs(const nmbMserHandle* handle)
{
    const Lock lock;
    return handle && *findLinkTo(handle);
}

uint32_t nmbMserInitFxpC(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize, uint32_t maxSize,
                         float maxVariation, float minDiversity, nmbMserHandle** mserHandle)
{
    return create(width, height, delta, minSize, maxSize, maxVariation, minDiversity, mserHandle, false);
}

uint32_t nmbMserNN8InitC(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize, uint32_t maxSize,
                         float maxVariation, float minDiversity, nmbMserHandle** mserHandle)
{
    return create(width, height, delta, minSize, maxSize, maxVariation, minDiversity, mserHandle, true);
}

void nmbMserReleaseFxpC(nmbMserHandle* mserHandle)
{
    {
        // Taken out of the list before its memory is freed, so that isOurs() refuses it from then
        // on. A null or unlisted handle is ignored.
        const Lock lock;
        nmbMserHandle** const link = findLinkTo(mserHandle);
        if (!mserHandle || !*link)
            return;
        *link = mserHandle->next;
    }
    release(mserHandle);
}
