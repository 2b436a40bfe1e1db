// Holds a video still: shows each frame as if the camera hadn't moved since the first one.
//
//     SteadyVideo video(firstFrame, width, height);
//     while (read(frame) && video.hold(frame, steady))
//         show(steady);
#pragma once

#include <nimbro.h>

#include <numeric>
#include <vector>

// Frames are grey levels in packed rows. Their sizes are multiples of 8.
class SteadyVideo {
public:
    SteadyVideo(const uint8_t* firstFrame, uint32_t width, uint32_t height) : width_(width), height_(height)
    {
        nmbSetOperationMode(nmbModeCpuOnly); // the fastest code for this processor
        for (Frame* frame : {&last_, &next_})
            nmbPyramidAllocate_v2(frame->pyramid, width, height, 0, 1, levels, 0);
        last_.take(firstFrame, width, height);

        constexpr uint32_t most = 400;
        uint32_t xy[2 * most] = {}, count = most;
        // The search goes from top to bottom and stops when the list is full. It is repeated for stronger
        // corners then, so that the lower part of the frame has some, too.
        for (float threshold = 20; count == most && threshold < 1e6f; threshold *= 2)
            nmbGoodFeatureToTracku8(firstFrame, width, height, 0, 8, 8, threshold, xy, most, &count);
        first_.assign(xy, xy + 2 * count);
        now_ = first_;
    }
    ~SteadyVideo()
    {
        for (Frame* frame : {&last_, &next_})
            nmbPyramidDelete_v2(frame->pyramid, levels, 1); // keeps level 0, which is the frame itself
    }
    SteadyVideo(const SteadyVideo&) = delete;

    // Parts that the frame doesn't show become black. Returns false, without a result, when the frame shows
    // too little of the first one.
    bool hold(const uint8_t* frame, uint8_t* steady)
    {
        next_.take(frame, width_, height_);
        const uint32_t count = uint32_t(now_.size() / 2);
        std::vector<float> found(now_.size());
        std::vector<int32_t> status(count);
        nmbTrackLKOpticalFlowu8_v2(last_.pixels.data(), next_.pixels.data(), int32_t(width_),
                                   int32_t(height_), 0, last_.pyramid, next_.pyramid, now_.data(),
                                   found.data(), status.data(), int32_t(count), 11, 11, 10, levels);
        std::swap(last_, next_);
        now_.swap(found);

        // A warp takes the transform from its result to its source: here from the first frame to this one.
        // Corners that were lost, or that lie on moving objects, don't agree with it.
        std::vector<uint16_t> all(count), agreeing(count);
        std::iota(all.begin(), all.end(), 0);
        const nmbCorrespondences corners{first_.data(), now_.data(), 2, 2, count, all.data(), count};
        constexpr float near = 2 * 2; // two pixels: distances are squared
        float toFrame[9];
        uint32_t agree = 0; // a fit exists for any four corners: it is right when many more agree
        if (nmbGeomHomographyRobustFitf32(&corners, toFrame, near) == NIMBRO_RESULT_OK)
            nmbGeomHomographyEvaluatef32(&corners, toFrame, near, agreeing.data(), &agree);
        if (agree >= 12)
            nmbWarpPerspectiveu8_v2(frame, width_, height_, 0, steady, width_, height_, 0, toFrame);
        return agree >= 12;
    }

private:
    static constexpr uint32_t levels = 4;
    struct Frame {
        std::vector<uint8_t> pixels; // the pyramid's level 0
        nmbPyramidLevel_v2 pyramid[levels];
        void take(const uint8_t* frame, uint32_t width, uint32_t height)
        {
            pixels.assign(frame, frame + std::size_t(width) * height);
            nmbPyramidCreateu8_v2(pixels.data(), width, height, 0, levels, pyramid);
        }
    } last_, next_;
    uint32_t width_, height_;
    std::vector<float> first_, now_; // the corners' places in the first frame and in the last one
};
