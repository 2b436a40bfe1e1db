#include "arithmetic/offers.h"
#include "matching/functions.h"
#include "nimbro/matching.h"

#include <algorithm>
#include <array>
#include <cstring>

using namespace nmb::matching;

namespace {

constexpr size_t descriptorSize = 36;

// ---- the k-means tree

// Keeps the centre with the highest score, and the first one among equals.
struct BestCenter {
    uint32_t index = 0;
    int64_t score = INT64_MIN;

    void offer(uint32_t offeredIndex, uint32_t scale, int32_t dot)
    {
        const int64_t offeredScore = int64_t(scale) * dot;
        if (offeredScore > score)
            *this = {offeredIndex, offeredScore};
    }
};

// ---- the linear search

struct Neighbor {
    uint32_t distance, entry;
};

// Keeps the 8 nearest entries in order, and the first ones among equals.
struct Nearest8 {
    static constexpr uint32_t capacity = 8;

    uint64_t limit; // entries from this distance on don't count
    uint32_t count = 0;
    Neighbor neighbors[capacity] = {};

    void insert(Neighbor next)
    {
        uint32_t i = count < capacity ? count++ : capacity - 1;
        for (; i > 0 && neighbors[i - 1].distance > next.distance; --i)
            neighbors[i] = neighbors[i - 1];
        neighbors[i] = next;
        if (count == capacity)
            limit = neighbors[capacity - 1].distance;
    }
};

// The squared distance 2 - 2 * a * b of two descriptors scaled to the length 1, in Q31, from their dot
// product and their inverse lengths in Q38.
uint32_t distanceOf(uint32_t dot, uint32_t inverseA, uint32_t inverseB)
{
    const uint64_t scale = (uint64_t(inverseA) * inverseB) >> 32;
    const int64_t distance = static_cast<int64_t>((uint64_t(1) << 44) - scale * dot);
    return distance < 0 ? 0 : static_cast<uint32_t>(distance >> 12);
}

// The targets whose database entries are to be ignored. contain() remembers its last answer: after
// nmbLinearSearchPrepare8x36s8 all entries of a target lie next to each other.
class IgnoredTargets {
public:
    IgnoredTargets(const uint16_t* targets, uint32_t count) : targets_(targets), end_(targets + count) {}

    bool contain(uint16_t target)
    {
        if (target != last_) {
            last_ = target;
            isIgnored_ = std::find(targets_, end_, target) != end_;
        }
        return isIgnored_;
    }

private:
    const uint16_t *targets_, *end_;
    uint32_t last_ = UINT32_MAX;
    bool isIgnored_ = false;
};

// ---- sorting a database by target

struct Database {
    int8_t* descriptors;
    uint32_t* inverseLengths;
    uint16_t* targets;
    uint32_t* originals;

    void swap(int64_t a, int64_t b)
    {
        if (a == b)
            return;
        // Copied as a whole: std::swap_ranges takes three times as long.
        std::array<int8_t, descriptorSize> first, second;
        memcpy(&first, descriptors + a * int64_t(descriptorSize), descriptorSize);
        memcpy(&second, descriptors + b * int64_t(descriptorSize), descriptorSize);
        memcpy(descriptors + a * int64_t(descriptorSize), &second, descriptorSize);
        memcpy(descriptors + b * int64_t(descriptorSize), &first, descriptorSize);
        std::swap(inverseLengths[a], inverseLengths[b]);
        std::swap(targets[a], targets[b]);
        std::swap(originals[a], originals[b]);
    }
};

// Entries from "first" to "last", both included.
struct EntryRange {
    int64_t first, last;
    uint16_t minTarget; // no entry has a lower target

    int64_t steps() const { return last - first; }
};

// Heapsort: its time doesn't depend on the order.
void heapsort(EntryRange range, Database database)
{
    const auto sink = [&](int64_t parent, int64_t n) {
        const auto target = [&](int64_t i) { return database.targets[range.first + i]; };
        for (int64_t child; (child = 2 * parent + 1) < n; parent = child) {
            child += child + 1 < n && target(child) < target(child + 1);
            if (target(parent) >= target(child))
                return;
            database.swap(range.first + parent, range.first + child);
        }
    };
    const int64_t n = range.steps() + 1;
    for (int64_t i = n / 2; i-- > 0;)
        sink(i, n);
    for (int64_t end = n - 1; end > 0; --end) {
        database.swap(range.first, range.first + end);
        sink(0, end);
    }
}

// Quicksort by target. It leaves entries of the same target in an order that follows from its exact steps.
// Users see that order in the database, so the steps must stay. Two measures keep it fast: when the pivot is
// the lowest possible target, as happens soon when many entries share one, no entry can lie below it and the
// comparisons are skipped; and after far too many comparisons a heapsort finishes the range, though with
// another order of such entries.
void linearSearchSortRange(int64_t first, int64_t last, Database database)
{
    int64_t comparisonsLeft = 2000 * (last - first);
    EntryRange waiting[32]; // enough, as the shorter part is always sorted first
    int count = 0;
    EntryRange range = {first, last, 0};
    for (;;) {
        while (range.first < range.last) {
            if (comparisonsLeft < 0) {
                heapsort(range, database);
                break;
            }
            const int64_t middle = (range.first + range.last) / 2;
            const uint16_t pivot = database.targets[middle];
            database.swap(middle, range.last);
            int64_t store = range.first;
            if (pivot != range.minTarget) {
                comparisonsLeft -= range.steps();
                for (int64_t i = range.first; i < range.last; ++i)
                    if (database.targets[i] < pivot)
                        database.swap(store++, i);
            }
            database.swap(store, range.last);
            const EntryRange below = {range.first, store - 1, range.minTarget},
                             above = {store + 1, range.last, pivot};
            const bool isBelowLonger = below.steps() > above.steps();
            waiting[count++] = isBelowLonger ? below : above;
            range = isBelowLonger ? above : below;
        }
        if (!count)
            return;
        range = waiting[--count];
    }
}

} // namespace

uint32_t nmbKMeansTreeSearch36x10s8C(const int8_t* centers, const uint32_t* centerScales,
                                     const uint32_t* children, const uint8_t* numChildren, int32_t,
                                     const int8_t* key)
{
    constexpr uint32_t leaf = uint32_t(1) << 31;
    for (uint32_t node = 0;;) {
        const size_t first = size_t(node) * 10;
        const uint32_t* const scales = centerScales + first;
        const auto center = [=](uint32_t i) { return centers + (first + i) * descriptorSize; };
        const uint32_t n = numChildren[node];
        BestCenter best;
        uint32_t i = 0;
        for (; i + 4 <= n; i += 4) {
            int32_t dots[4];
            nmbDotProduct36x4s8(key, center(i), center(i + 1), center(i + 2), center(i + 3), dots);
            for (uint32_t k = 0; k < 4; ++k)
                best.offer(i + k, scales[i + k], dots[k]);
        }
        for (; i < n; ++i)
            best.offer(i, scales[i], nmbDotProduct36x1s8(key, center(i)));
        const uint32_t child = children[first + best.index];
        if (child & leaf)
            return child & ~leaf;
        node = child;
    }
}

void nmbLinearSearch8x36s8C(const uint32_t* dbLUT, uint32_t, const int8_t* descDB,
                            const uint32_t* descDBInvLenQ38, const uint16_t* descDBTargetId, uint32_t,
                            const int8_t* srcDesc, const uint32_t* srcDescInvLenQ38,
                            const uint32_t* srcDescIdx, uint32_t numSrcDesc, const uint16_t* targetsToIgnore,
                            uint32_t numTargetsToIgnore, uint32_t maxDistanceQ31,
                            uint32_t* correspondenceDBIdx, uint32_t* correspondencSrcDescIdx,
                            uint32_t* correspondenceDistanceQ31, uint32_t maxNumCorrespondences,
                            uint32_t* numCorrespondences)
{
    const bool inFours = !arithmetic::areDotProducts36Observed();
    IgnoredTargets ignored(targetsToIgnore, numTargetsToIgnore);
    uint32_t count = 0;
    for (uint32_t s = 0; s < numSrcDesc && count < maxNumCorrespondences; ++s) {
        const int8_t* const descriptor = srcDesc + s * descriptorSize;
        const uint32_t* const range = dbLUT + 2 * size_t(srcDescIdx[s]);
        const uint32_t inverseLength = srcDescInvLenQ38[s];
        Nearest8 nearest = {uint64_t(maxDistanceQ31) + 1};
        for (uint64_t d = range[0], end = d + range[1]; d < end;) {
            if (ignored.contain(descDBTargetId[d])) {
                ++d;
                continue;
            }
            const int8_t* const entry = descDB + d * descriptorSize;
            int32_t dots[4];
            const uint32_t n = inFours && d + 4 <= end ? 4 : 1;
            if (n == 4)
                nmbDotProduct36x4s8(descriptor, entry, entry + descriptorSize, entry + 2 * descriptorSize,
                                    entry + 3 * descriptorSize, dots);
            else
                dots[0] = nmbDotProduct36x1s8(descriptor, entry);
            for (const int32_t* dot = dots; dot < dots + n; ++dot, ++d) {
                const uint32_t distance = distanceOf(uint32_t(*dot), descDBInvLenQ38[d], inverseLength);
                // A dot product below 1 is no match. Half of them are, at random: joined with the distance,
                // they need no branch of their own, which processors couldn't predict.
                const uint64_t opposite = uint64_t(*dot < 1) << 32;
                if ((distance | opposite) < nearest.limit && !ignored.contain(descDBTargetId[d]))
                    nearest.insert({distance, static_cast<uint32_t>(d)});
            }
        }
        for (uint32_t i = 0; i < nearest.count && count < maxNumCorrespondences; ++i, ++count) {
            correspondenceDBIdx[count] = nearest.neighbors[i].entry;
            correspondencSrcDescIdx[count] = s;
            correspondenceDistanceQ31[count] = nearest.neighbors[i].distance;
        }
    }
    *numCorrespondences = count;
}

int32_t nmbLinearSearchPrepare8x36s8C(const uint32_t* dbLUT, uint32_t numDBLUT, int8_t* descDB,
                                      uint32_t* descDBInvLenQ38, uint16_t* descDBTargetId,
                                      uint32_t* descDBOriginalIdx, uint32_t numDescDB)
{
    for (size_t j = 0; j < numDBLUT; ++j) {
        const uint32_t first = dbLUT[2 * j], n = dbLUT[2 * j + 1];
        if (first > numDescDB || n > numDescDB - first)
            return -1;
        linearSearchSortRange(first, int64_t(first) + n - 1,
                              {descDB, descDBInvLenQ38, descDBTargetId, descDBOriginalIdx});
    }
    return 0;
}
