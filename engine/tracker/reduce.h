// A client's frame at the tracker's working size.
#pragma once

#include "engine/tracker/image.h"
#include "engine/tracker/scratch.h"

// What the frames of one client have in common.
struct myrFrameFormat {
    uint32_t width;
    uint32_t height;
    uint32_t lumaStride;
    uint32_t chromaStride; // of interleaved Cb and Cr at half the size
    bool colour;

    // Full pixels for a working one, each way.
    uint32_t factor() const;
    // Multiples of 8: the pixels beyond the frame's own are never written.
    zunSize2D workingSize() const;
};

enum class myrReduction {
    smooth, // for tracking
    plain   // for comparing colours
};

// Bytes for the temporary images.
nmb::Size myrReduceScratch(const myrFrameFormat& format);
// Writes the planes that the working image has.
void myrReduce(const myrFrameFormat& format, const uint8_t* luma, const uint8_t* chroma,
               const myrImage& working, myrReduction reduction, myrScratch& scratch);
