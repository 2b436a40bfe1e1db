// Times both variants of every function, and where there is one its counterpart in OpenCV (the peer) in the
// same run.
//
//     bench_variants [part of a name] [WIDTHxHEIGHT] [K/N]      in any order
//
// With K/N it times only every N-th function, beginning with number K (from 0), so that N processes share the
// work. With a size, images are patches of larger ones: there are gaps between their rows. Where a function's
// row (core/rows.def) allows several numbers for an argument, such as 0..15, the function is timed with the
// first and with the last, which stand at the end of the line. The ratios say how many times faster the
// vector variant is than the portable one and than the peer. Under the processor of emulatedProcessor.cpp
// times are its cycles at 1 GHz; with 64 bits, thousands of instructions.
#include "emulatedProcessor.h"
#include "peers.h"
#include "tables/tables.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace {

// Runs work() "times" times and returns the seconds for all. Vectors that it changes get their first content
// back before each run; images keep what the run before made of them.
double secondsOf(const variants::Call& call, const std::function<void()>& work, int times)
{
    using Clock = std::chrono::steady_clock;
    call.restore();
    const auto all = [&] {
        work();
        for (int i = 1; i < times; ++i) {
            call.restore();
            work();
        }
    };
    if (emulated)
        return emulated->secondsOf(all);
    const auto start = Clock::now();
    all();
    return std::chrono::duration<double>(Clock::now() - start).count();
}

struct Work {
    void (*prepare)();
    std::function<void()> run;
    int times = 1;
    double best = 1e9;
};

// Sets "best" of each work to its shortest time in several rounds. The works take turns, so that changes of
// the machine's speed affect all. On the simulated processor the first round only fills the caches, and the
// second one counts.
void measure(const variants::Call& call, std::vector<Work>& works)
{
    for (int round = 0; round < (emulated ? 2 : 9); ++round)
        for (Work& work : works) {
            work.prepare();
            while (!emulated && !round && secondsOf(call, work.run, work.times) < 0.004 &&
                   work.times < 1 << 24)
                work.times *= 2;
            const double seconds = secondsOf(call, work.run, work.times) / work.times;
            work.best = emulated ? seconds : std::min(work.best, seconds);
        }
}

void time(const variants::Function& function, const variants::Call& call)
{
    // The mode is set too, because implementations may call other functions: these then run the same variant.
    std::vector<Work> works = {
        {[] { nmbSetOperationMode(nmbModePortable); }, [&] { call.run(function.portable); }},
        {[] { nmbSetOperationMode(nmbModeVector); }, [&] { call.run(function.vector); }}};
    const auto peer = peers().find(function.name);
    if (peer != peers().end())
        try {
            if (const std::function<void()> run = peer->second(call)) {
                run();
                works.push_back({[] {}, run});
            }
        } catch (const std::exception&) {
            // OpenCV refuses images of this width and height: there is no peer.
        }
    measure(call, works);
    printf("%-46s %12.3f %12.3f %8.2f", function.name, works[0].best * 1e6, works[1].best * 1e6,
           works[0].best / works[1].best);
    if (works.size() > 2)
        printf(" %12.3f %8.2f", works[2].best * 1e6, works[2].best / works[1].best);
    else if (!call.chosen().empty())
        printf("%22s", "");
    printf("%s\n", call.chosen().c_str());
    fflush(stdout);
}

} // namespace

int main(int count, char** arguments)
{
    variants::Sizes sizes = {emulated ? 640u : 1280u, emulated ? 480u : 720u, emulated ? 4096u : 65536u,
                             variants::Gaps::none, true};
    std::string wanted;
    unsigned part = 0, parts = 1;
    for (int i = 1; i < count; ++i) {
        unsigned first, second;
        char between;
        if (sscanf(arguments[i], "%u%c%u", &first, &between, &second) != 3)
            wanted = arguments[i];
        else if (between == '/')
            part = first, parts = second;
        else
            sizes.width = first, sizes.height = second, sizes.gaps = variants::Gaps::equal;
    }
    if (part == 0)
        printf("%-46s %12s %12s %8s %12s %8s\n",
               emulated && sizeof(void*) == 8 ? "1000 instructions" : "us per call", "portable", "vector",
               "ratio", "peer", "ratio");
    unsigned found = 0;
    for (const variants::Function& function : variants::functions()) {
        const bool hasVector = function.portable != function.vector || function.entry != function.portable;
        if (std::string(function.name).find(wanted) == std::string::npos || !hasVector ||
            !strcmp(function.arguments, "own"))
            continue;
        if (found++ % parts != part)
            continue;
        for (const variants::Choice choice : {variants::Choice::first, variants::Choice::last}) {
            sizes.choice = choice;
            const variants::Call call(function, sizes, 1, 0);
            if (choice == variants::Choice::first || !call.chosen().empty())
                time(function, call);
        }
    }
    if (!found)
        return fprintf(stderr, "No function with two variants has %s in its name\n", wanted.c_str()), 1;
}
