// Lets each single allocation of an operation fail in turn. The operation must report the failure and leave
// nothing behind.
#include "taru.h"

#include <cstdio>
#include <cstdlib>
#include <new>
#include <vector>

using namespace TARU;

namespace {

thread_local int untilRefused = -1;

} // namespace

void* operator new(std::size_t size)
{
    void* const block = untilRefused >= 0 && untilRefused-- == 0 ? nullptr : std::malloc(size);
    return block ? block : throw std::bad_alloc();
}
void operator delete(void* block) noexcept
{
    std::free(block);
}
void operator delete(void* block, std::size_t) noexcept
{
    std::free(block);
}

int main()
{
    constexpr uint32_t width = 64, height = 48;
    std::vector<uint8_t> pixels(width * height * 3 / 2), saliency(width * height);
    for (std::size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = uint8_t(i % width / 5 * 37 ^ i / width / 4 * 91);
    const _ImageDimension dimension{width, height, width, {}, {}};
    _Image image{pixels.data(), dimension, TARU_COLOR_LUMA_CHROMA, 1};
    _Image map{saliency.data(), dimension, TARU_COLOR_LUMA, 1};

    Context* const context = Context::newInstance(TARU_MODE_CPU);
    ObjectTracker* const tracker = ObjectTracker::newInstance(context, dimension, image.format, nullptr,
                                                              nullptr, TARU_OT_PRECISION_NORMAL, nullptr);
    unsigned handle = 0;
    // Repeats the operation, refusing a later allocation each time, until it succeeds. Returns the number of
    // failures.
    const auto refuseEach = [](auto&& operation, Status failure) {
        for (int refused = 0;; ++refused) {
            untilRefused = refused;
            const Status status = operation();
            untilRefused = -1;
            if (status == TARU_SUCCESS)
                return refused;
            if (status != failure) {
                std::printf("status %x\n", unsigned(status));
                std::exit(1);
            }
        }
    };
    // The tracker takes five objects. If failed registrations left theirs behind, later ones would soon
    // report TARU_ERROR_OT_TOO_MANY_OBJECTS instead.
    const int registering = refuseEach(
        [&] {
            return tracker->RegisterObject(&image, {10, 10, 20, 20}, &handle, TARU_OT_KEEP_COLOR);
        },
        TARU_ERROR_OT_REGISTRATION);
    const int drawing =
        refuseEach([&] { return tracker->GetSaliencyMap(&handle, 1, &map); }, TARU_ERROR_OT_SALIENCY);
    ObjectTracker::deleteInstance(tracker);
    Context::deleteInstance(context);
    return registering < 10 || drawing == 0;
}
