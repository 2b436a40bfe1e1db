#pragma once

#include "tests/fakes.h"

#include <map>

// Replaces device memory by heap blocks. Only the first `available` allocations succeed.
struct DeviceHeap : PlatformScope {
    inline static std::map<void*, size_t> blocks;
    inline static int left;

    explicit DeviceHeap(int available = 1000)
    {
        blocks.clear();
        left = available;
        nmb::platform.open = [](const char*, int) { return left-- > 0 ? 3 : -1; };
        nmb::platform.close = [](int) { return 0; };
        nmb::platform.ioctl = [](int, unsigned long request, void* record) {
            if (request == 0xC0144900) // allocates a block: returns its handle
                static_cast<uint32_t*>(record)[4] = 1;
            else if (request == 0xC0084902) // shares a block: returns a descriptor
                static_cast<uint32_t*>(record)[1] = 4;
            return 0;
        };
        nmb::platform.mmap = [](void*, size_t length, int, int, int, off_t) {
            void* const block = aligned_alloc(4096, length);
            blocks[block] = length;
            return block;
        };
        nmb::platform.munmap = [](void* block, size_t) {
            EXPECT_EQ(blocks.erase(block), 1u);
            free(block);
            return 0;
        };
    }
    ~DeviceHeap() { EXPECT_TRUE(blocks.empty()); }

    static bool holds(const void* address)
    {
        const auto after = blocks.upper_bound(const_cast<void*>(address));
        return after != blocks.begin() &&
               address < static_cast<char*>(std::prev(after)->first) + std::prev(after)->second;
    }
};
