// Services for the engine's clients.
#ifndef TARU_UTILS_H
#define TARU_UTILS_H

#include "nimbro/export.h"

#include <cstdint>

namespace TARU {

class NIMBRO_API Utils {
public:
    // Cuts the text to the buffer, which takes at least 5 bytes; a smaller one stays as it is.
    static void GetVersion(char* buffer, uint32_t length);

    // Memory that the GPU and the DSP share, aligned to 32 bytes; null when there is none.
    static void* AllocateDeviceMemory(uint32_t size);
    static void FreeDeviceMemory(void* block);

    virtual ~Utils() = 0;
};

} // namespace TARU

#endif
