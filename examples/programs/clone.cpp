// Pastes an object into a picture so that its colours blend in.
//
//     clone OBJECT.ppm MASK.ppm TARGET.ppm RESULT.png
//
// The three pictures have the same size. The mask is pure green where the object is.
#include "../png.h"
#include "picture.h"

int main(int count, char** arguments)
{
    if (count != 5) {
        fprintf(stderr, "Usage: %s OBJECT.ppm MASK.ppm TARGET.ppm RESULT.png\n", arguments[0]);
        return 2;
    }
    const Picture object(arguments[1]), mask(arguments[2]);
    Picture target(arguments[3]);
    if (!belongTogether({&object, &mask, &target}))
        return 1;
    if (!mask.count(0, 255)) {
        fprintf(stderr, "The mask has no pure green (0, 255, 0).\n");
        return 1;
    }

    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageCloning* cloning = TARU::ImageCloning::newInstance(context, nullptr, nullptr);
    const bool done = cloning && cloning->Init(&object, &mask, 1) == TARU::TARU_SUCCESS &&
                      cloning->Run(&target) == TARU::TARU_SUCCESS;
    TARU::ImageCloning::deleteInstance(cloning);
    TARU::Context::deleteInstance(context);

    if (!done || !writePng(arguments[4], target.rgb(), target.dimension.width, target.dimension.height)) {
        fprintf(stderr, "No result: %s\n", done ? "it can't be written." : "the object can't be pasted.");
        return 1;
    }
}
