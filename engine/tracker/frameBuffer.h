// The last frames, reduced to the tracker's working size, with the image pyramids that are built from them.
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

// Offsets of all images in the memory of a frame, in bytes. The DSP reads the record, so its layout is fixed.
// level[0] is 0, where plane 0 lies.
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

// Returns the size of a frame's memory in bytes.
uint32_t myrImageComputeLayout(myrImageLayout& layout, const myrImage& image,
                               const ImagePyramidGaussian& scales);

// Memory for one frame. Its pyramids are built by the first call that asks for them.
class myrFrameBuffer {
public:
    myrFrameBuffer(const myrImageLayout& layout, uint32_t size, TARU::_MemOption memory);

    const myrImage& image() const { return frame_; }
    const nmbPyramidLevel_v2* pyramid();
    const ImagePyramidGaussian& scaleSpace();
    // Returns the images of all scales, but only their sizes are valid: the pixels may not be computed yet.
    const ImagePyramidGaussian& scaleSizes() const { return scales_; }
    void* memory() const { return block_.get(); }

    // Call it when the frame's pixels have changed.
    void invalidate() { pyramidBuilt_ = scalesBuilt_ = false; }

    // How many myrTrackingHolds and myrLearningHolds refer to this frame. A new frame takes the buffer only
    // when both are 0.
    std::atomic<uint32_t> trackingHolds{0};
    std::atomic<uint32_t> learningHolds{0};

private:
    TARU::Block<uint8_t> block_;
    myrImage frame_;
    nmbPyramidLevel_v2 levels_[myrPyramidLevels];
    ImagePyramidGaussian scales_;
    std::mutex mutex_; // guards the building of levels and scales
    bool pyramidBuilt_ = false;
    bool scalesBuilt_ = false;
};

// While a hold exists, its frame's buffer isn't reused. Holds is the member of the buffer that counts the
// holds of this kind. An empty hold has no frame.
template <std::atomic<uint32_t> myrFrameBuffer::*Holds>
class myrFrameHold {
public:
    myrFrameHold(myrFrameBuffer* frame = nullptr) : frame_(frame)
    {
        if (frame)
            ++(frame->*Holds);
    }
    myrFrameHold(myrFrameHold&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) {}
    myrFrameHold& operator=(myrFrameHold other) noexcept
    {
        std::swap(frame_, other.frame_);
        return *this;
    }
    ~myrFrameHold()
    {
        if (frame_)
            --(frame_->*Holds);
    }

    myrFrameBuffer* get() const { return frame_; }
    myrFrameBuffer* operator->() const { return frame_; }
    explicit operator bool() const { return frame_; }

private:
    myrFrameBuffer* frame_;
};
using myrTrackingHold = myrFrameHold<&myrFrameBuffer::trackingHolds>;
using myrLearningHold = myrFrameHold<&myrFrameBuffer::learningHolds>;

// The frames of one tracker. Throws when there is no memory.
class myrFrameBufferSet {
public:
    // 10 frames queued for learning, the previous frame of each of 5 objects, and the new one.
    static constexpr uint32_t slots = 16;
    static constexpr uint32_t maxLearning = 10;

    myrFrameBufferSet(const myrFrameFormat& format, TARU::_MemOption memory);

    // Reduces a client's frame into a free buffer. Returns an empty hold when all buffers are in use. One
    // thread at a time.
    myrTrackingHold newFrame(const uint8_t* luma, const uint8_t* chroma);
    // The number of frames held for learning.
    uint32_t countLearning() const;

    // Scales a box from the working size to the client's frame. Returns an empty box when it starts at or
    // beyond the frame's last column or row.
    myrRect scaleBoxToFrame(const myrRect& working) const;

    const myrFrameFormat format;
    const zunSize2D workingSize;
    const ImagePyramidGaussian scaleSizes;
    myrImageLayout layout;

private:
    std::unique_ptr<myrFrameBuffer> frames_[slots];
    myrScratch scratch_;
};
