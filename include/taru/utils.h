// The engine's version, and memory that the GPU and the DSP can read.
#ifndef TARU_UTILS_H
#define TARU_UTILS_H

#include "nimbro/export.h"

#include <cstdint>

namespace TARU {

// Functions that need no instance.
class NIMBRO_API Utils {
public:
    // Writes the engine's version, such as "1.1.0", with its terminating zero. `length` is the buffer's size
    // in bytes and at least 5: a smaller buffer is left alone. The text is cut to fit.
    static void GetVersion(char* buffer, uint32_t length);

    // Allocates memory that the CPU, the GPU and the DSP share, aligned to 32 bytes. Returns null on failure.
    static void* AllocateDeviceMemory(uint32_t size);
    // Frees memory from AllocateDeviceMemory; null is allowed.
    static void FreeDeviceMemory(void* block);

    // There are no instances.
    virtual ~Utils() = 0;
};

} // namespace TARU

#endif
