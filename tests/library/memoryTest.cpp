#include "frame/scratch.h"
#include "frame/size.h"
#include "testPlatform.h"

#include <atomic>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <set>
#include <sys/mman.h>
#include <thread>

namespace {

bool isAligned(const void* pointer, uintptr_t alignment)
{
    return reinterpret_cast<uintptr_t>(pointer) % alignment == 0;
}

TEST(Size, StaysTooLargeOnceItLeft32Bits)
{
    using nmb::Size;
    EXPECT_EQ((Size(65535) * 65537).value(), 0xFFFFFFFFu);
    EXPECT_FALSE((Size(65536) * 65536).fits());
    EXPECT_FALSE((Size(0xFFFFFFFF) + 1).fits());
    EXPECT_FALSE((Size(0xFFFFFFFF) * 0xFFFFFFFF * 0xFFFFFFFF + 1).fits());
    EXPECT_EQ((Size(0xFFFFFFFF) * 0xFFFFFFFF * 0).value(), 0u);
}

TEST(Memory, GivesAlignedBlocksOrNone)
{
    for (unsigned alignment = 1; alignment <= 128; alignment *= 2) {
        auto* block = static_cast<uint8_t*>(nmbMemAlign(100, alignment));
        ASSERT_TRUE(block && isAligned(block, alignment));
        EXPECT_GE(block[-1], 2);
        EXPECT_LE(block[-1], alignment + 1);
        memset(block, 1, 100);
        nmbMemAlignFree(block);
    }
    for (unsigned alignment : {0u, 3u, 256u})
        EXPECT_EQ(nmbMemAlign(100, alignment), nullptr) << alignment;
    EXPECT_EQ(nmbMemAlign(0xFFFFFFF0, 16), nullptr);
    EXPECT_EQ(nmbMemAlloc(0xFFFFFFFF, 16), nullptr);
    nmbMemAlignFree(nullptr);
    nmbMemFree(nullptr);
}

struct ScratchPool : testing::Test {
    TestPlatform platform;
    ScratchPool()
    {
        nmb::platform.dlopen = [](const char*, int) -> void* { return nullptr; };
    }
    ~ScratchPool() { nmbMemDeInit(); }
};

void* take(unsigned size, unsigned alignment = 1)
{
    return nmbGetScratchBufferAligned_(size, alignment);
}

TEST_F(ScratchPool, ReusesItsBlocks)
{
    void* heap = take(100, 16);
    EXPECT_TRUE(isAligned(heap, 16));
    nmbMemInit();
    nmbReleaseScratchBuffer_(heap); // taken before the pool started

    void* first = take(1000);
    nmbReleaseScratchBuffer_(first);
    EXPECT_EQ(take(500), first);
    nmbReleaseScratchBuffer_(first);
    void* aligned = take(16, 4096);
    EXPECT_TRUE(isAligned(aligned, 4096));
    nmbReleaseScratchBuffer_(aligned);
    EXPECT_EQ(nmbGetScratchBufferUnaligned_(8), aligned);
    nmbReleaseScratchBuffer_(aligned);
}

TEST_F(ScratchPool, HasThirtyTwoBuffers)
{
    nmbMemInit();
    std::vector<void*> taken;
    for (unsigned i = 0; i < 32; ++i)
        taken.push_back(take(i % 3 * 100)); // nothing asked for is a buffer too
    EXPECT_EQ(std::set<void*>(taken.begin(), taken.end()).size(), 32u);
    EXPECT_EQ(taken[0] && take(1), false);
    nmbReleaseScratchBuffer_(taken[7]);
    EXPECT_EQ(take(1), taken[7]);
    for (void* buffer : taken)
        nmbReleaseScratchBuffer_(buffer);
    EXPECT_EQ(take(0xFFFFFFF8, 16), nullptr);
    void* after = take(1);
    EXPECT_EQ(after, taken[0]) << "a failed request leaves its slot free";
    nmbReleaseScratchBuffer_(after);
}

TEST_F(ScratchPool, StartsAndStopsBesideItsUsers)
{
    std::atomic<bool> done = false;
    std::vector<std::thread> users;
    for (int i = 0; i < 3; ++i)
        users.emplace_back([&, i] {
            while (!done) {
                nmb::Scratch<uint32_t> buffer(100 * i);
                ASSERT_TRUE(buffer);
                buffer[0] = i;
            }
        });
    for (int i = 0; i < 300; ++i)
        i % 2 ? nmbMemDeInit() : nmbMemInit();
    done = true;
    for (std::thread& user : users)
        user.join();
}

// Fails the n-th device call and counts what is open, allocated or mapped.
struct Device {
    static inline int calls, failing, held;
    template <class Result>
    static bool fails(Result)
    {
        errno = ENOMEM;
        return ++calls == failing;
    }
};

TEST(SharedMemory, LeavesNothingBehindWhenAStepFails)
{
    static const nmb::Platform real = nmb::platform;
    TestPlatform platform;
    nmb::platform.open = [](const char* path, int flags) {
        return Device::fails(0) ? -1 : (++Device::held, real.open(path, flags));
    };
    nmb::platform.close = [](int descriptor) { return --Device::held, real.close(descriptor); };
    nmb::platform.ioctl = [](int device, unsigned long request, void* record) {
        if (request == 0xC0044901)
            return --Device::held, real.ioctl(device, request, record);
        return Device::fails(0) ? -1 : (++Device::held, real.ioctl(device, request, record));
    };
    nmb::platform.mmap = [](void* at, size_t length, int protection, int flags, int file, off_t offset) {
        return Device::fails(0) ? MAP_FAILED
                                : (++Device::held, real.mmap(at, length, protection, flags, file, offset));
    };
    nmb::platform.munmap = [](void* at, size_t length) { return --Device::held, real.munmap(at, length); };

    const char* const messages[] = {"Open ion device failed\n", "ION alloc length 4096 12\n",
                                    "ION map call failed -1\n", "mmap call failed 12\n"};
    for (Device::failing = 1; Device::failing <= 4; ++Device::failing) {
        Device::calls = Device::held = 0;
        EXPECT_EQ(nmbSharedMemAllocK(1, 4096), nullptr);
        EXPECT_EQ(Device::held, 0) << Device::failing;
        EXPECT_EQ(platform.log().back(),
                  std::string("E nimbro_lib_log: mem_alloc_ion : ") + messages[Device::failing - 1]);
    }
    EXPECT_EQ(nmbSharedMemAllocK(1, 8192), nullptr);
    EXPECT_EQ(nmbSharedMemAllocK(0, 1), nullptr);

    Device::failing = Device::held = 0;
    std::vector<void*> blocks;
    for (int i = 0; i < 128; ++i)
        blocks.push_back(nmbSharedMemAllocK(5000, 16));
    EXPECT_EQ(nmbSharedMemAllocK(1, 1), nullptr);
    EXPECT_EQ(Device::held, 4 * 128);
    memset(blocks[0], 1, 8192);
    for (void* block : blocks)
        EXPECT_EQ(nmbSharedMemFreeK(block), 0);
    EXPECT_EQ(nmbSharedMemFreeK(blocks[0]), -1);
    EXPECT_EQ(Device::held, 0);
}

} // namespace
