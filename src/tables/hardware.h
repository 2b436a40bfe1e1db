// The processor as the system describes it.
#pragma once

#include <cstdint>
#include <pthread.h>

enum : uint64_t { cpuArmv7 = 1, cpuVfp = 2, cpuNeon = 4 };

struct nmbCpuInfo {
    bool probed;
    pthread_once_t once;
    uint32_t implementer; // 0 when the description doesn't tell
    uint64_t features;
};
extern nmbCpuInfo cpuInfo;

void nmbReadCpuInfo();
