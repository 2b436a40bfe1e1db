#include "matching/functions.h"
#include "nimbro/arithmetic.h"
#include "nimbro/matching.h"

#include <algorithm>
#include <array>
#include <cstring>

using namespace nmb::matching;

namespace {

constexpr size_t length = 36;

// ---- the k-means tree

struct Best {
    uint32_t center = 0;
    int64_t score = INT64_MIN;

    void offer(uint32_t number, uint32_t scale, int32_t dot)
    {
        const int64_t offered = int64_t(scale) * dot;
        if (offered > score)
            *this = {number, offered};
    }
};

// ---- the linear search

struct Found {
    uint32_t distance, entry;
};

// The 8 nearest, the first ones among equals.
struct Nearest8 {
    Found found[8];
    uint32_t count = 0;

    void offer(Found next)
    {
        constexpr uint32_t most = 8;
        if (count == most && found[most - 1].distance <= next.distance)
            return;
        uint32_t place = count < most ? count++ : most - 1;
        for (; place > 0 && found[place - 1].distance > next.distance; --place)
            found[place] = found[place - 1];
        found[place] = next;
    }
};

// In Q31, from inverse lengths in Q38.
uint32_t distanceOf(uint32_t dot, uint32_t inverseA, uint32_t inverseB)
{
    const uint64_t scale = (uint64_t(inverseA) * inverseB) >> 32;
    const int64_t distance = static_cast<int64_t>((uint64_t(1) << 44) - scale * dot);
    return distance < 0 ? 0 : static_cast<uint32_t>(distance >> 12);
}

// Which targets to leave out. A prepared database has the entries of a target together.
class Ignored {
public:
    Ignored(const uint16_t* targets, uint32_t count) : targets_(targets), end_(targets + count) {}

    bool has(uint16_t target)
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

// ---- the database's order

struct Database {
    int8_t* descriptors;
    uint32_t* inverseLengths;
    uint16_t* targets;
    uint32_t* originals;

    void swap(int64_t a, int64_t b)
    {
        if (a == b)
            return;
        using Descriptor = std::array<int8_t, length>;
        int8_t *const first = descriptors + a * int64_t(length), *const second =
                                                                     descriptors + b * int64_t(length);
        Descriptor one, other;
        memcpy(&one, first, length);
        memcpy(&other, second, length);
        memcpy(first, &other, length);
        memcpy(second, &one, length);
        std::swap(inverseLengths[a], inverseLengths[b]);
        std::swap(targets[a], targets[b]);
        std::swap(originals[a], originals[b]);
    }
};

struct Range {
    int64_t first, last;
    uint16_t least; // no target in it is below

    int64_t size() const { return last - first; }
};

// In the same time for any order.
void sortByHeap(Range range, Database database)
{
    const auto sink = [&](int64_t place, int64_t n) {
        const auto target = [&](int64_t i) { return database.targets[range.first + i]; };
        for (int64_t child; (child = 2 * place + 1) < n; place = child) {
            child += child + 1 < n && target(child) < target(child + 1);
            if (target(place) >= target(child))
                return;
            database.swap(range.first + place, range.first + child);
        }
    };
    const int64_t n = range.size() + 1;
    for (int64_t i = n / 2; i-- > 0;)
        sink(i, n);
    for (int64_t end = n - 1; end > 0; --end) {
        database.swap(range.first, range.first + end);
        sink(0, end);
    }
}

// Quicksort by target. The longer part waits, so there are never more than 32. Where many entries have one
// target, it is soon known to be the least, and nothing has to be compared with it. Only for the most
// unfortunate orders another sort finishes the work, which leaves entries of one target in another order.
void linearSearchSortRange(int64_t first, int64_t last, Database database)
{
    int64_t patience = 2000 * (last - first);
    Range waiting[32];
    int count = 0;
    Range range = {first, last, 0};
    for (;;) {
        while (range.first < range.last) {
            if (patience < 0) {
                sortByHeap(range, database);
                break;
            }
            const int64_t middle = (range.first + range.last) / 2;
            const uint16_t pivot = database.targets[middle];
            database.swap(middle, range.last);
            int64_t store = range.first;
            if (pivot != range.least) {
                patience -= range.size();
                for (int64_t i = range.first; i < range.last; ++i)
                    if (database.targets[i] < pivot)
                        database.swap(store++, i);
            }
            database.swap(store, range.last);
            const Range below = {range.first, store - 1, range.least}, above = {store + 1, range.last, pivot};
            const bool isBelowLonger = below.size() > above.size();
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
        const auto center = [=](uint32_t i) { return centers + (first + i) * length; };
        const uint32_t n = numChildren[node];
        Best best;
        uint32_t i = 0;
        for (; i + 4 <= n; i += 4) {
            int32_t dots[4];
            nmbDotProduct36x4s8(key, center(i), center(i + 1), center(i + 2), center(i + 3), dots);
            for (uint32_t k = 0; k < 4; ++k)
                best.offer(i + k, scales[i + k], dots[k]);
        }
        for (; i < n; ++i)
            best.offer(i, scales[i], nmbDotProduct36x1s8(key, center(i)));
        const uint32_t child = children[first + best.center];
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
    Ignored ignored(targetsToIgnore, numTargetsToIgnore);
    uint32_t count = 0;
    for (uint32_t s = 0; s < numSrcDesc && count < maxNumCorrespondences; ++s) {
        const int8_t* const descriptor = srcDesc + s * length;
        const uint32_t* const range = dbLUT + 2 * size_t(srcDescIdx[s]);
        Nearest8 nearest;
        for (uint64_t d = range[0], end = d + range[1]; d < end; ++d) {
            if (ignored.has(descDBTargetId[d]))
                continue;
            const int32_t dot = nmbDotProduct36x1s8(descriptor, descDB + d * length);
            if (dot < 1)
                continue;
            const uint32_t distance = distanceOf(uint32_t(dot), descDBInvLenQ38[d], srcDescInvLenQ38[s]);
            if (distance <= maxDistanceQ31)
                nearest.offer({distance, static_cast<uint32_t>(d)});
        }
        for (uint32_t i = 0; i < nearest.count && count < maxNumCorrespondences; ++i, ++count) {
            correspondenceDBIdx[count] = nearest.found[i].entry;
            correspondencSrcDescIdx[count] = s;
            correspondenceDistanceQ31[count] = nearest.found[i].distance;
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
