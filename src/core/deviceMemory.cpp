#include "core/deviceMemory.h"

#include "core/platform.h"
#include "core/size.h"

#include <cerrno>
#include <fcntl.h>
#include <initializer_list>
#include <sys/mman.h>

namespace nmb {
namespace {

constexpr uint32_t pageSize = 4096;
constexpr uint32_t cachedFlag = 1;

// The operating system allocates memory in chunks of 1 MiB, 256, 64, 16 or 4 KiB. A block is aligned to the
// largest chunk that isn't longer than the block.
uint32_t alignmentFor(uint32_t length)
{
    for (uint32_t alignment : {1048576u, 262144u, 65536u, 16384u})
        if (alignment <= length)
            return alignment;
    return pageSize;
}

} // namespace

uint32_t deviceMemoryLength(uint32_t size)
{
    const Size length = Size(size) + (pageSize - 1);
    return length.fits() ? length.value() / pageSize * pageSize : 0;
}

DeviceResult allocateDeviceMemory(DeviceMemory& block, uint32_t size, const DeviceMemoryKind& kind)
{
    block = {};
    const auto failed = [&](DeviceStep step, int result) {
        const int error = errno;
        const bool freed = releaseDeviceMemory(block);
        return DeviceResult{step, result, error, freed};
    };

    const uint32_t length = deviceMemoryLength(size);
    if (!length) {
        errno = size ? ENOMEM : EINVAL;
        return failed(DeviceStep::size, -1);
    }
    block.device = platform.open("/dev/ion", O_RDONLY);
    if (block.device < 0)
        return failed(DeviceStep::open, block.device);

    AllocateRecord buffer = {length, alignmentFor(length), kind.heapMask, cachedFlag, 0};
    if (const int result = platform.ioctl(block.device, allocateRequest, &buffer))
        return failed(DeviceStep::allocate, result);
    block.handle = buffer.handle;

    ShareRecord share = {buffer.handle, -1};
    if (const int result = platform.ioctl(block.device, kind.descriptorRequest, &share))
        return failed(DeviceStep::share, result);
    block.shared = share.descriptor;

    void* mapped = platform.mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_SHARED, block.shared, 0);
    if (mapped == MAP_FAILED)
        return failed(DeviceStep::map, -1);
    block.mapped = mapped;
    block.length = length;
    return {};
}

bool releaseDeviceMemory(DeviceMemory& block)
{
    bool freed = true;
    if (block.mapped)
        platform.munmap(block.mapped, block.length);
    if (block.shared >= 0)
        platform.close(block.shared);
    if (block.handle)
        freed = platform.ioctl(block.device, freeRequest, &block.handle) == 0;
    if (block.device >= 0)
        platform.close(block.device);
    block = {};
    return freed;
}

} // namespace nmb
