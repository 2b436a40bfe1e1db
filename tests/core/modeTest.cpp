#include "../remote/fakeRemote.h"
#include "core/library.h"
#include "nimbro.h"
#include "tables/hardware.h"
#include "tables/tables.h"
#include "tests/fakes.h"

#include <cstring>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <thread>
#include <utility>

namespace {

// Each function has a pointer variable, its cell, that other libraries find by its exported name. These are
// the first and the last cell.
extern "C" nmbFunction firstCell asm("nmb3ChannelTransformAffineClippedBCu8_");
extern "C" nmbFunction* lastAddress asm("ppprobeKXTime");

constexpr int vectorId = 5;       // nmbAbsDiffu8
constexpr int remoteId = 26;      // nmbBGCodeBookClearStaleu8, offered by the fake remote library
constexpr int internalProbe = 10; // probeKXTime's index in nmbInternalImplTable

void* openFake(const char* path, int flags)
{
    return strcmp(path, "libnimbroopt.so") ? nullptr : dlopen(FAKE_REMOTE, flags);
}

class Mode : public testing::Test {
protected:
    Mode()
    {
        nmbRemoteLibClean();
        nmb::platform.dlopen = openFake;
        nmb::platform.propertyGet = [](const char*, char* value) { return int(*value = 0); };
        cpuInfo.implementer = NIMBRO_MAKER_IMPLEMENTER;
        cpuInfo.features = cpuVfp | cpuNeon;
        fake = remote<FakeRemote>("fakeRemote");
        *fake = {"1.9.3", NIMBRO_HW_DSP | NIMBRO_HW_GPU, 0, 0, 0, 0, 0};
    }
    ~Mode()
    {
        cpuInfo = saved;
        nmbSetOperationMode(nmbModePortable);
        nmbRemoteLibClean();
        nmbDeInitSharedMem();
        dlclose(library);
    }

    template <class T>
    T* remote(const char* name) const
    {
        return static_cast<T*>(dlsym(library, name));
    }

    CapturedLog log{"E nimbro_lib_log: "};
    // The processor is detected only once, which overwrites cpuInfo. So that is done first, and then the
    // result is saved.
    const nmbCpuInfo saved = (nmbAvailableHardware(nmbModePortable), cpuInfo);
    void* library = dlopen(FAKE_REMOTE, RTLD_NOW);
    FakeRemote* fake;
};

TEST_F(Mode, ChoosesTheStatedVariants)
{
    constexpr uint32_t C = NIMBRO_IMPL_C, V = NIMBRO_IMPL_VECTOR, K = NIMBRO_IMPL_DSP, G = NIMBRO_IMPL_GPU;
    struct {
        int32_t mode;
        bool supported, neon;
        int result;
        uint32_t vectorChoice, remoteChoice;
        uint32_t dspTests;
    } const rows[] = {
        {nmbModeLowPower, true, true, 0, V, K, 1},
        {nmbModePerformance, true, true, 0, V, K, 1},
        {nmbModeCpuOffload, true, true, 0, V, K, 1},
        {nmbModeCpuOffload, true, false, 0, C, K, 1},
        {nmbModeCpuOnly, true, true, 0, V, C, 1},
        {nmbModeCpuOnly, true, false, 0, C, C, 1},
        {nmbModeLowPower, false, true, 0, C, C, 1},
        {nmbModeCpuOnly, false, true, 0, C, C, 1},
        {4, true, true, 0, C, C, 1},
        {INT32_MAX, true, true, 0, C, C, 1},
        {nmbModeVectorToo, false, true, 0, V, C, 1},
        {nmbModeVector, true, true, 0, V, C, 1},
        {nmbModePortable, true, true, 0, C, C, 1},
        {nmbModeDsp, true, true, 0, C, K, 0},
        {nmbModeDspToo, true, true, 0, C, K, 0},
        {nmbModeDsp, false, true, 0, C, C, 0},
        {nmbModeGpu, true, true, 0, C, G, 1},
        {INT32_MIN | 3, true, true, -1, C, C, 1},
        {INT32_MIN, true, true, -1, C, C, 1},
        {INT32_MIN | 0x401, true, true, -1, C, C, 1},
    };
    const nmbFunction offered = *remote<nmbFunction>("nmbBGCodeBookClearStaleu8R_");
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << std::hex << row.mode << (row.supported ? "" : ", other maker"));
        cpuInfo.implementer = row.supported ? NIMBRO_MAKER_IMPLEMENTER : NIMBRO_MAKER_IMPLEMENTER + 1;
        cpuInfo.features = cpuVfp | (row.neon ? cpuNeon : 0);
        EXPECT_EQ(nmbSetOperationMode(row.mode), row.result);
        EXPECT_EQ(nmbImplTable[vectorId], row.vectorChoice);
        EXPECT_EQ(nmbImplTable[remoteId], row.remoteChoice);
        EXPECT_EQ(nmbInternalImplTable[internalProbe], row.remoteChoice);
        EXPECT_EQ(HW_constraint_checks_enable, row.dspTests);
        if (row.remoteChoice) {
            EXPECT_EQ(nmbFuncTable[NIMBRO_IMPLS * remoteId + row.remoteChoice], offered);
            EXPECT_EQ(fake->lastMode, row.mode);
            EXPECT_EQ(probeKXTime(3, 4), uint64_t(3) << 32 | 4);
        } else {
            EXPECT_EQ(probeKXTime(3, 4), 0u);
        }
        EXPECT_EQ(nmbFuncTable[NIMBRO_IMPLS * vectorId], nmbPortable[vectorId]);
        EXPECT_EQ(nmbFuncTable[NIMBRO_IMPLS * vectorId + NIMBRO_IMPL_VECTOR], nmbVector[vectorId]);
    }
}

TEST_F(Mode, GivesTheDspsColumnBackToTheVectorVariants)
{
    constexpr int id = 14; // the id of nmbAbsDiffVu8
    nmbSetOperationMode(nmbModeDsp);
    EXPECT_EQ(nmbFuncTable[NIMBRO_IMPLS * id + NIMBRO_IMPL_DSP], *remote<nmbFunction>("nmbAbsDiffVu8R_"));
    nmbSetOperationMode(nmbModeVector);
    EXPECT_EQ(nmbFuncTable[NIMBRO_IMPLS * id + NIMBRO_IMPL_DSP], nmbVector[id]);
}

TEST_F(Mode, KnowsTheMakersBoards)
{
    cpuInfo.implementer = NIMBRO_MAKER_IMPLEMENTER + 1;
    for (const auto& [name, supported] :
         {std::pair("wox12", true), {"jiv", true}, {"wo", false}, {"xwox", false}}) {
        static const char* board;
        board = name;
        nmb::platform.propertyGet = [](const char* property, char* value) {
            return int(strlen(strcpy(value, strcmp(property, "ro.board.platform") ? "" : board)));
        };
        EXPECT_EQ(nmbAvailableHardware(nmbModeCpuOnly) & NIMBRO_HW_SUPPORTED_PLATFORM,
                  supported ? NIMBRO_HW_SUPPORTED_PLATFORM : 0u)
            << name;
    }
}

TEST_F(Mode, AsksTheRemoteLibraryOnlyWhenItMayServe)
{
    constexpr nmbOperationMode cpuModes[] = {nmbModeCpuOnly, nmbModeVectorToo, nmbModePortable,
                                             nmbModeVector};
    for (const nmbOperationMode mode : cpuModes)
        EXPECT_EQ(nmbAvailableHardware(mode) & NIMBRO_HW_REMOTE_LIB, 0u) << mode;
    EXPECT_EQ(fake->asked, 0);
    EXPECT_NE(nmbAvailableHardware(nmbModeDsp) & NIMBRO_HW_REMOTE_LIB, 0u);
    EXPECT_EQ(fake->asked, 1);
}

TEST_F(Mode, TellsTheRemoteTablesTheirColumn)
{
    nmb::platform.dlsym = [](void* library, const char* name) {
        return dlsym(library, strcmp(name, "uKTable") && strcmp(name, "uGTable") ? name : "modeTable");
    };
    nmbSetOperationMode(nmbModePerformance);
    EXPECT_EQ(fake->columns, 23);
}

TEST_F(Mode, CountsOneProcessorWhenTheSystemDoesNotKnow)
{
    nmb::platform.sysconf = [](int) { return -1L; };
    nmbSetOperationMode(nmbModeCpuOnly);
    EXPECT_EQ(nNmbAvailableProc, 1u);
    EXPECT_EQ(log.take(), std::vector<std::string>{"Error in getting the number of available processor"});
}

TEST_F(Mode, ChoosesVectorVariantsOfExactlyTheVectorIds)
{
    nmbImplTable[NMB_FIRST_UNUSED_ID] = 7;
    ASSERT_EQ(nmbSetOperationMode(nmbModeCpuOnly), 0);
    EXPECT_EQ(std::exchange(nmbImplTable[NMB_FIRST_UNUSED_ID], 0), 7u);
    for (int id = 0; id < NIMBRO_TABLE_IDS; ++id) {
        EXPECT_EQ(nmbImplTable[id], nmbVector[id] ? 1u : 0u) << id;
        EXPECT_EQ(nmbFuncTable[NIMBRO_IMPLS * id + NIMBRO_IMPL_VECTOR],
                  nmbVector[id] ? nmbVector[id] : nmbPortable[id])
            << id;
    }
}

TEST_F(Mode, SetsTheCellsOfAllFunctionsAndKernels)
{
    for (const nmbOperationMode mode : {nmbModeVector, nmbModePortable}) {
        nmbSetOperationMode(mode);
        const auto expected = [=](nmbFunction portable, nmbFunction vector) {
            return mode == nmbModeVector && vector ? vector : portable;
        };
        for (int id = 0; id < NMB_ALL_IDS; ++id)
            if (nmbPortable[id])
                EXPECT_EQ(nmbPointerCells[NMB_CELL_SLOT(id)].function,
                          expected(nmbPortable[id], nmbVector[id]))
                    << "function " << id << ", mode " << mode;
        for (const nmbKernelCell& kernel : nmbKernelCells)
            EXPECT_EQ(*kernel.cell, expected(kernel.portable, kernel.vector))
                << "kernel " << &kernel - nmbKernelCells << ", mode " << mode;
    }
}

TEST(Manifest, GivesEveryIdItsFunction)
{
    for (int id = 0; id < NMB_ALL_IDS; ++id)
        EXPECT_EQ(nmbPortable[id] == nullptr,
                  id >= NMB_FIRST_UNUSED_ID && id < NMB_FIRST_UNUSED_ID + NMB_UNUSED_IDS)
            << id;
}

// Other libraries know the older functions by their ids, cells and symbols, so the checksum of these never
// changes.
TEST(Manifest, KeepsWhatOtherLibrariesKnow)
{
    std::map<int, std::string> rows;
#define NMB_BOTH(id, cell, function, name, symbol, arguments) rows[id] = #cell " " #function " " #symbol;
#define NMB_ONE(id, cell, function, name, arguments) rows[id] = #cell " " #function;
#define NMB_NEW_BOTH(function, arguments)
#define NMB_NEW_ONE(function, arguments)
#include "tables/all.def"
    uint32_t checksum = 0;
    for (const auto& [id, row] : rows)
        for (const char letter : std::to_string(id) + " " + row + "\n")
            checksum = 31 * checksum + uint8_t(letter);
    EXPECT_EQ(checksum, 2480631314u)
        << "an older row has changed: compare the functions.def with their history";
}

TEST_F(Mode, PublishesEachCellDirectlyBeforeItsAddress)
{
    // volatile: a compiler may assume that two names are two objects, and that their addresses differ.
    nmbFunction* volatile first = &firstCell;
    nmbFunction** volatile last = &lastAddress;
    EXPECT_EQ(first, &nmbPointerCells[0].function);
    EXPECT_EQ(last, &nmbPointerCells[NMB_PUBLISHED_CELLS - 1].address);
    EXPECT_EQ(lastAddress, &nmbPointerCells[NMB_PUBLISHED_CELLS - 1].function);
}

TEST_F(Mode, RefusesAProcessorWithoutVectorAndFloatUnits)
{
    nmbSetOperationMode(nmbModeCpuOnly);
    cpuInfo.features = cpuArmv7;
    EXPECT_EQ(nmbSetOperationMode(nmbModeCpuOnly), 999);
    EXPECT_EQ(nmbImplTable[vectorId], 1u) << "nothing changes";
}

TEST_F(Mode, TakesTheTraceSwitchFromTheProperty)
{
    for (const char* text : {"1", "0", "on", ""}) {
        static const char* property;
        property = text;
        nmb::platform.propertyGet = [](const char* name, char* value) {
            return int(strlen(strcpy(value, strcmp(name, "runtime.nimbro.log") ? "" : property)));
        };
        nmbSetOperationMode(nmbModeCpuOnly);
        EXPECT_EQ(libLogPrint, text[0] == '1') << text;
    }
}

TEST_F(Mode, AsksOnlyRemoteLibrariesOfTheSameMajorVersion)
{
    for (const auto& [version, fits] :
         {std::pair("1.9.3", true), {"1.10.223", true}, {"2.0.0", false}, {"1.9", false}}) {
        fake->version = version;
        EXPECT_EQ(nmbCheckRemoteLibSupport(), fits) << version;
    }
}

TEST_F(Mode, LogsWhatTheRemoteLibraryLacks)
{
    nmbSetOperationMode(nmbModePerformance);
    const std::vector<std::string> lines = log.take();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(lines[0].starts_with("pTableFn uKTable 0 ")) << lines[0];
    EXPECT_TRUE(lines[1].starts_with("pTableFn uGTable 0 ")) << lines[1];
    EXPECT_EQ(fake->initialized, 1);
    EXPECT_EQ(nmbKXGetClk(), 0);
}

TEST_F(Mode, KeepsBoundCodeLoadedWhenTheLibraryIsClosed)
{
    nmbSetOperationMode(nmbModePerformance);
    nmbRemoteLibClean();
    dlclose(library); // gives back the test's own reference to the library
    EXPECT_EQ(probeKXTime(0, 7), 7u);
    library = dlopen(FAKE_REMOTE, RTLD_NOW);
}

TEST_F(Mode, TakesSharedMemoryFromTheRemoteLibrary)
{
    nmbSetOperationMode(nmbModePerformance);
    void* const shared = nmbMemAlloc(1000, 16);
    EXPECT_EQ(nmbMemAlloc(1, 16), shared);
    void* const heap = nmbMemAlloc(1001, 16);
    EXPECT_NE(heap, nullptr);
    nmbMemFree(shared);
    nmbMemFree(heap);
    nmbDeInitSharedMem();
    EXPECT_FALSE(nmbSharedMemAvail());
}

TEST_F(Mode, GivesScratchBuffersBackToWhereTheyCameFrom)
{
    nmbMemLoadRemoteScratch(); // the library lacks one of the functions, so none is used
    void* const own = nmbGetScratchBufferUnaligned_(100);
    EXPECT_EQ(fake->lent, 0);

    auto& third = *remote<decltype(nmbGetScratchBufferAligned_)>("nmbGetScratchBufferAligned_");
    static FakeRemote* lender;
    lender = fake;
    third = [](unsigned size, unsigned alignment) {
        ++lender->lent;
        return aligned_alloc(alignment, size);
    };
    nmbMemLoadRemoteScratch();
    nmbReleaseScratchBuffer_(own);
    EXPECT_EQ(fake->lent, 0);
    void* const lent = nmbGetScratchBufferUnaligned_(100);
    EXPECT_EQ(fake->lent, 1);
    memset(lent, 1, 100);
    for (const unsigned alignment : {0u, 1u, 64u}) {
        void* const aligned = nmbGetScratchBufferAligned_(128, alignment);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(aligned) % (alignment ? alignment : 1), 0u);
        memset(aligned, 1, 128);
        nmbReleaseScratchBuffer_(aligned);
        EXPECT_EQ(fake->lent, 1);
    }
    EXPECT_EQ(nmbGetScratchBufferAligned_(0xFFFFFFF8, 16), nullptr);
    third = nullptr;
    nmbMemLoadRemoteScratch();
    nmbReleaseScratchBuffer_(lent);
    EXPECT_EQ(fake->lent, 0);
}

TEST_F(Mode, GivesUnmarkedBuffersToTheRemoteLibrary)
{
    static void* released;
    auto& aligned = *remote<decltype(nmbGetScratchBufferAligned_)>("nmbGetScratchBufferAligned_");
    auto& release = *remote<decltype(nmbReleaseScratchBuffer_)>("nmbReleaseScratchBuffer_");
    const auto saved = release;
    aligned = [](unsigned, unsigned) -> void* { return nullptr; };
    release = [](void* buffer) { released = buffer; };
    uint64_t memory[8] = {};
    for (const bool lends : {true, false}) {
        released = nullptr;
        nmbMemLoadRemoteScratch();
        nmbReleaseScratchBuffer_(memory + 4);
        EXPECT_EQ(released, lends ? memory + 4 : nullptr);
        aligned = nullptr;
    }
    release = saved;
}

TEST_F(Mode, WritesItsOwnModeTablesWithinTheManagersIds)
{
    uint32_t choices[NIMBRO_TABLE_IDS] = {}, internal[12] = {};
    NMB_FUNC_MANAGER manager = {choices, 100, nullptr, internal, 12, nullptr, 4};
    EXPECT_EQ(uHWLowPowerModeTable(&manager), 0u);
    EXPECT_EQ(choices[45], 2u);
    EXPECT_EQ(choices[137], 0u);
    manager.ids = NIMBRO_TABLE_IDS;
    EXPECT_EQ(uHWPerformanceModeTable(&manager), 0u);
    EXPECT_EQ(choices[29], 3u);
    EXPECT_EQ(choices[460], 2u);
    fake->hardware = 0;
    EXPECT_EQ(uKCpuOffloadModeTable(&manager), 1u);
    EXPECT_EQ(uHWPerformanceModeTable(&manager), 0u);
}

TEST_F(Mode, MayChangeWhileCallsRun)
{
    std::atomic<bool> done = false;
    std::thread caller([&] {
        const uint8_t a[3] = {1, 2, 3}, b[3] = {3, 2, 1};
        uint8_t d[3];
        while (!done) {
            nmbAbsDiffu8(a, b, 3, 1, 0, d, 0);
            ASSERT_EQ(d[0] + d[1] + d[2], 4);
            nmbMemFree(nmbMemAlloc(8, 16));
        }
    });
    for (int i = 0; i < 200; ++i)
        nmbSetOperationMode(i % 2 ? nmbModePerformance : nmbModePortable);
    done = true;
    caller.join();
}

TEST(Processor, ReadsItsDescription)
{
    struct {
        const char* text;
        uint64_t features;
        uint32_t implementer;
    } const rows[] = {
        {"Features\t: swp vfp neon\nCPU implementer\t: 0x6e\nCPU architecture: 7\n",
         cpuVfp | cpuNeon | cpuArmv7, 0x6e},
        {"Features\t: fp asimd evtstrm\nCPU implementer\t: 0x41\nCPU architecture: 8\n",
         cpuVfp | cpuNeon | cpuArmv7, 0x41},
        {"Features\t: vfpv3 vfpv4 neons\nCPU architecture: 6TEJ\nCPU implementer\t: 65", 0, 65},
        {"model: CPU architecture: 8\nCPU architecture:8\n", 0, 0},
        {"", 0, 0},
    };
    const nmbCpuInfo saved = cpuInfo;
    PlatformScope platform;
    static const char* text;
    nmb::platform.open = [](const char*, int) { return text ? 100 : -1; };
    nmb::platform.close = [](int) { return 0; };
    nmb::platform.read = [](int, void* buffer, size_t size) {
        static bool interrupted = false;
        interrupted = !interrupted;
        if (interrupted) {
            errno = EINTR;
            return ssize_t(-1);
        }
        const size_t length = std::min(size, strlen(text));
        memcpy(buffer, text, length);
        return ssize_t(length);
    };
    for (const auto& row : rows) {
        text = row.text;
        nmbReadCpuInfo();
        EXPECT_EQ(cpuInfo.features, row.features) << row.text;
        EXPECT_EQ(cpuInfo.implementer, row.implementer) << row.text;
    }
    const std::string late = std::string(4096, '-') + "\nFeatures: neon\n";
    text = late.c_str();
    nmbReadCpuInfo();
    EXPECT_EQ(cpuInfo.features, 0u) << "only the first 4096 bytes count";
    text = nullptr;
    nmbReadCpuInfo();
    EXPECT_TRUE(cpuInfo.probed);
    EXPECT_EQ(cpuInfo.features, 0u);
    cpuInfo = saved;
}

} // namespace
