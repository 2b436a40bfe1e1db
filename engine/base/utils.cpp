#include "taru/utils.h"

#include "engine/base/log.h"
#include "taru/memory.h"

#include <string_view>

namespace TARU {

Utils::~Utils() = default;

void Utils::GetVersion(char* buffer, uint32_t length)
{
    constexpr std::string_view version = "1.1.0";
    if (!buffer || !length)
        logFailure("TARU::Utils::GetVersion - Invalid Parameter");
    else if (length < version.size())
        logFailure("TARU::Utils::GetVersion - Insufficient Buffer Length");
    else
        buffer[version.copy(buffer, length - 1)] = 0;
}

void* Utils::AllocateDeviceMemory(uint32_t size)
{
    return MemAlloc(size, 32, TARU_MEM_DEVICE);
}

void Utils::FreeDeviceMemory(void* block)
{
    MemFree(block);
}

} // namespace TARU
