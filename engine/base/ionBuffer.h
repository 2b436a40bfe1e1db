// The engine's blocks of device memory.
#pragma once

#include <cstdint>

struct taru_rpc_ion_buffer {
    int32_t device;  // open as long as the block lives
    void* mapped;    // here
    uint32_t length; // bytes wanted, set by the caller
    uint32_t handle; // 0 when nothing is allocated
    int32_t shareFd; // what other processors import
};

// Returns 0, 1 without the device, or 2 after a later failure, which leaves nothing allocated.
int taru_rpc_ion_alloc(taru_rpc_ion_buffer* buffer);
// Returns 0.
int taru_rpc_ion_free(taru_rpc_ion_buffer* buffer);
