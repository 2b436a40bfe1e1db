// Reads the cycles that emulatedProcessor.cpp counts, as the time of a processor of 1 GHz.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <fcntl.h>
#include <sys/mman.h>

// Memory that the benchmark shares with emulatedProcessor.cpp, which counts instructions and cycles while
// "on" is set.
struct Processor {
    volatile uint64_t on, instructions, cycles;

    template <class Work>
    double secondsOf(Work&& work)
    {
        const uint64_t start = cycles;
        on = 1;
        work();
        on = 0;
        return double(cycles - start) / 1e9;
    }
};

// Null outside the emulator.
inline Processor* const emulated = [] {
    const char* file = getenv("NIMBRO_PROCESSOR");
    return file ? static_cast<Processor*>(
                      mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED, open(file, O_RDWR), 0))
                : nullptr;
}();
