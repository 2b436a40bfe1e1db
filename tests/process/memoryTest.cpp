// Lets each single allocation of an operation fail in turn. The operation must report the failure and leave
// nothing behind.
#include "taru.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <vector>

using namespace TARU;

namespace {

std::atomic<int> untilRefused = -1;
std::atomic<bool> countsAllThreads = false;
thread_local bool isCaller = false;

} // namespace

void* operator new(std::size_t size)
{
    const bool isRefused = (isCaller || countsAllThreads) && untilRefused >= 0 && untilRefused-- == 0;
    void* const block = isRefused ? nullptr : std::malloc(size);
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
    isCaller = true;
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
            const bool isRefused = untilRefused.exchange(-1) < 0;
            if (status == TARU_SUCCESS && !isRefused)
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

    countsAllThreads = true; // now that the tracker no longer learns in the background
    std::vector<uint8_t> colours(4 * width * height), strokes(width * height), mask(strokes);
    for (std::size_t i = 0; i < colours.size(); ++i)
        colours[i] = uint8_t(i / 4 % width < width / 2 ? i * 5 % 60 : 150 + i * 7 % 60);
    strokes[0] = 1;
    strokes[width - 1] = 2;
    _Image picture{colours.data(), {width, height, 0, {}, {}}, TARU_COLOR_FOUR_CHANNELS, 4};
    _Image strokesImage{strokes.data(), dimension, {}, 1}, maskImage{mask.data(), dimension, {}, 1};
    ObjectSegmentation* const segmentation = ObjectSegmentation::newInstance(context, nullptr, nullptr);
    const int cutting = refuseEach(
        [&] {
            const Status status = segmentation->init(&picture);
            return status ? status : segmentation->Run_Sync(&strokesImage, &maskImage);
        },
        TARU_ERROR_MALLOC);
    ObjectSegmentation::deleteInstance(segmentation);
    Context::deleteInstance(context);
    return registering < 10 || drawing == 0 || cutting == 0;
}
