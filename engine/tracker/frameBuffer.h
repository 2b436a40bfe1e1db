// The last frames at the tracker's working size, with the smaller images that are made of them.
#pragma once

#include "engine/base/block.h"
#include "engine/base/dsp.h"
#include "engine/tracker/reduce.h"
#include "nimbro/core.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

constexpr uint32_t myrPyramidLevels = 4;

// Where everything lies in a frame's memory, in bytes from its start, for the DSP to read. Level 0 is plane
// 0.
struct myrImageLayout {
    uint32_t width, height, stride, planes;
    uint32_t workingPlane;
    uint32_t data;
    uint32_t plane[myrImage::maxPlanes];
    uint32_t level[9];
    struct {
        uint32_t data;
        uint32_t plane[8];
    } scale[ImagePyramidGaussian::count];
};
static_assert(sizeof(myrImageLayout) == 99 * 4);

// Returns the bytes that a frame takes.
uint32_t myrImageComputeLayout(myrImageLayout& layout, const myrImage& image,
                               const ImagePyramidGaussian& scales);

// A place for one frame. The smaller images are made when they are first asked for.
class myrFrameBuffer {
public:
    myrFrameBuffer(const myrImageLayout& layout, uint32_t size, TARU::_MemOption memory);

    const myrImage& image() const { return frame; }
    const nmbPyramidLevel_v2* pyramid();
    const ImagePyramidGaussian& scaleSpace();
    // Without their pixels.
    const ImagePyramidGaussian& scaleSizes() const { return scales; }
    void* memory() const { return block.get(); }

    // The pixels have changed.
    void invalidate() { pyramidBuilt = scalesBuilt = false; }

    // Neither the tracking nor the learning may still need a frame whose place is taken.
    std::atomic<uint32_t> trackingHolds{0};
    std::atomic<uint32_t> learningHolds{0};

private:
    TARU::Block<uint8_t> block;
    myrImage frame;
    nmbPyramidLevel_v2 levels[myrPyramidLevels];
    ImagePyramidGaussian scales;
    std::mutex mutex; // guards the making
    bool pyramidBuilt = false;
    bool scalesBuilt = false;
};

// Keeps a frame, or none.
template <std::atomic<uint32_t> myrFrameBuffer::*Holds>
class myrFrameHold {
public:
    myrFrameHold(myrFrameBuffer* frame = nullptr) : frame(frame)
    {
        if (frame)
            ++(frame->*Holds);
    }
    myrFrameHold(myrFrameHold&& other) noexcept : frame(std::exchange(other.frame, nullptr)) {}
    myrFrameHold& operator=(myrFrameHold other) noexcept
    {
        std::swap(frame, other.frame);
        return *this;
    }
    ~myrFrameHold()
    {
        if (frame)
            --(frame->*Holds);
    }

    myrFrameBuffer* get() const { return frame; }
    myrFrameBuffer* operator->() const { return frame; }
    explicit operator bool() const { return frame; }

private:
    myrFrameBuffer* frame;
};
using myrTrackingHold = myrFrameHold<&myrFrameBuffer::trackingHolds>;
using myrLearningHold = myrFrameHold<&myrFrameBuffer::learningHolds>;

// The frames of one tracker. Throws when there is no memory.
class myrFrameBufferSet {
public:
    // Ten frames that wait to be learned from, those that five objects were last seen in, and the new one.
    static constexpr uint32_t slots = 16;
    static constexpr uint32_t maxLearning = 10;

    myrFrameBufferSet(const myrFrameFormat& format, TARU::_MemOption memory);

    // Takes a frame; nothing when all places are held. The client may give one frame at a time.
    myrTrackingHold newFrame(const uint8_t* luma, const uint8_t* chroma);
    // How many frames wait to be learned from.
    uint32_t countLearning() const;

    // The working box in the client's frame, or an empty one when it begins at or beyond the last pixel.
    myrRect scaleBoxToFrame(const myrRect& working) const;

    const myrFrameFormat format;
    const zunSize2D workingSize;
    const ImagePyramidGaussian scaleSizes;
    myrImageLayout layout;

private:
    std::unique_ptr<myrFrameBuffer> frames[slots];
    myrScratch scratch;
};
