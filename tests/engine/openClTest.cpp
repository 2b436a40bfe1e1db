#include "engine/base/openCl.h"

#include "taru.h"

#include <gtest/gtest.h>

using namespace TARU;

// newInstance must open OpenCL itself. When a runner does so later, the driver may still be loading when the
// process exits.
TEST(OpenCl, IsOpenedWhenACloningIsCreated)
{
    static bool isOpened;
    const auto system = std::exchange(openCl, []() -> const OpenCl* {
        isOpened = true;
        return nullptr;
    });
    Context* const context = Context::newInstance(TARU_MODE_CPU);
    ImageCloning* const cloning = ImageCloning::newInstance(context, nullptr, nullptr);
    EXPECT_TRUE(isOpened);
    ImageCloning::deleteInstance(cloning);
    Context::deleteInstance(context);
    openCl = system;
}

TEST(OpenCl, RunsAKernel)
{
    const OpenCl* const cl = openCl();
    cl_platform_id platform;
    cl_uint platforms = 0;
    if (!cl || cl->clGetPlatformIDs(1, &platform, &platforms) || !platforms)
        GTEST_SKIP() << "no OpenCL here";
    cl_device_id device;
    ASSERT_EQ(cl->clGetDeviceIDs(platform, CL_DEVICE_TYPE_ALL, 1, &device, nullptr), CL_SUCCESS);

    const ClContext context(cl->clCreateContext(nullptr, 1, &device, nullptr, nullptr, nullptr));
    const ClQueue queue(cl->clCreateCommandQueue(context.get(), device, 0, nullptr));
    const char* text = "kernel void square(global int* x) { size_t i = get_global_id(0); x[i] = i * i; }";
    const ClProgram program(cl->clCreateProgramWithSource(context.get(), 1, &text, nullptr, nullptr));
    ASSERT_EQ(cl->clBuildProgram(program.get(), 1, &device, "", nullptr, nullptr), CL_SUCCESS);
    const ClKernel kernel(cl->clCreateKernel(program.get(), "square", nullptr));

    constexpr size_t count = 1000;
    const ClBuffer buffer(
        cl->clCreateBuffer(context.get(), CL_MEM_ALLOC_HOST_PTR, count * sizeof(cl_int), nullptr, nullptr));
    const cl_mem argument = buffer.get();
    ASSERT_EQ(cl->clSetKernelArg(kernel.get(), 0, sizeof argument, &argument), CL_SUCCESS);
    cl_event ended;
    ASSERT_EQ(cl->clEnqueueNDRangeKernel(queue.get(), kernel.get(), 1, nullptr, &count, nullptr, 0, nullptr,
                                         &ended),
              CL_SUCCESS);
    const ClEvent event(ended);
    ASSERT_EQ(cl->clWaitForEvents(1, &ended), CL_SUCCESS);
    void* const mapped = cl->clEnqueueMapBuffer(queue.get(), buffer.get(), CL_TRUE, CL_MAP_READ, 0,
                                                count * sizeof(cl_int), 0, nullptr, nullptr, nullptr);
    ASSERT_TRUE(mapped);
    for (size_t i = 0; i < count; ++i)
        ASSERT_EQ(static_cast<cl_int*>(mapped)[i], cl_int(i * i));
    cl->clEnqueueUnmapMemObject(queue.get(), buffer.get(), mapped, 0, nullptr, nullptr);
    cl->clFinish(queue.get());
}
