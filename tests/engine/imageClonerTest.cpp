#include "engine/cloning/imageCloner.h"

#include "taru/imageCloning.h"
#include "tests/engine/pictures.h"
#include "tests/fakes.h"

#include <functional>
#include <set>

using namespace TARU;

namespace {

uint32_t texture(int x, int y)
{
    return uint32_t(x * 5 + y * 3) % 64 * 0x010203;
}
uint32_t ramp(int x, int y)
{
    return uint32_t(x + 20) << 16 | uint32_t(y) << 8 | uint32_t(200 - x);
}
uint32_t brighter(int x, int y)
{
    return texture(x, y) + 0x101010;
}

// A region shaped like an arch. Seen from most of its pixels, some parts of its border lie behind others.
Picture bentMask()
{
    return {150, 83, [](int x, int y) {
                return Box{10, 8, 140, 75}.contains(x, y) && !Box{40, 30, 110, 80}.contains(x, y) ? green : 0;
            }};
}

// Replaces the OpenCL functions until it is destroyed.
struct OpenClDouble {
    const OpenCl* (*const system)() = openCl;

    explicit OpenClDouble(const OpenCl* (*other)()) { openCl = other; }
    ~OpenClDouble() { openCl = system; }
};

} // namespace

TEST(ImageCloner, ShapesItsWorkGroups)
{
    using Size = std::array<size_t, 2>;
    EXPECT_EQ(workGroupSize(256), (Size{16, 16}));
    EXPECT_EQ(workGroupSize(128), (Size{4, 32}));
    EXPECT_EQ(workGroupSize(48), (Size{8, 6}));
    EXPECT_EQ(workGroupSize(3), (Size{1, 3}));
}

// The kernel has macros that tune it for a device. Every form must paint what the processor paints.
TEST(ImageCloner, PaintsWhatTheProcessorPaintsInAllItsForms)
{
    const std::unique_ptr<ImageCloner> cloner = taruImageCloningCreateG();
    if (!cloner)
        GTEST_SKIP() << "no OpenCL here";
    const Picture object(150, 83, texture), mask = bentMask();
    CloningHandle handle;
    ASSERT_EQ(taruImageCloningInit(object, mask, true, handle), TARU_SUCCESS);

    const OpenCl& cl = *openCl();
    const struct {
        const char* options; // null for those that the library uses
        uint32_t (*target)(int, int);
    } forms[] = {{nullptr, ramp},
                 {"-DSWAP_XY -DVECTOR -DMEM_TO_REG -DLOAD_EARLY", ramp},
                 {"-DSWAP_XY -DFAST_MATH -DNO_RETURN -DPREFETCH -DT_CYCLIC", ramp},
                 {"-DSWAP_XY -DTILE_LOCAL_MEM", ramp},
                 {"-DRUN_SIMPLIFIED", brighter}};
    for (const auto& [options, rule] : forms) {
        if (options) {
            const char* text = imageClonerSource;
            cloner->kernel.reset();
            cloner->program.reset(
                cl.clCreateProgramWithSource(cloner->context.get(), 1, &text, nullptr, nullptr));
            ASSERT_EQ(cl.clBuildProgram(cloner->program.get(), 0, nullptr, options, nullptr, nullptr), 0)
                << options;
            cloner->kernel.reset(cl.clCreateKernel(cloner->program.get(), "imageCloning", nullptr));
            if (strstr(options, "TILE")) {
                const cl_int room = 7;
                cl.clSetKernelArg(cloner->kernel.get(), 7, room * sizeof(cl_int2), nullptr);
                cl.clSetKernelArg(cloner->kernel.get(), 8, room * sizeof(cl_float4), nullptr);
                cl.clSetKernelArg(cloner->kernel.get(), 9, sizeof room, &room);
            }
        }
        Picture expected(150, 83, rule), painted(150, 83, rule);
        ASSERT_TRUE(taruImageCloningSetTarget(expected, handle));
        for (uint32_t band = 0; band < cloningBands; ++band) {
            taruImageCloningRun(expected, band, handle);
            ASSERT_TRUE(taruImageCloningRunG(painted, band, handle, *cloner));
        }
        for (size_t i = 0; i < expected.pixels.size(); ++i)
            ASSERT_NEAR(expected.pixels[i], painted.pixels[i], i % 4 < 3 ? 1 : 0)
                << (options ? options : "") << ": " << i / 4 % 150 << ", " << i / 4 / 150;
    }
}

TEST(ImageCloner, LeavesItsBandToTheProcessorWhenItFails)
{
    const Picture object(150, 83, texture), mask = bentMask();
    CloningHandle handle;
    ASSERT_EQ(taruImageCloningInit(object, mask, true, handle), TARU_SUCCESS);
    Picture expected(150, 83, ramp);
    taruImageCloningSetTarget(expected, handle);
    for (uint32_t band = 0; band < cloningBands; ++band)
        taruImageCloningRun(expected, band, handle);

    static OpenCl notBuilding, failing, throwing;
    const bool available = openCl();
    if (available) {
        notBuilding = failing = throwing = *openCl();
        notBuilding.clBuildProgram = [](auto...) -> cl_int { return CL_BUILD_PROGRAM_FAILURE; };
        notBuilding.clGetProgramBuildInfo = [](cl_program, cl_device_id, cl_program_build_info, size_t,
                                               void* text, size_t*) -> cl_int {
            strcpy(static_cast<char*>(text), "why");
            return 0;
        };
        failing.clWaitForEvents = [](cl_uint count, const cl_event* events) -> cl_int {
            throwing.clWaitForEvents(count, events); // the driver crashes when it still works at the exit
            return CL_OUT_OF_RESOURCES;
        };
        throwing.clBuildProgram = [](auto...) -> cl_int { throw std::bad_alloc(); };
    }
    const struct {
        const OpenCl* (*openCl)();
        std::set<std::string> log;
    } cases[] = {
        {[]() -> const OpenCl* { return nullptr; }, {}},
        {[]() -> const OpenCl* { return &notBuilding; },
         {"Error in kernel: ", "why", "Error in kernel:\n", "why\n", "Failed to create OpenCL program."}},
        {[]() -> const OpenCl* { return &failing; },
         {"Failed to execute the kernel for cloning operations.", "Error in kernel execution -5\n"}},
        {[]() -> const OpenCl* { return &throwing; }, {"Cloning on the GPU failed: std::bad_alloc"}}};
    for (const auto& test : cases) {
        if (&test != cases && !available)
            break;
        const OpenClDouble inPlace(test.openCl);
        CapturedLog log("E TARU: ");
        Context* const context = Context::newInstance(TARU_MODE_DEFAULT);
        ImageCloning* const cloning = ImageCloning::newInstance(context, nullptr, nullptr);
        Picture target(150, 83, ramp);
        EXPECT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
        EXPECT_EQ(cloning->Run(&target), TARU_SUCCESS);
        ImageCloning::deleteInstance(cloning);
        Context::deleteInstance(context);
        EXPECT_EQ(target.pixels, expected.pixels);
        // On a busy machine, the GPU is given several bands, and logs its failure for each.
        const std::vector<std::string> lines = log.take();
        EXPECT_EQ(std::set(lines.begin(), lines.end()), test.log);
    }
}
