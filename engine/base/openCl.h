// OpenCL, opened at run time: the library loads without it, and a device may lack it.
#pragma once

#define CL_TARGET_OPENCL_VERSION 120
#define CL_USE_DEPRECATED_OPENCL_1_2_APIS // the queue's creation; later ones aren't on every device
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

// The functions that the engine calls, under their own names.
struct OpenCl {
#define TARU_CL_POINTER(function) decltype(&::function) function;
    TARU_CL_FUNCTIONS(TARU_CL_POINTER)
#undef TARU_CL_POINTER
};

// OpenCL, opened on first use; null where there is none. Tests put doubles here, nothing else writes it.
extern const OpenCl* (*openCl)();

// While one lives, the process doesn't end under what the device is doing. It is false once the process is
// ending: the driver may be gone then and must not be called, and the processor does what is left.
class ClUse {
public:
    ClUse();
    ~ClUse();
    ClUse(const ClUse&) = delete;
    ClUse& operator=(const ClUse&) = delete;

    explicit operator bool() const { return open; }

private:
    const bool open;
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

// A kernel on a device, with what it takes to run it. One thread uses it at a time, within a ClUse.
struct ClWorker {
    ClContext context;
    cl_device_id device = nullptr;
    ClQueue queue;
    ClProgram program;
    ClKernel kernel;

    // In memory that the processor can map; null when there is none.
    ClBuffer createBuffer(size_t size) const;
    void* map(const ClBuffer& buffer, cl_map_flags access, size_t size) const;
    bool unmap(const ClBuffer& buffer, const void* mapped) const;

    // All arguments of the kernel, in their order.
    template <class... Arguments>
    bool setArguments(const Arguments&... arguments) const
    {
        cl_uint index = 0;
        cl_int errors = 0;
        ((errors |= openCl()->clSetKernelArg(kernel.get(), index++, sizeof arguments, &arguments)), ...);
        return !errors;
    }
    // Starts the kernel on items[0] x items[1] work items; without a group's size the device chooses
    // it.
    cl_int start(const size_t (&items)[2], const size_t* group, ClEvent& ended) const;
    static cl_int wait(const ClEvent& ended);
};

} // namespace TARU
