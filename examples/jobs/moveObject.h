// Moves an object within a picture: cuts it out, fills the gap, and pastes it elsewhere.
//
//     if (moveObject(picture, strokes, width, height, 200, -10)) // 200 pixels to the right, 10 up
//         show(picture);
#pragma once

#include <nimbro.h>
#include <taru.h>

#include <algorithm>
#include <future>
#include <vector>

// Picture and strokes have packed rows. In the picture a pixel has four bytes: blue, green, red and one that
// is ignored. In the strokes it has one: 2 on the object, 1 beside it, elsewhere 0. The object must lie
// inside the picture, before and after: the colours of one that is cut off by the picture's edge would
// change. Returns false when strokes of one kind are missing, or when a step fails; the picture may have
// changed then.
inline bool moveObject(uint8_t* picture, uint8_t* strokes, uint32_t width, uint32_t height, int right,
                       int down)
{
    using namespace TARU;
    const std::size_t pixels = std::size_t(width) * height;
    // Run_Async below doesn't call back unless there are strokes of both kinds.
    for (const uint8_t kind : {1, 2})
        if (std::find(strokes, strokes + pixels, kind) == strokes + pixels)
            return false;

    const auto image = [&](uint8_t* data, uint32_t channels) {
        return _Image{data, {width, height, 0, {}, {}}, TARU_COLOR_FOUR_CHANNELS, channels};
    };
    std::vector<uint8_t> found(pixels), widened(pixels);
    std::vector<uint8_t> gap(4 * pixels), object(4 * pixels), shape(4 * pixels);
    _Image pictureImage = image(picture, 4), strokesImage = image(strokes, 1);
    _Image foundImage = image(found.data(), 1), gapImage = image(gap.data(), 4);
    _Image objectImage = image(object.data(), 4), shapeImage = image(shape.data(), 4);

    // Asynchronous requests return at once. Their callbacks run on other threads and get a pointer that the
    // request was given: here to a promise, whose future this thread waits for.
    using Done = std::promise<int>;
    Context* const context = Context::newInstance(TARU_MODE_CPU);
    ObjectSegmentation* const segmentation = ObjectSegmentation::newInstance(
        context, [](int status, void*, void* done) { static_cast<Done*>(done)->set_value(status); }, nullptr);
    ImageRemoval* const removal = ImageRemoval::newInstance(
        context,
        [](int status, unsigned, _Image*, _Rect, void*, void* done) {
            static_cast<Done*>(done)->set_value(status);
        },
        nullptr);
    ImageCloning* const cloning = ImageCloning::newInstance(context, nullptr, nullptr); // without a callback

    Done cutOut, removed;
    bool works = segmentation && removal && cloning && segmentation->init(&pictureImage) == TARU_SUCCESS &&
                 segmentation->Run_Async(&strokesImage, &foundImage, &cutOut) == TARU_SUCCESS &&
                 cutOut.get_future().get() == TARU_SUCCESS;

    // The mask that was found is 2 on the object. The other classes take masks in pure green, which include a
    // little around the object, where its edge mixes with the background. For cloning, the object is moved to
    // where it is to appear.
    nmbFilterDilateNxNu8(found.data(), width, height, 0, 7, widened.data(), 0);
    for (int y = 0; y < int(height); ++y)
        for (int x = 0; x < int(width); ++x) {
            const auto at = [&](int atX, int atY) { return std::size_t(atY) * width + std::size_t(atX); };
            const bool green = widened[at(x, y)] == 2;
            gap[4 * at(x, y) + 1] = green ? 255 : 0;
            const int toX = x + right, toY = y + down;
            if (toX < 0 || toY < 0 || toX >= int(width) || toY >= int(height))
                continue;
            shape[4 * at(toX, toY) + 1] = green ? 255 : 0;
            std::copy_n(picture + 4 * at(x, y), 4, &object[4 * at(toX, toY)]);
        }

    // While the gap is filled on another thread, this one prepares the object.
    works = works && removal->Run_Async(&pictureImage, &gapImage, 0, &removed) == TARU_SUCCESS;
    const bool ready = works && cloning->Init(&objectImage, &shapeImage, 1) == TARU_SUCCESS;
    works = works && removed.get_future().get() == TARU_SUCCESS && ready &&
            cloning->Run(&pictureImage) == TARU_SUCCESS;

    ObjectSegmentation::deleteInstance(segmentation);
    ImageRemoval::deleteInstance(removal);
    ImageCloning::deleteInstance(cloning);
    Context::deleteInstance(context);
    return works;
}
