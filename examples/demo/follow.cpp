#include "panel.h"
#include "taru.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

namespace {

constexpr int frames = 120;
constexpr float radius = 32;

Balloon balloonIn(int frame)
{
    const float time = float(frame) / (frames - 1);
    return {72 + 280 * time, 76 - 30 * std::sin(4.2f * time), radius};
}

void paint(Picture& picture, int x, int y)
{
    constexpr uint8_t green[] = {60, 255, 90};
    if (x >= 0 && y >= 0 && x < int(Picture::width) && y < int(Picture::height))
        std::copy_n(green, 3, picture.at(uint32_t(x), uint32_t(y)));
}

void drawBox(Picture& picture, int left, int top, int width, int height)
{
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (std::min({x, y, width - 1 - x, height - 1 - y}) < 2)
                paint(picture, left + x, top + y);
}

} // namespace

// Shows the balloon in the first and the last frame, with the tracker's boxes, and dots where it was found in
// between.
void follow(Picture& picture)
{
    using namespace TARU;
    Bytes luma(Picture::width * Picture::height);
    _Image image{luma.data(), {Picture::width, Picture::height, Picture::width, {}, {}}, TARU_COLOR_LUMA, 1};
    Context* const context = Context::newInstance(TARU_MODE_CPU);
    ObjectTracker* const tracker = ObjectTracker::newInstance(context, image.dimension, image.format, nullptr,
                                                              nullptr, TARU_OT_PRECISION_NORMAL, nullptr);
    const Picture ground = picture;
    const Balloon first = balloonIn(0);
    // Inside the balloon, because the tracker would also learn the sky around it.
    const _Rect box{int(first.x - 0.7f * radius), int(first.y - 0.75f * radius), int(1.4f * radius),
                    int(1.75f * radius)};
    ObjectTrackerResult found{};
    unsigned handle = 0;
    for (int i = 0; i < frames; ++i) {
        Picture frame = ground;
        balloonIn(i).draw(frame);
        for (size_t p = 0; p < luma.size(); ++p)
            luma[p] = uint8_t((frame.rgb[3 * p] + 2 * frame.rgb[3 * p + 1] + frame.rgb[3 * p + 2]) / 4);
        if (i == 0)
            tracker->RegisterObject(&image, box, &handle, 0);
        else
            tracker->TrackObjects(&image, &found, 1);
        // The tracker learns between the frames. A camera would leave it even more time.
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        if (i % 8 == 0 && found.width)
            for (int dot = 0; dot < 9; ++dot)
                paint(picture, int(found.x + found.width / 2) + dot % 3,
                      int(found.y + found.height / 2) + dot / 3);
    }
    ObjectTracker::deleteInstance(tracker);
    Context::deleteInstance(context);

    first.draw(picture);
    balloonIn(frames - 1).draw(picture);
    drawBox(picture, box.x, box.y, box.width, box.height);
    drawBox(picture, int(found.x), int(found.y), int(found.width), int(found.height));
}
