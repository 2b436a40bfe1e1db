// What the system says of the processor.
#pragma once

#include <cstdint>
#include <pthread.h>

enum : uint64_t { cpuArmv7 = 1, cpuVfp = 2, cpuNeon = 4 };

struct nmbCpuInfo {
    bool probed;
    pthread_once_t once;
    uint32_t implementer; // the maker's number; 0 when it is unknown
    uint64_t features;
};
extern nmbCpuInfo cpuInfo;

// Fills cpuInfo.
void nmbReadCpuInfo();
