// The library at work on two frames as a camera gives them (luma and interleaved chroma): what they show, and
// what changed between them.
#include "nimbro.h"
#include "png.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

constexpr uint32_t width = 640, height = 360;
using Bytes = std::vector<uint8_t>;

// An evening by the sea; the sun sinks with time.
Bytes drawScene(float time)
{
    Bytes bgr(3 * width * height);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const float sunY = 90 + 60 * time, horizon = 210;
            const float wave = std::sin(y * y * 0.002f + x * 0.03f);
            const float up = y < horizon ? y / horizon : (2 * horizon - y + 14 * wave) / horizon;
            const float dy = y < horizon ? y - sunY : 2 * horizon - y - sunY + 9 * wave;
            const float glow = 60 / (60 + std::max(0.0f, std::hypot(x - 420.0f, dy) - 34));
            const float light = y < horizon ? 1 : 0.6f;
            uint8_t* pixel = &bgr[3 * (y * width + x)];
            pixel[0] = uint8_t(std::min(255.0f, light * (150 - 70 * up + 60 * glow)));
            pixel[1] = uint8_t(std::min(255.0f, light * (70 + 60 * up + 150 * glow)));
            pixel[2] = uint8_t(std::min(255.0f, light * (60 + 150 * up + 190 * glow)));
        }
    return bgr;
}

struct Frame {
    Bytes luma = Bytes(width * height), chroma = Bytes(width * height / 2);
};

Frame takeFrame(float time)
{
    Frame frame;
    const Bytes scene = drawScene(time);
    nmbColorRGB888ToYCbCr420PseudoPlanaru8(scene.data(), width, height, 0, frame.luma.data(),
                                           frame.chroma.data(), 0, 0);
    return frame;
}

} // namespace

int main(int count, char** arguments)
{
    const char* path = count > 1 ? arguments[1] : "demo.png";
    nmbSetOperationMode(nmbModeCpuOnly);
    const Frame first = takeFrame(0), second = takeFrame(1);

    // The picture above; below it the difference of the two frames, brightened.
    Bytes picture(3 * width * height * 2);
    nmbColorYCbCr420PseudoPlanarToRGB888u8(first.luma.data(), first.chroma.data(), width, height, 0, 0,
                                           picture.data(), 0);
    Bytes change(width * height), neutral(width * height / 2, 128);
    nmbAbsDiffu8(first.luma.data(), second.luma.data(), width, height, 0, change.data(), 0);
    nmbAddWeightedu8(change.data(), width, height, 0, change.data(), 0, 2, 2, change.data(), 0); // 4 times
    nmbColorYCbCr420PseudoPlanarToRGB888u8(change.data(), neutral.data(), width, height, 0, 0,
                                           &picture[3 * width * height], 0);

    if (!writePng(path, picture, width, 2 * height)) {
        fprintf(stderr, "%s can't be written.\n", path);
        return 1;
    }
    printf("A camera frame in colour, and below it what changed until the next one: %s\n", path);
}
