#include "engine/graph/strips.h"
#include "tests/fakes.h"

#include <atomic>
#include <thread>

using namespace zun::graph;

TEST(Strips, ShareTheWhole)
{
    for (uint32_t total : {0u, 3u, 10u, 100u}) {
        uint32_t next = 0;
        for (uint32_t strip = 0; strip < 4; ++strip) {
            const Share part = evenShare(total, 4, strip);
            EXPECT_EQ(part.first, next);
            next = part.end;
        }
        EXPECT_EQ(next, total);
    }
    EXPECT_EQ(evenShare(10, 4, 1).end, 6u);
}

TEST(Strips, RunAgainAndAgainWhereTheyArePlaced)
{
    constexpr uint32_t count = 12;
    std::atomic<int> runs[count] = {};
    Strips strips("strip ", count, [&](uint32_t strip, HardwareType hardware) {
        EXPECT_EQ(hardware, strip == 5 ? hardwareDsp : hardwareCpu);
        ++runs[strip];
    });
    strips.place(5, hardwareDsp);
    for (int frame = 1; frame <= 100; ++frame) {
        ASSERT_EQ(strips.run(), 0);
        for (const auto& strip : runs)
            ASSERT_EQ(strip, frame);
    }
}

TEST(Strips, SayWhichOneFailed)
{
    CapturedLog log("E TARU: ");
    std::atomic<bool> ended = false;
    Strips strips("strip ", 3, [&](uint32_t strip, HardwareType) {
        if (strip == 1)
            throw std::runtime_error("no memory");
        if (strip == 2) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            ended = true;
        }
    });
    EXPECT_EQ(strips.run(), 1);
    EXPECT_TRUE(ended) << "all strips end with the run";
    EXPECT_EQ(log.take(), std::vector<std::string>{"Graph node \"strip 1\" failed: no memory"});
}
