#include "engine/base/block.h"

#include "tests/fakes.h"

#include <ctime>

using namespace TARU;
using Lines = std::vector<std::string>;

TEST(EngineMemory, HeapBlocksAreAlignedAndWhole)
{
    for (uint32_t alignment : {0u, 1u, 16u, 64u, 4096u}) {
        void* block = MemAlloc(100, alignment, TARU_MEM_HEAP);
        ASSERT_TRUE(block);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % std::max(alignment, 1u), 0u);
        memset(block, 0xFF, 100);
        MemFree(block);
    }
}

TEST(EngineMemory, RefusesWhatItCannotAllocate)
{
    CapturedLog log("E TARU: ");
    FakeDevice device(FakeDevice::open);
    EXPECT_FALSE(MemAlloc(0, 16, TARU_MEM_DEVICE));
    EXPECT_FALSE(MemAlloc(100, 16, _MemOption(2)));
    EXPECT_EQ(log.take(), Lines());
    EXPECT_FALSE(MemAlloc(100, 3, TARU_MEM_HEAP));
    EXPECT_EQ(log.take(), Lines{"TARU- Only power-of-2 Alignments are allowed !!!"});

    // With the header and the alignment, these sizes don't fit 32 bits.
    EXPECT_FALSE(MemAlloc(0xFFFFFFF0, 1, TARU_MEM_HEAP));
    EXPECT_EQ(log.take(), Lines{"TARU - Memory Allocation Failed (Size = -16)"});
    EXPECT_FALSE(MemAlloc(0x80000000, 0x80000000, TARU_MEM_DEVICE));
    EXPECT_EQ(log.take(), Lines{"TARU - Failed to Allocate Device Memory 1 !!!"});
}

TEST(EngineMemory, BlocksFreeThemselves)
{
    FakeDevice device; // its destructor fails the test when something wasn't released
    const Block<float> block = allocateBlock<float>(100, TARU_MEM_DEVICE, 64);
    ASSERT_TRUE(block);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block.get()) % 64, 0u);
    block[99] = 1;
    EXPECT_FALSE(allocateBlock<uint32_t>(0x40000001)) << "a size that wraps";
}

TEST(EngineMemory, LeavesBlocksOfOthersAlone)
{
    CapturedLog log("E TARU: ");
    const auto expectRefusal = [&](void* block, const std::string& end) {
        MemFree(block);
        const Lines lines = log.take();
        ASSERT_EQ(lines.size(), 1u);
        EXPECT_TRUE(lines[0].ends_with(". Either not allocated by TARU or Memory is corrupt " + end))
            << lines[0];
    };
    MemFree(nullptr);
    EXPECT_EQ(log.take(), Lines());

    char foreign[128] = {};
    expectRefusal(foreign + 65, "1");

    void* block = MemAlloc(1, 0, TARU_MEM_HEAP);
    // The header's second word; the header has the size of four pointers.
    uint32_t* option = static_cast<uint32_t*>(block) - sizeof(void*) + 1;
    *option = 2;
    expectRefusal(block, "2");
    *option = TARU_MEM_HEAP;
    MemFree(block);
}

TEST(EngineMemory, DeviceBlocksFillLargePages)
{
    const struct {
        uint32_t size, length, alignment;
    } cases[] = {{100, 4096, 4096},
                 {16384, 5 * 4096, 16384},
                 {65536, 17 * 4096, 65536},
                 {262144, 65 * 4096, 262144},
                 {2000000, 489 * 4096, 1048576}};
    for (const auto& c : cases) {
        FakeDevice device;
        void* block = MemAlloc(c.size, 16, TARU_MEM_DEVICE);
        ASSERT_TRUE(block);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
        EXPECT_EQ(device.request.length, c.length);
        EXPECT_EQ(device.request.alignment, c.alignment);
        EXPECT_EQ(device.request.heapMask, 0x400000u);
        EXPECT_EQ(device.request.flags, 1u);
        memset(block, 0xFF, c.size);
        MemFree(block);
    }
}

TEST(EngineMemory, FailingDeviceLeavesNothingBehind)
{
    const std::string allocate = "TARU - Unable to allocate memory using ioctl " + std::to_string(ENOMEM);
    const struct {
        int failing;
        Lines lines;
    } cases[] = {
        {FakeDevice::open, {"TARU - Unable to open /dev/ion"}},
        {FakeDevice::allocate, {allocate}},
        {FakeDevice::share, {"TARU - Unable to map memory using ioctl"}},
        {FakeDevice::map, {"TARU - Unable to mmap memory using mmap"}},
    };
    for (const auto& c : cases) {
        CapturedLog log("E TARU: ");
        FakeDevice device(c.failing);
        EXPECT_FALSE(MemAlloc(100, 0, TARU_MEM_DEVICE));
        Lines expected = c.lines;
        expected.push_back("TARU - BAIL from taru_rpc_ion_alloc!!!");
        expected.push_back("TARU - Failed to Allocate Device Memory 2 !!!");
        EXPECT_EQ(log.take(), expected);
    }

    CapturedLog log("E TARU: ");
    const std::string refused = "TARU - ION_IOC_FREE failed";
    {
        FakeDevice device(FakeDevice::giveBack);
        MemFree(MemAlloc(100, 0, TARU_MEM_DEVICE));
        EXPECT_EQ(log.take(), Lines{refused});
    }
    FakeDevice device(FakeDevice::share | FakeDevice::giveBack);
    EXPECT_FALSE(MemAlloc(100, 0, TARU_MEM_DEVICE));
    EXPECT_EQ(log.take().at(2), refused);
}

TEST(EngineMemory, ClockShowsTheTimeOfDay)
{
    uint64_t now = 0;
    const uint64_t before = time(nullptr);
    EXPECT_EQ(GetTime(&now), 0);
    EXPECT_GE(now / 1000000 + 1, before);
    EXPECT_LE(now / 1000000, uint64_t(time(nullptr)) + 1);
}
