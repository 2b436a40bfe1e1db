#include "core/convert.h"
#include "core/rows.h"
#include "motion/functions.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

using namespace nmb::motion;

namespace {

using Integral = Plane<const uint32_t>;

// The sum of a rectangle of pixels, from an integral image that begins with a row and a column of zeros
uint32_t sumOf(Integral image, uint32_t x, uint32_t y, uint32_t width, uint32_t height)
{
    const uint32_t *const top = image.row(y) + x, *const bottom = image.row(y + height) + x;
    return bottom[width] - bottom[0] - top[width] + top[0];
}

struct ColourIntegrals {
    Integral y, cb, cr;
};

// Compares cells of the frame with cells of the background; a cell has width x height pixels.
struct Cells {
    const ColourIntegrals &frame, &background;
    uint32_t width, height;
    int32_t lumaLimit, chromaLimit; // cells match when their sums differ by less

    bool match(uint32_t x, uint32_t y, uint32_t backgroundX, uint32_t backgroundY) const
    {
        const auto differ = [=, this](Integral a, Integral b, uint32_t scale, int32_t limit) {
            const uint32_t w = width / scale, h = height / scale;
            const uint32_t difference = sumOf(a, x / scale, y / scale, w, h) -
                                        sumOf(b, backgroundX / scale, backgroundY / scale, w, h);
            return std::abs(int64_t(int32_t(difference))) >= limit;
        };
        return !differ(frame.y, background.y, 1, lumaLimit) &&
               !differ(frame.cb, background.cb, 2, chromaLimit) &&
               !differ(frame.cr, background.cr, 2, chromaLimit);
    }
};

// Searches the background for the frame's cell at (x, y), to and fro on a diagonal through that place: 1 step
// forward, 2 back, 3 forward and so on, at last 7 forward. A step forward goes "across" columns to the right,
// compares the cell, goes "down" rows and compares it again; a step back goes to the left and up instead.
// (lastX, lastY) is the last place where a cell fits in the image.
bool isFound(const Cells& cells, uint32_t x, uint32_t y, int64_t across, int64_t down, int64_t lastX,
             int64_t lastY)
{
    int64_t atX = x, atY = y;
    for (int turn = 1; turn <= 7; ++turn) {
        const int direction = turn % 2 ? 1 : -1;
        for (int step = 0; step < turn; ++step) {
            atX += direction * across;
            for (const int64_t nextY : {atY, atY + direction * down})
                if (atX >= 0 && atX <= lastX && nextY >= 0 && nextY <= lastY &&
                    cells.match(x, y, uint32_t(atX), uint32_t(nextY)))
                    return true;
            atY += direction * down;
        }
    }
    return false;
}

} // namespace

void nmbFindForegroundIntegrateImageYCbCr420u32C(const uint32_t* bgIntegralY, const uint32_t* bgIntegralCb,
                                                 const uint32_t* bgIntegralCr, const uint32_t* fgIntegralY,
                                                 const uint32_t* fgIntegralCb, const uint32_t* fgIntegralCr,
                                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
                                                 uint32_t srcCbStride, uint32_t srcCrStride,
                                                 uint8_t* outputMask, uint32_t outputWidth,
                                                 uint32_t outputHeight, uint32_t outputMaskStride,
                                                 float threshold)
{
    const ColourIntegrals background = {
        {bgIntegralY, srcYStride}, {bgIntegralCb, srcCbStride}, {bgIntegralCr, srcCrStride}};
    const ColourIntegrals frame = {
        {fgIntegralY, srcYStride}, {fgIntegralCb, srcCbStride}, {fgIntegralCr, srcCrStride}};
    const Plane mask{outputMask, outputMaskStride};
    for (size_t y = 0; y < outputHeight; ++y)
        memset(mask.row(y), 0, outputWidth);
    const uint32_t blockWidth = srcWidth / outputWidth, blockHeight = srcHeight / outputHeight;
    if (!blockWidth || !blockHeight)
        return;
    const float perBlock = static_cast<float>(blockWidth * blockHeight) * threshold;

    // Each pixel of the mask stands for a block of the image. Cells of 4 x 4 blocks are searched for first.
    // Those that aren't found in the background are divided into cells of 2 x 2 blocks, and these into single
    // blocks.
    for (const uint32_t scale : {4u, 2u, 1u}) {
        const uint32_t width = scale * blockWidth, height = scale * blockHeight;
        const auto luma =
            toInteger<uint32_t>(static_cast<float>(scale) * (perBlock * static_cast<float>(scale))) / scale;
        const Cells cells = {frame, background, width, height, int32_t(luma), int32_t(luma) / 4};
        // Block sizes are rounded down, so more cells may fit in the image than in the mask.
        const uint32_t columns = std::min(srcWidth / width, outputWidth / scale),
                       rows = std::min(srcHeight / height, outputHeight / scale);
        for (uint32_t row = 0; row < rows; ++row)
            for (uint32_t column = 0; column < columns; ++column) {
                uint8_t* const marks = mask.row(row * scale) + column * scale;
                if (scale < 4 && !*marks)
                    continue;
                const bool isEdge =
                    scale == 1 && (row < 2 || column < 2 || row + 3 > rows || column + 3 > columns);
                const bool known = isEdge || isFound(cells, column * width, row * height, 4 * scale, scale,
                                                     srcWidth - width, srcHeight - height);
                for (uint32_t y = 0; y < scale; ++y)
                    memset(marks + y * mask.stride, known ? 0 : 255, scale);
            }
    }
}
