// Cuts an object out of a picture, from a few strokes.
//
//     cutOut PICTURE.ppm STROKES.ppm RESULT.png
//
// Both pictures have the same size. The strokes are pure green on the object and pure red beside it. The
// result shows the object before white.
#include "../png.h"
#include "../ppm.h"
#include "taru.h"

#include <cstdio>

namespace {

TARU::_Image image(std::vector<uint8_t>& pixels, const PpmPicture& picture, uint32_t channels)
{
    pixels.resize(size_t(picture.width) * picture.height * channels);
    TARU::_Image image{};
    image.data = pixels.data();
    image.dimension.width = picture.width;
    image.dimension.height = picture.height;
    image.channels = channels;
    return image;
}

} // namespace

int main(int count, char** arguments)
{
    if (count != 4) {
        fprintf(stderr, "Usage: %s PICTURE.ppm STROKES.ppm RESULT.png\n", arguments[0]);
        return 2;
    }
    PpmPicture picture = readPpm(arguments[1]);
    const PpmPicture strokes = readPpm(arguments[2]);
    if (!picture.width || picture.width != strokes.width || picture.height != strokes.height) {
        fprintf(stderr, "These aren't two PPM pictures of the same size.\n");
        return 1;
    }

    std::vector<uint8_t> pixels, strokePixels, maskPixels;
    const TARU::_Image source = image(pixels, picture, 4), stroke = image(strokePixels, picture, 1);
    TARU::_Image mask = image(maskPixels, picture, 1);
    for (size_t i = 0; i < maskPixels.size(); ++i) {
        for (size_t c = 0; c < 3; ++c)
            pixels[4 * i + c] = picture.rgb[3 * i + 2 - c]; // the library takes blue first
        const uint8_t* const colour = &strokes.rgb[3 * i];
        const bool isGreen = colour[0] == 0 && colour[1] == 255 && colour[2] == 0;
        const bool isRed = colour[0] == 255 && colour[1] == 0 && colour[2] == 0;
        strokePixels[i] = isGreen ? 2 : isRed ? 1 : 0;
    }

    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ObjectSegmentation* segmentation = TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr);
    const bool done = segmentation && segmentation->init(&source) == TARU::TARU_SUCCESS &&
                      segmentation->Run_Sync(&stroke, &mask) == TARU::TARU_SUCCESS;
    TARU::ObjectSegmentation::deleteInstance(segmentation);
    TARU::Context::deleteInstance(context);

    for (size_t i = 0; i < maskPixels.size(); ++i)
        if (maskPixels[i] != 2)
            std::fill_n(&picture.rgb[3 * i], 3, 255);
    if (!done || !writePng(arguments[3], picture.rgb, picture.width, picture.height)) {
        fprintf(stderr, "No result: %s\n", done ? "it can't be written." : "there is no memory.");
        return 1;
    }
}
