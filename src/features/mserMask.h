// The planes that stable regions are flooded on.
#pragma once

#include "core/histogram.h"
#include "features/mser.h"

#include <algorithm>

namespace nmb::features {

// The ways to the neighbours, clockwise from the right one.
template <int directions>
struct Around {
    ptrdiff_t way[directions];

    explicit Around(ptrdiff_t stride)
    {
        const ptrdiff_t all[] = {1, stride + 1, stride, stride - 1, -1, -stride - 1, -stride, 1 - stride};
        for (int i = 0; i < directions; ++i)
            way[i] = all[i * 8 / directions];
    }
};

// Closes directions, given as the eight of NN8.
template <class Record>
void close(Record& record, uint32_t eight)
{
    constexpr int directions = Record::directions;
    uint32_t bits = 0;
    for (int i = 0; i < directions; ++i)
        bits |= (eight >> (i * 8 / directions) & 1) << i;
    record.nDirFlags = uint32_t(record.nDirFlags & ~bits) | bits << directions;
}

// Calls setRow(pixels, n, ways, records), which compares pixels with all their neighbours, for each row
// without its outermost pixels. These and the outermost rows are closed.
template <class Record, bool minus, class SetRow>
uint32_t setMask(nmbMserHandle* handle, SetRow setRow)
{
    MserSide& side = minus ? handle->minus : handle->plus;
    const uint32_t width = handle->nWidth, height = handle->nHeight, inner = width - 2;
    const Record frame = {uint8_t(minus ? 0 : 255), decltype(Record::nDirFlags)(~0)};
    const Around<Record::directions> around(handle->srcStride);
    Record* const mask = static_cast<Record*>(side.mask);
    const auto row = [=](size_t y) { return mask + y * handle->nStride; };

    Histogram histogram;
    std::fill_n(row(0), width, frame);
    std::fill_n(row(height - 1), width, frame);
    for (uint32_t y = 1; y < height - 1; ++y) {
        Record* const records = row(y);
        const uint8_t* const pixels = handle->src + size_t(y) * handle->srcStride + 1;
        setRow(pixels, inner, around, records + 1);
        close(records[1], 0x38);
        close(records[inner], 0x83);
        records[0] = records[width - 1] = frame;
        histogram.add(pixels, inner);
    }
    for (uint32_t x = 1; x <= inner; ++x) {
        close(row(1)[x], 0xE0);
        close(row(height - 2)[x], 0x0E);
    }

    uint32_t place = 0;
    for (int grey = 0; grey < 256; ++grey) {
        side.boundary[place] = 0;
        side.tops[grey] = place;
        place += 1 + histogram[grey];
    }
    return 0;
}

} // namespace nmb::features
