#include "engine/cloning/imageCloner.h"

#include "engine/base/log.h"
#include "engine/graph/strips.h"

#include <cstring>
#include <string>

namespace TARU {
namespace {

bool fail(const char* text)
{
    logFailure("%s", text);
    return false;
}

ClContext createContext(const OpenCl& cl)
{
    cl_uint platforms = 0;
    const cl_int error = cl.clGetPlatformIDs(0, nullptr, &platforms);
    if (error) {
        logFailure("Error %d in clGetPlatformIDs Call !!!\n", error);
        return {};
    }
    cl_platform_id platform;
    if (!platforms || cl.clGetPlatformIDs(1, &platform, nullptr)) {
        fail(platforms ? "Failed to get platform IDs." : "No OpenCL platform found!\n");
        return {};
    }

    const auto has = [&](cl_device_type type) {
        cl_uint devices = 0;
        return !cl.clGetDeviceIDs(platform, type, 0, nullptr, &devices) && devices;
    };
    const auto create = [&](cl_device_type type) {
        const cl_context_properties properties[] = {CL_CONTEXT_PLATFORM, cl_context_properties(platform), 0};
        return ClContext(cl.clCreateContextFromType(properties, type, nullptr, nullptr, nullptr));
    };
    ClContext context;
    if (has(CL_DEVICE_TYPE_GPU)) {
        context = create(CL_DEVICE_TYPE_GPU);
        if (!context) {
            fail("Failed to create GPU context, trying CPU...");
            context = create(CL_DEVICE_TYPE_CPU);
        }
        if (!context)
            fail("Failed to create an OpenCL GPU or CPU context.");
    } else if (has(CL_DEVICE_TYPE_CPU)) {
        context = create(CL_DEVICE_TYPE_CPU);
        if (!context)
            fail("Failed to create an CPU context.");
    } else {
        fail("There is no OpenCL deveice available.");
    }
    return context;
}

bool createQueue(const OpenCl& cl, ImageCloner& cloner)
{
    size_t size = 0;
    if (cl.clGetContextInfo(cloner.context.get(), CL_CONTEXT_DEVICES, 0, nullptr, &size))
        return fail("Failed call to clGetContextInfo(...,GL_CONTEXT_DEVICES,...)");
    const size_t count = size / sizeof(cl_device_id);
    if (!count)
        return fail("No devices available.");
    const std::unique_ptr<cl_device_id[]> devices(new (std::nothrow) cl_device_id[count]);
    if (!devices)
        return fail("Failed to allocate memory for devices.");
    if (cl.clGetContextInfo(cloner.context.get(), CL_CONTEXT_DEVICES, size, devices.get(), nullptr))
        return fail("Failed to get device IDs");
    cloner.device = devices[0];
    cloner.queue.reset(
        cl.clCreateCommandQueue(cloner.context.get(), cloner.device, CL_QUEUE_PROFILING_ENABLE, nullptr));
    return cloner.queue || fail("Failed to create commandQueue for device 0");
}

bool createProgram(const OpenCl& cl, ImageCloner& cloner)
{
    const char* source = imageClonerSource;
    cloner.program.reset(cl.clCreateProgramWithSource(cloner.context.get(), 1, &source, nullptr, nullptr));
    if (!cloner.program)
        return fail("Failed to create CL program from source.");
    const auto build = [&](const char* options) {
        return cl.clBuildProgram(cloner.program.get(), 0, nullptr, options, nullptr, nullptr);
    };
    cl_int error = build("-cl-fast-relaxed-math -O3 -DFAST_MATH -DSWAP_XY");
    if (error == CL_INVALID_BUILD_OPTIONS) // some compilers refuse -O3
        error = build("-cl-fast-relaxed-math -DFAST_MATH -DSWAP_XY");
    if (!error)
        return true;
    char text[16384] = "";
    cl.clGetProgramBuildInfo(cloner.program.get(), cloner.device, CL_PROGRAM_BUILD_LOG, sizeof text, text,
                             nullptr);
    text[sizeof text - 1] = 0;
    fail("Error in kernel: ");
    fail(text);
    fail("Error in kernel:\n");
    logFailure("%s\n", text);
    return false;
}

bool setUp(const OpenCl& cl, ImageCloner& cloner)
{
    cloner.context = createContext(cl);
    if (!cloner.context)
        return fail("Failed to create OpenCL context.");
    if (!createQueue(cl, cloner))
        return fail("Failed to create OpenCL command queue.");
    if (!createProgram(cl, cloner))
        return fail("Failed to create OpenCL program.");
    cl_int error = 0;
    cloner.kernel.reset(cl.clCreateKernel(cloner.program.get(), "imageCloning", &error));
    if (!cloner.kernel)
        logFailure("Failed to create OpenCL kernel for cloning operations. %s %d", "", error);
    return cloner.kernel != nullptr;
}

// Maps the buffer and calls "use" with its address. "what" names the buffer in the log.
template <class Use>
bool withMapped(const ImageCloner& cloner, const ClBuffer& buffer, cl_map_flags access, size_t size,
                const char* what, Use use)
{
    void* const mapped = cloner.map(buffer, access, size);
    if (!mapped) {
        logFailure("clEnqueueMapBuffer %s failed. (memObjects)", what);
        return false;
    }
    use(mapped);
    if (cloner.unmap(buffer, mapped))
        return true;
    logFailure("clEnqueueUnmapObject %s failed. (memObjects)", what);
    return false;
}

bool upload(const ImageCloner& cloner, const ClBuffer& buffer, const void* from, size_t size,
            const char* what)
{
    return withMapped(cloner, buffer, CL_MAP_WRITE, size, what,
                      [&](void* to) { std::memcpy(to, from, size); });
}

bool execute(const ImageCloner& cloner, size_t width, size_t rows)
{
    size_t most = 1;
    openCl()->clGetKernelWorkGroupInfo(cloner.kernel.get(), cloner.device, CL_KERNEL_WORK_GROUP_SIZE,
                                       sizeof most, &most, nullptr);
    const std::array<size_t, 2> group = workGroupSize(most);
    ClEvent ended;
    cl_int error = cloner.start(
        {(width + group[0] - 1) / group[0] * group[0], (rows + group[1] - 1) / group[1] * group[1]},
        group.data(), ended);
    if (!error)
        error = ClWorker::wait(ended);
    if (!error)
        return true;
    fail("Failed to execute the kernel for cloning operations.");
    logFailure("Error in kernel execution %d\n", error);
    return false;
}

} // namespace

std::array<size_t, 2> workGroupSize(size_t most)
{
    const size_t alongX = most < 4 ? 1 : most < 8 ? 2 : most < 32 ? 4 : most < 64 ? 8 : most <= 128 ? 4 : 16;
    return {alongX, most / alongX};
}

std::unique_ptr<ImageCloner> taruImageCloningCreateG()
{
    const OpenCl* const cl = openCl();
    if (!cl)
        return nullptr;
    std::unique_ptr<ImageCloner> cloner(new (std::nothrow) ImageCloner{});
    if (!cloner)
        fail("Failed to allocate memory for ImageCloner\n");
    return cloner && setUp(*cl, *cloner) ? std::move(cloner) : nullptr;
}

bool taruImageCloningRunG(const _Image& target, uint32_t band, const CloningHandle& handle,
                          ImageCloner& cloner)
{
    const cl_int count = cl_int(handle.seam.size());
    const cl_uint width = target.dimension.width;
    const zun::graph::Share range = zun::graph::evenShare(target.dimension.height, cloningBands, band);
    const cl_uint rows = range.end - range.first;
    if (count < 2 || !rows)
        return true;
    if (!cloner.kernel)
        return false;
    if (handle.stride != 4 * width)
        return fail("misalligned image");

    const size_t first = size_t(range.first) * width, pixels = size_t(rows) * width;
    const uint8_t* const region = &handle.region[first];
    uint8_t* const to = target.data + 4 * first;

    const ClBuffer seam = cloner.createBuffer(count * sizeof(cl_int2)),
                   dColor = cloner.createBuffer(count * sizeof(cl_float4));
    if (!seam || !dColor)
        return fail("Failed to create memory objects for seam data.");
    const ClBuffer mask = cloner.createBuffer(pixels), source = cloner.createBuffer(4 * pixels),
                   result = cloner.createBuffer(4 * pixels);
    if (!mask || !source || !result)
        return fail("Failed to create memory objects for object, mask and target images.");

    const bool done =
        withMapped(cloner, seam, CL_MAP_WRITE, count * sizeof(cl_int2), "seam data",
                   [&](void* mapped) {
                       for (cl_int i = 0; i < count; ++i)
                           static_cast<cl_int2*>(mapped)[i] = {
                               {handle.seam[i].x, handle.seam[i].y - cl_int(range.first)}};
                   }) &&
        withMapped(cloner, dColor, CL_MAP_WRITE, count * sizeof(cl_float4), "seam color",
                   [&](void* mapped) {
                       for (cl_int i = 0; i < count; ++i)
                           static_cast<cl_float4*>(mapped)[i] = {{float(handle.colour[0][i]),
                                                                  float(handle.colour[1][i]),
                                                                  float(handle.colour[2][i])}};
                   }) &&
        upload(cloner, mask, region, pixels, "mask image") &&
        upload(cloner, source, handle.object.data + 4 * first, 4 * pixels, "source image") &&
        (cloner.setArguments(seam.get(), dColor.get(), mask.get(), cl_int2{{cl_int(width), cl_int(rows)}},
                             count, source.get(), result.get()) ||
         fail("Failed to set Unchangeable argments to the kernel for cloning operations.")) &&
        execute(cloner, width, rows) &&
        withMapped(cloner, result, CL_MAP_READ, 4 * pixels, "result image data", [&](const void* mapped) {
            const uint8_t* const from = static_cast<const uint8_t*>(mapped);
            for (size_t i = 0; i < pixels; ++i)
                if (region[i] == CloningHandle::inside) // 3 bytes: the target keeps its fourth channel
                    std::memcpy(to + 4 * i, from + 4 * i, 3);
        });
    if (!done)
        cloner.kernel.reset();
    return done;
}

} // namespace TARU
