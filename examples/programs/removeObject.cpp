// Removes an object from a picture and fills the gap from its surroundings.
//
//     removeObject PICTURE MARKS RESULT
//
// The marks are a copy of the picture, or an empty one of its size, with the object painted over in green.
#include "pictureFile.h"

int main(int count, char** arguments)
{
    if (count != 4 || formatOf(arguments[3]).empty())
        return explainUse(arguments[0], "PICTURE MARKS RESULT");
    std::future<PictureFile> marks = startReading(arguments[2]);
    PictureFile picture(arguments[1]), mask = marks.get();
    if (!belongTogether({&picture, &mask}))
        return 1;
    const size_t marked = reduceToMask(mask, picture);
    if (!marked || 4 * marked == mask.pixels.size()) {
        fprintf(stderr,
                marked ? "%s is all green: there is nothing left to fill the gap from.\n"
                       : "%s has no green marks (0, 255, 0).\n",
                arguments[2]);
        return 1;
    }

    // The class fills in colours and leaves alpha alone. Where there is some, it is filled in as a grey
    // picture.
    std::vector<uint8_t> alpha;
    if (!picture.isOpaque())
        for (size_t i = 3; i < picture.pixels.size(); i += 4)
            alpha.insert(alpha.end(), 4, picture.pixels[i]);
    TARU::_Image alphaImage = picture;
    alphaImage.data = alpha.data();

    TARU::Context* context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageRemoval* removal = TARU::ImageRemoval::newInstance(context, nullptr, nullptr);
    const bool done = removal && removal->Run(&picture, &mask, nullptr, 0) == TARU::TARU_SUCCESS &&
                      (alpha.empty() || removal->Run(&alphaImage, &mask, nullptr, 0) == TARU::TARU_SUCCESS);
    TARU::ImageRemoval::deleteInstance(removal);
    TARU::Context::deleteInstance(context);
    for (size_t i = 0; i < alpha.size(); i += 4)
        picture.pixels[i + 3] = alpha[i];
    if (!done)
        fprintf(stderr, "The object can't be removed.\n");
    return done && picture.write(arguments[3]) ? 0 : 1;
}
