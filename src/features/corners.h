// Shared by all corner detectors: the caller's list of corners, the border, and the mask.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace nmb::features {

// A caller's list of corners: pairs of a column and a row, with room for "capacity" corners.
class Corners {
public:
    Corners(uint32_t* xy, uint32_t capacity, uint32_t* count) : xy_(xy), capacity_(capacity), count_(count)
    {
        *count = 0;
    }

    bool full() const { return *count_ >= capacity_; }
    // Must not be called when the list is full.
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

// The columns, or rows, of an image that have at least "border" others on both sides: begin <= i < end.
struct InnerRange {
    uint32_t begin, end;

    InnerRange(uint32_t size, uint32_t border) : begin(border), end(border <= size / 2 ? size - border : 0) {}
    bool empty() const { return begin >= end; }
    bool has(uint32_t i) const { return i >= begin && i < end; }
};

// A mask that excludes the pixels whose bit is set. One that is default-constructed excludes none.
class BitMask {
public:
    BitMask() = default;
    BitMask(const uint8_t* bits, uint32_t maskWidth, uint32_t maskHeight, uint32_t width, uint32_t height)
        : bits_(bits), rowBytes_((uint64_t(maskWidth) + 7) / 8)
    {
        const auto isScaled = [](uint32_t a, uint32_t b, int shift) { return a == uint64_t(b) << shift; };
        fits_ = false;
        for (int shift = 0; shift <= 3 && !fits_; ++shift) {
            if (isScaled(maskWidth, width, shift) && isScaled(maskHeight, height, shift))
                columnsUp_ = rowsUp_ = shift, fits_ = true;
            else if (isScaled(width, maskWidth, shift) && isScaled(height, maskHeight, shift))
                down_ = shift, fits_ = true;
        }
    }

    // Also accepts a mask with a byte for each pixel, eight times as wide as the image but just as high. Only
    // the highest bit of each byte counts.
    void allowWide(uint32_t maskWidth, uint32_t maskHeight, uint32_t width, uint32_t height)
    {
        if (!fits_ && maskWidth == uint64_t(width) * 8 && maskHeight == height)
            columnsUp_ = 3, fits_ = true;
    }

    // False when the mask's size isn't one that nimbro/features.h allows for this image.
    bool fits() const { return fits_; }

    bool excludes(uint32_t x, uint32_t y) const
    {
        if (!bits_)
            return false;
        const size_t column = size_t(x) << columnsUp_ >> down_, row = size_t(y) << rowsUp_ >> down_;
        return bits_[row * rowBytes_ + column / 8] << column % 8 & 0x80;
    }

private:
    const uint8_t* bits_ = nullptr;
    size_t rowBytes_ = 0;
    int columnsUp_ = 0, rowsUp_ = 0; // log2 of the factors, for a mask larger than the image
    int down_ = 0;                   // log2 of the factor in both directions, for a smaller one
    bool fits_ = true;
};

} // namespace nmb::features
