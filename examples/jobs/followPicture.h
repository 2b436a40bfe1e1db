// Follows a flat picture, or a scene far away, from one frame of a video to the next. SteadyVideo and
// FindPicture are built on it.
#pragma once

#include "matchCorners.h"

// Picture and frames are grey levels in packed rows. The picture has at least 64 x 64 pixels.
class FollowPicture {
public:
    FollowPicture(const uint8_t* picture, uint32_t width, uint32_t height)
        : pixels_(picture, picture + std::size_t(width) * height), picture_(pixels_.data(), width, height)
    {
        // Clouds, water and what is out of focus have only weak corners, but without any they would drift.
        constexpr float weak = 2;
        if (picture_.complete)
            for (const uint32_t place :
                 findCorners(picture, picture_[0].width, picture_[0].height, width, 8, 8, 400, weak))
                corners_.push_back(float(place));
    }

    // toFrame takes the picture's pixels to the frame's: before the call to where the picture was in the last
    // frame, after it to where it is now. Returns false, and leaves toFrame as it was, when the picture isn't
    // there or is mostly hidden.
    bool follow(const uint8_t* frame, uint32_t frameWidth, uint32_t frameHeight, float* toFrame) const
    {
        // First roughly, with images of a quarter of the size. Then frame and picture lie on each other but
        // for a few pixels, and their light can be compared.
        const Pyramid pyramid(frame, frameWidth, frameHeight);
        float now[9];
        std::copy_n(toFrame, 9, now);
        if (corners_.empty() || !pyramid.complete || !step(pyramid, 2, now) || !step(pyramid, 0, now))
            return false;
        std::copy_n(now, 9, toFrame);
        return true;
    }

private:
    // An image and three more, each of half the size of the one before it. Only even sizes can be halved: up
    // to 7 columns on the right and 7 rows below are left out.
    struct Pyramid {
        nmbPyramidLevel_v2 levels[4] = {};
        bool complete;

        Pyramid(const uint8_t* image, uint32_t width, uint32_t height)
        {
            nmbPyramidAllocate_v2(levels, width / 8 * 8, height / 8 * 8, width, 1, 4, 0);
            complete = !nmbPyramidCreateu8_v2(image, width / 8 * 8, height / 8 * 8, width, 4, levels);
        }
        ~Pyramid() { nmbPyramidDelete_v2(levels, 4, 1); }
        Pyramid(const Pyramid&) = delete;
        const nmbPyramidLevel_v2& operator[](int level) const { return levels[level]; }
    };

    static const uint8_t* pixels(const nmbPyramidLevel_v2& image)
    {
        return static_cast<uint8_t*>(image.data);
    }

    // Corrects toFrame by comparing the images of one level.
    bool step(const Pyramid& frames, int level, float* toFrame) const
    {
        const nmbPyramidLevel_v2 &frame = frames[level], &picture = picture_[level];
        const nmbPyramidLevel_v2& half = picture_[level + 1];
        const float scale = float(1 << level), *const m = toFrame;
        const float toLevel[] = {m[0],         m[1],         m[2] / scale, //
                                 m[3],         m[4],         m[5] / scale, //
                                 m[6] * scale, m[7] * scale, m[8]};

        // The frame as the picture would look if it hadn't moved. Comparing it with the picture itself, not
        // with the last frame, keeps small errors from adding up.
        std::vector<uint8_t> unmoved(std::size_t(picture.stride) * picture.height);
        nmbWarpPerspectiveu8_v2(pixels(frame), frame.width, frame.height, frame.stride, unmoved.data(),
                                picture.width, picture.height, picture.stride, toLevel);
        matchLight(picture, unmoved.data());
        std::vector<uint8_t> unmovedHalf(std::size_t(half.stride) * half.height);
        nmbScaleDownBy2Gaussian5x5u8_v2(unmoved.data(), picture.width, picture.height, picture.stride,
                                        unmovedHalf.data(), half.stride);
        const nmbPyramidLevel_v2 seen[] = {{}, {unmovedHalf.data(), half.width, half.height, half.stride}};

        const std::size_t count = corners_.size() / 2;
        std::vector<float> places = corners_, found(2 * count), matches;
        for (float& place : places)
            place /= scale;
        std::vector<int32_t> status(count);
        nmbTrackLKOpticalFlowu8_v2(pixels(picture), unmoved.data(), int32_t(picture.width),
                                   int32_t(picture.height), int32_t(picture.stride), &picture, seen,
                                   places.data(), found.data(), status.data(), int32_t(count), 11, 11, 10, 2);
        for (std::size_t i = 0; i < 2 * count; i += 2)
            if (status[i / 2] == 1)
                matches.insert(matches.end(),
                               {corners_[i], corners_[i + 1], scale * found[i], scale * found[i + 1]});

        // Corners that are hidden, or that lie on moving objects, don't agree with the others. They agree to
        // within a pixel of the level: within two, those of blurred frames do by chance.
        float movement[9], now[9];
        if (fitMatches(matches, scale, movement) < std::max<std::size_t>(12, count / 4))
            return false;
        nmbMatrixMultiplyf32(toFrame, 3, 3, 0, movement, 3, 0, now, 0);
        std::copy_n(now, 9, toFrame);
        return true;
    }

    // The flow takes a change of light for movement. So each of 4 x 4 parts of "seen" gets the mean and the
    // contrast that the picture has there.
    static void matchLight(const nmbPyramidLevel_v2& picture, uint8_t* seen)
    {
        const uint32_t width = picture.width, height = picture.height;
        for (uint32_t part = 0; part < 16; ++part) {
            const uint32_t left = part % 4 * width / 4, right = (part % 4 + 1) * width / 4;
            const uint32_t top = part / 4 * height / 4, below = (part / 4 + 1) * height / 4;
            float contrast = 1, offset = 0;
            // What stands in front differs from the picture in any light: each round leaves out more of it.
            for (const float limit : {256.f, 40.f, 20.f}) {
                std::vector<uint8_t> expected, shown; // samples from the same places in both images
                for (uint32_t y = top; y < below; y += height / 100 + 1)
                    for (uint32_t x = left; x < right; x += width / 100 + 1) {
                        const std::size_t at = std::size_t(y) * picture.stride + x;
                        const uint8_t a = pixels(picture)[at], b = seen[at]; // b is 0 beyond the frame
                        if (b && std::abs(contrast * float(b) + offset - float(a)) < limit)
                            expected.push_back(a), shown.push_back(b);
                    }
                const uint32_t count = uint32_t(shown.size());
                if (count < 2)
                    break;
                float means[2], variances[2];
                nmbImageIntensityStats(expected.data(), count, 0, 0, count, 1, &means[0], &variances[0]);
                nmbImageIntensityStats(shown.data(), count, 0, 0, count, 1, &means[1], &variances[1]);
                contrast = std::sqrt(std::max(1.f, variances[0]) / std::max(1.f, variances[1]));
                offset = means[0] - contrast * means[1];
            }
            uint8_t lit[256] = {};
            for (int level = 1; level < 256; ++level)
                lit[level] = uint8_t(std::clamp(contrast * float(level) + offset + 0.5f, 1.f, 255.f));
            uint8_t* const first = &seen[std::size_t(top) * picture.stride + left];
            nmbTableLookupu8(first, right - left, below - top, picture.stride, lit, first, picture.stride);
        }
    }

    std::vector<uint8_t> pixels_;
    Pyramid picture_;
    std::vector<float> corners_; // in the picture: x, y
};
