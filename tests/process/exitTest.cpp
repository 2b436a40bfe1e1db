// Returns from main while a global graph and a global cloning still have work queued. The process has to
// finish that work and then end, although the OpenCL driver, where there is one, shuts down meanwhile.
#include "engine/base/openCl.h"
#include "engine/graph/graph.h"
#include "engine/graph/jumboRunner.h"
#include "taru.h"

#include <chrono>
#include <cstdio>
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
std::atomic<bool> building;

// Takes the place of clBuildProgram, to see when the driver is at work.
cl_int build(cl_program program, cl_uint count, const cl_device_id* devices, const char* options,
             void(CL_CALLBACK* notify)(cl_program, void*), void* user)
{
    building = true;
    return functions->clBuildProgram(program, count, devices, options, notify, user);
}

const TARU::OpenCl* watched()
{
    static const TARU::OpenCl all = [] {
        TARU::OpenCl all = *functions;
        all.clBuildProgram = build;
        return all;
    }();
    return &all;
}

struct Cloning {
    ~Cloning() { TARU::ImageCloning::deleteInstance(instance); }

    TARU::ImageCloning* instance = nullptr;
    TARU::_Image to = image(target);
} cloning;

} // namespace

int main()
{
    graph = std::make_unique<Graph>(JumboRunner::getDefault());
    for (int i = 0; i < nodes; ++i)
        graph->createNode(std::to_string(i), registrationOf<10000, work>(), Input<std::atomic<int>>(&slot));
    graph->run();

    for (uint32_t y = 20; y < 80; ++y)
        for (uint32_t x = 20; x < 180; ++x)
            mask[4 * (y * width + x) + 1] = mask[4 * (y * width + x) + 3] = 255;
    const TARU::_Image from = image(object), where = image(mask);
    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_CPU);
    cloning.instance = TARU::ImageCloning::newInstance(context, cloned, nullptr);
    if (cloning.instance->Init(&from, &where, 1) != TARU::TARU_SUCCESS)
        return 1;
    functions = TARU::openCl();
    if (functions)
        TARU::openCl = watched;
    for (int i = 0; i < 3; ++i)
        cloning.instance->Run_Async(&cloning.to, nullptr);
    while (functions && !building)
        std::this_thread::yield();
}
