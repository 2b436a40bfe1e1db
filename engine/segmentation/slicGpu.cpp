#include "engine/segmentation/slicGpu.h"

#include "core/platform.h"
#include "engine/base/log.h"

#include <cstring>
#include <new>
#include <utility>
#include <vector>

namespace TARU {
namespace {

const char* const source = R"(
typedef struct {
    int x0, y0, x1, y1, x, y;
    short l, a, b, unused;
} Cluster;

kernel void slicDist(int width, int stride, uint mantissa, uint colourShift, uint positionShift,
                     global const short* l, global const short* a, global const short* b,
                     global const Cluster* clusters, global ushort* blocks)
{
    const int row = get_global_id(0);
    const size_t k = get_global_id(1);
    const Cluster cluster = clusters[k];
    const int y = cluster.y0 + row;
    if (y >= cluster.y1)
        return;
    const uint dy = abs(cluster.y - 64 * y);
    global ushort* block = blocks + (k * stride + row) * stride;
    for (int x = cluster.x0; x < cluster.x1; ++x) {
        const size_t at = (size_t)y * width + x;
        const uint colour = abs(l[at] - cluster.l) + abs(a[at] - cluster.a) + abs(b[at] - cluster.b);
        const uint position = mantissa * (abs(cluster.x - 64 * x) + dy) >> positionShift;
        *block++ = (ushort)(((colour & 0xFFFF) >> 1 >> colourShift) + position);
    }
}
)";

bool refuse(const char* why)
{
    logFailure("TARU::ObjectSegmentation: %s Will not use GPU.", why);
    return false;
}

bool findDevice(const OpenCl& cl, cl_device_id& device)
{
    cl_uint count = 0;
    if (cl.clGetPlatformIDs(0, nullptr, &count) || !count)
        return refuse("No GPU platform detected.");
    std::vector<cl_platform_id> platforms(count);
    if (cl.clGetPlatformIDs(count, platforms.data(), nullptr))
        return refuse("Failed to get GPU platforms.");
    const nmb::Platform::Gpu& wanted = nmb::platform.gpu;
    for (const cl_platform_id platform : platforms) {
        if (cl.clGetDeviceIDs(platform, wanted.deviceType, 1, &device, nullptr))
            continue;
        cl_uint vendor = 0;
        const bool isKnown =
            !cl.clGetDeviceInfo(device, CL_DEVICE_VENDOR_ID, sizeof vendor, &vendor, nullptr);
        return (isKnown && (!wanted.vendor || vendor == wanted.vendor)) || refuse("No supported GPU.");
    }
    return refuse("No GPU devices detected.");
}

bool setUp(const OpenCl& cl, SlicGpu& gpu)
{
    if (!findDevice(cl, gpu.device))
        return false;
    gpu.context.reset(cl.clCreateContext(nullptr, 1, &gpu.device, nullptr, nullptr, nullptr));
    if (!gpu.context)
        return refuse("Failed to create GPU context.");
    gpu.queue.reset(cl.clCreateCommandQueue(gpu.context.get(), gpu.device, 0, nullptr));
    if (!gpu.queue)
        return refuse("Failed to create GPU command queue.");
    const char* text = source;
    gpu.program.reset(cl.clCreateProgramWithSource(gpu.context.get(), 1, &text, nullptr, nullptr));
    if (!gpu.program)
        return refuse("Failed to create GPU program.");
    if (cl.clBuildProgram(gpu.program.get(), 1, &gpu.device, "", nullptr, nullptr))
        return refuse("Failed to build GPU program.");
    gpu.kernel.reset(cl.clCreateKernel(gpu.program.get(), "slicDist", nullptr));
    return gpu.kernel || refuse("Failed to create GPU kernel.");
}

} // namespace

SlicGpu::~SlicGpu()
{
    if (kernel)
        logInformation("TARU::ObjectSegmentation: Released GPU from TARU object segmentation.");
}

std::unique_ptr<SlicGpu> slicGpuInit()
{
    const ClUse use;
    const OpenCl* const cl = use ? openCl() : nullptr;
    if (!cl) {
        refuse("No GPU platform detected.");
        return nullptr;
    }
    auto gpu = std::make_unique<SlicGpu>();
    if (!setUp(*cl, *gpu))
        return nullptr;
    logInformation("TARU::ObjectSegmentation: GPU enabled for TARU object segmentation.");
    return gpu;
}

SlicGpuDistances::SlicGpuDistances(SlicGpu& gpu, int32_t width, int32_t height, int32_t step, size_t clusters,
                                   const std::array<const int16_t*, 3>& from)
    : gpu_(gpu), width_(width), stride_(2 * step + 1), count_(clusters)
{
    if (!use_)
        throw std::bad_alloc();
    const auto create = [&](size_t size) {
        ClBuffer buffer = gpu.createBuffer(size);
        if (!buffer)
            throw std::bad_alloc();
        return buffer;
    };
    const size_t planeSize = size_t(width) * height * sizeof(int16_t);
    clusterBuffer_ = create(count_ * sizeof(SlicCluster));
    blockBuffer_ = create(count_ * stride_ * stride_ * sizeof(uint16_t));
    for (int i = 0; i < 3; ++i) {
        planes_[i] = create(planeSize);
        if (!write(planes_[i], from[i], planeSize))
            throw std::bad_alloc();
    }
}

SlicGpuDistances::~SlicGpuDistances()
{
    if (blocks_)
        gpu_.unmap(blockBuffer_, blocks_);
    openCl()->clFinish(gpu_.queue.get());
}

bool SlicGpuDistances::write(const ClBuffer& buffer, const void* from, size_t size)
{
    void* const mapped = gpu_.map(buffer, CL_MAP_WRITE, size);
    if (!mapped)
        return false;
    std::memcpy(mapped, from, size);
    return gpu_.unmap(buffer, mapped);
}

bool SlicGpuDistances::start(const SlicCluster* clusters, const SlicWeight& weight)
{
    if (blocks_ && !gpu_.unmap(blockBuffer_, std::exchange(blocks_, nullptr)))
        return refuse("cannot unmap memory objects.");
    if (!write(clusterBuffer_, clusters, count_ * sizeof(SlicCluster)))
        return refuse("cannot map memory objects.");

    if (!gpu_.setArguments(width_, stride_, weight.mantissa, weight.colourShift, weight.positionShift,
                           planes_[0].get(), planes_[1].get(), planes_[2].get(), clusterBuffer_.get(),
                           blockBuffer_.get()))
        return refuse("failed to set arguments.");

    const cl_int error = gpu_.start({size_t(stride_), count_}, nullptr, done_);
    return (!error && !openCl()->clFlush(gpu_.queue.get())) || refuse("failed to run the kernel.");
}

bool SlicGpuDistances::finish()
{
    if (ClWorker::wait(done_))
        return refuse("failed to run the kernel.");
    blocks_ = static_cast<const uint16_t*>(
        gpu_.map(blockBuffer_, CL_MAP_READ, count_ * stride_ * stride_ * sizeof(uint16_t)));
    return blocks_ || refuse("failed to map memory objects.");
}

} // namespace TARU
