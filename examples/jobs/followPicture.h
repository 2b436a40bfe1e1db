// Follows a flat picture, or a scene far away, from one frame of a video to the next. SteadyVideo and
// FindPicture are built on it.
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <cmath>
#include <vector>

// Picture and frames are grey levels in packed rows. The picture has at least 64 x 64 pixels. In dim light,
// it is followed better when picture and frames are lightened() first, as in steadyVideo.h.
class FollowPicture {
public:
    FollowPicture(const uint8_t* picture, uint32_t width, uint32_t height)
        : pixels_(picture, picture + std::size_t(width) * height),
          picture_(pixels_.data(), width, height, coarsestLevel(width, height))
    {
    }

    // toFrame takes the picture's pixels to the frame's: before the call to where the picture was in the last
    // frame, after it to where it is now. Returns false, and leaves toFrame as it was, when the picture isn't
    // there or is mostly hidden.
    bool follow(const uint8_t* frame, uint32_t frameWidth, uint32_t frameHeight, float* toFrame) const
    {
        const Pyramid frames(frame, frameWidth, frameHeight, picture_.coarsest);
        if (!picture_.complete || !frames.complete)
            return false;
        // Small images show how far the picture has moved, larger ones where exactly it is. Large pictures
        // are compared at a half or a quarter of their size: finer detail is noise, or leaves in the wind.
        constexpr float still = 0.1f;
        Alignment now;
        std::copy_n(toFrame, 9, now.toFrame);
        for (int level = picture_.coarsest; level >= std::max(0, picture_.coarsest - 2); --level) {
            int steps = 0;
            do
                if (!improve(now, frames[level], level))
                    return false;
            while (now.moved > still && ++steps < 10);
            // The two smallest images tell whether this is the picture. In larger ones, noise may hide the
            // edges of a blurred scene.
            if (level >= picture_.coarsest - 1 && now.likeness < 0.3f)
                return false;
        }
        // The steps needn't be quite still. Each may even undo the one before it, without end: so it is when
        // all detail is in the middle, and nearly nothing tells how the picture is tilted.
        if (std::min(now.moved, now.movedByTwo) > 2 * still)
            return false;
        std::copy_n(now.toFrame, 9, toFrame);
        return true;
    }

private:
    struct Alignment {
        float toFrame[9];
        float step[8] = {}; // the last one
        float moved;        // by the last step, at the picture's corners: pixels of the level
        float movedByTwo;   // by the last two steps together
        float likeness;     // of edges in picture and frame: 1 if they are the same, about 0 if unrelated
    };

    // An image and smaller ones, each of half the size of the one before it. Only even sizes can be halved: a
    // few columns on the right and rows below are left out, at most 15 in a frame of 1920 x 1080 pixels. The
    // first level is the image itself, not a copy.
    struct Pyramid {
        nmbPyramidLevel_v2 levels[16] = {};
        int coarsest;
        bool complete;

        Pyramid(const uint8_t* image, uint32_t width, uint32_t height, int last) : coarsest(last)
        {
            const uint32_t w = width >> last << last, h = height >> last << last;
            nmbPyramidAllocate_v2(levels, w, h, width, 1, uint32_t(last + 1), 0);
            complete = !nmbPyramidCreateu8_v2(image, w, h, width, uint32_t(last + 1), levels);
        }
        ~Pyramid() { nmbPyramidDelete_v2(levels, uint32_t(coarsest + 1), 1); }
        Pyramid(const Pyramid&) = delete;
        const nmbPyramidLevel_v2& operator[](int level) const { return levels[level]; }
    };

    // The level on which the picture has some 80 x 60 pixels.
    static int coarsestLevel(uint32_t width, uint32_t height)
    {
        int level = 0;
        while ((width + height) >> level >= 200 && std::min(width, height) >> level >= 64)
            ++level;
        return level;
    }

    static const uint8_t* pixels(const nmbPyramidLevel_v2& image)
    {
        return static_cast<uint8_t*>(image.data);
    }

    // Sums over 8 x 8 pixels of the picture (p) and the frame (q), which are taken to move alike.
    struct Block {
        static constexpr uint32_t side = 8;
        int xx = 0, xy = 0, yy = 0; // products of gx and gy: four times the mean gradient of p and q
        int xe = 0, ye = 0, ee = 0; // products with the difference e
        int pp = 0, pq = 0;         // products of the gradient of p with itself, and with that of q

        Block(const uint8_t* p, const uint8_t* q, int stride)
        {
            for (int y = 0; y < int(side); y += 2, p += 2 * stride, q += 2 * stride) // half the rows will do
                for (int x = 0; x < int(side); ++x) {
                    const int px = p[x + 1] - p[x - 1], py = p[x + stride] - p[x - stride];
                    const int qx = q[x + 1] - q[x - 1], qy = q[x + stride] - q[x - stride];
                    const int gx = px + qx, gy = py + qy, difference = p[x] - q[x];
                    const int e = std::abs(difference) > 1 ? difference : 0; // 1 may be a rounding error
                    xx += gx * gx, xy += gx * gy, yy += gy * gy;
                    xe += gx * e, ye += gy * e, ee += e * e;
                    pp += px * px + py * py, pq += px * qx + py * qy;
                }
        }
    };

    // How far the place u, v moves with each of the 8 numbers of a step: the derivatives of a homography.
    struct Movement {
        float x[8], y[8];

        Movement(float u, float v) : x{u, v, 1, 0, 0, 0, -u * u, -u * v}, y{0, 0, 0, u, v, 1, -u * v, -v * v}
        {
        }
    };

    // Makes a Gauss-Newton step towards the homography with which picture and frame differ least. Returns
    // false when they have too little detail.
    bool improve(Alignment& now, const nmbPyramidLevel_v2& frame, int level) const
    {
        const nmbPyramidLevel_v2& picture = picture_[level];
        const uint32_t width = picture.width, height = picture.height, stride = picture.stride;
        const float scale = float(1 << level), *const m = now.toFrame;
        const float toLevel[] = {m[0],         m[1],         m[2] / scale, //
                                 m[3],         m[4],         m[5] / scale, //
                                 m[6] * scale, m[7] * scale, m[8]};

        // The frame as the picture would look if it hadn't moved. Comparing it with the picture itself, not
        // with the last frame, keeps small errors from adding up.
        std::vector<uint8_t> unmoved(std::size_t(stride) * height);
        nmbWarpPerspectiveu8_v2(pixels(frame), frame.width, frame.height, frame.stride, unmoved.data(), width,
                                height, stride, toLevel);
        matchLight(picture, unmoved.data());

        const float size = float(std::max(width, height)); // u and v go from 0 to 1
        float a[64] = {}, b[8] = {}, step[8], diagonal[8]; // the normal equations: a * step = b
        float edges = 1e-3f, sameEdges = 0;                // not 0, as it divides
        constexpr uint32_t side = Block::side;
        for (uint32_t top = 1; top + side < height; top += side)
            for (uint32_t left = 1; left + side < width; left += side) {
                const std::size_t first = std::size_t(top) * stride + left;
                const Block block(pixels(picture) + first, &unmoved[first], int(stride));
                // All blocks with edges count nearly alike: else a single one with strong edges would decide.
                const float strength = 3000 + float(block.pp);
                edges += float(block.pp) / strength, sameEdges += float(block.pq) / strength;

                // The warp gives black for what lies beyond the frame.
                const auto isBeyond = [&](std::size_t at) { return !unmoved[at] && pixels(picture)[at]; };
                const std::size_t corner = first - stride - 1, right = side + 1, below = right * stride;
                if (isBeyond(corner) || isBeyond(corner + right) || isBeyond(corner + below) ||
                    isBeyond(corner + below + right))
                    continue;

                // Blocks that differ by more than some 8 grey levels are hidden, or move by themselves.
                const float root = 1 + float(block.ee) / (side * side / 2 * 8 * 8);
                const float weight = 1 / (root * root), quarter = weight / 4;
                const float xx = quarter * float(block.xx), yy = quarter * float(block.yy);
                const float xy = quarter * float(block.xy);
                const float xe = weight * float(block.xe), ye = weight * float(block.ye);
                const Movement by(float(left + side / 2) / size, float(top + side / 2) / size);
                for (int i = 0; i < 8; ++i) {
                    b[i] += by.x[i] * xe + by.y[i] * ye;
                    for (int j = i; j < 8; ++j)
                        a[8 * i + j] +=
                            by.x[i] * (xx * by.x[j] + xy * by.y[j]) + by.y[i] * (xy * by.x[j] + yy * by.y[j]);
                }
            }
        if (nmbSolveCholeskyf32(a, b, diagonal, 8, step) != 1)
            return false;

        now.likeness = sameEdges / edges;
        const auto movedBy = [&](const float* numbers) {
            float most = 0;
            for (const float u : {0.f, float(width) / size})
                for (const float v : {0.f, float(height) / size}) {
                    const Movement by(u, v);
                    most = std::max(most, std::hypot(nmbDotProductf32(by.x, numbers, 8),
                                                     nmbDotProductf32(by.y, numbers, 8)));
                }
            return most;
        };
        for (int i = 0; i < 8; ++i)
            now.step[i] += step[i];
        now.moved = movedBy(step);
        now.movedByTwo = movedBy(now.step);
        std::copy_n(step, 8, now.step);
        for (float& number : step)
            number /= size;
        const float whole = size * scale;
        const float movement[] = {1 + step[0],     step[1],         step[2] * whole, //
                                  step[3],         1 + step[4],     step[5] * whole, //
                                  step[6] / whole, step[7] / whole, 1};
        float toFrame[9];
        nmbMatrixMultiplyf32(m, 3, 3, 0, movement, 3, 0, toFrame, 0);
        for (int i = 0; i < 9; ++i)
            now.toFrame[i] = toFrame[i] / toFrame[8];
        return true;
    }

    // A change of light would look like movement. So each part of 32 x 32 pixels of "seen" gets the mean and
    // the contrast that the picture has there.
    static void matchLight(const nmbPyramidLevel_v2& picture, uint8_t* seen)
    {
        constexpr uint32_t side = 32;
        for (uint32_t top = 0; top < picture.height; top += side)
            for (uint32_t left = 0; left < picture.width; left += side) {
                const std::size_t first = std::size_t(top) * picture.stride + left;
                matchLight(pixels(picture) + first, &seen[first], std::min(side, picture.width - left),
                           std::min(side, picture.height - top), picture.stride);
            }
    }

    static void matchLight(const uint8_t* picture, uint8_t* seen, uint32_t width, uint32_t height,
                           uint32_t stride)
    {
        float contrast = 1, offset = 0;
        // What stands in front differs from the picture in any light: each round leaves out more of it.
        for (const float limit : {256.f, 40.f, 20.f}) {
            int count = 0, p = 0, q = 0, pp = 0, qq = 0; // sums over samples of picture and frame
            for (uint32_t y = 0; y < height; y += 4)
                for (uint32_t x = 0; x < width; x += 4) {
                    const int a = picture[y * stride + x], b = seen[y * stride + x]; // b: 0 beyond the frame
                    if (b && std::abs(contrast * float(b) + offset - float(a)) < limit)
                        ++count, p += a, q += b, pp += a * a, qq += b * b;
                }
            if (count < 2)
                break;
            const float n = float(count), meanP = float(p) / n, meanQ = float(q) / n;
            contrast = std::sqrt(std::max(1.f, float(pp) / n - meanP * meanP) /
                                 std::max(1.f, float(qq) / n - meanQ * meanQ));
            offset = meanP - contrast * meanQ;
        }
        const int factor = int(4096 * contrast), start = int(4096 * offset) + 2048; // Q12, to be rounded
        uint8_t lit[256] = {};
        for (int level = 1; level < 256; ++level)
            lit[level] = uint8_t(std::clamp((factor * level + start) >> 12, 1, 255));
        nmbTableLookupu8(seen, width, height, stride, lit, seen, stride);
    }

    std::vector<uint8_t> pixels_;
    Pyramid picture_;
};
