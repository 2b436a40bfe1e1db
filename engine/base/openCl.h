// OpenCL, opened at run time: the library loads without it, and a device may lack it.
#pragma once

#define CL_TARGET_OPENCL_VERSION 120
#define CL_USE_DEPRECATED_OPENCL_1_2_APIS // for clCreateCommandQueue, whose successor not every device has
#include <CL/cl.h>

#include <memory>
#include <type_traits>

// clang-format off
#define TARU_CL_FUNCTIONS(F)                                                                                 \
    F(clGetPlatformIDs) F(clGetDeviceIDs) F(clGetDeviceInfo)                                                 \
    F(clCreateContext) F(clCreateContextFromType) F(clGetContextInfo) F(clReleaseContext)                    \
    F(clCreateCommandQueue) F(clFlush) F(clFinish) F(clReleaseCommandQueue)                                  \
    F(clCreateProgramWithSource) F(clBuildProgram) F(clGetProgramBuildInfo) F(clReleaseProgram)              \
    F(clCreateKernel) F(clSetKernelArg) F(clGetKernelWorkGroupInfo) F(clReleaseKernel)                       \
    F(clCreateBuffer) F(clEnqueueMapBuffer) F(clEnqueueUnmapMemObject) F(clReleaseMemObject)                 \
    F(clEnqueueNDRangeKernel) F(clWaitForEvents) F(clReleaseEvent)
// clang-format on

namespace TARU {

// The OpenCL functions that the engine calls.
struct OpenCl {
#define TARU_CL_POINTER(function) decltype(&::function) function;
    TARU_CL_FUNCTIONS(TARU_CL_POINTER)
#undef TARU_CL_POINTER
};

// OpenCL, opened by the first call; null where there is none. Call it before handing work for the GPU to
// another thread: a driver that is still loading there crashes when a thread other than the main one calls
// exit(). Only tests change this pointer.
extern const OpenCl* (*openCl)();

// Guards a use of OpenCL: exit() waits for every live ClUse before the driver shuts down. From then on a new
// ClUse converts to false: OpenCL must not be called, and the CPU does the remaining work.
//
// One case can't be guarded: a thread other than the main one calls exit() while the driver compiles the
// first kernel of the process.
class ClUse {
public:
    ClUse();
    ~ClUse();
    ClUse(const ClUse&) = delete;
    ClUse& operator=(const ClUse&) = delete;

    explicit operator bool() const { return open_; }

private:
    const bool open_;
};

template <auto release>
struct ClRelease {
    template <class Object>
    void operator()(Object* object) const
    {
        if (const ClUse use; use)
            (openCl()->*release)(object);
    }
};
template <class Handle, auto release>
using ClOwner = std::unique_ptr<std::remove_pointer_t<Handle>, ClRelease<release>>;

using ClContext = ClOwner<cl_context, &OpenCl::clReleaseContext>;
using ClQueue = ClOwner<cl_command_queue, &OpenCl::clReleaseCommandQueue>;
using ClProgram = ClOwner<cl_program, &OpenCl::clReleaseProgram>;
using ClKernel = ClOwner<cl_kernel, &OpenCl::clReleaseKernel>;
using ClBuffer = ClOwner<cl_mem, &OpenCl::clReleaseMemObject>;
using ClEvent = ClOwner<cl_event, &OpenCl::clReleaseEvent>;

// A kernel with the device, queue and program that it needs to run. One thread uses it at a time, and holds a
// ClUse.
struct ClWorker {
    ClContext context;
    cl_device_id device = nullptr;
    ClQueue queue;
    ClProgram program;
    ClKernel kernel;

    // A buffer that the CPU can map; null when the device has no memory left.
    ClBuffer createBuffer(size_t size) const;
    void* map(const ClBuffer& buffer, cl_map_flags access, size_t size) const;
    bool unmap(const ClBuffer& buffer, const void* mapped) const;

    // Sets all arguments of the kernel, in the order of its parameters.
    template <class... Arguments>
    bool setArguments(const Arguments&... arguments) const
    {
        cl_uint index = 0;
        cl_int errors = 0;
        ((errors |= openCl()->clSetKernelArg(kernel.get(), index++, sizeof arguments, &arguments)), ...);
        return !errors;
    }
    // Starts the kernel on items[0] x items[1] work items. A null group lets the device choose the work-group
    // size.
    cl_int start(const size_t (&items)[2], const size_t* group, ClEvent& ended) const;
    static cl_int wait(const ClEvent& ended);
};

} // namespace TARU
