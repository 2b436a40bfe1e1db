#include "panel.h"
#include "taru.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

namespace {

// Four frames share the panel.
constexpr uint32_t width = Picture::width / 2, height = Picture::height / 2;
constexpr int32_t radius = 22;

struct Colour {
    uint8_t red, green, blue;
};

void paint(Bytes& frame, int32_t x, int32_t y, Colour colour)
{
    if (x < 0 || y < 0 || x >= int32_t(width) || y >= int32_t(height))
        return;
    uint8_t* const pixel = &frame[3 * (uint32_t(y) * width + uint32_t(x))];
    pixel[0] = colour.red;
    pixel[1] = colour.green;
    pixel[2] = colour.blue;
}

Bytes reduced(const Picture& picture)
{
    Bytes frame(3 * width * height);
    for (uint32_t i = 0; i < frame.size(); ++i)
        frame[i] = picture.rgb[6 * (i / 3 / width) * Picture::width + 6 * (i / 3 % width) + i % 3];
    return frame;
}

// A balloon that flies over the town.
void drawBalloon(Bytes& frame, float time)
{
    const int32_t centreX = int32_t(50 + 210 * time), centreY = int32_t(90 - 50 * std::sin(3 * time));
    for (int32_t y = -radius; y <= radius; ++y)
        for (int32_t x = -radius; x <= radius; ++x) {
            const float edge = std::sqrt(float(radius * radius - std::min(y * y, radius * radius)));
            if (std::abs(x) > edge)
                continue;
            const int32_t stripe = int32_t(4 + 4 * std::sin(1.5f * float(x) / std::max(edge, 1.f)));
            const bool band = y > 2 && y < 9;
            paint(frame, centreX + x, centreY + y,
                  band         ? Colour{250, 240, 200}
                  : stripe % 2 ? Colour{200, 40, 40}
                               : Colour{250, 180, 40});
        }
}

void drawTracking(Picture& picture)
{
    using namespace TARU;
    Bytes luma(width * height);
    _Image image{luma.data(), {width, height, width, {}, {}}, TARU_COLOR_LUMA, 1};
    Context* const context = Context::newInstance(TARU_MODE_CPU);
    ObjectTracker* const tracker = ObjectTracker::newInstance(context, image.dimension, image.format, nullptr,
                                                              nullptr, TARU_OT_PRECISION_NORMAL, nullptr);
    const Bytes ground = reduced(picture);
    constexpr int32_t frames = 120;
    unsigned handle = 0;
    for (int32_t i = 0; tracker && i < frames; ++i) {
        Bytes frame = ground;
        drawBalloon(frame, float(i) / frames);
        for (uint32_t p = 0; p < luma.size(); ++p)
            luma[p] = uint8_t((frame[3 * p] + 2 * frame[3 * p + 1] + frame[3 * p + 2]) / 4);
        ObjectTrackerResult found{50 - radius, 90 - radius, 2 * radius, 2 * radius, 100, 0};
        if (i == 0)
            tracker->RegisterObject(&image, {50 - radius, 90 - radius, 2 * radius, 2 * radius}, &handle, 0);
        else
            tracker->TrackObjects(&image, &found, 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(10)); // a camera would take longer still
        if (i % 36 != 0)
            continue;
        const int32_t left = int32_t(found.x), top = int32_t(found.y);
        const int32_t right = left + int32_t(found.width), bottom = top + int32_t(found.height);
        for (int32_t y = top; found.width && y <= bottom; ++y)
            for (int32_t x = left; x <= right; ++x)
                if (std::min({x - left, right - x, y - top, bottom - y}) < 2)
                    paint(frame, x, y, {60, 255, 90});
        const uint32_t part = uint32_t(i / 36);
        for (uint32_t y = 0; y < height; ++y)
            std::copy_n(&frame[3 * y * width], 3 * width,
                        picture.at(part % 2 * width, part / 2 * height + y));
    }
    ObjectTracker::deleteInstance(tracker);
    Context::deleteInstance(context);
}

const AddPanel panel("a balloon that is followed", drawTracking);

} // namespace
