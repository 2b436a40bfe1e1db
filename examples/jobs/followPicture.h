// Follows a flat picture, or a scene far away, from one frame of a video to the next. SteadyVideo and
// FindPicture are built on it.
#pragma once

#include "matchCorners.h"

// Picture and frames are grey levels in packed rows. The picture has at least 64 x 64 pixels.
class FollowPicture {
public:
    FollowPicture(const uint8_t* picture, uint32_t width, uint32_t height)
        : pixels_(picture, picture + std::size_t(width) * height),
          picture_(pixels_.data(), width, height, width, 4)
    {
        // Clouds, water and what is out of focus only have weak corners. Without these, nothing would hold
        // such parts in place: the search begins with a much lower threshold than findCorners().
        constexpr uint32_t most = 400;
        std::vector<uint32_t> xy(2 * most);
        uint32_t count = picture_.complete ? most : 0;
        for (float threshold = 2; count == most && threshold < 1e6f; threshold *= 1.4f)
            if (nmbGoodFeatureToTracku8(picture, picture_.levels[0].width, picture_.levels[0].height, width,
                                        8, 8, threshold, xy.data(), most, &count) != NIMBRO_RESULT_OK)
                count = 0;
        corners_.assign(xy.begin(), xy.begin() + 2 * count);
    }

    // toFrame takes the picture's pixels to the frame's: before the call to where the picture was in the last
    // frame, after it to where it is now. Returns false, and leaves toFrame as it was, when the picture isn't
    // there or is mostly hidden.
    bool follow(const uint8_t* frame, uint32_t frameWidth, uint32_t frameHeight, float* toFrame) const
    {
        // First roughly, on images of a quarter of the size. Then picture and frame show the same things at
        // the same places, but for some pixels, and their light can be compared exactly.
        const Pyramid pyramid(frame, frameWidth, frameHeight, frameWidth, 3);
        float now[9];
        std::copy_n(toFrame, 9, now);
        if (!pyramid.complete || !step(pyramid, 2, now) || !step(pyramid, 0, now))
            return false;
        std::copy_n(now, 9, toFrame);
        return true;
    }

private:
    // Levels of an image: each has half the width and height of the one before it.
    struct Pyramid {
        nmbPyramidLevel_v2 levels[4] = {};
        uint32_t count;
        bool complete;

        Pyramid(const uint8_t* image, uint32_t width, uint32_t height, uint32_t stride, uint32_t levelCount)
            : count(levelCount)
        {
            // Only even sizes can be halved: up to 7 columns on the right and 7 rows below are left out.
            const uint32_t used = ~0u << (count - 1);
            nmbPyramidAllocate_v2(levels, width & used, height & used, stride, 1, count, 0);
            complete = !nmbPyramidCreateu8_v2(image, width & used, height & used, stride, count, levels);
        }
        ~Pyramid() { nmbPyramidDelete_v2(levels, count, 1); }
        Pyramid(const Pyramid&) = delete;
    };

    // Corrects toFrame by what one level of both pyramids shows.
    bool step(const Pyramid& pyramid, int level, float* toFrame) const
    {
        const nmbPyramidLevel_v2 &picture = picture_.levels[level], &frame = pyramid.levels[level];
        const auto* const pixels = static_cast<const uint8_t*>(picture.data);
        const float scale = float(1 << level);
        const float *const t = toFrame, toLevel[] = {t[0],         t[1],         t[2] / scale, t[3], t[4],
                                                     t[5] / scale, t[6] * scale, t[7] * scale, t[8]};

        // The frame as the picture would look if it hadn't moved. Comparing it with the picture itself, not
        // with the last frame, keeps small errors from adding up.
        std::vector<uint8_t> unmoved(std::size_t(picture.stride) * picture.height);
        nmbWarpPerspectiveu8_v2(static_cast<const uint8_t*>(frame.data), frame.width, frame.height,
                                frame.stride, unmoved.data(), picture.width, picture.height, picture.stride,
                                toLevel);
        matchLight(picture, unmoved.data());
        const Pyramid seen(unmoved.data(), picture.width, picture.height, picture.stride, 2);
        if (corners_.empty() || !seen.complete)
            return false;

        const uint32_t count = uint32_t(corners_.size() / 2);
        std::vector<float> places = corners_, found(corners_.size());
        for (float& place : places)
            place /= scale;
        std::vector<int32_t> status(count);
        nmbTrackLKOpticalFlowu8_v2(pixels, unmoved.data(), int32_t(picture.width), int32_t(picture.height),
                                   int32_t(picture.stride), &picture, seen.levels, places.data(),
                                   found.data(), status.data(), int32_t(count), 11, 11, 10, 2);
        for (float& place : found)
            place *= scale;
        std::vector<uint16_t> followed, agreeing(count);
        for (uint32_t i = 0; i < count; ++i)
            if (status[i] == 1)
                followed.push_back(uint16_t(i));

        // Corners that are hidden, or that lie on moving objects, don't agree with the others. Some
        // homography fits any four: it is right when many more agree.
        const uint32_t candidates = uint32_t(followed.size());
        const nmbCorrespondences corners{corners_.data(), found.data(),    2,         2,
                                         count,           followed.data(), candidates};
        const float near =
            scale *
            scale; // one pixel of the level: within two, the corners of blurred frames agree by chance
        float movement[9], now[9];
        uint32_t agree = 0;
        if (nmbGeomHomographyRobustFitf32(&corners, movement, near) == NIMBRO_RESULT_OK)
            nmbGeomHomographyEvaluatef32(&corners, movement, near, agreeing.data(), &agree);
        if (agree < std::max(12u, count / 4))
            return false;
        // Fitted again to all corners that agree with it, the homography gets more exact.
        const nmbCorrespondences good{corners_.data(), found.data(), 2, 2, count, agreeing.data(), agree};
        nmbGeomHomographyFitf32(&good, movement);
        nmbMatrixMultiplyf32(toFrame, 3, 3, 0, movement, 3, 0, now, 0);
        std::copy_n(now, 9, toFrame);
        return true;
    }

    // The flow takes a change of light for movement. So each of 4 x 4 parts of the frame gets the mean and
    // the contrast that the picture has there.
    static void matchLight(const nmbPyramidLevel_v2& picture, uint8_t* seen)
    {
        for (uint32_t part = 0; part < 16; ++part) {
            const uint32_t left = part % 4 * picture.width / 4, right = (part % 4 + 1) * picture.width / 4;
            const uint32_t top = part / 4 * picture.height / 4, below = (part / 4 + 1) * picture.height / 4;
            double contrast = 1, offset = 0;
            // Something in front of the picture differs from it in any light, and is left out by and by.
            for (const int limit : {256, 40, 20}) {
                double count = 0, sums[2] = {}, squares[2] = {};
                for (uint32_t y = top; y < below; y += picture.height / 128 + 1) // some samples will do
                    for (uint32_t x = left; x < right; x += picture.width / 128 + 1) {
                        const std::size_t at = std::size_t(y) * picture.stride + x;
                        const int a = static_cast<const uint8_t*>(picture.data)[at], b = seen[at];
                        if (b && std::abs(contrast * b + offset - a) < limit) { // beyond the frame all is 0
                            ++count;
                            sums[0] += a, squares[0] += a * a;
                            sums[1] += b, squares[1] += b * b;
                        }
                    }
                if (count == 0)
                    break;
                const auto variance = [&](int i) {
                    return std::max(1., squares[i] / count - sums[i] / count * sums[i] / count);
                };
                contrast = std::sqrt(variance(0) / variance(1));
                offset = (sums[0] - contrast * sums[1]) / count;
            }
            uint8_t lit[256] = {};
            for (int level = 1; level < 256; ++level)
                lit[level] = uint8_t(std::clamp(contrast * level + offset + 0.5, 1., 255.));
            uint8_t* const first = &seen[std::size_t(top) * picture.stride + left];
            nmbTableLookupu8(first, right - left, below - top, picture.stride, lit, first, picture.stride);
        }
    }

    std::vector<uint8_t> pixels_;
    Pyramid picture_;
    std::vector<float> corners_; // in the picture: x, y
};
