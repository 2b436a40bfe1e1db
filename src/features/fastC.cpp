#include "core/assertion.h"
#include "features/fast.h"

#include <algorithm>

using namespace nmb::features;

namespace {

// The largest barrier at which the pixel is a corner, but at least the given one.
template <int Run>
uint32_t score(const uint8_t* centre, const int32_t* ringOffsets, uint32_t barrier)
{
    // lowest[i] and highest[i] are the least and the greatest brightness in a run that begins at neighbour i.
    // The 16 neighbours are there twice, so that runs can go on past the last one. join() makes the runs
    // longer: from 1 to 2, 4, 8 and Run neighbours.
    int32_t lowest[32], highest[32];
    for (int i = 0; i < 32; ++i)
        lowest[i] = highest[i] = centre[ringOffsets[i % 16]];
    const auto join = [&](int count, int distance) {
        for (int i = 0; i < count; ++i) {
            lowest[i] = std::min(lowest[i], lowest[i + distance]);
            highest[i] = std::max(highest[i], highest[i + distance]);
        }
    };
    join(30, 1);
    join(28, 2);
    join(24, 4);
    join(16, Run - 8);
    int32_t difference = 0;
    for (int i = 0; i < 16; ++i)
        difference = std::max({difference, lowest[i] - *centre, *centre - highest[i]});
    return std::max<int64_t>(barrier, difference - 1);
}

// Calculates the FAST scores of an image's corners. The exported pointer to the kernel is read anew for each
// corner, as another thread may change it.
class Scorer {
public:
    Scorer(nmbCornerScore* const& kernel, const uint8_t* src, uint32_t width, uint32_t stride,
           uint32_t barrier)
        : kernel_(kernel), src_(src), stride_(stride ? stride : width), barrier_(barrier)
    {
    }

    void set(const uint32_t* xy, uint32_t count, uint32_t* scores) const
    {
        const Ring ring(stride_);
        for (size_t i = 0; i < count; ++i)
            scores[i] =
                current(kernel_)(src_ + size_t(xy[2 * i + 1]) * stride_ + xy[2 * i], ring.offsets, barrier_);
    }

private:
    nmbCornerScore* const& kernel_;
    const uint8_t* src_;
    uint32_t stride_, barrier_;
};

// Finds and scores corners. detect(xy, count) is a public detector, which leaves the count as it is when it
// refuses the image. Unless nmsEnabled is 0, only local maxima are kept (non-maximum suppression). This needs
// tempBuf, for the list of all corners. The log names the source and the line when it is missing.
template <class Detect>
void findScored(const char* source, int line, const Scorer& scorer, uint32_t* xy, uint32_t* scores,
                uint32_t nCornersMax, uint32_t* count, uint32_t nmsEnabled, uint32_t* tempBuf, Detect detect)
{
    *count = 0;
    uint32_t *all = xy, *allScores = scores;
    if (nmsEnabled) {
        NMB_ASSERT(source, line, , tempBuf)
        all = tempBuf;
        allScores = all + size_t(2) * nCornersMax;
    }
    detect(all, count);
    scorer.set(all, *count, allScores);
    if (nmsEnabled)
        nms_processing(all, allScores, allScores + nCornersMax, *count, xy, scores, count);
}

} // namespace

uint32_t fast9_corner_scoreC(const uint8_t* centre, const int32_t* ringOffsets, uint32_t barrier)
{
    return score<9>(centre, ringOffsets, barrier);
}

uint32_t fast10_corner_scoreC(const uint8_t* centre, const int32_t* ringOffsets, uint32_t barrier)
{
    return score<10>(centre, ringOffsets, barrier);
}

void score_9(const uint8_t* src, uint32_t width, uint32_t, uint32_t barrier, const uint32_t* numcorners,
             const uint32_t* xy, uint32_t* scores, uint32_t stride)
{
    Scorer(fast9_corner_score_, src, width, stride, barrier).set(xy, *numcorners, scores);
}

void nms_processing(const uint32_t* xyIn, const uint32_t* scoresIn, uint32_t* rowStart, uint32_t nCornersIn,
                    uint32_t* xyOut, uint32_t* scoresOut, uint32_t* nCornersOut)
{
    const auto column = [=](size_t i) { return xyIn[2 * i]; };
    const auto row = [=](size_t i) { return xyIn[2 * i + 1]; };
    const uint32_t n = nCornersIn;
    uint32_t count = 0;
    const auto keep = [&](size_t i) {
        xyOut[size_t(2) * count] = column(i);
        xyOut[size_t(2) * count + 1] = row(i);
        scoresOut[count++] = scoresIn[i];
    };

    bool inOrder = true; // false is possible when another library's detector has made the list
    for (uint32_t i = 1; i < n; ++i)
        inOrder &= row(i) > row(i - 1) || (row(i) == row(i - 1) && column(i) > column(i - 1));
    if (!n || !inOrder) {
        for (uint32_t i = 0; i < n; ++i)
            keep(i);
        *nCornersOut = count;
        return;
    }

    const uint32_t lowest = row(n - 1);
    std::fill_n(rowStart, size_t(lowest) + 1, n);
    for (uint32_t i = n; i-- > 0;)
        rowStart[row(i)] = i;
    uint32_t above = n, below = n;
    for (uint32_t i = 0; i < n; ++i) {
        const uint32_t x = column(i), y = row(i);
        if (!i || y != row(i - 1)) {
            above = y > 0 ? rowStart[y - 1] : n;
            below = y < lowest ? rowStart[y + 1] : n;
        }
        const auto beats = [&](uint32_t other) { return scoresIn[other] >= scoresIn[i]; };
        // Whether corner i is beaten by one of its three neighbours in an adjacent row. "next" is the first
        // corner of that row that isn't left of these neighbours.
        const auto beatsInRow = [&](uint32_t& next, uint32_t adjacentRow) {
            while (next < n && row(next) == adjacentRow && column(next) + 1 < x)
                ++next;
            for (uint32_t k = next; k < n && row(k) == adjacentRow && column(k) <= x + 1; ++k)
                if (beats(k))
                    return true;
            return false;
        };
        const bool beaten = (i > 0 && row(i - 1) == y && column(i - 1) + 1 == x && beats(i - 1)) ||
                            (i + 1 < n && row(i + 1) == y && column(i + 1) == x + 1 && beats(i + 1)) ||
                            beatsInRow(above, y - 1) || beatsInRow(below, y + 1);
        if (!beaten)
            keep(i);
    }
    *nCornersOut = count;
}

NMB_FAST(9, C, PixelwiseSearch, BitMask)
NMB_FAST(10, C, PixelwiseSearch, BitMask)

void nmbCornerFast9Scoreu8C(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                            uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                            uint32_t nCornersMax, uint32_t* numcorners)
{
    nmbCornerFast9Scoreu8_v2C(src, width, height, stride, barrier, border, xy, scores, nCornersMax,
                              numcorners, 0, nullptr);
}

void nmbCornerFast9InMaskScoreu8C(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                  uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                                  uint32_t nCornersMax, uint32_t* numcorners, const uint8_t* bitMask,
                                  uint32_t maskWidth, uint32_t maskHeight)
{
    nmbCornerFast9InMaskScoreu8_v2C(src, width, height, stride, barrier, border, xy, scores, nCornersMax,
                                    numcorners, bitMask, maskWidth, maskHeight, 0, nullptr);
}

// The lines are those that the log names when tempBuf is missing.
#define NMB_SCORED_FAST(run, version, source, line, maskLine)                                                \
    void nmbCornerFast##run##Score##version(const uint8_t* src, uint32_t width, uint32_t height,             \
                                            uint32_t stride, uint32_t barrier, uint32_t border,              \
                                            uint32_t* xy, uint32_t* scores, uint32_t nCornersMax,            \
                                            uint32_t* numcorners, uint32_t nmsEnabled, uint32_t* tempBuf)    \
    {                                                                                                        \
        findScored(source, line, {fast##run##_corner_score_, src, width, stride, barrier}, xy, scores,       \
                   nCornersMax, numcorners, nmsEnabled, tempBuf, [=](uint32_t* list, uint32_t* count) {      \
                       nmbCornerFast##run##u8(src, width, height, stride, barrier, border, list,             \
                                              nCornersMax, count);                                           \
                   });                                                                                       \
    }                                                                                                        \
    void nmbCornerFast##run##InMaskScore##version(                                                           \
        const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t barrier,              \
        uint32_t border, uint32_t* xy, uint32_t* scores, uint32_t nCornersMax, uint32_t* numcorners,         \
        const uint8_t* bitMask, uint32_t maskWidth, uint32_t maskHeight, uint32_t nmsEnabled,                \
        uint32_t* tempBuf)                                                                                   \
    {                                                                                                        \
        findScored(source, maskLine, {fast##run##_corner_score_, src, width, stride, barrier}, xy, scores,   \
                   nCornersMax, numcorners, nmsEnabled, tempBuf, [=](uint32_t* list, uint32_t* count) {      \
                       nmbCornerFast##run##InMasku8(src, width, height, stride, barrier, border, list,       \
                                                    nCornersMax, count, bitMask, maskWidth, maskHeight);     \
                   });                                                                                       \
    }

NMB_SCORED_FAST(9, u8_v2C, "src/cpu/nimbroFastC", 3109, 3155)
NMB_SCORED_FAST(10, u8C, "src/cpu/nimbroFast10C", 4791, 7220)
