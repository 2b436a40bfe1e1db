// Times both columns of every function on 1280 x 720, beside its peer in the same run.
//
//     bench_columns [part of a name]
//
// The ratios say how many times faster the vector column is than the portable one and than the peer.
#include "frame/tables.h"
#include "peers.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace {

using Clock = std::chrono::steady_clock;

double secondsOf(const std::function<void()>& work, int times)
{
    const auto start = Clock::now();
    for (int i = 0; i < times; ++i)
        work();
    return std::chrono::duration<double>(Clock::now() - start).count();
}

struct Work {
    void (*prepare)();
    std::function<void()> run;
    int times = 1;
    double best = 1e9;
};

// The best of several rounds, taken in turns so that all see the same machine.
void measure(std::vector<Work>& works)
{
    for (int round = 0; round < 9; ++round)
        for (Work& work : works) {
            work.prepare();
            while (!round && secondsOf(work.run, work.times) < 0.004 && work.times < 1 << 24)
                work.times *= 2;
            work.best = std::min(work.best, secondsOf(work.run, work.times) / work.times);
        }
}

} // namespace

int main(int count, char** arguments)
{
    const std::string wanted = count > 1 ? arguments[1] : "";
    printf("%-46s %12s %12s %8s %12s %8s\n", "us per call", "portable", "vector", "ratio", "peer", "ratio");
    for (const columns::Function& function : columns::functions()) {
        if (std::string(function.name).find(wanted) == std::string::npos ||
            !strcmp(function.arguments, "own"))
            continue;
        const columns::Call call(function, {1280, 720, 65536, false}, 1, 0);
        std::vector<Work> works = {{nmbResetPointers, [&] { call.run(function.portable); }},
                                   {nmbSetVectorPointers, [&] { call.run(function.vector); }}};
        const auto peer = peers().find(function.name);
        if (peer != peers().end())
            works.push_back({[] {}, peer->second(call)});
        measure(works);
        printf("%-46s %12.3f %12.3f %8.2f", function.name, works[0].best * 1e6, works[1].best * 1e6,
               works[0].best / works[1].best);
        if (works.size() > 2)
            printf(" %12.3f %8.2f", works[2].best * 1e6, works[2].best / works[1].best);
        printf("\n");
    }
}
