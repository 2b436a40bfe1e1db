// What all corner detectors share: the list they fill, and the mask.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace nmb::features {

// A caller's list of corners.
class Corners {
public:
    Corners(uint32_t* xy, uint32_t capacity, uint32_t* count) : xy_(xy), capacity_(capacity), count_(count)
    {
        *count = 0;
    }

    bool full() const { return *count_ >= capacity_; }
    // Only while it isn't full.
    void add(uint32_t x, uint32_t y)
    {
        uint32_t* const corner = xy_ + size_t(2) * (*count_)++;
        corner[0] = x;
        corner[1] = y;
    }

    uint32_t count() const { return *count_; }
    const uint32_t* operator[](size_t i) const { return xy_ + 2 * i; }

private:
    uint32_t* xy_;
    uint32_t capacity_;
    uint32_t* count_;
};

// Where corners may be, of an image's columns or rows: those that are so far from both ends.
struct Inner {
    uint32_t begin, end;

    Inner(uint32_t size, uint32_t border) : begin(border), end(border <= size / 2 ? size - border : 0) {}
    bool empty() const { return begin >= end; }
    bool has(uint32_t i) const { return i >= begin && i < end; }
};

// A mask of bits that stand for an image's pixels. Without one, all pixels are open.
class BitMask {
public:
    BitMask() = default;
    BitMask(const uint8_t* bits, uint32_t maskWidth, uint32_t maskHeight, uint32_t width, uint32_t height)
        : bits_(bits), rowBytes_((uint64_t(maskWidth) + 7) / 8)
    {
        const auto is = [](uint32_t a, uint32_t b, int shift) { return a == uint64_t(b) << shift; };
        fits_ = false;
        for (int shift = 0; shift <= 3 && !fits_; ++shift) {
            if (is(maskWidth, width, shift) && is(maskHeight, height, shift))
                up_ = upRows_ = shift, fits_ = true;
            else if (is(width, maskWidth, shift) && is(height, maskHeight, shift))
                down_ = shift, fits_ = true;
        }
    }

    // Takes a mask with eight columns for each pixel in as many rows too.
    void allowWide(uint32_t maskWidth, uint32_t maskHeight, uint32_t width, uint32_t height)
    {
        if (!fits_ && maskWidth == uint64_t(width) * 8 && maskHeight == height)
            up_ = 3, fits_ = true;
    }

    // Whether the mask's size is one that an image like this can have.
    bool fits() const { return fits_; }

    bool excludes(uint32_t x, uint32_t y) const
    {
        if (!bits_)
            return false;
        const size_t column = size_t(x) << up_ >> down_, row = size_t(y) << upRows_ >> down_;
        return bits_[row * rowBytes_ + column / 8] << column % 8 & 0x80;
    }

private:
    const uint8_t* bits_ = nullptr;
    size_t rowBytes_ = 0;
    int up_ = 0, upRows_ = 0, down_ = 0;
    bool fits_ = true;
};

} // namespace nmb::features
