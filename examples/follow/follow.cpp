// Follows an object through raw video: each frame is a luma plane, then a plane of interleaved chroma (nv12).
//
//     ffmpeg -i video.avi -pix_fmt nv12 -f rawvideo - | follow 768 576 X Y WIDTH HEIGHT
//
// X, Y, WIDTH and HEIGHT are a box inside the object in the first frame, with some 70 % of its width and
// height: a box that also holds background may stay there when the object moves on. For each further frame
// the program prints the box and its confidence in percent. Below 40 the object is lost; if it isn't found at
// all, all five numbers are 0. Where similar objects pass, the box may change to one of these.
#include <taru.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>
#include <vector>

using namespace TARU;

int main(int count, char** arguments)
{
    int numbers[6];
    for (int i = 0; i < 6; ++i)
        numbers[i] = i + 1 < count ? std::atoi(arguments[i + 1]) : 0;
    const auto& [width, height, x, y, boxWidth, boxHeight] = numbers;
    if (width < 2 || height < 2 || width % 2 || height % 2) {
        std::fprintf(stderr, "Usage: follow WIDTH HEIGHT X Y BOX_WIDTH BOX_HEIGHT < frames\n");
        return 1;
    }
    std::vector<uint8_t> frame(std::size_t(width) * height * 3 / 2);
    const auto read = [&] { return std::fread(frame.data(), frame.size(), 1, stdin) == 1; };
    _Image image{};
    image.data = frame.data();
    image.dimension.width = image.dimension.stride = uint32_t(width);
    image.dimension.height = uint32_t(height);
    image.format = TARU_COLOR_LUMA_CHROMA;
    image.channels = 1;

    Context* const context = Context::newInstance(TARU_MODE_CPU);
    ObjectTracker* const tracker = ObjectTracker::newInstance(context, image.dimension, image.format, nullptr,
                                                              nullptr, TARU_OT_PRECISION_NORMAL, nullptr);
    unsigned handle = 0;
    const _Rect box{x, y, boxWidth, boxHeight};
    const bool hasFrame = read();
    const bool registered =
        tracker && hasFrame && tracker->RegisterObject(&image, box, &handle, 0) == TARU_SUCCESS;
    const int minSide = height > 1080 ? 128 : height > 960 ? 96 : height > 480 ? 64 : height > 240 ? 32 : 16;
    if (!hasFrame)
        std::fprintf(stderr, "There is no frame of %d x %d pixels on standard input.\n", width, height);
    else if (!registered && (boxWidth < minSide || boxHeight < minSide))
        std::fprintf(stderr, "The box is too small: in frames of this height it needs %d x %d pixels.\n",
                     minSide, minSide);
    else if (!registered && (x < 0 || y < 0 || x >= width - boxWidth || y >= height - boxHeight))
        std::fprintf(stderr, "The box must lie inside the frame, and not touch its right or lower border.\n");
    else if (!registered)
        std::fprintf(stderr, "The box is too large.\n");
    while (registered && read()) {
        const auto start = std::chrono::steady_clock::now();
        ObjectTrackerResult found{}; // stays so when tracking fails
        tracker->TrackObjects(&image, &found, 1);
        std::printf("%u %u %u %u %u\n", found.x, found.y, found.width, found.height, found.confidence);
        std::fflush(stdout); // a program that reads the boxes gets each one at once
        // Waits as if the frames came from a camera, which gives the tracker time to learn how the object
        // looks.
        std::this_thread::sleep_until(start + std::chrono::milliseconds(33));
    }
    ObjectTracker::deleteInstance(tracker);
    Context::deleteInstance(context);
    return !registered;
}
