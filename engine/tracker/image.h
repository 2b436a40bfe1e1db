// The tracker's images, and the smaller ones in which it looks for larger objects.
#pragma once

#include "engine/tracker/geometry.h"

#include <array>

// Planes of 8-bit pixels that belong to somebody else.
struct myrImage {
    static constexpr uint32_t maxPlanes = 3;

    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t stride = 0;
    uint32_t planes = 0;
    uint8_t* plane[maxPlanes] = {};

    zunSize2D size() const { return {width, height}; }
};

// A box of the frame in one of its scales.
struct myrScaledBox {
    uint32_t scale;
    myrRect box;
};

// Nine scales of a frame: three in each of three octaves, from the frame's own size to about a sixth of it.
struct ImagePyramidGaussian {
    static constexpr uint32_t octaves = 3;
    static constexpr uint32_t perOctave = 3;
    static constexpr uint32_t count = octaves * perOctave;

    struct Scale {
        myrImage image;
        float sx, sy; // the frame's size / the image's
    };
    std::array<Scale, count> scales;

    const Scale& operator[](uint32_t i) const { return scales[i]; }
};

// The sizes alone; the planes are null.
ImagePyramidGaussian myrScaleSpaceInit(zunSize2D frame, uint32_t planes);
// Makes the pixels of all scales from the frame.
void myrScaleSpaceBuild(const ImagePyramidGaussian& scales, const myrImage& frame);
// The finest scale within less than 1 of the factor, or the one that comes nearest to that.
uint32_t myrScaleSpaceClosest(const ImagePyramidGaussian& scales, float factor);
// The box in the scale where it is about as wide as the model.
myrScaledBox myrScaleSpaceMap(const ImagePyramidGaussian& scales, const myrRect& box, uint32_t modelWidth);
