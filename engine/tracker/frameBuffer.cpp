/*
 * Divides one block of memory per frame into planes, pyramid levels and scales, and reuses a fixed
 * set of such frames. The set computes a single layout, from which each buffer derives its
 * pointers. newFrame() fills a buffer that nobody holds and marks its pyramids as outdated;
 * pyramid() and scaleSpace() then build them on demand, under the buffer's mutex.
 */
#include "engine/tracker/frameBuffer.h"

#include "core/convert.h"
#include "nimbro.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace {

// Lays areas out one after another, each at a multiple of 16 bytes.
struct Areas {
    uint32_t place(uint32_t size)
    {
        // Adding 15 and clearing the low four bits rounds the end up: from 0, an area of 100 bytes
        // gets offset 0 and moves the end to 112. The sum may not fit, so it is checked before its
        // value is used.
        const nmb::Size next = end + nmb::Size(size) + 15;
        if (!next.fits())
            throw std::bad_alloc();
        return std::exchange(end, nmb::Size(next.value() & ~15u)).value();
    }

    nmb::Size end{0};
};

uint32_t planeSize(uint32_t height, uint32_t stride)
{
    const nmb::Size size = nmb::Size(height) * nmb::Size(stride);
    if (!size.fits())
        throw std::bad_alloc();
    return size.value();
}

} // namespace

uint32_t myrImageComputeLayout(myrImageLayout& layout, const myrImage& image,
                               const ImagePyramidGaussian& scales)
{
    layout = {.width = image.width, .height = image.height, .stride = image.stride, .planes = image.planes};
    Areas areas;
    for (uint32_t k = 0; k < image.planes; ++k)
        layout.plane[k] = areas.place(planeSize(image.height, image.stride));
    // Level 0 gets no area: it keeps the offset 0 from the initialiser and so shares plane 0,
    // which must therefore be placed first. These products are smaller than the one planeSize()
    // has checked.
    for (uint32_t k = 1; k < myrPyramidLevels; ++k)
        layout.level[k] = areas.place((image.height >> k) * (image.stride >> k));
    for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i) {
        const myrImage& scale = scales[i].image;
        for (uint32_t k = 0; k < image.planes; ++k)
            layout.scale[i].plane[k] = areas.place(scale.height * scale.stride);
        layout.scale[i].data = layout.scale[i].plane[0];
    }
    // The DSP expects buffers of this size. Tiny frames need more, because rows and images are padded.
    const nmb::Size usual = nmb::Size(planeSize(image.height, image.stride)) * (image.planes == 1 ? 5 : 12);
    if (!usual.fits())
        throw std::bad_alloc();
    // For one plane of 240 rows with a stride of 320, the usual size is 5 * 76800 = 384000 bytes.
    return std::max(usual.value(), areas.end.value());
}

// scales_ is initialised from frame_, so frame_ must stay declared before it.
myrFrameBuffer::myrFrameBuffer(const myrImageLayout& layout, uint32_t size, TARU::_MemOption memory)
    : block_(TARU::allocateBlock<uint8_t>(size, memory)), frame_{.width = layout.width,
                                                                 .height = layout.height,
                                                                 .stride = layout.stride,
                                                                 .planes = layout.planes},
      scales_(myrScaleSpaceInit(frame_.size(), layout.planes))
{
    if (!block_)
        throw std::bad_alloc();
    uint8_t* const data = block_.get();
    memset(data, 0, size);
    for (uint32_t k = 0; k < layout.planes; ++k) {
        frame_.plane[k] = data + layout.plane[k];
        for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i)
            scales_.scales[i].image.plane[k] = data + layout.scale[i].plane[k];
    }
    for (uint32_t k = 0; k < myrPyramidLevels; ++k)
        levels_[k] = {data + layout.level[k], frame_.width >> k, frame_.height >> k, frame_.stride >> k};
}

const nmbPyramidLevel_v2* myrFrameBuffer::pyramid()
{
    // A second caller waits here until the levels are complete. invalidate() doesn't take this
    // lock, so call it only while no other thread uses the frame.
    std::lock_guard lock(mutex_);
    if (!pyramidBuilt_)
        nmbPyramidCreateu8_v2(frame_.plane[0], frame_.width, frame_.height, frame_.stride, myrPyramidLevels,
                              levels_);
    pyramidBuilt_ = true;
    return levels_;
}

const ImagePyramidGaussian& myrFrameBuffer::scaleSpace()
{
    std::lock_guard lock(mutex_);
    if (!scalesBuilt_)
        myrScaleSpaceBuild(scales_, frame_);
    scalesBuilt_ = true;
    return scales_;
}

myrFrameBufferSet::myrFrameBufferSet(const myrFrameFormat& format, TARU::_MemOption memory)
    : format(format), workingSize(format.workingSize()),
      scaleSizes(myrScaleSpaceInit(workingSize, format.colour ? 3 : 1)), scratch_(myrReduceScratch(format))
{
    const uint32_t size = myrImageComputeLayout(layout, format.workingImage(), scaleSizes);
    for (auto& frame : frames_)
        frame = std::make_unique<myrFrameBuffer>(layout, size, memory);
}

myrTrackingHold myrFrameBufferSet::newFrame(const uint8_t* luma, const uint8_t* chroma)
{
    const auto free = std::find_if(std::begin(frames_), std::end(frames_), [](const auto& frame) {
        return !frame->trackingHolds && !frame->learningHolds;
    });
    if (free == std::end(frames_))
        return {};
    // The search and the hold are separate steps, so two calls at once could choose the same
    // buffer.
    myrTrackingHold frame(free->get());
    myrReduce(format, luma, chroma, frame->image(), myrReduction::smooth, scratch_);
    frame->invalidate();
    return frame;
}

uint32_t myrFrameBufferSet::countLearning() const
{
    // A frame with several learning holds counts once.
    return uint32_t(std::count_if(std::begin(frames_), std::end(frames_),
                                  [](const auto& frame) { return frame->learningHolds != 0; }));
}

myrRect myrFrameBufferSet::scaleBoxToFrame(const myrRect& working) const
{
    const uint32_t factor = format.factor();
    const myrRect box{working.x * factor, working.y * factor, working.w * factor, working.h * factor};
    // This also keeps the subtractions below from wrapping and leaves at least one pixel. With
    // factor 2 and a frame width of 640, x = 300 and w = 30 become 600 and 60, and the width is
    // then cut to 639 - 600 = 39.
    if (working.empty() || box.x + 1 >= format.width || box.y + 1 >= format.height)
        return {};
    return {box.x, box.y, std::min(box.w, format.width - 1 - box.x),
            std::min(box.h, format.height - 1 - box.y)};
}
