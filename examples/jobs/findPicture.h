// Finds a flat picture, such as a poster or a book's cover, in the frames of a video.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     FindPicture finder(picture, pictureWidth, pictureHeight, width, height);
//     float toFrame[9];
//     while (read(frame))
//         if (finder.find(frame, toFrame))
//             drawOver(frame, toFrame);
//
// To lay another picture over it, warp that with the inverse of toFrame (nmb3ChannelWarpPerspectiveu8_v2).
#pragma once

#include "followPicture.h"

#include <cmath>
#include <numeric>

// Picture and frames are grey levels in packed rows; the picture has some 450 pixels on its longer side. It
// is found at any angle, from 0.4 to 1.5 times this size, tilted by up to 45 degrees and half hidden.
class FindPicture {
public:
    FindPicture(const uint8_t* picture, uint32_t width, uint32_t height, uint32_t frameWidth,
                uint32_t frameHeight)
        : picture_(picture, width, height), frameWidth_(frameWidth), frameHeight_(frameHeight)
    {
        // Descriptors bear a turn of 20 degrees and a reduction to 0.7. So the picture is learnt in 36 views,
        // for frames of half the size.
        for (const float scale : {0.55f, 0.36f, 0.23f})
            for (int turn = 0; turn < 12; ++turn)
                views_.push_back(view(picture, width, height, scale, float(turn) * 0.5235988f));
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
    // The corners in an image, with descriptors of the 17 x 17 pixels around them.
    struct Corners {
        std::vector<float> places; // x, y
        std::vector<int8_t> descriptors;
        std::vector<uint32_t> inverseLengths;

        uint32_t count() const { return uint32_t(inverseLengths.size()); }

        Corners(const uint8_t* image, uint32_t width, uint32_t height)
        {
            const std::vector<uint32_t> xy = findCorners(image, width, height, 0, 3, 9, 600);
            for (std::size_t i = 0; i < xy.size(); i += 2) {
                const uint32_t x = xy[i], y = xy[i + 1];
                uint8_t patch[17 * 17];
                for (uint32_t row = 0; row < 17; ++row)
                    std::copy_n(&image[std::size_t(y - 8 + row) * width + x - 8], 17, &patch[17 * row]);
                int8_t descriptor[36];
                int32_t norm;
                if (nmbDescriptor17x17u8To36s8(patch, descriptor, &norm) != 0)
                    continue;
                places.insert(places.end(), {float(x), float(y)});
                descriptors.insert(descriptors.end(), descriptor, descriptor + 36);
                inverseLengths.push_back(uint32_t(0x1p38 / std::sqrt(double(norm))));
            }
        }
    };

    // The corners of the picture when it is reduced and turned, with their places in the picture itself.
    static Corners view(const uint8_t* picture, uint32_t width, uint32_t height, float scale, float angle)
    {
        const uint32_t w = uint32_t(scale * float(width)), h = uint32_t(scale * float(height));
        std::vector<uint8_t> small(std::size_t(w) * h);
        nmbScaleu8(picture, width, height, 0, small.data(), w, h, 0, NIMBRO_INTERP_AREA);

        const uint32_t side = uint32_t(std::hypot(float(w), float(h))) + 20; // room for any angle
        const float c = std::cos(angle), s = std::sin(angle), middle = float(side) / 2;
        const float toSmall[] = {
            c, s, float(w) / 2 - (c + s) * middle, -s, c, float(h) / 2 - (c - s) * middle, 0, 0, 1};
        std::vector<uint8_t> turned(std::size_t(side) * side);
        nmbWarpPerspectiveu8_v2(small.data(), w, h, 0, turned.data(), side, side, 0, toSmall);

        Corners corners(turned.data(), side, side);
        for (std::size_t i = 0; i < corners.places.size(); i += 2) {
            const float x = corners.places[i], y = corners.places[i + 1];
            corners.places[i] = (c * x + s * y + toSmall[2]) / scale;
            corners.places[i + 1] = (c * y - s * x + toSmall[5]) / scale;
        }
        return corners;
    }

    // Sets toFrame_ to about where the picture is.
    bool search(const uint8_t* frame)
    {
        std::vector<uint8_t> half(std::size_t(frameWidth_ / 2) * (frameHeight_ / 2));
        nmbScaleu8(frame, frameWidth_, frameHeight_, 0, half.data(), frameWidth_ / 2, frameHeight_ / 2, 0,
                   NIMBRO_INTERP_AREA);
        const Corners here(half.data(), frameWidth_ / 2, frameHeight_ / 2);

        const uint32_t n = here.count();
        const std::vector<uint32_t> ranges(n);
        std::vector<uint32_t> found(8 * n), from(8 * n), distances(8 * n);
        std::vector<float> best; // of the view with the most matches: x, y in the picture, x, y in the frame
        for (const Corners& view : views_) {
            if (n == 0 || view.count() == 0)
                continue;
            const uint32_t all[] = {0, view.count()};
            const std::vector<uint16_t> targets(view.count());
            uint32_t count = 0;
            nmbLinearSearch8x36s8(all, 1, view.descriptors.data(), view.inverseLengths.data(), targets.data(),
                                  view.count(), here.descriptors.data(), here.inverseLengths.data(),
                                  ranges.data(), n, nullptr, 0, UINT32_MAX, found.data(), from.data(),
                                  distances.data(), 8 * n, &count);
            std::vector<float> matches;
            for (uint32_t i = 0; i + 1 < count; ++i)
                // The matches of a corner follow each other, the nearest first. This one counts only when
                // it is clearly nearer than the second.
                if ((i == 0 || from[i] != from[i - 1]) && from[i] == from[i + 1] &&
                    float(distances[i]) < 0.6f * float(distances[i + 1])) {
                    const float *a = &view.places[2 * found[i]], *b = &here.places[2 * from[i]];
                    matches.insert(matches.end(), {a[0], a[1], 2 * b[0], 2 * b[1]});
                }
            if (matches.size() > best.size())
                best.swap(matches);
        }

        const uint32_t count = uint32_t(best.size() / 4), enough = 6; // some homography fits any four
        if (count < enough)
            return false;
        std::vector<uint16_t> all(count), agreeing(count);
        std::iota(all.begin(), all.end(), 0);
        const nmbCorrespondences matches{best.data(), best.data() + 2, 4, 4, count, all.data(), count};
        constexpr float near = 4 * 4; // four pixels: distances are squared
        uint32_t agree = 0;
        if (nmbGeomHomographyRobustFitf32(&matches, toFrame_, near) == NIMBRO_RESULT_OK)
            nmbGeomHomographyEvaluatef32(&matches, toFrame_, near, agreeing.data(), &agree);
        return agree >= enough;
    }

    FollowPicture picture_;
    uint32_t frameWidth_, frameHeight_;
    std::vector<Corners> views_;
    float toFrame_[9];
    bool found_ = false;
};
