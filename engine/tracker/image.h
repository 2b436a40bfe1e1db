// Planar images, and the scale space in which the detector finds objects of different sizes with one window
// size.
#pragma once

#include "engine/tracker/geometry.h"

#include <array>

// 8-bit planes of equal size and stride. Doesn't own the pixels.
struct myrImage {
    static constexpr uint32_t maxPlanes = 3;

    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t stride = 0;
    uint32_t planes = 0;
    uint8_t* plane[maxPlanes] = {};

    zunSize2D size() const { return {width, height}; }
};

// A box in a scaled copy of the frame: the one with the index "scale" in ImagePyramidGaussian.
struct myrScaledBox {
    uint32_t scale;
    myrRect box;
};

// Nine images of a frame in decreasing size: three octaves with three scales each, from full size to about a
// sixth.
struct ImagePyramidGaussian {
    static constexpr uint32_t octaves = 3;
    static constexpr uint32_t perOctave = 3;
    static constexpr uint32_t count = octaves * perOctave;

    struct Scale {
        myrImage image;
        float sx, sy; // the frame's width and height divided by the image's
    };
    std::array<Scale, count> scales;

    const Scale& operator[](uint32_t i) const { return scales[i]; }
};

// Calculates the sizes; the planes stay null.
ImagePyramidGaussian myrScaleSpaceInit(zunSize2D frame, uint32_t planes);
// Fills the images of all scales from the frame.
void myrScaleSpaceBuild(const ImagePyramidGaussian& scales, const myrImage& frame);
// The scale whose sx and sy are closest to the factor. Differences are truncated to whole numbers, so the
// finest scale that is less than 1 away wins.
uint32_t myrScaleSpaceClosest(const ImagePyramidGaussian& scales, float factor);
// Maps a box of the frame into the scale where it is about modelWidth wide.
myrScaledBox myrScaleSpaceMap(const ImagePyramidGaussian& scales, const myrRect& box, uint32_t modelWidth);
