// Follows up to five objects through a client's frames. Boxes are in pixels of the client's frame. Not
// thread-safe, unless a comment says otherwise.
#pragma once

#include "engine/tracker/colourRegion.h"
#include "engine/tracker/pointSelection.h"
#include "engine/tracker/projection.h"
#include "engine/tracker/singleObject.h"
#include "taru/objectTracker.h"

enum class myrDspMode : uint32_t { never, ifPossible, always };

// The DSP reads the record, so its layout is fixed.
struct MYRTrackerConfig {
    uint32_t colour;
    uint32_t precision;
    uint8_t saliency;
    myrDspMode dsp;
};

// The planes of a client's frame.
struct myrFramePlanes {
    const uint8_t* luma;
    const uint8_t* chroma; // never read when the frames have no colour
};

class MYRTracker {
public:
    static constexpr uint32_t maxObjects = 5;

    enum class Fit { accepted, tooSmall, tooBig };
    enum class Selection { registered, goesOn, failed };
    enum class Saliency { drawn, noColour, nothingToDraw };

    // Throws when there is no memory, and in myrDspMode::always when there is no DSP.
    MYRTracker(const myrFrameFormat& format, const MYRTrackerConfig& config);
    ~MYRTracker();

    // Tests the size and place of a box for registerObject. Any thread may call it at any time.
    Fit checkROI(const TARU::_Rect& roi) const;

    // Returns the object's id, or 0 on failure. Accepts boxes that checkROI calls too big, because objects
    // selected by point may be that large.
    uint32_t registerObject(const myrFramePlanes& frame, const TARU::_Rect& roi, bool keepColours);
    Selection registerObjectByPoint(const myrFramePlanes& frame, int32_t x, int32_t y, uint32_t mode,
                                    bool keepColours, uint32_t& id);
    // results[i] belongs to ids[i]. It is all 0 when the object is lost or unknown.
    void trackObjects(const myrFramePlanes& frame, const uint32_t* ids, uint32_t count,
                      TARU::ObjectTrackerResult* results);
    void unregisterObject(uint32_t id);
    // Writes how probable it is for each pixel of the frame that one of the objects covers it, from 0 to 255,
    // in rows with the luma's stride. All ids must be registered.
    Saliency getSaliencyMap(const uint32_t* ids, uint32_t count, uint8_t* map);

    uint32_t objectCount() const { return uint32_t(objects_.size()); }
    // Waits until all queued frames are learned from.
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

    const myrFrameFormat format_;
    const myrDspMode dspMode_;
    const bool saliency_;
    std::unique_ptr<myrFrameBufferSet> frames_;
    myrDspSession dsp_;
    void* motion_ = nullptr; // handles of the companions' motion library, which is opened in every mode
    void* motionData_ = nullptr;
    myrPointSelection selection_;
    const uint32_t colourScale_; // the scale whose image the colour models use
    std::vector<Object> objects_;
};
