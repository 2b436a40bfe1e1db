#include "core/convert.h"
#include "features/mserMask.h"

using namespace nmb::features;

namespace {

template <class Record>
class Flood {
public:
    Flood(const nmbMserHandle& handle, MserSide& side, bool minus)
        : handle_(handle), side_(side), mask_(static_cast<Record*>(side.mask)), around_(handle.nStride),
          flip_(minus ? 255 : 0)
    {
    }

    bool run(); // false when there is no room for a region

private:
    static constexpr int directions = Record::directions;

    // How early a pixel is flooded. Bright regions are dark ones of the inverted image.
    int32_t levelOf(uint32_t pixel) const { return mask_[pixel].nGrey ^ flip_; }

    void push(uint32_t pixel) { side_.boundary[++side_.tops[mask_[pixel].nGrey]] = pixel; }
    // 0 when none waits.
    uint32_t pop(int32_t level)
    {
        uint32_t& top = side_.tops[level ^ flip_];
        const uint32_t pixel = side_.boundary[top];
        top -= pixel != 0;
        return pixel;
    }

    // Closes the ways that lead to a pixel.
    void discover(uint32_t pixel)
    {
        for (int i = 0; i < directions; ++i)
            mask_[pixel + around_.way[i]].nDirFlags |= 1 << (directions + (i + directions / 2) % directions);
    }

    void begin(uint32_t pixel) { *++top_ = {.nGreyLevel = levelOf(pixel), .nNodeId = side_.nodeCounter++}; }

    uint32_t lookAround(uint32_t pixel);
    void finish(uint32_t pixel);
    void remember(MserComponent& component, const MserComponent& state)
    {
        side_.history[numHistory_] = {state.nGreyLevel, state.nSize, state.history};
        component.history = numHistory_++;
    }
    void merge();
    bool test();

    const nmbMserHandle& handle_;
    MserSide& side_;
    Record* const mask_;
    const Around<directions> around_;
    const int32_t flip_;
    MserComponent* top_ = nullptr;
    uint32_t numFinished_ = 0, numHistory_ = 0;
};

// Goes down to the lowest pixel that can be reached, leaves all that it passes on the stacks, and returns it.
template <class Record>
uint32_t Flood<Record>::lookAround(uint32_t pixel)
{
    constexpr uint32_t all = (1 << directions) - 1;
    uint32_t flags = mask_[pixel].nDirFlags;
    for (uint32_t open = ~(flags >> directions) & all; open;) {
        const int direction = __builtin_ctz(open);
        const uint32_t neighbour = pixel + uint32_t(around_.way[direction]);
        discover(neighbour);
        if (flags >> direction & 1) {
            push(pixel);
            pixel = neighbour;
            begin(pixel);
            flags = mask_[pixel].nDirFlags;
            open = ~(flags >> directions) & all;
        } else {
            push(neighbour);
            open &= open - 1;
        }
    }
    return pixel;
}

template <class Record>
void Flood<Record>::finish(uint32_t pixel)
{
    const uint32_t node = numFinished_++;
    side_.pixels[node] = {pixel, none};
    if (top_->nSize++)
        side_.pixels[top_->tail].next = node;
    else
        top_->head = node;
    top_->tail = node;
}

// Joins the uppermost component with the one below it. The pixels of the larger one come first, so that
// regions found in either one stay together.
template <class Record>
void Flood<Record>::merge()
{
    const MserComponent& upper = *top_--;
    MserComponent& lower = *top_;
    if (lower.nSize <= upper.nSize) {
        lower.fVariation = upper.fVariation;
        lower.varIncreasing = upper.varIncreasing;
        if (lower.nSize)
            side_.pixels[upper.tail].next = lower.head;
        else
            lower.tail = upper.tail;
        lower.head = upper.head;
        remember(lower, upper);
    } else {
        side_.pixels[lower.tail].next = upper.head;
        lower.tail = upper.tail;
        remember(lower, lower);
    }
    lower.nLastRegionSize = std::max(lower.nLastRegionSize, upper.nLastRegionSize);
    lower.nSize += upper.nSize;
}

// Before a component leaves its level: was it stable at the one before? False when there is no room for the
// region.
template <class Record>
bool Flood<Record>::test()
{
    MserComponent& component = *top_;
    if (component.history == none)
        return true;
    const MserHistory* const all = side_.history;
    const MserHistory& last = all[component.history];
    if (last.nSize <= handle_.nMinSize || last.nSize >= handle_.nMaxSize)
        return true;

    const int32_t earlier = component.nGreyLevel - int32_t(handle_.nDelta);
    const MserHistory* reference = &last;
    if (last.nGreyLevel <= earlier && last.previous != none)
        reference = &all[last.previous];
    while (reference->nGreyLevel > earlier && reference->previous != none)
        reference = &all[reference->previous];

    const auto ratio = [](uint32_t part, uint32_t whole) {
        return static_cast<float>(part) / static_cast<float>(whole);
    };
    const float variation = ratio(component.nSize - reference->nSize, reference->nSize);
    const bool increasing = component.fVariation < variation || last.nGreyLevel + 1 < component.nGreyLevel;
    const bool stable = increasing && !component.varIncreasing && component.fVariation < handle_.nMaxVar &&
                        ratio(last.nSize - component.nLastRegionSize, last.nSize) > handle_.nMinDiv;
    component.fVariation = variation;
    component.varIncreasing = increasing;
    if (!stable)
        return true;

    component.nLastRegionSize = last.nSize;
    if (side_.numRegions == handle_.nMaxContours)
        return false;
    if (side_.details)
        side_.details[side_.numRegions] = {toInteger<uint32_t>(double(variation) * 10000.0),
                                           component.nNodeId, side_.nodeCounter};
    side_.regions[side_.numRegions++] = {last.nSize, component.head};
    return true;
}

template <class Record>
bool Flood<Record>::run()
{
    uint32_t pixel = handle_.nStride + 1;
    side_.numRegions = side_.nodeCounter = 0;
    top_ = side_.components;
    *top_ = {.nGreyLevel = 256, .nNodeId = 0};
    discover(pixel);
    begin(pixel);
    for (;;) {
        pixel = lookAround(pixel);
        finish(pixel);
        if (numFinished_ == handle_.nNumPixels)
            return true;
        int32_t level = top_->nGreyLevel;
        while (!(pixel = pop(level)))
            if (++level == 256)
                return true;
        if (level == top_->nGreyLevel)
            continue;
        if (level >= top_[-1].nGreyLevel) {
            merge();
        } else {
            if (!test())
                return false;
            remember(*top_, *top_);
            top_->nGreyLevel = level;
        }
    }
}

template <class Record>
bool flood(const nmbMserHandle& handle, MserSide& side, bool minus)
{
    return Flood<Record>(handle, side, minus).run();
}

} // namespace

bool nmb::features::extractRegions(nmbMserHandle& handle, bool minus)
{
    MserSide& side = minus ? handle.minus : handle.plus;
    bool isComplete;
    if (handle.isNN8) {
        current(minus ? MSER_NN8_PreProcessMinus_ : MSER_NN8_PreProcessPlus_)(&handle);
        isComplete = flood<MserMaskRecordNN8>(handle, side, minus);
    } else {
        current(minus ? MSER_PreProcessMinus_ : MSER_PreProcessPlus_)(&handle);
        isComplete = flood<MserMaskRecord>(handle, side, minus);
    }
    if (!isComplete) {
        logPrint(logError, libraryTag,
                 "ERROR: maxContours = %i,  detected more MSER regions beyond this capacity. Please consider "
                 "increasing maxContours.\n",
                 int(handle.nMaxContours));
        logPrint(logError, libraryTag, "ERROR: failed to extract MSER%c.\n", minus ? '-' : '+');
    }
    return isComplete;
}
