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

template <auto release>
struct ClRelease {
    template <class Object>
    void operator()(Object* object) const
    {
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

} // namespace TARU
