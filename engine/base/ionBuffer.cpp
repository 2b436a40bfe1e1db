/*
 * Converts between taru_rpc_ion_buffer and nmb::DeviceMemory, and turns the step at which an
 * allocation failed into log lines and a status number. A failed allocation and a release both
 * reset the buffer to its length alone; the handle of 0 then makes another release do nothing.
 */
#include "engine/base/ionBuffer.h"

#include "core/deviceMemory.h"
#include "engine/base/log.h"

// With 32-bit pointers the five fields take 4 bytes each, without padding. Wider pointers add
// padding, so only the 32-bit layout is pinned.
static_assert(sizeof(void*) != 4 || sizeof(taru_rpc_ion_buffer) == 20);

using TARU::logFailure;

namespace {

void reportRelease(bool freed)
{
    if (!freed)
        logFailure("TARU - ION_IOC_FREE failed");
}

} // namespace

int taru_rpc_ion_alloc(taru_rpc_ion_buffer* buffer)
{
    nmb::DeviceMemory block;
    const nmb::DeviceResult result = nmb::allocateDeviceMemory(block, buffer->length, nmb::engineMemory);
    if (result.failed == nmb::DeviceStep::done) {
        *buffer = {block.device, block.mapped, buffer->length, block.handle, block.shared};
        return 0;
    }

    *buffer = {.length = buffer->length};
    switch (result.failed) {
    case nmb::DeviceStep::open:
        logFailure("TARU - Unable to open /dev/ion");
        break;
    case nmb::DeviceStep::share:
        logFailure("TARU - Unable to map memory using ioctl");
        break;
    case nmb::DeviceStep::map:
        logFailure("TARU - Unable to mmap memory using mmap");
        break;
    default:
        logFailure("TARU - Unable to allocate memory using ioctl %d", result.error);
    }
    logFailure("TARU - BAIL from taru_rpc_ion_alloc!!!");
    reportRelease(result.freed);
    return result.failed == nmb::DeviceStep::open ? 1 : 2;
}

int taru_rpc_ion_free(taru_rpc_ion_buffer* buffer)
{
    if (!buffer->handle)
        return 0;
    // The mapped length isn't stored but derived again from buffer->length, so the caller must not
    // change that field between allocation and release.
    nmb::DeviceMemory block = {buffer->device, buffer->handle, buffer->shareFd, buffer->mapped,
                               nmb::deviceMemoryLength(buffer->length)};
    reportRelease(nmb::releaseDeviceMemory(block));
    *buffer = {.length = buffer->length};
    return 0;
}
