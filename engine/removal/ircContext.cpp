#include "engine/removal/ircContext.h"

#include "engine/base/planes.h"
#include "engine/editing/region.h"
#include "nimbro/filters.h"
#include "nimbro/resampling.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>
#include <optional>
#include <random>
#include <stdexcept>

namespace TARU {
namespace {

using zun::graph::evenShare;
using zun::graph::HardwareType;
using zun::graph::Strips;

// Until findHole() replaces it by a State, Level::state tells how much of a pixel belongs to the hole: on
// level 0 fullHole or 0, on coarser levels averages of these. From leastHole on, the pixel counts as hole.
constexpr uint8_t fullHole = 200, leastHole = 15;

template <class T>
Block<T> allocateOrThrow(size_t count, _MemOption option)
{
    Block<T> block = allocateBlock<T>(count, option, 64);
    if (!block)
        throw std::bad_alloc();
    return block;
}

// The bounding box of the marked pixels in an area.
template <class IsMarked>
Area boundsOf(const Area& all, IsMarked isMarked)
{
    Area bounds = {INT32_MAX, -1, INT32_MAX, -1}; // empty
    for (int32_t y = all.y0; y <= all.y1; ++y) {
        int32_t first = all.x0, last = all.x1;
        while (first <= last && !isMarked(first, y))
            ++first;
        if (first > last)
            continue;
        while (!isMarked(last, y))
            --last;
        bounds = {std::min(bounds.x0, first), std::max(bounds.x1, last), std::min(bounds.y0, y), y};
    }
    return bounds;
}

struct MaskView {
    const uint8_t* data;
    size_t stride;

    explicit MaskView(const _Image& mask) : data(mask.data), stride(rowStride(mask)) {}
    bool operator()(int32_t x, int32_t y) const { return isGreen(data + y * stride + 4 * size_t(x)); }
};

// The distance of the hole's deepest pixel from the nearest known one. Pixels at the image's edge count as
// known.
float depthOf(const MaskView& mask, Area hole, int32_t width, int32_t height)
{
    const Area inner = Area{0, width - 1, 0, height - 1}.widened(-1);
    const Area around = hole.widened(1).within(inner.widened(1));
    std::vector<uint8_t> marks(size_t(around.columns()) * around.rows());
    auto mark = marks.begin();
    for (int32_t y = around.y0; y <= around.y1; ++y)
        for (int32_t x = around.x0; x <= around.x1; ++x)
            *mark++ = inner.contains(x, y) && mask(x, y);
    const std::vector<float> squared =
        squaredDistances(marks.data(), around.columns(), {0, around.columns() - 1, 0, around.rows() - 1});
    return std::sqrt(*std::max_element(squared.begin(), squared.end()));
}

// Divides work into strips and runs them on the shared runners, or on the calling thread when waking the
// runners would take longer than the work. The result is the same.
class RowStrips {
public:
    RowStrips(const char* name, uint32_t count, float nanoseconds, Strips::Work given)
        : count_(count), nanoseconds_(nanoseconds), work_(std::move(given))
    {
        if (nanoseconds > worthWaking)
            strips_.emplace(name, count, work_, zun::graph::hardwareCpu | zun::graph::hardwareDsp);
        for (uint32_t i = 0; strips_ && i < count; ++i)
            strips_->place(i, zun::graph::hardwareCpu);
    }
    // Divides the rows of an area. The work is called with the first and the last row of a strip.
    template <class Work>
    RowStrips(const char* name, const Area& area, float nanosecondsPerPixel, Work work)
        : RowStrips(name, std::min(uint32_t(area.rows()), 8u),
                    nanosecondsPerPixel * float(area.columns()) * float(area.rows()),
                    [=, this](uint32_t strip, HardwareType) {
                        const zun::graph::Share rows = evenShare(uint32_t(area.rows()), count_, strip);
                        work(area.y0 + int32_t(rows.first), area.y0 + int32_t(rows.end) - 1);
                    })
    {
    }

    void placeOnDsp(uint32_t strip) { strips_.value().place(strip, zun::graph::hardwareDsp); }

    // "part" is the share of the pixels that need work, and reduces the estimated time.
    void run(float part = 1)
    {
        if (!strips_ || nanoseconds_ * part <= worthWaking)
            for (uint32_t i = 0; i < count_; ++i)
                work_(i, zun::graph::hardwareCpu);
        else if (strips_->run())
            throw std::runtime_error("a strip of the image failed");
    }

private:
    static constexpr float worthWaking = 500'000; // nanoseconds

    const uint32_t count_;
    const float nanoseconds_;
    const Strips::Work work_;
    std::optional<Strips> strips_;
};

// Computes the colours of some rows of a coarser level. Works on blocks of columns, which are still in the
// cache when their next channel is read.
void halveColours(const Level& fine, Level& coarse, int32_t firstRow, int32_t lastRow)
{
    constexpr int32_t most = 512;
    uint8_t plane[2 * most], halved[most / 2];
    for (int32_t y = firstRow; y <= lastRow; ++y)
        for (int32_t x = 0; x < fine.width; x += most) {
            const int32_t columns = std::min(most, fine.width - x);
            Pixel* const to = &coarse.pixels[coarse.at(x / 2, y)];
            for (int c = 0; c < 3; ++c) {
                for (int32_t row = 0; row < 2; ++row) {
                    const Pixel* const from = &fine.pixels[fine.at(x, 2 * y + row)];
                    for (int32_t i = 0; i < columns; ++i)
                        plane[row * columns + i] = from[i].colour[c];
                }
                nmbScaleDownBy2u8(plane, uint32_t(columns), 2, halved);
                for (int32_t i = 0; i < columns / 2; ++i)
                    to[i].colour[c] = halved[i];
            }
            for (int32_t i = 0; i < columns / 2; ++i)
                to[i].isSource = 1;
        }
}

} // namespace

int32_t levelsFor(float depth, int32_t width, int32_t height)
{
    const int32_t patches = int32_t(depth) / 2;
    if (patches < 7)
        return 1;
    int32_t halvings = 1;
    while (patches >> halvings >= 7)
        ++halvings;
    return std::max(width >> halvings, height >> halvings) < 30 ? halvings : halvings + 1;
}

Effort effortFor(int32_t level, int32_t levels)
{
    constexpr int32_t few[] = {20, 10, 2}, many[] = {30, 10, 4};
    const int32_t above = levels - 1 - level;
    if (levels == 2 && above == 1)
        return {5, 4};
    if (levels < 4)
        return {few[above], 4};
    return {above < 3 ? many[above] : 1, above < 4 ? 4 : 2};
}

IrcContext::IrcContext(const _Image& image, const _Image& mask, const DspCompanions* dsp) : dsp_(dsp)
{
    const int32_t width = int32_t(image.dimension.width), height = int32_t(image.dimension.height);
    const MaskView isHole(mask);
    const Area bounds = boundsOf({0, width - 1, 0, height - 1}, isHole);
    if (bounds.empty())
        return;

    // Matches are searched in the hole's bounding box, extended on each side by its own width or height and
    // by 20 pixels of the coarsest level.
    const int32_t count = levelsFor(depthOf(isHole, bounds, width, height), width, height);
    const int32_t scale = 1 << (count - 1), margin = 20 * scale;
    const auto roundUp = [=](int32_t size) { return (size + scale - 1) / scale * scale; };
    part_ = {std::max(bounds.x0 - bounds.columns() - margin, 0) / scale * scale,
             std::min(roundUp(bounds.x1 + bounds.columns() + margin), width) - 1,
             std::max(bounds.y0 - bounds.rows() - margin, 0) / scale * scale,
             std::min(roundUp(bounds.y1 + bounds.rows() + margin), height) - 1};
    if (roundUp(std::max(part_.columns(), part_.rows())) > INT16_MAX)
        throw std::length_error("too large a part of the image");

    allocate(roundUp(part_.columns()), roundUp(part_.rows()), count);
    for (int32_t i = 0; i < count; ++i)
        levels_[i].imageSize = roundUp(std::max(width, height)) >> i;
    levels_[0].target = {bounds.x0 - part_.x0, bounds.x1 - part_.x0, bounds.y0 - part_.y0,
                         bounds.y1 - part_.y0};
    readImage(image, mask);
    buildPyramids();
    if (dsp)
        allocateDspStrip();
    std::mt19937 seeds; // gives each strip its own sequence of random numbers
    for (Generator& own : stripGenerators_)
        own = {uint32_t(seeds()), uint32_t(seeds()), uint32_t(seeds()), uint32_t(seeds())};
}

void IrcContext::allocate(int32_t width, int32_t height, int32_t count)
{
    // The maps "awake_", "moved_", "weights_", "distance_" and "match_" don't come from the engine's
    // allocator, which locks its blocks in RAM. They are only written around the hole, and need no RAM
    // elsewhere.
    const size_t pixels = size_t(width) * height;
    awake_ = std::make_unique_for_overwrite<uint8_t[]>(pixels);
    moved_ = std::make_unique_for_overwrite<uint8_t[]>(pixels);
    weights_ = std::make_unique_for_overwrite<float[]>(pixels);
    distance_ = std::make_unique_for_overwrite<float[]>(pixels);
    for (int32_t i = 0; i < count; ++i) {
        Level& level = levels_.emplace_back();
        level.width = width >> i;
        level.height = height >> i;
        const size_t size = size_t(level.width) * level.height;
        level.pixels = allocateOrThrow<Pixel>(size + 1, TARU_MEM_HEAP);
        level.state = allocateOrThrow<uint8_t>(size, TARU_MEM_HEAP);
        level.match = std::make_unique_for_overwrite<Match[]>(size);
        level.weights = weights_.get();
        level.distance = distance_.get();
        level.moved = moved_.get();
        level.awake = awake_.get();
    }
}

void IrcContext::readImage(const _Image& image, const _Image& mask)
{
    Level& finest = levels_[0];
    // The last column and row of the image's part are repeated up to the level's size. A hole that reaches
    // them is extended, too.
    Area& hole = finest.target;
    if (hole.x1 == part_.columns() - 1)
        hole.x1 = finest.width - 1;
    if (hole.y1 == part_.rows() - 1)
        hole.y1 = finest.height - 1;
    const MaskView isHole(mask);
    const auto readRows = [&](int32_t first, int32_t last) {
        for (int32_t y = first; y <= last; ++y) {
            const int32_t row = std::min(part_.y0 + y, part_.y1);
            const uint8_t* const from = image.data + row * rowStride(image) + 4 * size_t(part_.x0);
            Pixel* const pixels = &finest.pixels[finest.at(0, y)];
            memcpy(pixels, from, part_.columns() * sizeof(Pixel));
            for (int32_t x = 0; x < part_.columns(); ++x)
                pixels[x].isSource = 1;
            std::fill(pixels + part_.columns(), pixels + finest.width, pixels[part_.columns() - 1]);

            uint8_t* const state = &finest.state[finest.at(0, y)];
            std::fill_n(state, finest.width, known);
            if (y >= hole.y0 && y <= hole.y1)
                for (int32_t x = hole.x0; x <= hole.x1; ++x)
                    state[x] = isHole(std::min(part_.x0 + x, part_.x1), row) ? fullHole : 0;
        }
    };
    RowStrips("READ", finest.all(), 2, readRows).run();
}

void IrcContext::buildPyramids()
{
    for (size_t k = 1; k < levels_.size(); ++k) {
        const Level& below = levels_[k - 1];
        Level& level = levels_[k];
        RowStrips("HLV", level.all(), 5, [&](int32_t first, int32_t last) {
            halveColours(below, level, first, last);
        }).run();
        nmbScaleDownBy2u8(below.state.get(), uint32_t(below.width), uint32_t(below.height),
                          level.state.get());
        level.target = {below.target.x0 / 2, below.target.x1 / 2, below.target.y0 / 2, below.target.y1 / 2};
    }
}

void IrcContext::writeTo(const _Image& image) const
{
    if (levels_.empty())
        return;
    const Level& level = levels_[0];
    const Area painted = level.target.within({0, part_.columns() - 1, 0, part_.rows() - 1});
    const size_t stride = rowStride(image);
    for (int32_t y = painted.y0; y <= painted.y1; ++y)
        for (int32_t x = painted.x0; x <= painted.x1; ++x)
            std::copy_n(level.pixels[level.at(x, y)].colour, 3,
                        image.data + (part_.y0 + y) * stride + 4 * size_t(part_.x0 + x));
}

void IrcContext::fill()
{
    for (Level& level : levels_)
        findHole(level);
    // Levels on which no known pixel is left around the hole are dropped.
    IrcRing ring;
    while (!levels_.empty() &&
           !(ring = ringAround(levels_.back(), levels_.back().target, awake_.get())).size())
        levels_.pop_back();
    if (levels_.empty())
        return;

    Level& coarsest = levels_.back();
    RowStrips("FILL", coarsest.target, float(ring.size()), [&](int32_t first, int32_t last) {
        ircInitialFill(coarsest, ring, first, last);
    }).run();
    for (int32_t i = int32_t(levels_.size()) - 1; i >= 0; --i)
        fillLevel(i);
    finish(levels_[0]);
}

void IrcContext::findHole(Level& level) const
{
    const Area around = level.target;
    for (int32_t y = around.y0; y <= around.y1; ++y)
        for (int32_t x = around.x0; x <= around.x1; ++x) {
            uint8_t& state = level.state[level.at(x, y)];
            state = state < leastHole ? known : hole;
        }
    level.target =
        boundsOf(around, [&](int32_t x, int32_t y) { return level.state[level.at(x, y)] != known; });
    if (!level.target.empty())
        level.target = level.target.widened(patchRadius).within(level.all());
}

void IrcContext::fillLevel(int32_t number)
{
    Level& level = levels_[number];
    const bool coarsest = number + 1 == int32_t(levels_.size());
    ircFindSources(level);
    ircWeightMapPow(level);
    if (!(coarsest ? ircInitNnf(level, generator_) : ircUpsampleNnf(level, levels_[number + 1], generator_)))
        return; // no pixel can be a match

    RowStrips refresh("NND", level.target, 50,
                      [&](int32_t first, int32_t last) { ircRefreshDistances(level, first, last); });
    RowStrips paint("CTR", level.target, 5,
                    [&](int32_t first, int32_t last) { ircCopyCentre(level, first, last); });
    shareMatchRows(level, coarsest);
    int32_t pass = 0;
    RowStrips update(
        "NNF", uint32_t(matchStrips_.size()),
        dspStrip_.rows ? INFINITY : 300.f * float(level.target.columns()) * float(level.target.rows()),
        [&](uint32_t strip, HardwareType hardware) { updateStrip(level, strip, pass, hardware); });
    if (dspStrip_.rows)
        update.placeOnDsp(0);

    const Effort effort = effortFor(number, int32_t(levels_.size()));
    for (int32_t i = 0; i < effort.iterations; ++i) {
        const float awake = wake(level, i == 0 || dspStrip_.rows);
        if (awake == 0)
            break;
        refresh.run(awake);
        beginDspIteration(level);
        for (pass = 0; pass < effort.passes; ++pass) {
            copyRowsBefore(level, pass);
            update.run(awake);
            takeDspMatches(level);
        }
        endDspIteration(level);
        paint.run();
    }
}

// Marks the pixels for which the next iteration looks for better matches: all, or only those whose own match
// or a neighbour's has changed in the last iteration. Other pixels would hardly find a better one; marking
// them too makes small holes take six times as long. Returns the share of marked pixels.
float IrcContext::wake(Level& level, bool changesAll)
{
    const Area& target = level.target;
    const size_t first = level.at(target.x0, target.y0);
    if (!changesAll)
        nmbFilterDilate3x3u8_v2(level.moved + first, uint32_t(target.columns()), uint32_t(target.rows()),
                                uint32_t(level.width), level.awake + first, uint32_t(level.width));
    size_t count = 0;
    for (int32_t y = 0; y < target.rows(); ++y) {
        uint8_t* const awake = level.awake + first + size_t(y) * level.width;
        if (changesAll)
            std::fill_n(awake, target.columns(), 1);
        count += size_t(target.columns() - std::count(awake, awake + target.columns(), 0));
        std::fill_n(level.moved + first + size_t(y) * level.width, target.columns(), 0);
    }
    return float(count) / (float(target.columns()) * float(target.rows()));
}

void IrcContext::finish(Level& level)
{
    const Area& target = level.target;
    const size_t columns = target.columns();
    const auto smoothed = std::make_unique_for_overwrite<Pixel[]>(columns * target.rows());
    RowStrips("SMT", target, 20, [&](int32_t first, int32_t last) {
        ircSmoothVote(level, first, last, &smoothed[(first - target.y0) * columns]);
    }).run();
    for (int32_t y = target.y0; y <= target.y1; ++y)
        std::copy_n(&smoothed[(y - target.y0) * columns], columns, &level.pixels[level.at(target.x0, y)]);

    ircWeightMapGauss(level);
    const Area area = level.target.within({0, part_.columns() - 1, 0, part_.rows() - 1});
    IrcRing ring = ringAround(level, area, awake_.get());
    if (!ring.size()) // no known pixel touches the painted area: there is no seam to correct
        return;
    ircRingOffsets(level, ring);
    RowStrips("BLD", area, float(ring.size()), [&](int32_t first, int32_t last) {
        ircBlendRows(level, ring, area, first, last);
    }).run();
}

// Divides the target's rows into strips for the search. On all but the coarsest level the DSP gets the first
// strip, twice as large as the others, if that makes 15 rows or more.
void IrcContext::shareMatchRows(const Level& level, bool coarsest)
{
    const int32_t rows = level.target.rows();
    // Good matches spread from pixel to pixel, but hardly between strips: the coarsest level has only two.
    const int32_t count = coarsest ? rows < 8 ? 1 : 2 : std::min(rows, 8);
    int32_t next = level.target.y0;
    const auto add = [&](int32_t size) {
        matchStrips_.push_back({level.target.x0, level.target.x1, next, next + size - 1});
        next += size;
    };
    matchStrips_.clear();
    dspStrip_.rows = 0;
    if (dsp_ && !coarsest) {
        const int32_t share = rows / (count + 2), rest = rows % (count + 2);
        const int32_t own = 2 * share + (rest == count + 1);
        if (own >= 15 && own <= dspStrip_.capacity) {
            placeDspStrip(level, own);
            add(own);
            for (int32_t i = 1; i <= count; ++i)
                add(share + (rest > count - i));
        }
    }
    if (!dspStrip_.rows)
        for (int32_t i = 0; i < count; ++i) {
            const zun::graph::Share share = evenShare(uint32_t(rows), uint32_t(count), uint32_t(i));
            add(int32_t(share.end - share.first));
        }
    rowsBefore_.resize(matchStrips_.size() * level.width);
}

// Copies for each strip the matches of the neighbouring row: the one above it in a pass that goes down, the
// one below it in a pass that goes up. Strips run in parallel, so the neighbour's own row changes in the
// meantime.
void IrcContext::copyRowsBefore(const Level& level, int32_t pass)
{
    for (size_t i = 0; i < matchStrips_.size(); ++i) {
        const int32_t y = pass % 2 ? matchStrips_[i].y1 + 1 : matchStrips_[i].y0 - 1;
        if (y >= level.target.y0 && y <= level.target.y1)
            std::copy_n(&level.match[level.at(level.target.x0, y)], level.target.columns(),
                        &rowsBefore_[i * level.width + level.target.x0]);
    }
    if (dspStrip_.rows) // the DSP also reads the row below its strip
        std::copy_n(&level.match[dspStrip_.first], dspStrip_.pixels + level.width, dspStrip_.match.get());
}

void IrcContext::updateStrip(Level& level, uint32_t number, int32_t pass, HardwareType hardware)
{
    const Area& rows = matchStrips_[number];
    if (hardware == zun::graph::hardwareDsp) {
        updateOnDsp(level, rows, pass);
        return;
    }
    const bool isFirst = pass % 2 ? rows.y1 == level.target.y1 : rows.y0 == level.target.y0;
    Generator& own = stripGenerators_[dspStrip_.rows ? number - 1 : number];
    ircUpdateNnf(level, own, rows.y0, rows.y1, pass, isFirst ? nullptr : &rowsBefore_[number * level.width]);
}

void IrcContext::allocateDspStrip()
{
    const int32_t rows = levels_[0].target.widened(patchRadius).within(levels_[0].all()).rows();
    const int32_t strips = std::min(rows, 10);
    dspStrip_.capacity = 2 * (rows / strips) + (rows % strips == strips - 1);
    const size_t width = levels_[0].width, pixels = width * dspStrip_.capacity;
    for (Block<uint8_t>& plane : dspStrip_.planes)
        plane = allocateOrThrow<uint8_t>(size_t(levels_[0].width) * levels_[0].height, TARU_MEM_DEVICE);
    dspStrip_.state = allocateOrThrow<uint8_t>(pixels, TARU_MEM_DEVICE);
    dspStrip_.match = allocateOrThrow<Match>(pixels + width, TARU_MEM_DEVICE);
    dspStrip_.distance = allocateOrThrow<float>(pixels, TARU_MEM_DEVICE);
    dspStrip_.weights = allocateOrThrow<float>(pixels + 2 * patchRadius * width, TARU_MEM_DEVICE);
}

void IrcContext::placeDspStrip(const Level& level, int32_t rows)
{
    const Area& target = level.target;
    dspStrip_.rows = rows;
    dspStrip_.first = level.at(target.x0, target.y0);
    dspStrip_.pixels = size_t(rows - 1) * level.width + target.columns();
    std::copy_n(&level.state[dspStrip_.first], dspStrip_.pixels, dspStrip_.state.get());
    const Area patches =
        Area{target.x0, target.x1, target.y0, target.y0 + rows - 1}.widened(patchRadius).within(level.all());
    std::copy(level.weights + level.at(patches.x0, patches.y0),
              level.weights + level.at(patches.x1, patches.y1) + 1, dspStrip_.weights.get());
}

void IrcContext::beginDspIteration(const Level& level)
{
    if (!dspStrip_.rows)
        return;
    for (size_t i = 0; i < size_t(level.width) * level.height; ++i) {
        for (int c = 0; c < 3; ++c)
            dspStrip_.planes[c][i] = level.pixels[i].colour[c];
        dspStrip_.planes[3][i] = level.pixels[i].isSource;
    }
    std::copy_n(level.distance + dspStrip_.first, dspStrip_.pixels, dspStrip_.distance.get());
}

void IrcContext::updateOnDsp(Level& level, const Area& rows, int32_t pass)
{
    dsp_->__taruUpdateNNFK(dspStrip_.planes[0].get(), dspStrip_.planes[1].get(), dspStrip_.planes[2].get(),
                           dspStrip_.state.get(), dspStrip_.planes[3].get(), &dspStrip_.match[0].x,
                           dspStrip_.distance.get(), dspStrip_.weights.get(), level.width, level.height,
                           patchRadius, &level.target.x0, &level.search.x0, rows.y0, rows.y1, pass,
                           &stripGenerators_[8].x);
}

void IrcContext::takeDspMatches(Level& level)
{
    if (dspStrip_.rows)
        std::copy_n(dspStrip_.match.get(), dspStrip_.pixels, &level.match[dspStrip_.first]);
}

void IrcContext::endDspIteration(Level& level)
{
    if (!dspStrip_.rows)
        return;
    std::copy_n(dspStrip_.distance.get(), dspStrip_.pixels, level.distance + dspStrip_.first);
    std::copy_n(dspStrip_.state.get(), dspStrip_.pixels, &level.state[dspStrip_.first]);
}

} // namespace TARU
