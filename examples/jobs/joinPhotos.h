// Joins two photographs that overlap by a third or more into one picture: a panorama.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     const Photo left{leftWidth, leftHeight, leftRgb}, right{rightWidth, rightHeight, rightRgb};
//     Photo both;
//     if (joinPhotos(left, right, both))
//         save(both.rgb, both.width, both.height);
//
// To join more, take the joined picture as one of the next two.
#pragma once

#include "matchCorners.h"

struct Photo {
    uint32_t width = 0, height = 0;
    std::vector<uint8_t> rgb; // packed rows of red, green and blue
};

// The corners in a photograph, sought in a reduced copy. Their places count from the photograph's centre.
inline Corners cornersOf(const Photo& photo, float scale)
{
    const uint32_t w = uint32_t(float(photo.width) * scale), h = uint32_t(float(photo.height) * scale);
    std::vector<uint8_t> grey(std::size_t(photo.width) * photo.height), reduced(std::size_t(w) * h);
    nmbColorRGB888ToGrayu8(photo.rgb.data(), photo.width, photo.height, 0, grey.data(), 0);
    float mean;
    nmbAverageu8(grey.data(), photo.width, photo.height, 0, &mean);
    if (mean < 60) { // in the dark, the noise must be smoothed, or it hides the corners
        const std::vector<uint8_t> light = lightened(grey.data(), photo.width, photo.height);
        nmbFilterGaussian5x5u8_v2(light.data(), photo.width, photo.height, 0, grey.data(), 0, 1);
    }
    nmbScaleu8(grey.data(), photo.width, photo.height, 0, reduced.data(), w, h, 0, NIMBRO_INTERP_AREA);
    Corners corners(reduced.data(), w, h, 1500, Corners::upright);
    for (std::size_t i = 0; i < corners.places.size(); i += 2) {
        corners.places[i] = ((corners.places[i] + 0.5f) / float(w) - 0.5f) * float(photo.width);
        corners.places[i + 1] = ((corners.places[i + 1] + 0.5f) / float(h) - 0.5f) * float(photo.height);
    }
    return corners;
}

// Parts that neither photograph shows become black. Returns false when the photographs don't belong together,
// or when too little in them shows how they do.
inline bool joinPhotos(const Photo& first, const Photo& second, Photo& joined)
{
    if (first.rgb.size() < second.rgb.size()) // the first one gives the scale
        return joinPhotos(second, first, joined);

    // Corners match when things have about the same size in both photographs. They have if both come from one
    // camera. If one was reduced since, they have it when both are reduced to the same size.
    const float a = float(std::min(first.width, first.height));
    const float b = float(std::min(second.width, second.height));
    const float common = std::min(1.f, 600 / std::max(a, b)), side = std::min({600.f, a, b});
    float h[9], checks[3][9] = {}; // take places in the second photograph to those in the first
    uint32_t agree = 0;
    for (const auto& [one, two] : {std::pair{common, common}, {side / a, side / b}})
        if (agree < 12 && side >= 64) {
            const std::vector<float> matches = matchCorners(cornersOf(second, two), cornersOf(first, one));
            agree = fitMatches(matches, 2 / one, h);
            for (std::size_t k = 0; k < 3; ++k) {
                std::vector<float> rest; // without every third match
                for (std::size_t i = 0; i < matches.size(); ++i)
                    if (i / 4 % 3 != k)
                        rest.push_back(matches[i]);
                fitMatches(rest, 2 / one, checks[k]);
            }
        }
    if (agree < 12) // in photographs of different things, up to 7 agree
        return false;

    // When few corners match, or only those in one place, the transform may be far off elsewhere. It then
    // changes when a third of the matches is left out, or none is found, which makes the distance NaN. Each
    // third is left out in turn, and where the photographs overlap, the mean distance must be below 2.5 % of
    // the width. Good pairs don't fit exactly either: near things shift, and lenses distort.
    for (int i = 0; i < 25; ++i) {
        const float x = float(second.width) * float(i % 5 - 2) / 4;
        const float y = float(second.height) * float(i / 5 - 2) / 4;
        const auto [u, v] = transform(h, x, y);
        float distance = 0;
        for (const float* check : checks) {
            const auto [s, t] = transform(check, x, y);
            distance += std::hypot(s - u, t - v) / 3;
        }
        if (std::abs(u) < float(first.width) / 2 && std::abs(v) < float(first.height) / 2 &&
            !(distance < float(first.width) / 40))
            return false;
    }

    // Between the photographs the camera was turned. Each is tilted by half of that: if one stayed as it is,
    // the other one's far side would become huge.
    float toJoined[2][9] = {{1, 0, 0, 0, 1, 0, -h[6] / 2, -h[7] / 2, 1}};
    nmbMatrixMultiplyf32(toJoined[0], 3, 3, 0, h, 3, 0, toJoined[1], 0);
    const Photo* const photos[] = {&first, &second};
    float corners[2][8], places[2][8], low[] = {0, 0}, high[] = {0, 0};
    for (int i = 0; i < 8; ++i) {
        const float right = float(photos[i / 4]->width - 1), below = float(photos[i / 4]->height - 1);
        float *const corner = &corners[i / 4][i % 4 * 2], *const place = &places[i / 4][i % 4 * 2];
        corner[0] = i % 4 % 3 ? right : 0, corner[1] = i % 4 / 2 ? below : 0;
        const float x = corner[0] - right / 2, y = corner[1] - below / 2, *m = toJoined[i / 4];
        const float z = m[6] * x + m[7] * y + m[8];
        if (!(z > 0.2f)) // enlarged to more than five times its size there
            return false;
        for (int axis = 0; axis < 2; ++axis, m += 3) {
            place[axis] = (m[0] * x + m[1] * y + m[2]) / z;
            low[axis] = std::min(low[axis], place[axis]), high[axis] = std::max(high[axis], place[axis]);
        }
    }
    const float right = std::ceil(high[0] - low[0]), below = std::ceil(high[1] - low[1]);
    if (!(right * below < float(first.rgb.size() + second.rgb.size()))) // three times the photographs' pixels
        return false;

    // A warp takes the transform from its result to its source: here from the joined picture to a photograph.
    const uint32_t width = uint32_t(right) + 1, height = uint32_t(below) + 1;
    const std::size_t pixels = std::size_t(width) * height;
    float toPhoto[2][9];
    std::vector<uint8_t> warped[2], shares(pixels);
    for (int i = 0; i < 2; ++i) {
        for (int k = 0; k < 8; ++k)
            places[i][k] -= low[k % 2];
        nmbGetPerspectiveTransformf32(places[i], corners[i], toPhoto[i]);
        warped[i].resize(3 * pixels);
        nmb3ChannelWarpPerspectiveu8_v2(photos[i]->rgb.data(), photos[i]->width, photos[i]->height, 0,
                                        warped[i].data(), width, height, 0, toPhoto[i]);
    }

    const auto isSeen = [&](int i, std::size_t at) { // beyond a photograph, the warp leaves black
        return at < pixels && (warped[i][3 * at] || warped[i][3 * at + 1] || warped[i][3 * at + 2]);
    };
    // How deep inside a photograph a pixel lies: next to nothing at the edge.
    const auto depth = [&](int i, std::size_t at) {
        if (!isSeen(i, at - 2 * width) || !isSeen(i, at + 2 * width))
            return 1e-6f;
        const auto [x, y] = transform(toPhoto[i], float(at % width), float(at / width));
        const float u = x / float(photos[i]->width), v = y / float(photos[i]->height);
        return std::max(1e-6f, std::min(u, 1 - u) * std::min(v, 1 - v));
    };
    // The second photograph gets the light of the first. The gains are measured in runs of 64 pixels that
    // both show, and their median counts: with a mean, a white car that has moved would tint all the rest.
    std::vector<float> gains[] = {{1}, {1}, {1}}; // for red, green and blue
    float light[2][3] = {};                       // sums over the run
    std::size_t shared = 0;
    // The photographs mix only in a narrow band, where both are about as deep: things that moved, or that are
    // near, don't fit and would be seen twice.
    for (std::size_t at = 0; at < pixels; ++at) {
        shares[at] = isSeen(0, at) ? 255 : 0;
        if (!isSeen(0, at) || !isSeen(1, at))
            continue;
        const float one = depth(0, at), two = depth(1, at);
        shares[at] = uint8_t(255 * std::clamp(8 * one / (one + two) - 3.5f, 0.f, 1.f));
        ++shared;
        for (std::size_t c = 0, i = 3 * at; c < 3; ++c, ++i) {
            if (warped[0][i] < 250 && warped[1][i] < 250)
                light[0][c] += warped[0][i], light[1][c] += warped[1][i];
            if (shared % 64 == 0 && light[1][c] > 0) {
                gains[c].push_back(light[0][c] / light[1][c]);
                light[0][c] = light[1][c] = 0;
            }
        }
    }
    float gain[3];
    for (std::size_t c = 0; c < 3; ++c) {
        const auto middle = gains[c].begin() + std::ptrdiff_t(gains[c].size() / 2);
        std::nth_element(gains[c].begin(), middle, gains[c].end());
        gain[c] = *middle;
    }
    for (std::size_t at = 0; at < pixels; ++at)
        for (std::size_t c = 0, i = 3 * at; c < 3 && shares[at] < 255; ++c, ++i) {
            const float one = warped[0][i], two = std::min(255.f, gain[c] * warped[1][i]);
            warped[0][i] = uint8_t(two + (one - two) * shares[at] / 255 + 0.5f);
        }
    joined = {width, height, std::move(warped[0])};
    return true;
}
