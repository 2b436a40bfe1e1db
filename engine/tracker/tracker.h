// Follows up to five objects through the frames of one client. Boxes are in pixels of the frame. One thread
// at a time.
#pragma once

#include "engine/tracker/colourRegion.h"
#include "engine/tracker/pointSelection.h"
#include "engine/tracker/projection.h"
#include "engine/tracker/singleObject.h"
#include "taru/objectTracker.h"

enum class myrDspMode : uint32_t { never, ifPossible, always };

// The DSP reads the record as it lies here.
struct MYRTrackerConfig {
    uint32_t colour;
    uint32_t precision;
    uint8_t saliency;
    myrDspMode dsp;
};

// A client's pixels.
struct myrFramePlanes {
    const uint8_t* luma;
    const uint8_t* chroma; // isn't read without colour
};

class MYRTracker {
public:
    static constexpr uint32_t maxObjects = 5;

    enum class Fit { accepted, tooSmall, tooBig };
    enum class Selection { registered, goesOn, failed };
    enum class Saliency { drawn, noColour, nothingToDraw };

    // Throws when there is no memory, or no DSP and nothing else allowed.
    MYRTracker(const myrFrameFormat& format, const MYRTrackerConfig& config);
    ~MYRTracker();

    // Safe beside everything else.
    Fit checkROI(const TARU::_Rect& roi) const;

    // Returns the object's id, or 0. Doesn't mind what checkROI calls too big: what lies at a point may be.
    uint32_t registerObject(const myrFramePlanes& frame, const TARU::_Rect& roi, bool keepColours);
    Selection registerObjectByPoint(const myrFramePlanes& frame, int32_t x, int32_t y, uint32_t mode,
                                    bool keepColours, uint32_t& id);
    // An object that is lost or unknown gets zeros.
    void trackObjects(const myrFramePlanes& frame, const uint32_t* ids, uint32_t count,
                      TARU::ObjectTrackerResult* results);
    void unregisterObject(uint32_t id);
    // One byte for each pixel of the frame, with the luma's stride. The objects are known.
    Saliency getSaliencyMap(const uint32_t* ids, uint32_t count, uint8_t* map);

    uint32_t objectCount() const { return uint32_t(objects.size()); }
    // Returns when all frames are learned from that were worth it.
    void waitForLearning();

private:
    struct Object {
        uint32_t id;
        bool onDsp;
        std::unique_ptr<MYRSingleObjectTracker> tracker;
        std::unique_ptr<myrProjectionTracker> projection;
        std::unique_ptr<myrColorRegionModel> colours;
    };

    void openDsp(const MYRTrackerConfig& config);
    void closeDsp();
    myrTrackingHold newFrame(const myrFramePlanes& planes);
    Fit checkBox(const myrRect& box) const;
    myrRect clip(const TARU::_Rect& roi) const;
    Object makeObject(myrFrameBuffer* frame, const myrRect& box);
    void updateColours(Object& object, myrFrameBuffer& frame, const myrRect& box);
    Object* find(uint32_t id);

    const myrFrameFormat format;
    const myrDspMode dspMode;
    const bool saliency;
    std::unique_ptr<myrFrameBufferSet> frames;
    myrDspSession dsp;
    void* motion = nullptr; // of the companions' motion library, which wants to be open in every mode
    void* motionData = nullptr;
    myrPointSelection selection;
    const uint32_t colourScale; // in which the objects' colours are looked at
    std::vector<Object> objects;
};
