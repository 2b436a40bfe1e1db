// Cuts an object out of a picture, from a few strokes.
//
//     cutOut PICTURE.ppm STROKES.ppm RESULT.png
//
// Both pictures have the same size. The strokes are pure green on the object and pure red beside it. The
// result shows the object before white.
#include "../png.h"
#include "picture.h"

#include <algorithm>
#include <utility>

namespace {

TARU::_Image plane(std::vector<uint8_t>& pixels, const Picture& picture)
{
    pixels.resize(picture.pixels.size() / 4);
    TARU::_Image plane{};
    plane.data = pixels.data();
    plane.dimension = picture.dimension;
    plane.channels = 1;
    return plane;
}

bool hasColour(const uint8_t* pixel, uint8_t red, uint8_t green)
{
    return pixel[0] == red && pixel[1] == green && pixel[2] == 0;
}

} // namespace

int main(int count, char** arguments)
{
    if (count != 4) {
        fprintf(stderr, "Usage: %s PICTURE.ppm STROKES.ppm RESULT.png\n", arguments[0]);
        return 2;
    }
    Picture picture(arguments[1]);
    const Picture strokes(arguments[2]);
    if (!belongTogether({&picture, &strokes}))
        return 1;
    if (!strokes.count(0, 255) || !strokes.count(255, 0)) {
        fprintf(stderr,
                "Strokes must be pure green (0, 255, 0) on the object and pure red (255, 0, 0) beside.\n");
        return 1;
    }

    std::vector<uint8_t> marks, found;
    const TARU::_Image stroke = plane(marks, picture);
    TARU::_Image mask = plane(found, picture);
    std::vector<uint8_t> result = picture.rgb();
    for (size_t i = 0; i < marks.size(); ++i) {
        const uint8_t* const colour = &strokes.pixels[4 * i];
        marks[i] = hasColour(colour, 0, 255) ? 2 : hasColour(colour, 255, 0) ? 1 : 0;
        std::swap(picture.pixels[4 * i], picture.pixels[4 * i + 2]); // the class takes blue first
    }

    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ObjectSegmentation* segmentation = TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr);
    const bool done = segmentation && segmentation->init(&picture) == TARU::TARU_SUCCESS &&
                      segmentation->Run_Sync(&stroke, &mask) == TARU::TARU_SUCCESS;
    TARU::ObjectSegmentation::deleteInstance(segmentation);
    TARU::Context::deleteInstance(context);

    for (size_t i = 0; i < found.size(); ++i)
        if (found[i] != 2)
            std::fill_n(&result[3 * i], 3, 255);
    if (!done || !writePng(arguments[3], result, picture.dimension.width, picture.dimension.height)) {
        fprintf(stderr, "No result: %s\n", done ? "it can't be written." : "there is no memory.");
        return 1;
    }
}
