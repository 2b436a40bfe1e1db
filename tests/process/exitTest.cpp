// Ends the process while a global graph and a global cloning still have work queued. The process has to
// finish that work and then end, although the OpenCL driver, where there is one, shuts down meanwhile.
//
// Without an argument, main returns while the driver compiles its first kernel. With one, another thread
// calls exit() while the driver compiles a further kernel.
#include "engine/base/openCl.h"
#include "engine/graph/graph.h"
#include "engine/graph/jumboRunner.h"
#include "taru.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <latch>
#include <thread>
#include <unistd.h>
#include <vector>

using namespace zun::graph;

namespace {

constexpr int nodes = 100;

void work(NodeStub&, std::atomic<int>* done)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    ++*done;
}

struct Done {
    ~Done()
    {
        if (count != nodes) {
            std::printf("only %d of %d nodes ran\n", count.load(), nodes);
            _exit(1);
        }
    }

    std::atomic<int> count = 0;
} done;
std::atomic<int>* const slot = &done.count;
// `graph` and `cloning` are constructed before anything that main creates on first use, and so destroyed
// after it.
std::unique_ptr<Graph> graph;

constexpr uint32_t width = 200, height = 100;
std::vector<uint8_t> object(4 * width * height, 200), mask(object.size()), target(object.size(), 100);

TARU::_Image image(std::vector<uint8_t>& pixels)
{
    return {pixels.data(), {width, height, 4 * width, {}, {}}, TARU::TARU_COLOR_FOUR_CHANNELS, 4};
}

int cloned(int status, TARU::_Image*, void*, void*)
{
    if (status != TARU::TARU_SUCCESS) {
        std::printf("cloning failed: %x\n", unsigned(status));
        _exit(1);
    }
    return 0;
}

const TARU::OpenCl* functions; // the driver's own
std::atomic<bool> compiling;

// Takes the place of clWaitForEvents. The driver compiles a kernel for the device when it first runs.
cl_int wait(cl_uint count, const cl_event* events)
{
    compiling = true;
    return functions->clWaitForEvents(count, events);
}

const TARU::OpenCl* watched()
{
    static const TARU::OpenCl all = [] {
        TARU::OpenCl all = *functions;
        all.clWaitForEvents = wait;
        return all;
    }();
    return &all;
}

// Many short uses of OpenCL on two threads. exit() waits for all uses to end, so it would never return if one
// of them were counted wrongly.
void useOpenCl()
{
    std::latch start(2);
    const auto use = [&] {
        start.arrive_and_wait();
        for (int i = 0; i < 500000; ++i)
            const TARU::ClUse one;
    };
    const std::jthread first(use), second(use);
}

void giveUp(int)
{
    constexpr char text[] = "the process doesn't end: exit() waits for work, or for a use of OpenCL\n";
    [[maybe_unused]] const ssize_t written = write(STDOUT_FILENO, text, sizeof text - 1);
    _exit(1);
}

struct Cloning {
    ~Cloning() { TARU::ImageCloning::deleteInstance(instance); }

    TARU::ImageCloning* instance = nullptr;
    TARU::_Image to = image(target);
} cloning;

} // namespace

int main(int arguments, char**)
{
    const bool isLater = arguments > 1;
    std::signal(SIGALRM, giveUp);
    alarm(100);
    useOpenCl();
    setenv("POCL_KERNEL_CACHE", "0", 1); // PoCL compiles even what it has compiled in an earlier run
    for (uint32_t y = 20; y < 80; ++y)
        for (uint32_t x = 20; x < 180; ++x)
            mask[4 * (y * width + x) + 1] = mask[4 * (y * width + x) + 3] = 255;
    const TARU::_Image from = image(object), where = image(mask);
    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_CPU);
    const auto newCloning = [&] {
        TARU::ImageCloning* const instance = TARU::ImageCloning::newInstance(context, cloned, nullptr);
        if (instance->Init(&from, &where, 1) != TARU::TARU_SUCCESS)
            _exit(1);
        return instance;
    };
    if (isLater) {
        TARU::ImageCloning* const earlier = newCloning();
        earlier->Run(&cloning.to);
        TARU::ImageCloning::deleteInstance(earlier);
    }

    graph = std::make_unique<Graph>(JumboRunner::getDefault());
    for (int i = 0; i < nodes; ++i)
        graph->createNode(std::to_string(i), registrationOf<10000, work>(), Input<std::atomic<int>>(&slot));
    graph->run();

    cloning.instance = newCloning();
    functions = TARU::openCl();
    if (functions)
        TARU::openCl = watched;
    for (int i = 0; i < 3; ++i)
        cloning.instance->Run_Async(&cloning.to, nullptr);
    while (functions && !compiling)
        std::this_thread::yield();
    if (isLater)
        std::thread([] { std::exit(0); }).join();
}
