#include "panel.h"
#include "taru.h"

#include <algorithm>

namespace {

constexpr uint32_t width = Picture::width, height = Picture::height;
constexpr uint8_t beside = 1, object = 2;

struct Stroke {
    uint32_t left, top, right, bottom;
    uint8_t kind;
};
const Stroke strokes[] = {
    {32, 136, 35, 206, object},   {90, 173, 93, 206, object},   {124, 160, 127, 206, object},
    {170, 147, 173, 206, object}, {216, 184, 219, 206, object}, {262, 171, 265, 206, object},
    {308, 158, 311, 206, object}, {400, 20, 403, 340, beside},
};

TARU::_Image image(Bytes& pixels)
{
    TARU::_Image image{};
    image.data = pixels.data();
    image.dimension.width = width;
    image.dimension.height = height;
    image.channels = uint32_t(pixels.size() / (width * height));
    return image;
}

const AddPanel cutOut("houses cut out, from green strokes on them and red ones beside", [](Picture& picture) {
    Bytes pixels(4 * width * height), marks(width * height), found(width * height);
    for (size_t i = 0; i < marks.size(); ++i)
        std::reverse_copy(&picture.rgb[3 * i], &picture.rgb[3 * i] + 3, &pixels[4 * i]); // blue first
    for (const Stroke& stroke : strokes)
        for (uint32_t y = stroke.top; y < stroke.bottom; ++y)
            std::fill(&marks[y * width + stroke.left], &marks[y * width + stroke.right], stroke.kind);

    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ObjectSegmentation* segmentation = TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr);
    const TARU::_Image source = image(pixels), stroke = image(marks);
    TARU::_Image mask = image(found);
    segmentation->init(&source);
    segmentation->Run_Sync(&stroke, &mask);
    TARU::ObjectSegmentation::deleteInstance(segmentation);
    TARU::Context::deleteInstance(context);

    const uint8_t colours[][3] = {{}, {230, 60, 50}, {60, 220, 90}};
    for (size_t i = 0; i < marks.size(); ++i) {
        uint8_t* const pixel = &picture.rgb[3 * i];
        if (marks[i])
            std::copy_n(colours[marks[i]], 3, pixel);
        else if (found[i] != object)
            std::transform(pixel, pixel + 3, pixel, [](uint8_t value) { return uint8_t(200 + value / 5); });
    }
});

} // namespace
