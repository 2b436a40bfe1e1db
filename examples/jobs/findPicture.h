// Finds a flat picture, such as a poster or a book's cover, in the frames of a video.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     FindPicture finder(picture, pictureWidth, pictureHeight, width, height);
//     float toFrame[9];
//     while (read(frame))
//         if (finder.find(frame, toFrame))
//             drawOver(frame, toFrame);
//
// To lay another picture over it, take the corners of the first one to the frame, and warp the other one by
// the transform that takes them back:
//
//     const float right = float(pictureWidth - 1), below = float(pictureHeight - 1);
//     const float corners[] = {0, 0, right, 0, right, below, 0, below};
//     float inFrame[8], proj[9];
//     for (int i = 0; i < 8; i += 2) {
//         const auto [x, y] = transform(toFrame, corners[i], corners[i + 1]);
//         inFrame[i] = x, inFrame[i + 1] = y;
//     }
//     nmbGetPerspectiveTransformf32(inFrame, corners, proj);
//     nmbWarpPerspectiveu8_v2(other, pictureWidth, pictureHeight, 0, overlay, width, height, 0, proj);
//
// If the other picture has another size, give its own corners to nmbGetPerspectiveTransformf32. The overlay
// is black around the picture. For colours there is nmb3ChannelWarpPerspectiveu8_v2.
#pragma once

#include "followPicture.h"
#include "matchCorners.h"

// Picture and frames are grey levels in packed rows; the picture has some 450 pixels on its longer side. It
// is found at any angle, from 0.4 to 1.5 times this size and tilted by up to 45 degrees. When half of it is
// hidden, it is mostly found from 0.9 times this size on. It needs detail all over: a drawing of a few smooth
// shapes isn't found.
class FindPicture {
public:
    FindPicture(const uint8_t* picture, uint32_t width, uint32_t height, uint32_t frameWidth,
                uint32_t frameHeight)
        : picture_(picture, width, height), frameWidth_(frameWidth), frameHeight_(frameHeight)
    {
        // Corners match only when they have about the same size. So the picture is learnt in seven sizes, for
        // frames of half the size.
        for (const float scale : {0.72f, 0.57f, 0.45f, 0.36f, 0.28f, 0.22f, 0.18f})
            views_.push_back(reducedCorners(picture, width, height, scale));
    }

    // toFrame takes the picture's pixels to the frame's. Returns false when the picture isn't there.
    bool find(const uint8_t* frame, float* toFrame)
    {
        // Following the picture is much faster than searching for it.
        const auto follow = [&] { return picture_.follow(frame, frameWidth_, frameHeight_, toFrame_); };
        found_ = (found_ && follow()) || (search(frame) && follow());
        if (found_)
            std::copy_n(toFrame_, 9, toFrame);
        return found_;
    }

private:
    // Sets toFrame_ to about where the picture is.
    bool search(const uint8_t* frame)
    {
        const Corners here = reducedCorners(frame, frameWidth_, frameHeight_, 0.5f);
        constexpr uint32_t byChance = 5; // so many matches may agree in frames without the picture
        uint32_t most = byChance;
        for (const Corners& view : views_) {
            float toFrame[9];
            const uint32_t agree = fitMatches(matchCorners(view, here), 4, toFrame);
            if (agree > most) {
                most = agree;
                std::copy_n(toFrame, 9, toFrame_);
            }
        }
        return most > byChance;
    }

    FollowPicture picture_;
    uint32_t frameWidth_, frameHeight_;
    std::vector<Corners> views_;
    float toFrame_[9];
    bool found_ = false;
};
