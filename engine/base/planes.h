// Where the planes of a client's image lie.
#pragma once

#include "taru/types.h"

#include <cstddef>

namespace TARU {

// Gives each plane of the format the common stride, unless the client set the planes' strides itself.
void completePlanes(_ImageDimension& dimension, ColorFormat format);

// Bytes from one row of the first plane to the next. Clients may leave it to the library.
inline uint32_t rowStride(const _Image& image)
{
    const _ImageDimension& d = image.dimension;
    return d.planeStride[0] ? d.planeStride[0] : d.stride ? d.stride : d.width * image.channels;
}

// Whether there are pixels, in rows that don't overlap.
inline bool isWhole(const _Image& image)
{
    return image.data && rowStride(image) >= uint64_t(image.dimension.width) * image.channels;
}

// The second plane of a completed two-plane image, whose rows are packed when it has no stride.
inline uint8_t* chromaPlane(const _Image& image)
{
    const _ImageDimension& d = image.dimension;
    const std::size_t stride = d.planeStride[0] ? d.planeStride[0] : d.width;
    return image.data + stride * d.height + d.planeOffset[0];
}

} // namespace TARU
