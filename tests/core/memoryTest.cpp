#include "core/scratch.h"
#include "core/size.h"
#include "tests/fakes.h"

#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <set>
#include <thread>
#include <unistd.h>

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
    EXPECT_FALSE(Size(uint64_t(1) << 32).fits());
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
    PlatformScope platform;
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
    nmbReleaseScratchBuffer_(heap); // this buffer was taken before the pool started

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

TEST_F(ScratchPool, MakesRoomInAUsedSlot)
{
    nmbMemInit();
    void* before = nullptr;
    for (const unsigned size : {100, 101, 131, 2000}) {
        void* const buffer = take(size, 16);
        EXPECT_NE(buffer, before) << size << " bytes";
        memset(buffer, 1, size);
        nmbReleaseScratchBuffer_(buffer);
        before = buffer;
    }
}

TEST_F(ScratchPool, StopsWhenTheLastBufferComesBack)
{
    nmbMemInit();
    std::atomic<bool> held = false, released = false;
    std::thread user([&] {
        const nmb::Scratch<uint8_t> buffer(1);
        held = true;
        held.notify_one();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        released = true;
    });
    held.wait(false);
    nmbMemDeInit();
    EXPECT_TRUE(released);
    user.join();
}

TEST_F(ScratchPool, HasThirtyTwoBuffers)
{
    nmbMemInit();
    std::vector<void*> taken;
    for (unsigned i = 0; i < 32; ++i) {
        taken.push_back(take(i % 3 * 100)); // a size of 0 gives a buffer too
        nmbMemInit();                       // no effect on a pool that runs
    }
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

TEST_F(ScratchPool, GivesOneBufferForSeveralArrays)
{
    nmbMemInit();
    std::vector<void*> held;
    for (int i = 0; i < 31; ++i)
        held.push_back(take(1));
    {
        const nmb::ScratchParts<uint8_t, double, uint32_t> memory({3, 2, 5}, nmb::unalignedScratch);
        ASSERT_TRUE(memory);
        const auto [bytes, numbers, counts] = memory.parts();
        EXPECT_GE(reinterpret_cast<uint8_t*>(numbers), bytes + 3);
        EXPECT_GE(reinterpret_cast<double*>(counts), numbers + 2);
        EXPECT_TRUE(isAligned(bytes, 16) && isAligned(numbers, 16) && isAligned(counts, 16));
        std::fill_n(counts, 5, 1u); // the address sanitiser finds an array that is too short
        EXPECT_FALSE((nmb::ScratchParts<int, int>({1, 1}))) << "all are taken";
    }
    EXPECT_FALSE((nmb::ScratchParts<uint8_t, uint64_t>({1, 1u << 29})));
    for (void* buffer : held)
        nmbReleaseScratchBuffer_(buffer);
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
    users.emplace_back([&] {
        while (!done)
            EXPECT_EQ(take(0xFFFFFFF8), nullptr); // the failed request mustn't keep the pool from stopping
    });
    for (int i = 0; i < 20000; ++i)
        i % 2 ? nmbMemDeInit() : nmbMemInit();
    done = true;
    for (std::thread& user : users)
        user.join();
}

TEST(SharedMemory, LeavesNothingBehindWhenAStepFails)
{
    const std::string error = std::to_string(ENOMEM);
    const std::pair<int, std::string> cases[] = {
        {FakeDevice::open, "Open ion device failed"},
        {FakeDevice::allocate, "ION alloc length 4096 " + error},
        {FakeDevice::share, "ION map call failed -1"},
        {FakeDevice::map, "mmap call failed " + error},
    };
    CapturedLog log("E nimbro_lib_log: mem_alloc_ion : ");
    for (const auto& [failing, message] : cases) {
        FakeDevice device(failing);
        EXPECT_EQ(nmbSharedMemAllocK(1, 4096), nullptr);
        EXPECT_EQ(log.take(), std::vector<std::string>{message + "\n"});
    }
    FakeDevice untouched(FakeDevice::open);
    EXPECT_EQ(nmbSharedMemAllocK(1, 8192), nullptr);
    EXPECT_EQ(nmbSharedMemAllocK(0, 1), nullptr);
    EXPECT_EQ(log.take().size(), 0u);
}

TEST(SharedMemory, HasRoomFor128Blocks)
{
    std::vector<void*> blocks;
    for (int i = 0; i < 128; ++i)
        blocks.push_back(nmbSharedMemAllocK(5000, 16));
    const int free = dup(0);
    close(free);
    EXPECT_EQ(nmbSharedMemAllocK(1, 1), nullptr);
    EXPECT_EQ(dup(0), free) << "a descriptor stays open";
    close(free);
    memset(blocks[0], 1, 8192);
    for (void* block : blocks)
        EXPECT_EQ(nmbSharedMemFreeK(block), 0);
    EXPECT_EQ(nmbSharedMemFreeK(blocks[0]), -1);
}

TEST(SharedMemory, KeepsItsBlocksWhenItStartsAgain)
{
    void* const block = nmbSharedMemAllocK(1, 1);
    EXPECT_EQ(nmbInitSharedMem_Kora(), 0);
    EXPECT_EQ(nmbDeInitSharedMem_Kora(), 0);
    EXPECT_EQ(nmbInitSharedMem_Kora(), 0);
    EXPECT_EQ(nmbSharedMemFreeK(block), 0);
}

} // namespace
