// Cuts an object out of a picture, from a few strokes, and shows it before white.
//
//     cutOut PICTURE STROKES RESULT
//
// The strokes are painted on a copy of the picture, or on an empty one of its size: green ones on the object,
// red ones beside it.
#include "pictureFile.h"

#include <algorithm>
#include <utility>

int main(int count, char** arguments)
{
    if (count != 4 || formatOf(arguments[3]).empty())
        return explainUse(arguments[0], "PICTURE STROKES RESULT");
    std::future<PictureFile> marks = startReading(arguments[2]);
    PictureFile picture(arguments[1]);
    const PictureFile drawing = marks.get();
    if (!belongTogether({&picture, &drawing}))
        return 1;

    // The values in strokes and masks, which have a byte for each pixel
    constexpr uint8_t beside = 1, object = 2;
    std::vector<uint8_t> strokes(picture.pixels.size() / 4), mask(strokes.size());
    for (size_t i = 0; i < strokes.size(); ++i) {
        const uint8_t *const drawn = &drawing.pixels[4 * i], *const pictured = &picture.pixels[4 * i];
        strokes[i] = isMarked(drawn, pictured, green) ? object : isMarked(drawn, pictured, red) ? beside : 0;
    }
    for (const auto& [kind, text] : {std::pair(object, "green strokes (0, 255, 0) on the object"),
                                     {beside, "red strokes (255, 0, 0) beside the object"}})
        if (std::find(strokes.begin(), strokes.end(), kind) == strokes.end()) {
            fprintf(stderr, "%s has no %s.\n", arguments[2], text);
            return 1;
        }

    const auto swapRedAndBlue = [&] { // the class takes blue first
        for (size_t i = 0; i < picture.pixels.size(); i += 4)
            std::swap(picture.pixels[i], picture.pixels[i + 2]);
    };
    TARU::_Image strokesImage{strokes.data(), picture.dimension, {}, 1}, maskImage = strokesImage;
    maskImage.data = mask.data();
    swapRedAndBlue();
    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ObjectSegmentation* segmentation = TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr);
    const bool done = segmentation && segmentation->init(&picture) == TARU::TARU_SUCCESS &&
                      segmentation->Run_Sync(&strokesImage, &maskImage) == TARU::TARU_SUCCESS;
    TARU::ObjectSegmentation::deleteInstance(segmentation);
    TARU::Context::deleteInstance(context);
    swapRedAndBlue();
    if (!done)
        fprintf(stderr, "The object can't be cut out.\n");

    for (size_t i = 0; i < mask.size(); ++i)
        if (mask[i] != object)
            std::fill_n(&picture.pixels[4 * i], 4, 255);
    return done && picture.write(arguments[3]) ? 0 : 1;
}
