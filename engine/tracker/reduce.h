// Reduces a client's frame to the size at which the tracker works.
#pragma once

#include "engine/tracker/image.h"
#include "engine/tracker/scratch.h"

// Size and layout of a client's frames.
struct myrFrameFormat {
    uint32_t width;
    uint32_t height;
    uint32_t lumaStride;
    uint32_t chromaStride; // of the interleaved Cb and Cr, at half the width and height
    bool colour;

    // The number of frame pixels, along each side, that become one pixel of the working size.
    uint32_t factor() const;
    // Rounded up to multiples of 8. Pixels beyond the reduced frame are never written.
    zunSize2D workingSize() const;
    // An image of the working size without gaps between its rows; the planes are null.
    myrImage workingImage() const;
};

enum class myrReduction {
    smooth, // for tracking
    plain   // for comparing colours
};

// The memory that myrReduce needs for its temporary images, in bytes.
nmb::Size myrReduceScratch(const myrFrameFormat& format);
// Scales a frame down to the image in which the tracker works. Plane 0 is made from luma; planes 1 and 2, if
// the image has them, from chroma.
void myrReduce(const myrFrameFormat& format, const uint8_t* luma, const uint8_t* chroma,
               const myrImage& working, myrReduction reduction, myrScratch& scratch);
