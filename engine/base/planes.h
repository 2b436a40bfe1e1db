// Strides and addresses of the planes in a client's image.
#pragma once

#include "taru/types.h"

#include <cstddef>

namespace TARU {

// Copies the common stride to planeStride for each plane of the format, unless the client has set
// planeStride.
void completePlanes(_ImageDimension& dimension, ColorFormat format);

// The first plane's stride in bytes. Where the client gave none, rows are packed.
inline uint32_t rowStride(const _Image& image)
{
    const _ImageDimension& d = image.dimension;
    return d.planeStride[0] ? d.planeStride[0] : d.stride ? d.stride : d.width * image.channels;
}

// True when the image has pixels and its stride is at least as long as a row.
inline bool isWhole(const _Image& image)
{
    return image.data && rowStride(image) >= uint64_t(image.dimension.width) * image.channels;
}

// The interleaved chroma, which follows the luma rows. Call completePlanes before; without a stride, luma
// rows are packed.
inline uint8_t* chromaPlane(const _Image& image)
{
    const _ImageDimension& d = image.dimension;
    const std::size_t stride = d.planeStride[0] ? d.planeStride[0] : d.width;
    return image.data + stride * d.height + d.planeOffset[0];
}

} // namespace TARU
