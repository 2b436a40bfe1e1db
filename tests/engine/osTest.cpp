#include "engine/base/os.h"

#include <gtest/gtest.h>

using namespace TARU;

namespace {

struct PingPong {
    EventHandle go;
    EventHandle done;
    int round = 0;
    int mistakes = 0;
    static constexpr int rounds = 1000;
};

void* answer(void* argument)
{
    PingPong& game = *static_cast<PingPong*>(argument);
    for (int i = 1; i <= PingPong::rounds; ++i) {
        game.mistakes += EventWait(game.go, 0);
        game.mistakes += game.round != i;
        game.mistakes += EventSignal(game.done);
    }
    return argument;
}

} // namespace

TEST(Os, EachWaitTakesOneSignal)
{
    PingPong game;
    ASSERT_EQ(EventCreate(&game.go), 0);
    ASSERT_EQ(EventCreate(&game.done), 0);
    // Several signals before a wait count as one; otherwise the thread below would be one round ahead.
    EXPECT_EQ(EventSignal(game.go), 0);
    EXPECT_EQ(EventSignal(game.go), 0);
    EXPECT_EQ(EventWait(game.go, 0), 0);

    ThreadHandle thread;
    ASSERT_EQ(ThreadCreate(answer, &game, &thread), 0);
    for (int i = 1; i <= PingPong::rounds; ++i) {
        game.round = i;
        EXPECT_EQ(EventSignal(game.go), 0);
        EXPECT_EQ(EventWait(game.done, 0), 0);
    }
    void* result = nullptr;
    EXPECT_EQ(ThreadJoin(thread, &result), 0);
    EXPECT_EQ(result, &game);
    EXPECT_EQ(game.mistakes, 0);
    EXPECT_EQ(EventDestroy(game.go), 0);
    EXPECT_EQ(EventDestroy(game.done), 0);
}

TEST(Os, RefusesNullHandlesAndTimeouts)
{
    EXPECT_EQ(MutexCreate(nullptr), 1);
    EXPECT_EQ(MutexDestroy(nullptr), 1);
    EXPECT_EQ(EventCreate(nullptr), 1);
    EXPECT_EQ(EventWait(nullptr, 0), 1);
    EXPECT_EQ(EventSignal(nullptr), 1);
    EXPECT_EQ(EventDestroy(nullptr), 1);
    EXPECT_EQ(CondCreate(nullptr), 1);
    EXPECT_EQ(CondWait(nullptr, nullptr, 0), 1);
    EXPECT_EQ(CondSignal(nullptr), 1);
    EXPECT_EQ(CondBroadcast(nullptr), 1);
    EXPECT_EQ(CondDestroy(nullptr), 1);

    EventHandle event;
    ASSERT_EQ(EventCreate(&event), 0);
    EXPECT_EQ(EventWait(event, 10), 1);
    EXPECT_EQ(EventDestroy(event), 0);
}
