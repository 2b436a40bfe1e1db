// Lines and convex polygons with clipping. The portable and the vector variant of the polygon fill share all
// but the writing of a row of pixels.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb::shapes {

// An image to draw into, and the colour. Channels is the number of channels, or 0 when it is known only at
// run time.
template <uint32_t Channels>
struct Canvas {
    uint8_t* data;
    uint32_t width, height, stride;
    uint32_t channels;
    const uint8_t* color;

    uint32_t pixelBytes() const { return Channels ? Channels : channels; }
    uint8_t* at(int64_t x, int64_t y) const { return data + size_t(y) * stride + size_t(x) * pixelBytes(); }
    // Returns a function that writes a pixel. It keeps a colour of one or three channels in registers.
    auto brush() const
    {
        if constexpr (Channels) {
            std::array<uint8_t, Channels> own;
            std::copy_n(color, Channels, own.begin());
            return [own](uint8_t* pixel) { std::copy_n(own.begin(), Channels, pixel); };
        } else {
            return [from = color, n = channels](uint8_t* pixel) { std::copy_n(from, n, pixel); };
        }
    }
};

// Calls draw(canvas) with a canvas for which the compiler knows the number of channels when it is 1 or 3.
template <class Draw>
void onCanvas(Canvas<0> canvas, Draw&& draw)
{
    const auto as = [&]<uint32_t Channels>(Canvas<Channels>) {
        draw(Canvas<Channels>{canvas.data, canvas.width, canvas.height, canvas.stride, canvas.channels,
                              canvas.color});
    };
    if (!canvas.channels)
        return;
    if (canvas.channels == 1)
        as(Canvas<1>());
    else if (canvas.channels == 3)
        as(Canvas<3>());
    else
        as(Canvas<0>());
}

struct Segment {
    int64_t x0, y0, x1, y1;

    // Clips the segment to the image (Cohen and Sutherland), whose last column and row are "right" and
    // "bottom". False when nothing is left.
    bool clip(int64_t right, int64_t bottom)
    {
        enum { onLeft = 1, onRight = 2, above = 4, below = 8 };
        const auto sideOf = [right](int64_t x) { return x < 0 ? onLeft : x > right ? onRight : 0; };
        const auto heightOf = [bottom](int64_t y) { return y < 0 ? above : y > bottom ? below : 0; };
        int from = sideOf(x0) | heightOf(y0), to = sideOf(x1) | heightOf(y1);
        if (!(from | to))
            return true;
        // Longer lines aren't drawn: the products below would overflow.
        if ((from & to) || std::max(std::abs(x1 - x0), std::abs(y1 - y0)) > INT32_MAX)
            return false;
        if (from & (above | below)) {
            const int64_t y = from & above ? 0 : bottom;
            x0 += (y - y0) * (x1 - x0) / (y1 - y0);
            y0 = y;
            from = sideOf(x0);
        }
        if (to & (above | below)) {
            const int64_t y = to & above ? 0 : bottom;
            x1 += (x1 - x0) * (y - y1) / (y1 - y0);
            y1 = y;
            to = sideOf(x1);
        }
        if (from & to)
            return false;
        if (from) {
            const int64_t x = from == onLeft ? 0 : right;
            y0 += (y1 - y0) * (x - x0) / (x1 - x0);
            x0 = x;
        }
        if (to) {
            const int64_t x = to == onLeft ? 0 : right;
            y1 += (y1 - y0) * (x - x1) / (x1 - x0);
            x1 = x;
        }
        return std::min({x0, y0, x1, y1}) >= 0;
    }
};

// Draws a line, clipped to the image, by Bresenham's algorithm. Its steps are distances in bytes.
template <uint32_t Channels>
void drawSegment(const Canvas<Channels>& canvas, Segment line)
{
    if (!line.clip(int64_t(canvas.width) - 1, int64_t(canvas.height) - 1))
        return;
    if (line.x0 > line.x1) {
        std::swap(line.x0, line.x1);
        std::swap(line.y0, line.y1);
    }
    ptrdiff_t major = ptrdiff_t(line.x1 - line.x0), minor = ptrdiff_t(std::abs(line.y1 - line.y0));
    ptrdiff_t majorStep = canvas.pixelBytes(), minorStep = canvas.stride;
    if (line.y1 < line.y0)
        minorStep = -minorStep;
    if (minor > major) {
        std::swap(major, minor);
        std::swap(majorStep, minorStep);
    }
    uint8_t* pixel = canvas.at(line.x0, line.y0);
    const auto set = canvas.brush();
    ptrdiff_t error = major - 2 * minor;
    for (ptrdiff_t left = major;; --left) {
        set(pixel);
        if (!left)
            break;
        pixel += majorStep;
        if (error < 0) {
            pixel += minorStep;
            error += 2 * major;
        }
        error -= 2 * minor;
    }
}

// Walks down the polygon's edges on one side, from vertex to vertex.
struct EdgeWalker {
    uint32_t vertex;  // the lower end of the current edge
    uint32_t step;    // to the next vertex, modulo their number: 1 or n - 1
    int64_t x, slope; // the edge's column in the current row, and its change per row, in 1/65536 pixels
    int64_t lastRow;  // the row of the edge's lower end
};

// Draws the outline of a convex polygon with n corners, then calls fillSpan(pixel, count) for each row inside
// it.
template <uint32_t Channels, class FillSpan>
void fillConvex(const Canvas<Channels>& canvas, const int32_t* polygon, uint32_t n, FillSpan&& fillSpan)
{
    const auto x = [polygon](uint32_t i) { return int64_t(polygon[2 * size_t(i)]); };
    const auto y = [polygon](uint32_t i) { return int64_t(polygon[2 * size_t(i) + 1]); };
    if (!n)
        return;
    uint32_t top = 0;
    int64_t left = x(0), right = left, bottom = y(0);
    for (uint32_t i = 1; i < n; ++i) {
        left = std::min(left, x(i));
        right = std::max(right, x(i));
        bottom = std::max(bottom, y(i));
        if (y(i) < y(top))
            top = i;
    }
    const int64_t first = y(top), last = std::min<int64_t>(bottom, int64_t(canvas.height) - 1);
    if (right < 0 || bottom < 0 || left >= canvas.width || first > last)
        return;
    for (uint32_t i = 0, before = n - 1; i < n; before = i++)
        drawSegment(canvas, {x(before), y(before), x(i), y(i)});
    if (n < 3)
        return;

    EdgeWalker walkers[2] = {{top, 1, 0, 0, first}, {top, n - 1, 0, 0, first}};
    uint32_t stepsLeft = n; // both walkers together pass each vertex once, unless the polygon isn't convex
    for (int64_t row = first; row <= last;) {
        if (row < last || row == first)
            for (EdgeWalker& walker : walkers) {
                if (row < walker.lastRow)
                    continue;
                uint32_t passed;
                do {
                    if (!stepsLeft--)
                        return;
                    passed = walker.vertex;
                    walker.vertex = uint32_t((uint64_t(passed) + walker.step) % n);
                } while (y(walker.vertex) <= row);
                walker.lastRow = y(walker.vertex);
                const int64_t height = walker.lastRow - row;
                walker.x = x(passed) * 65536;
                walker.slope = ((x(walker.vertex) - x(passed)) * 131072 + height) / (2 * height);
            }
        int64_t rows = 1;
        if (row < 0) { // above the image: skip to its first row, or to the end of an edge
            rows = std::min({walkers[0].lastRow, walkers[1].lastRow, int64_t(0)}) - row;
        } else {
            const int64_t begin = (std::min(walkers[0].x, walkers[1].x) + 32768) >> 16;
            const int64_t end = (std::max(walkers[0].x, walkers[1].x) + 32768) >> 16;
            const int64_t from = std::max<int64_t>(begin, 0);
            const int64_t to = std::min<int64_t>(end, int64_t(canvas.width) - 1);
            if (from <= to)
                fillSpan(canvas.at(from, row), size_t(to - from + 1));
        }
        for (EdgeWalker& walker : walkers)
            walker.x += walker.slope * rows;
        row += rows;
    }
}

} // namespace nmb::shapes
