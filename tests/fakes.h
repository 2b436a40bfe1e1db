// Objects that replace functions of the operating system (core/platform.h) as long as they live.
#pragma once

#include "core/log.h"
#include "core/platform.h"
#include "nimbro/core.h"
#include "nimbro/unprefixed.h"

#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>
#include <mutex>
#include <string>
#include <sys/mman.h>
#include <utility>
#include <vector>

// Its destructor restores nmb::platform, which tests may change meanwhile.
struct PlatformScope {
    PlatformScope() = default;
    PlatformScope(const PlatformScope&) = delete;
    ~PlatformScope() { nmb::platform = system; }

    const nmb::Platform system = nmb::platform;
};

// Collects log lines as "E tag: text", with I for information and D for debugging.
class CapturedLog : PlatformScope {
public:
    // Every line must begin with the prefix; take() returns the lines without it.
    explicit CapturedLog(std::string prefix = "") : prefix(std::move(prefix))
    {
        lines.clear();
        nmb::platform.logWrite = [](int priority, const char* tag, const char* text) {
            std::lock_guard lock(mutex); // the engine logs from several threads
            const char letter = priority == nmb::logError ? 'E' : priority == nmb::logInformation ? 'I' : 'D';
            lines.push_back(std::string(1, letter) + " " + tag + ": " + text);
            return 0;
        };
    }

    std::vector<std::string> take()
    {
        std::lock_guard lock(mutex);
        for (std::string& line : lines) {
            EXPECT_TRUE(line.starts_with(prefix)) << line;
            line.erase(0, prefix.size());
        }
        return std::exchange(lines, {});
    }

private:
    const std::string prefix;
    inline static std::mutex mutex; // guards `lines`
    inline static std::vector<std::string> lines;
};

// Sets the variant "chosen" for the function with this id, makes the call, and returns the letter of the
// variant that ran: C for the CPU, K for the DSP, G for the GPU. It is another one if the arguments break the
// rules of the chosen one.
template <class Call>
char variantOf(uint32_t id, uint32_t chosen, Call&& call)
{
    CapturedLog log;
    libLogPrint = 1;
    nmbImplTable[id] = chosen;
    call();
    nmbImplTable[id] = libLogPrint = 0;
    return log.take().at(0).back();
}

// A device memory allocator that serves one block at a time. A block takes four steps: opening the device,
// allocating, sharing and mapping. Those that are passed to the constructor fail; with giveBack, freeing a
// block fails. The destructor checks that whatever was opened, allocated, shared or mapped was also released.
// The opened device has the descriptor 0, which a process without standard input may get.
class FakeDevice : PlatformScope {
public:
    enum Step { open = 1, allocate = 2, share = 4, map = 8, giveBack = 16 };
    struct Request {
        uint32_t length, alignment, heapMask, flags, handle;
    };

    explicit FakeDevice(int failingSteps = 0)
    {
        failing = failingSteps;
        held = 0;
        request = {};
        nmb::platform.open = [](const char* path, int) {
            EXPECT_STREQ(path, "/dev/ion");
            return take(open) ? 0 : -1;
        };
        nmb::platform.close = [](int descriptor) { return release(descriptor ? share : open); };
        nmb::platform.ioctl = [](int, unsigned long number, void* record) {
            uint32_t* words = static_cast<uint32_t*>(record);
            switch (number) {
            case 0xC0144900:
                memcpy(&request, record, sizeof request);
                words[4] = 7;
                return take(allocate) ? 0 : -1;
            case 0xC0084902:
            case 0xC0084904:
                words[1] = 41;
                return take(share) ? 0 : -1;
            case 0xC0044901:
                EXPECT_EQ(words[0], 7u);
                return release(allocate);
            }
            ADD_FAILURE() << "request " << number;
            return -1;
        };
        nmb::platform.mmap = [](void*, size_t length, int, int, int descriptor, off_t) {
            EXPECT_EQ(descriptor, 41);
            EXPECT_EQ(length, request.length);
            return take(map) ? aligned_alloc(4096, length) : MAP_FAILED;
        };
        nmb::platform.munmap = [](void* address, size_t length) {
            EXPECT_EQ(length, request.length);
            free(address);
            return release(map);
        };
    }
    ~FakeDevice() { EXPECT_EQ(held, 0) << "these steps weren't undone"; }

    inline static Request request;
    inline static int held;

private:
    static bool take(int step)
    {
        errno = ENOMEM;
        if (failing & step)
            return false;
        held |= step;
        return true;
    }
    static int release(int step)
    {
        EXPECT_TRUE(held & step) << "released twice or never taken: " << step;
        held &= ~step;
        return step == allocate && failing & giveBack ? -1 : 0;
    }

    inline static int failing;
};
