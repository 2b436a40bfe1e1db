// What /proc/cpuinfo says of the processor.
#pragma once

#include <cstdint>
#include <pthread.h>

enum : uint64_t { cpuArmv7 = 1, cpuVfp = 2, cpuNeon = 4 };

struct nmbCpuInfo {
    bool probed;
    pthread_once_t once;
    uint32_t implementer; // number of the processor's maker; 0 when it is unknown
    uint64_t features;
};
extern nmbCpuInfo cpuInfo;

// Reads /proc/cpuinfo and fills cpuInfo.
void nmbReadCpuInfo();
