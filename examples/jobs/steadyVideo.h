// Holds a video still: shows each frame as if the camera hadn't moved since the first one.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     SteadyVideo video(firstFrame, width, height);
//     while (read(frame))
//         if (video.hold(frame, steady))
//             show(steady);
#pragma once

#include "followPicture.h"

// Frames are grey levels in packed rows, at least 64 x 64. The first one must show what the others are held
// to: begin after a black one.
class SteadyVideo {
public:
    SteadyVideo(const uint8_t* firstFrame, uint32_t width, uint32_t height)
        : first_(firstFrame, width, height), width_(width), height_(height)
    {
    }

    // Parts that the frame doesn't show become black. Returns false, without a result, when the frame shows
    // too little of the first one: it is black or badly blurred, or the camera has turned away. The next good
    // frame is held again. For a camera that moves on, begin with a new SteadyVideo then.
    bool hold(const uint8_t* frame, uint8_t* steady)
    {
        if (!first_.follow(frame, width_, height_, toFrame_))
            return false;
        // A warp takes the transform from its result to its source: here from the first frame to this one.
        nmbWarpPerspectiveu8_v2(frame, width_, height_, 0, steady, width_, height_, 0, toFrame_);
        return true;
    }

    // The transform with which hold() has warped the last frame. For colours, warp the frame in colour with
    // it (nmb3ChannelWarpPerspectiveu8_v2).
    const float* toFrame() const { return toFrame_; }

private:
    FollowPicture first_;
    uint32_t width_, height_;
    float toFrame_[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
};
