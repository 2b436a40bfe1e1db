// Shows what moves in front of a still camera, and the empty scene.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     WatchScene scene(frames, width, height); // some 30 frames, spread over half a minute
//     save(scene.empty());
//     while (read(frame)) {
//         scene.moving(frame, mask);
//         outline(mask); // nmbFindContoursExternalu8 finds the outlines, nmbBoundingRectangle their boxes
//     }
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <vector>

// Frames have packed rows of red, green and blue. People may pass while the scene is learnt, but each place
// must be empty in more than half of the frames. Learning takes some seconds on a small device; the frames
// can be released afterwards. When the light has changed, learn the scene anew.
class WatchScene {
public:
    WatchScene(const std::vector<const uint8_t*>& frames, uint32_t width, uint32_t height)
        : width_(width), height_(height), empty_(std::size_t(3) * width * height), colours_(empty_.size()),
          mask_(empty_.size() / 3)
    {
        // The empty scene is the median of the frames, byte by byte. Without frames it is black.
        std::vector<uint8_t> levels(std::max<std::size_t>(frames.size(), 1));
        const auto middle = levels.begin() + std::ptrdiff_t(levels.size() / 2);
        for (std::size_t i = 0; i < empty_.size(); ++i) {
            std::transform(frames.begin(), frames.end(), levels.begin(),
                           [i](const uint8_t* frame) { return frame[i]; });
            std::nth_element(levels.begin(), middle, levels.end());
            empty_[i] = *middle;
        }

        // The model learns the empty scene, then from the frames how it flickers. It must not learn people,
        // or it would take them for background: so it learns only the pixels that look like background
        // already.
        lists_ = nmbCreateBGCodeBookModel(width, height, &model_);
        const uint8_t learn[] = {10, 10, 10}, match[] = {20, 10, 10};
        nmbConfigBGCodeBookModel(model_, learn, match, match);
        compare(empty_.data());
        nmbBGCodeBookUpdateu8(model_, colours_.data(), width, height, 0, nullptr, 0, lists_, nullptr);
        for (const uint8_t* frame : frames) {
            compare(frame);
            nmbBitwiseNotu8(mask_.data(), width, height, 0, mask_.data(), 0);
            nmbBGCodeBookUpdateu8(model_, colours_.data(), width, height, 0, mask_.data(), 0, lists_,
                                  nullptr);
        }
    }
    ~WatchScene() { nmbReleaseBGCodeBookModel(&model_); }
    WatchScene(const WatchScene&) = delete;

    const uint8_t* empty() const { return empty_.data(); }

    // The mask has a byte for each pixel: 255 where something moves, else 0.
    void moving(const uint8_t* frame, uint8_t* mask)
    {
        compare(frame);
        std::copy(mask_.begin(), mask_.end(), mask); // for the outermost pixels, which the median leaves out
        nmbFilterMedian3x3u8_v2(mask_.data(), width_, height_, 0, mask, 0);
    }

private:
    // Marks the pixels that don't look like background.
    void compare(const uint8_t* frame)
    {
        nmbColorRGB888toYCrCbu8_v2(frame, width_, height_, 0, colours_.data(), 0);
        nmbBGCodeBookDiffu8(model_, colours_.data(), width_, height_, 0, mask_.data(), 0, lists_, nullptr);
    }

    uint32_t width_, height_;
    std::vector<uint8_t> empty_, colours_, mask_;
    nmbBGCodeBookModel* model_ = nullptr;
    nmbBGCodeWord** lists_ = nullptr;
};
