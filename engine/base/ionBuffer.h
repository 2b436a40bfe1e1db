// Memory that the CPU, the GPU and the DSP share, from the device's allocator.
#pragma once

#include <cstdint>

struct taru_rpc_ion_buffer {
    int32_t device;  // descriptor of /dev/ion, open until the buffer is freed
    void* mapped;    // address in this process
    uint32_t length; // wanted size in bytes, set by the caller
    uint32_t handle; // 0 when nothing is allocated
    int32_t shareFd; // descriptor through which the GPU and the DSP import the buffer
};

// Returns 0 on success, 1 when /dev/ion can't be opened, and 2 on any later failure. A failure leaves nothing
// allocated.
int taru_rpc_ion_alloc(taru_rpc_ion_buffer* buffer);
// Always returns 0, also for a buffer that holds nothing.
int taru_rpc_ion_free(taru_rpc_ion_buffer* buffer);
