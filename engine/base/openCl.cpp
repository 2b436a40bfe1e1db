#include "engine/base/openCl.h"

#include "core/library.h"
#include "core/platform.h"

#include <condition_variable>
#include <cstdlib>
#include <dlfcn.h>
#include <mutex>
#include <unistd.h>

namespace TARU {
namespace {

// Counts the threads that are using OpenCL. exit() closes the gate, which waits for them, before it shuts the
// driver down; from then on nobody can enter. The gate is never destroyed, because destructors of global
// objects may still try to.
struct Gate {
    std::mutex mutex;
    std::condition_variable left;
    int users = 0;
    bool closed = false;

    bool enter()
    {
        std::lock_guard lock(mutex);
        users += !closed;
        return !closed;
    }
    void leave()
    {
        std::lock_guard lock(mutex);
        if (--users == 0)
            left.notify_all();
    }
    void close()
    {
        std::unique_lock lock(mutex);
        closed = true;
        left.wait(lock, [this] { return users == 0; });
    }
};
Gate& gate = *new Gate;

// exit() first destroys the thread_local objects of the thread that calls it, then runs the exit handlers,
// the latest first. A driver registers handlers whenever it first needs one of its parts, such as its
// compiler, perhaps while a runner already uses it. On the main thread a thread_local object closes the gate
// before all of them. Elsewhere such an object can't tell exit() from the end of its thread.
const bool closesWithMainThread = [] {
    struct Closer {
        ~Closer() { gate.close(); }
    };
    if (gettid() != getpid())
        return false;
    static thread_local const Closer closer;
    return true;
}();

// For an exit() on another thread: closes the gate before the driver's parts that are in use by now are shut
// down.
bool closeAtExit()
{
    return !std::atexit([] { gate.close(); });
}

bool open(OpenCl& found)
{
    const ClUse use;
    if (!use)
        return false;
    void* library = nullptr;
    for (const char* name : {"libOpenCL.so", "libOpenCL.so.1"})
        if (!library)
            library = nmb::platform.dlopen(name, RTLD_NOW | RTLD_LOCAL);
    if (!library)
        return false;
    bool complete = true;
#define TARU_CL_FIND(function)                                                                               \
    found.function = nmb::findFunction<std::remove_pointer_t<decltype(found.function)>>(library, #function); \
    complete &= found.function != nullptr;
    TARU_CL_FUNCTIONS(TARU_CL_FIND)
#undef TARU_CL_FIND
    if (!complete)
        return false;
    cl_uint platforms = 0;
    found.clGetPlatformIDs(0, nullptr, &platforms); // starts the driver
    return closeAtExit();
}

} // namespace

const OpenCl* (*openCl)() = []() -> const OpenCl* {
    static OpenCl functions;
    static const bool complete = open(functions);
    return complete ? &functions : nullptr;
};

ClUse::ClUse() : open_(gate.enter()) {}

ClUse::~ClUse()
{
    if (open_)
        gate.leave();
}

ClBuffer ClWorker::createBuffer(size_t size) const
{
    return ClBuffer(openCl()->clCreateBuffer(context.get(), CL_MEM_READ_WRITE | CL_MEM_ALLOC_HOST_PTR, size,
                                             nullptr, nullptr));
}

void* ClWorker::map(const ClBuffer& buffer, cl_map_flags access, size_t size) const
{
    return openCl()->clEnqueueMapBuffer(queue.get(), buffer.get(), CL_TRUE, access, 0, size, 0, nullptr,
                                        nullptr, nullptr);
}

bool ClWorker::unmap(const ClBuffer& buffer, const void* mapped) const
{
    return !openCl()->clEnqueueUnmapMemObject(queue.get(), buffer.get(), const_cast<void*>(mapped), 0,
                                              nullptr, nullptr);
}

cl_int ClWorker::start(const size_t (&items)[2], const size_t* group, ClEvent& ended) const
{
    cl_event event = nullptr;
    const cl_int error = openCl()->clEnqueueNDRangeKernel(queue.get(), kernel.get(), 2, nullptr, items, group,
                                                          0, nullptr, &event);
    ended.reset(event);
    return error;
}

cl_int ClWorker::wait(const ClEvent& ended)
{
    const cl_event event = ended.get();
    const cl_int error = openCl()->clWaitForEvents(1, &event);
    [[maybe_unused]] static const bool isDriverComplete = closeAtExit(); // it has compiled and run a kernel
    return error;
}

} // namespace TARU
