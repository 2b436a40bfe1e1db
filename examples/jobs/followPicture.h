// Follows a flat picture, or a scene far away, from one frame of a video to the next. SteadyVideo and
// FindPicture are built on it.
#pragma once

#include "matchCorners.h"

// Picture and frames are grey levels in packed rows. The picture has at least 64 x 64 pixels.
class FollowPicture {
public:
    FollowPicture(const uint8_t* picture, uint32_t width, uint32_t height)
        : width_(width), height_(height), picture_(width, height), seen_(width, height)
    {
        if (picture_.take(picture))
            for (const uint32_t place :
                 findCorners(picture, picture_.usedWidth(), picture_.usedHeight(), width, 8, 8, 400))
                corners_.push_back(float(place));
    }

    // toFrame takes the picture's pixels to the frame's: before the call to where the picture was in the last
    // frame, after it to where it is now. Returns false, and leaves toFrame as it was, when the picture isn't
    // there or is mostly hidden.
    bool follow(const uint8_t* frame, uint32_t frameWidth, uint32_t frameHeight, float* toFrame)
    {
        // The frame as the picture would look if it hadn't moved. Comparing it with the picture itself, not
        // with the last frame, keeps small errors from adding up.
        std::vector<uint8_t> unmoved(std::size_t(width_) * height_);
        nmbWarpPerspectiveu8_v2(frame, frameWidth, frameHeight, 0, unmoved.data(), width_, height_, 0,
                                toFrame);
        if (corners_.empty() || !seen_.take(unmoved.data()))
            return false;
        const uint32_t count = uint32_t(corners_.size() / 2);
        std::vector<float> found(corners_.size());
        std::vector<int32_t> status(count);
        nmbTrackLKOpticalFlowu8_v2(picture_.pixels.data(), seen_.pixels.data(), int32_t(picture_.usedWidth()),
                                   int32_t(picture_.usedHeight()), int32_t(width_), picture_.pyramid,
                                   seen_.pyramid, corners_.data(), found.data(), status.data(),
                                   int32_t(count), 11, 11, 10, levels);
        std::vector<uint16_t> followed, agreeing(count);
        for (uint32_t i = 0; i < count; ++i)
            if (status[i] == 1)
                followed.push_back(uint16_t(i));

        // Corners that are hidden, or that lie on moving objects, don't agree with the others. Some
        // homography fits any four: it is right when many more agree.
        const uint32_t candidates = uint32_t(followed.size());
        const nmbCorrespondences corners{corners_.data(), found.data(),    2,         2,
                                         count,           followed.data(), candidates};
        constexpr float near = 1; // one pixel: within two, the corners of blurred frames agree by chance
        float movement[9], now[9];
        uint32_t agree = 0;
        if (nmbGeomHomographyRobustFitf32(&corners, movement, near) == NIMBRO_RESULT_OK)
            nmbGeomHomographyEvaluatef32(&corners, movement, near, agreeing.data(), &agree);
        if (agree < std::max(12u, count / 6))
            return false;
        // Fitted again to all corners that agree with it, the homography gets more exact.
        const nmbCorrespondences good{corners_.data(), found.data(), 2, 2, count, agreeing.data(), agree};
        nmbGeomHomographyFitf32(&good, movement);
        nmbMatrixMultiplyf32(toFrame, 3, 3, 0, movement, 3, 0, now, 0);
        std::copy_n(now, 9, toFrame);
        return true;
    }

private:
    static constexpr uint32_t levels = 4;

    struct Pyramid {
        uint32_t width, height;
        std::vector<uint8_t> pixels; // level 0
        nmbPyramidLevel_v2 pyramid[levels] = {};

        Pyramid(uint32_t fullWidth, uint32_t fullHeight)
            : width(fullWidth), height(fullHeight), pixels(std::size_t(width) * height)
        {
            nmbPyramidAllocate_v2(pyramid, usedWidth(), usedHeight(), width, 1, levels, 0);
        }
        ~Pyramid() { nmbPyramidDelete_v2(pyramid, levels, 1); }
        Pyramid(const Pyramid&) = delete;

        // Four levels need multiples of 8: up to 7 columns on the right and 7 rows below are left out.
        uint32_t usedWidth() const { return width / 8 * 8; }
        uint32_t usedHeight() const { return height / 8 * 8; }

        bool take(const uint8_t* image)
        {
            // The flow compares grey levels. Equalised, they are the same in any light; each quarter by
            // itself, so that something in front of one doesn't change the others.
            for (const uint32_t top : {0u, height / 2})
                for (const uint32_t left : {0u, width / 2}) {
                    const std::size_t first = std::size_t(top) * width + left;
                    nmbImageHistogramEqualizeu8(image + first, left ? width - left : width / 2,
                                                top ? height - top : height / 2, width, &pixels[first],
                                                width);
                }
            return !nmbPyramidCreateu8_v2(pixels.data(), usedWidth(), usedHeight(), width, levels, pyramid);
        }
    };

    uint32_t width_, height_;
    Pyramid picture_, seen_;
    std::vector<float> corners_; // in the picture: x, y
};
