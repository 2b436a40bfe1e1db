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
#include <array>
#include <vector>

// Frames have packed rows of red, green and blue. People may pass while the scene is learnt, but each place
// must be empty in more than half of the frames. Learning takes some seconds on a small device; the frames
// can be released afterwards.
//
// The light as a whole may change at any time, and so may the camera's exposure and white balance. When the
// light has changed in a part of the scene only, learn the scene anew.
//
// A thing is seen when it is brighter or darker than what is behind it by some 20 levels plus twice the
// standard deviation of the camera's noise: 30 levels for a noise of 5. In the dark, many things aren't.
class WatchScene {
public:
    WatchScene(const std::vector<const uint8_t*>& frames, uint32_t width, uint32_t height)
        : width_(width), height_(height), empty_(std::size_t(3) * width * height), colours_(empty_.size()),
          mask_(empty_.size() / 3)
    {
        // The empty scene is the median of the frames, byte by byte, in the light of the middle one. Without
        // frames it is black.
        if (!frames.empty())
            std::copy_n(frames[frames.size() / 2], empty_.size(), empty_.begin());
        std::vector<Curves> curves;
        for (const uint8_t* frame : frames)
            curves.push_back(toScene(frame));
        std::vector<uint8_t> levels(std::max<std::size_t>(frames.size(), 1));
        const auto middle = levels.begin() + std::ptrdiff_t(levels.size() / 2);
        for (std::size_t i = 0; i < empty_.size(); ++i) {
            std::transform(frames.begin(), frames.end(), curves.begin(), levels.begin(),
                           [i](const uint8_t* frame, const Curves& curve) { return curve[i % 3][frame[i]]; });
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
    // For each channel, a table from a frame's levels to those that the light of the empty scene would give
    using Curves = std::array<std::array<uint8_t, 256>, 3>;

    // Cameras compress or clip what is brighter than this: a white pixel may stand for any brighter level.
    static constexpr uint8_t white = 235;

    // An sRGB level is about 269 * light^(1 / 2.4) - 14. So a longer exposure multiplies level + 14, by the
    // same factor in all of a channel. Pixels of the scene agree about this factor, those of passing things
    // don't: it lies in the quarter of all factors that are closest together. Dark levels are left out, as
    // noise changes them most.
    Curves toScene(const uint8_t* frame) const
    {
        Curves curves;
        for (std::size_t c = 0; c < 3; ++c) {
            std::vector<float> factors = {1};
            for (std::size_t i = c; i < empty_.size(); i += 3 * 101)
                if (empty_[i] > 20 && std::max(empty_[i], frame[i]) < white)
                    factors.push_back((float(empty_[i]) + 14) / (float(frame[i]) + 14));
            std::sort(factors.begin(), factors.end());
            const std::size_t quarter = factors.size() / 4;
            std::size_t densest = 0;
            for (std::size_t i = 0; i + quarter < factors.size(); ++i)
                if (factors[i + quarter] / factors[i] < factors[densest + quarter] / factors[densest])
                    densest = i;
            const float factor = factors[densest + quarter / 2];
            for (std::size_t level = 0; level < 256; ++level)
                curves[c][level] = uint8_t(std::clamp(factor * (float(level) + 14) - 13.5f, 0.f, 255.f));
        }
        return curves;
    }

    // Marks the pixels that don't look like background.
    void compare(const uint8_t* frame)
    {
        const Curves curves = toScene(frame);
        uint8_t* const colours = colours_.data(); // not read again after each byte that is written
        for (std::size_t i = 0, size = colours_.size(); i < size; i += 3)
            for (std::size_t c = 0; c < 3; ++c) {
                const uint8_t level = frame[i + c], lit = curves[c][level];
                colours[i + c] = level < white ? lit : std::max(lit, empty_[i + c]);
            }
        nmbColorRGB888toYCrCbu8_v2(colours, width_, height_, 0, colours, 0);
        nmbBGCodeBookDiffu8(model_, colours, width_, height_, 0, mask_.data(), 0, lists_, nullptr);
    }

    uint32_t width_, height_;
    std::vector<uint8_t> empty_, colours_, mask_;
    nmbBGCodeBookModel* model_ = nullptr;
    nmbBGCodeWord** lists_ = nullptr;
};
