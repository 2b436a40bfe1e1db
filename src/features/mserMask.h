// Prepares the mask and the pixel stacks for the flood of one polarity.
#pragma once

#include "core/histogram.h"
#include "features/mser.h"

#include <algorithm>

namespace nmb::features {

// Offsets to the four or eight neighbours, clockwise from the right one. A direction is an index in them.
template <int directions>
struct NeighbourOffsets {
    ptrdiff_t offset[directions];

    explicit NeighbourOffsets(ptrdiff_t stride)
    {
        const ptrdiff_t all[] = {1, stride + 1, stride, stride - 1, -1, -stride - 1, -stride, 1 - stride};
        for (int i = 0; i < directions; ++i)
            offset[i] = all[i * 8 / directions];
    }
};

// Marks directions of a pixel as closed: the flood won't go there. "ofEight" has a bit for each of eight
// directions; a record with four directions uses every second bit.
template <class Record>
void close(Record& record, uint32_t ofEight)
{
    constexpr int directions = Record::directions;
    uint32_t bits = 0;
    for (int i = 0; i < directions; ++i)
        bits |= (ofEight >> (i * 8 / directions) & 1) << i;
    record.nDirFlags = uint32_t(record.nDirFlags & ~bits) | bits << directions;
}

// Writes the mask, and lays out the empty pixel stacks. For each row but the first and the last it calls
// setRow(pixels, n, offsets, records): "pixels" are the row's n inner pixels, "offsets" lead from a pixel to
// its neighbours, and the mask's n records are to be written. The image's outermost pixels are closed to the
// flood.
template <class Record, bool minus, class SetRow>
uint32_t setMask(nmbMserHandle* handle, SetRow setRow)
{
    MserFlood& flood = minus ? handle->minus : handle->plus;
    const uint32_t width = handle->nWidth, height = handle->nHeight, inner = width - 2;
    const Record frame = {uint8_t(minus ? 0 : 255), decltype(Record::nDirFlags)(~0)};
    const NeighbourOffsets<Record::directions> offsets(handle->srcStride);
    Record* const mask = static_cast<Record*>(flood.mask);
    const auto row = [=](size_t y) { return mask + y * handle->nStride; };

    Histogram histogram;
    std::fill_n(row(0), width, frame);
    std::fill_n(row(height - 1), width, frame);
    for (uint32_t y = 1; y < height - 1; ++y) {
        Record* const records = row(y);
        const uint8_t* const pixels = handle->src + size_t(y) * handle->srcStride + 1;
        setRow(pixels, inner, offsets, records + 1);
        close(records[1], 0x38);     // the three directions to the left
        close(records[inner], 0x83); // to the right
        records[0] = records[width - 1] = frame;
        histogram.add(pixels, inner);
    }
    for (uint32_t x = 1; x <= inner; ++x) {
        close(row(1)[x], 0xE0);          // upwards
        close(row(height - 2)[x], 0x0E); // downwards
    }

    uint32_t bottom = 0;
    for (int grey = 0; grey < 256; ++grey) {
        flood.boundary[bottom] = 0;
        flood.tops[grey] = bottom;
        bottom += 1 + histogram[grey];
    }
    return 0;
}

} // namespace nmb::features
