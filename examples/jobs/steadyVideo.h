// Holds a video still: shows each frame as if the camera hadn't moved since the first one.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     SteadyVideo video(firstFrame, width, height);
//     while (read(frame))
//         if (video.hold(frame, steady))
//             show(steady);
#pragma once

#include "followPicture.h"
#include "matchCorners.h"

// Frames are grey levels in packed rows, at least 64 x 64. The first one must show what the others are held
// to: begin after a black one. Something large in front of the scene may be held instead, above all where the
// scene has little detail: a person before a plain wall.
class SteadyVideo {
public:
    SteadyVideo(const uint8_t* firstFrame, uint32_t width, uint32_t height)
        : first_(lightened(firstFrame, width, height).data(), width, height), width_(width), height_(height),
          corners_(cornersOf(lightened(firstFrame, width, height).data()))
    {
    }

    // Parts that the frame doesn't show become black. Returns false, without a result, when the frame shows
    // too little of the first one: it is black or badly blurred, or the camera has turned away. The next good
    // frame that shows at least half of the first one is held again. For a camera that moves on, begin with a
    // new SteadyVideo then.
    bool hold(const uint8_t* frame, uint8_t* steady)
    {
        const std::vector<uint8_t> light = lightened(frame, width_, height_);
        if (!first_.follow(light.data(), width_, height_, toFrame_) && !search(light.data()))
            return false;
        // A warp takes the transform from its result to its source: here from the first frame to this one.
        nmbWarpPerspectiveu8_v2(frame, width_, height_, 0, steady, width_, height_, 0, toFrame_);
        return true;
    }

    // The transform with which hold() has warped the last frame. For colours, warp the frame in colour with
    // it (nmb3ChannelWarpPerspectiveu8_v2).
    const float* toFrame() const { return toFrame_; }

private:
    // The corners in a copy that is reduced to 200 pixels, where noise and blur matter less.
    Corners cornersOf(const uint8_t* frame) const
    {
        const float scale = std::min(1.f, 200 / float(std::max(width_, height_)));
        return reducedCorners(frame, width_, height_, scale, Corners::upright);
    }

    // Finds the scene again after black frames or a quick turn, too far from its last place to be followed.
    bool search(const uint8_t* frame)
    {
        const std::vector<float> matches = matchCorners(corners_, cornersOf(frame));
        const float near = float(width_) / 64;
        float m[9];
        if (fitMatches(matches, near, m) < 8 || !first_.follow(frame, width_, height_, m))
            return false;
        // This may be something in front of the scene. Then the corners that agree lie close together. Those
        // of the scene reach across most of the part that both frames show.
        float left = float(width_), right = 0, top = float(height_), below = 0;
        for (std::size_t i = 0; i < matches.size(); i += 4) {
            const float x = matches[i], y = matches[i + 1];
            const auto [u, v] = transform(m, x, y);
            if (std::hypot(u - matches[i + 2], v - matches[i + 3]) < near) {
                left = std::min(left, x), right = std::max(right, x);
                top = std::min(top, y), below = std::max(below, y);
            }
        }
        // m[2] and m[5] are about how far the camera has moved.
        const float sharedWidth = float(width_) - std::abs(m[2]);
        const float sharedHeight = float(height_) - std::abs(m[5]);
        if ((right - left) / sharedWidth + (below - top) / sharedHeight < 1.4f)
            return false;
        std::copy_n(m, 9, toFrame_);
        return true;
    }

    FollowPicture first_;
    uint32_t width_, height_;
    Corners corners_;
    float toFrame_[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
};
