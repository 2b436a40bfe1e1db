// Removes an object from a picture.
//
//     removeObject PICTURE.ppm MASK.ppm RESULT.png
//
// The mask has the picture's size and is pure green where the object is.
#include "../png.h"
#include "picture.h"

int main(int count, char** arguments)
{
    if (count != 4) {
        fprintf(stderr, "Usage: %s PICTURE.ppm MASK.ppm RESULT.png\n", arguments[0]);
        return 2;
    }
    Picture picture(arguments[1]), mask(arguments[2]);
    if (!belongTogether({&picture, &mask}))
        return 1;
    const size_t marked = mask.count(0, 255);
    if (!marked || 4 * marked == mask.pixels.size()) {
        fprintf(stderr, marked ? "The mask is all green: there is nothing left to fill the gap from.\n"
                               : "The mask has no pure green (0, 255, 0).\n");
        return 1;
    }

    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageRemoval* removal = TARU::ImageRemoval::newInstance(context, nullptr, nullptr);
    const bool done = removal && removal->Run(&picture, &mask, nullptr, 0) == TARU::TARU_SUCCESS;
    TARU::ImageRemoval::deleteInstance(removal);
    TARU::Context::deleteInstance(context);

    if (!done || !writePng(arguments[3], picture.rgb(), picture.dimension.width, picture.dimension.height)) {
        fprintf(stderr, "No result: %s\n", done ? "it can't be written." : "the object can't be removed.");
        return 1;
    }
}
