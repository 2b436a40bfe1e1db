// Pastes an object into a picture so that its colours blend in.
//
//     clone OBJECT MARKS TARGET RESULT
//
// All pictures have the same size, and the object stands where it is to appear. The marks are a copy of the
// object's picture, or an empty one, with the object and a little around it painted over in green.
#include "pictureFile.h"

int main(int count, char** arguments)
{
    if (count != 5 || formatOf(arguments[4]).empty())
        return explainUse(arguments[0], "OBJECT MARKS TARGET RESULT");
    std::future<PictureFile> marks = startReading(arguments[2]), other = startReading(arguments[3]);
    const PictureFile object(arguments[1]);
    PictureFile mask = marks.get(), target = other.get();
    if (!belongTogether({&object, &mask, &target}))
        return 1;
    if (!reduceToMask(mask, object)) {
        fprintf(stderr, "%s has no green marks (0, 255, 0).\n", arguments[2]);
        return 1;
    }

    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageCloning* cloning = TARU::ImageCloning::newInstance(context, nullptr, nullptr);
    const bool done = cloning && cloning->Init(&object, &mask, 1) == TARU::TARU_SUCCESS &&
                      cloning->Run(&target) == TARU::TARU_SUCCESS;
    TARU::ImageCloning::deleteInstance(cloning);
    TARU::Context::deleteInstance(context);
    if (!done)
        fprintf(stderr, "The object can't be pasted.\n");
    return done && target.write(arguments[4]) ? 0 : 1;
}
