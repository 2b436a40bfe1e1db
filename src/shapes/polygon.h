// What both forms of the convex fill share: where its pixels lie.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb::shapes {

// An image that is drawn into with one colour. Channels is 0 when they are counted at run time.
template <uint32_t Channels>
struct Canvas {
    uint8_t* data;
    uint32_t width, height, stride;
    uint32_t channels;
    const uint8_t* color;

    uint32_t bytes() const { return Channels ? Channels : channels; }
    uint8_t* at(int64_t x, int64_t y) const { return data + size_t(y) * stride + size_t(x) * bytes(); }
    void set(uint8_t* pixel) const
    {
        for (uint32_t i = 0; i < bytes(); ++i)
            pixel[i] = color[i];
    }
};

// Calls draw(canvas) for a canvas that knows the usual numbers of channels.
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

    // Cuts off what lies outside the image; false when nothing is left.
    bool clip(int64_t right, int64_t bottom)
    {
        const auto besides = [right](int64_t x) { return x < 0 ? 1 : x > right ? 2 : 0; };
        const auto beyond = [bottom](int64_t y) { return y < 0 ? 4 : y > bottom ? 8 : 0; };
        int from = besides(x0) | beyond(y0), to = besides(x1) | beyond(y1);
        if (!(from | to))
            return true;
        // Lines of this length leave no room for their products, and no image needs them.
        if ((from & to) || std::max(std::abs(x1 - x0), std::abs(y1 - y0)) > INT32_MAX)
            return false;
        if (from & 12) {
            const int64_t y = from & 4 ? 0 : bottom;
            x0 += (y - y0) * (x1 - x0) / (y1 - y0);
            y0 = y;
            from = besides(x0);
        }
        if (to & 12) {
            const int64_t y = to & 4 ? 0 : bottom;
            x1 += (x1 - x0) * (y - y1) / (y1 - y0);
            y1 = y;
            to = besides(x1);
        }
        if (from & to)
            return false;
        if (from) {
            const int64_t x = from == 1 ? 0 : right;
            y0 += (y1 - y0) * (x - x0) / (x1 - x0);
            x0 = x;
        }
        if (to) {
            const int64_t x = to == 1 ? 0 : right;
            y1 += (y1 - y0) * (x - x1) / (x1 - x0);
            x1 = x;
        }
        return std::min({x0, y0, x1, y1}) >= 0;
    }
};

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
    ptrdiff_t step = canvas.bytes(), side = canvas.stride;
    if (line.y1 < line.y0)
        side = -side;
    if (minor > major) {
        std::swap(major, minor);
        std::swap(step, side);
    }
    uint8_t* pixel = canvas.at(line.x0, line.y0);
    ptrdiff_t error = major - 2 * minor;
    for (ptrdiff_t left = major;; --left) {
        canvas.set(pixel);
        if (!left)
            break;
        pixel += step;
        if (error < 0) {
            pixel += side;
            error += 2 * major;
        }
        error -= 2 * minor;
    }
}

// Follows one side of the polygon down, its place in 1/65536 pixels.
struct Side {
    uint32_t vertex, step;
    int64_t x, slope, end;
};

// Draws the outline, then calls span(pixel, count) for the rows inside.
template <uint32_t Channels, class Span>
void fillConvex(const Canvas<Channels>& canvas, const int32_t* polygon, uint32_t n, Span&& span)
{
    const auto x = [polygon](uint32_t i) { return int64_t(polygon[2 * size_t(i)]); };
    const auto y = [polygon](uint32_t i) { return int64_t(polygon[2 * size_t(i) + 1]); };
    if (!n)
        return;
    uint32_t top = 0;
    int64_t left = x(0), right = left, bottom = y(0);
    for (uint32_t i = 0, before = n - 1; i < n; before = i++) {
        drawSegment(canvas, {x(before), y(before), x(i), y(i)});
        left = std::min(left, x(i));
        right = std::max(right, x(i));
        bottom = std::max(bottom, y(i));
        if (y(i) < y(top))
            top = i;
    }
    const int64_t first = y(top), last = std::min<int64_t>(bottom, int64_t(canvas.height) - 1);
    if (n < 3 || right < 0 || bottom < 0 || left >= canvas.width || first > last)
        return;

    Side sides[2] = {{top, 1, 0, 0, first}, {top, n - 1, 0, 0, first}};
    uint32_t steps = n; // that both may take together
    for (int64_t row = first; row <= last;) {
        if (row < last || row == first)
            for (Side& side : sides) {
                if (row < side.end)
                    continue;
                uint32_t passed;
                do {
                    if (!steps--)
                        return;
                    passed = side.vertex;
                    side.vertex = uint32_t((uint64_t(passed) + side.step) % n);
                } while (y(side.vertex) <= row);
                side.end = y(side.vertex);
                const int64_t height = side.end - row;
                side.x = x(passed) * 65536;
                side.slope = ((x(side.vertex) - x(passed)) * 131072 + height) / (2 * height);
            }
        int64_t rows = 1;
        if (row < 0) { // on to where something changes
            rows = std::min({sides[0].end, sides[1].end, int64_t(0)}) - row;
        } else {
            const int64_t begin = (std::min(sides[0].x, sides[1].x) + 32768) >> 16;
            const int64_t end = (std::max(sides[0].x, sides[1].x) + 32768) >> 16;
            const int64_t from = std::max<int64_t>(begin, 0);
            const int64_t to = std::min<int64_t>(end, int64_t(canvas.width) - 1);
            if (from <= to)
                span(canvas.at(from, row), size_t(to - from + 1));
        }
        for (Side& side : sides)
            side.x += side.slope * rows;
        row += rows;
    }
}

} // namespace nmb::shapes
