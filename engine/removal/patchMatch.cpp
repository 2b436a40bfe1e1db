#include "engine/removal/patchMatch.h"

#include "lanes/neon.h"
#include "lanes/prefetch.h"
#include "nimbro/filters.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace TARU {
namespace {

constexpr int32_t patchSize = 2 * patchRadius + 1;

// The squared differences of eight pixels, for each channel.
struct EightSquares {
    EightSquares(const uint8_t* a, const uint8_t* b)
    {
        const uint8x8x4_t here = vld4_u8(a), there = vld4_u8(b);
        for (int c = 0; c < 3; ++c) {
            const uint8x8_t difference = vabd_u8(here.val[c], there.val[c]);
            of[c] = vmull_u8(difference, difference);
        }
    }

    uint16x8_t of[3];
};

// The patch around one pixel, to be compared with the patches around many others.
class Patch {
public:
    Patch(const Level& level, int32_t x, int32_t y) : level_(level), x_(x), y_(y)
    {
        const Area around = Area{x, x, y, y}.widened(patchRadius), inside = around.within(level.all());
        if (inside.columns() == patchSize && inside.rows() == patchSize) {
            pixels_ = &level.pixels[level.at(x, y)];
            weights_ = level.weights + level.at(x, y);
            stride_ = level.width;
            return;
        }
        // At the picture's edge the patch is copied. Its pixels beyond the edge get the weight 0.
        memset(copiedPixels_, 0, sizeof copiedPixels_);
        memset(copiedWeights_, 0, sizeof copiedWeights_);
        for (int32_t row = inside.y0; row <= inside.y1; ++row) {
            const size_t from = level.at(inside.x0, row);
            const size_t to = (row - around.y0) * copiedStride + inside.x0 - around.x0;
            std::copy_n(&level.pixels[from], inside.columns(), copiedPixels_ + to);
            std::copy_n(level.weights + from, inside.columns(), copiedWeights_ + to);
        }
        pixels_ = copiedPixels_ + patchRadius * copiedStride + patchRadius;
        weights_ = copiedWeights_ + patchRadius * copiedStride + patchRadius;
        stride_ = copiedStride;
    }

    // Returns the distance to the source's patch.
    float distance(Match source) const
    {
        if (source.x == x_ && source.y == y_)
            return 0;
        const Pixel* const there = &level_.pixels[level_.at(source)];
        float32x4_t sums = vdupq_n_f32(0);
        addRow(sums, there, 0);
#pragma unroll // a loop needs more pointers into the rows than there are registers
        for (int by = 1; by <= patchRadius; ++by) {
            addRow(sums, there, -by);
            addRow(sums, there, by);
        }
        const float32x2_t pairs = vadd_f32(vget_low_f32(sums), vget_high_f32(sums));
        return vget_lane_f32(pairs, 0) + vget_lane_f32(pairs, 1);
    }

private:
    friend class LowerBound;

    void addRow(float32x4_t& sums, const Pixel* there, ptrdiff_t row) const
    {
        const uint8_t* const a = pixels_[row * stride_ - patchRadius].colour;
        const uint8_t* const b = there[row * level_.width - patchRadius].colour;
        const float* const weight = weights_ + row * stride_ - patchRadius;
        const EightSquares squares(a, b);
        const auto add = [&](uint16x4_t s0, uint16x4_t s1, uint16x4_t s2, const float* weight) {
            const uint32x4_t all = vaddw_u16(vaddl_u16(s0, s1), s2);
            sums = vaddq_f32(sums, vmulq_f32(vld1q_f32(weight), vcvtq_f32_u32(all)));
        };
        add(vget_low_u16(squares.of[0]), vget_low_u16(squares.of[1]), vget_low_u16(squares.of[2]), weight);
        add(vget_high_u16(squares.of[0]), vget_high_u16(squares.of[1]), vget_high_u16(squares.of[2]),
            weight + 4);
        // The ninth pixel. Its two sums, of channels 0 and 1 and of channel 2, stay in two lanes, as all
        // lanes are added up at the end.
        const uint8x8_t last = vand_u8(vabd_u8(vld1_u8(a + 32), vld1_u8(b + 32)), vcreate_u8(0xFFFFFF));
        const uint32x2_t pair = vget_low_u32(vpaddlq_u16(vmull_u8(last, last)));
        sums = vcombine_f32(vadd_f32(vget_low_f32(sums), vmul_n_f32(vcvt_f32_u32(pair), weight[8])),
                            vget_high_f32(sums));
    }

    static constexpr ptrdiff_t copiedStride = patchSize + 1;

    const Level& level_;
    const int32_t x_, y_;
    const Pixel* pixels_; // points to the patch's centre, as weights does
    const float* weights_;
    ptrdiff_t stride_;
    Pixel copiedPixels_[patchSize * copiedStride];
    float copiedWeights_[patchSize * copiedStride];
};

// A lower bound of Patch::distance(), which rules out most sources in a fraction of the time: sums in fixed
// point, rounded down, without the patch's last column.
class LowerBound {
public:
    explicit LowerBound(const Patch& patch) : patch_(patch)
    {
        // In fixed point the largest weight should come near "most": it is 1, or ten times that of the
        // centre.
        scale_ = most * std::max(1.f, 0.1f / std::max(*patch.weights_, 1e-30f));
        for (int row = 0; row < patchSize; ++row) {
            const float* const weight = patch.weights_ + (row - patchRadius) * patch.stride_ - patchRadius;
            const auto scaled = [&](int i) {
                return vqmovn_u32(vcvtq_u32_f32(vmulq_n_f32(vld1q_f32(weight + i), scale_)));
            };
            vst1q_u16(weights_[row], vminq_u16(vcombine_u16(scaled(0), scaled(4)), vdupq_n_u16(most)));
        }
    }

    // The limit is raised by more than what Patch::distance() loses by rounding.
    void setLimit(float distance) { limit_ = uint32_t(std::min(distance * scale_ * 1.00001f + 1, 4e9f)); }

    // Returns true only if the distance to the source's patch isn't less than the limit.
    bool reachesLimit(Match source) const
    {
        const Pixel* const here = patch_.pixels_ - patchRadius;
        const Pixel* const there = &patch_.level_.pixels[patch_.level_.at(source) - patchRadius];
        uint32x4_t sums = vdupq_n_u32(0);
        const auto addRow = [&](int row) {
            const EightSquares squares(here[row * patch_.stride_].colour,
                                       there[row * patch_.level_.width].colour);
            const uint16x8_t all = vqaddq_u16(vqaddq_u16(squares.of[0], squares.of[1]), squares.of[2]);
            const uint16x8_t weight = vld1q_u16(weights_[row + patchRadius]);
            sums = vmlal_u16(sums, vget_low_u16(all), vget_low_u16(weight));
            sums = vmlal_u16(sums, vget_high_u16(all), vget_high_u16(weight));
        };
#pragma unroll
        for (const int middle : {0, -1, 1}) {
            addRow(middle - 3);
            addRow(middle);
            addRow(middle + 3);
            const uint32x2_t pairs = vadd_u32(vget_low_u32(sums), vget_high_u32(sums));
            if (vget_lane_u32(vpadd_u32(pairs, pairs), 0) >= limit_)
                return true;
        }
        return false;
    }

private:
    static constexpr uint16_t most = 800; // sums of 72 saturated squares with this weight fit 32 bits

    const Patch& patch_;
    float scale_;
    uint32_t limit_;
    uint16_t weights_[patchSize][8];
};

// Draws random sources, which are the pixels that can be a match.
class Drawing {
public:
    Drawing(const Level& level, Generator& generator)
        : level_(level), area_(level.search), generator_(generator)
    {
        if (area_.empty())
            return;
        // Only in the target area are there pixels that aren't sources.
        const Area excluded = level.target.within(area_);
        count_ = size_t(area_.columns()) * area_.rows();
        for (int32_t y = excluded.y0; y <= excluded.y1; ++y)
            for (int32_t x = excluded.x0; x <= excluded.x1; ++x)
                count_ -= !level.pixels[level.at(x, y)].isSource;
        // When fewer than 1 in 64 pixels are sources, it takes too long to hit one: then they are listed.
        if (count_ < size_t(area_.columns()) * area_.rows() / 64)
            for (int32_t y = area_.y0; y <= area_.y1; ++y)
                for (int32_t x = area_.x0; x <= area_.x1; ++x)
                    if (level.pixels[level.at(x, y)].isSource)
                        few_.push_back({int16_t(x), int16_t(y)});
    }

    bool possible() const { return count_; }
    Match draw()
    {
        if (!few_.empty())
            return few_[generator_() % few_.size()];
        for (;;) {
            const int32_t x = area_.x0 + int32_t(generator_() % uint32_t(area_.columns()));
            const int32_t y = area_.y0 + int32_t(generator_() % uint32_t(area_.rows()));
            if (level_.pixels[level_.at(x, y)].isSource)
                return {int16_t(x), int16_t(y)};
        }
    }

private:
    const Level& level_;
    const Area area_;
    Generator& generator_;
    size_t count_ = 0;
    std::vector<Match> few_;
};

// Improves the match of one pixel.
class Search {
public:
    Search(Level& level, int32_t x, int32_t y)
        : best(level.match[level.at(x, y)]), level_(level), patch_(level, x, y), bound_(patch_)
    {
        const size_t at = level.at(x, y);
        // level.distance is only valid for awake pixels. For others, colours in the patches may have changed
        // since it was computed.
        if (!std::exchange(level.awake[at], 1))
            level.distance[at] = patch_.distance(best);
        least = level.distance[at];
        bound_.setLimit(least);
    }

    // Tries the match of the neighbour at (x - dx, y - dy), shifted by (dx, dy).
    void follow(Match neighbour, int32_t dx, int32_t dy)
    {
        const Match candidate = {int16_t(neighbour.x + dx), int16_t(neighbour.y + dy)};
        if (level_.search.contains(candidate.x, candidate.y) && level_.pixels[level_.at(candidate)].isSource)
            offer(candidate);
    }

    // Tries random places around the best match so far, within a radius that halves from one to the next.
    void lookAround(Generator& random)
    {
        Place places[ahead];
        for (int32_t radius = level_.imageSize, attempts = 0; radius > 0;) {
            draw(places, radius, random);
            // When a place isn't a source, or becomes the best match, those after it no longer fit and are
            // drawn again. Up to ten attempts to hit a source are made with the same radius.
            for (const Place* place = places; place < places + ahead && radius > 0; ++place) {
                random = place->after;
                const Match match = {int16_t(place->x), int16_t(place->y)};
                const bool isSource = level_.pixels[level_.at(match)].isSource;
                if (!isSource && ++attempts < 10)
                    break;
                attempts = 0;
                radius /= 2;
                if (isSource && offer(match))
                    break;
            }
        }
    }

    Match best;
    float least; // the distance of the best match

private:
    struct Place {
        int32_t x, y;
        Generator after; // its last two numbers have given x and y
    };

    static constexpr int ahead = 4;

    // Draws a place within the radius, the next within half of it, and so on. Several are drawn before the
    // first is compared, so that their pixels arrive from memory in the meantime. There are always places to
    // draw from, as the best match lies in the search area.
    void draw(Place* to, int32_t radius, Generator random) const
    {
        const Area& area = level_.search;
        const int32x4_t centre = {best.x, best.y, best.x, best.y};
        const int32x4_t from = {area.x0, area.y0, area.x0, area.y0},
                        end = {area.x1, area.y1, area.x1, area.y1};
        const Pixel* const pixels = level_.pixels.get();
        const int32_t width = level_.width;
        for (int i = 0; i < ahead; ++i) {
            random();
            random();
            to[i].after = random;
        }
        for (int i = 0; i < ahead; i += 2, radius /= 4) {
            const int32x4_t away = {radius, radius, radius / 2, radius / 2};
            const int32x4_t first = vmaxq_s32(vsubq_s32(centre, away), from);
            const int32x4_t steps = vsubq_s32(vminq_s32(vaddq_s32(centre, away), end), first);
            const float32x4_t sizes = vcvtq_f32_s32(vaddq_s32(steps, vdupq_n_s32(1)));
            const uint32x4_t numbers = vcombine_u32(vld1_u32(&to[i].after.z), vld1_u32(&to[i + 1].after.z));
            const float32x4_t parts = vcvtq_n_f32_u32(numbers, 32); // may round to 1
            const int32x4_t at = vaddq_s32(first, vminq_s32(vcvtq_s32_f32(vmulq_f32(parts, sizes)), steps));
            vst1_s32(&to[i].x, vget_low_s32(at));
            vst1_s32(&to[i + 1].x, vget_high_s32(at));
        }
        for (int i = 0; i < ahead; ++i) {
            const Pixel* const pixel = pixels + to[i].y * width + to[i].x;
            for (int row = -3; row <= 3; row += 3) {
                nmb::prefetchLine<-16>(pixel + row * width);
                nmb::prefetchLine<16>(pixel + row * width);
            }
        }
    }

    // Returns true when the candidate becomes the best match.
    bool offer(Match candidate)
    {
        if ((candidate.x == best.x && candidate.y == best.y) || bound_.reachesLimit(candidate))
            return false;
        const float distance = patch_.distance(candidate);
        if (distance >= least)
            return false;
        best = candidate;
        least = distance;
        bound_.setLimit(least);
        return true;
    }

    const Level& level_;
    const Patch patch_;
    LowerBound bound_;
};

// Finds the active pixels in a row, which the pass treats: they get max(pass, 1) or more. Pass 0 treats all
// awake pixels. Besides, each pass treats pixels whose own match or a direct neighbour's has changed since
// the pass before. Neighbours outside "rows" don't count, because other threads may be changing them.
void findActive(const Level& level, const Area& rows, int32_t y, int32_t pass, uint8_t* to)
{
    const size_t first = level.at(rows.x0, y);
    const uint8_t* const moved = level.moved + first;
    const int32_t count = rows.columns();
    const auto include = [](const uint8_t* from, uint8_t* to, int32_t count) {
        for (int32_t i = 0; i < count; ++i)
            to[i] = std::max(to[i], from[i]);
    };
    std::copy_n(moved, count, to);
    include(moved, to + 1, count - 1);
    include(moved + 1, to, count - 1);
    if (y != rows.y0)
        include(moved - level.width, to, count);
    if (y != rows.y1)
        include(moved + level.width, to, count);
    if (pass == 0)
        include(level.awake + first, to, count);
}

// Returns false when the search has found no better match.
bool take(Level& level, size_t at, const Search& found, int32_t pass)
{
    if (found.least >= level.distance[at])
        return false;
    level.state[at] = std::min<uint8_t>(level.state[at], hole);
    level.match[at] = found.best;
    level.distance[at] = found.least;
    level.moved[at] = uint8_t(pass + 1);
    return true;
}

} // namespace

float ircPatchDistance(const Level& level, int32_t x, int32_t y, Match source)
{
    return Patch(level, x, y).distance(source);
}

void ircFindSources(Level& level)
{
    const Area& target = level.target;
    const int32_t beyondX = std::max(2 * patchRadius, target.columns());
    const int32_t beyondY = std::max(2 * patchRadius, target.rows());
    const Area asked =
        Area{target.x0 - beyondX, target.x1 + beyondX, target.y0 - beyondY, target.y1 + beyondY}.within(
            level.all());
    level.search = asked.within(level.all().widened(-patchRadius));

    // A patch touches the hole when its centre lies in the hole widened by the patch's radius.
    const size_t first = level.at(target.x0, target.y0);
    const uint8_t* from = &level.state[first];
    for (int32_t by = 0; by < patchRadius; ++by) {
        uint8_t* const to = (by % 2 ? level.moved : level.awake) + first;
        nmbFilterDilate3x3u8_v2(from, target.columns(), target.rows(), level.width, to, level.width);
        from = to;
    }
    for (int32_t y = 0; y < target.rows(); ++y)
        for (int32_t x = 0; x < target.columns(); ++x)
            level.pixels[first + y * level.width + x].isSource = !from[y * level.width + x];
}

bool ircInitNnf(Level& level, Generator& generator)
{
    Drawing drawing(level, generator);
    for (int32_t y = level.target.y0; y <= level.target.y1; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x) {
            const size_t at = level.at(x, y);
            level.match[at] = level.pixels[at].isSource || !drawing.possible() ? Match{int16_t(x), int16_t(y)}
                                                                               : drawing.draw();
        }
    return drawing.possible();
}

bool ircUpsampleNnf(Level& level, const Level& coarse, Generator& generator)
{
    Drawing drawing(level, generator);
    for (int32_t y = level.target.y0; y <= level.target.y1; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x) {
            const size_t at = level.at(x, y), parent = coarse.at(x >> 1, y >> 1);
            level.match[at] = {int16_t(x), int16_t(y)};
            if (level.pixels[at].isSource)
                continue;
            // Outside its target area the coarser level has no matches: there each pixel counts as its own
            // match.
            const Match above = coarse.target.contains(x >> 1, y >> 1)
                                    ? coarse.match[parent]
                                    : Match{int16_t(x >> 1), int16_t(y >> 1)};
            const Match candidate = {int16_t(2 * above.x + (x & 1)), int16_t(2 * above.y + (y & 1))};
            if (level.state[at]) {
                // The pixel still shows the object. It gets the match's colour, or that of the coarser level
                // when the match lies in the hole, too.
                if (level.state[level.at(candidate)] == hole)
                    std::copy_n(coarse.pixels[parent].colour, 3, level.pixels[at].colour);
                else
                    level.copyColour(at, level.at(candidate));
            }
            if (level.search.contains(candidate.x, candidate.y) && level.pixels[level.at(candidate)].isSource)
                level.match[at] = candidate;
            else if (drawing.possible()) {
                level.match[at] = drawing.draw();
                level.state[at] = atRandom;
            }
        }
    return drawing.possible();
}

void ircUpdateNnf(Level& level, Generator& generator, int32_t rowStart, int32_t rowEnd, int32_t pass,
                  const Match* rowBefore)
{
    const Area rows = {level.target.x0, level.target.x1, rowStart, rowEnd};
    const int32_t d = pass % 2 ? -1 : 1;
    const int32_t firstRow = d > 0 ? rows.y0 : rows.y1, lastRow = d > 0 ? rows.y1 : rows.y0;
    const int32_t firstColumn = d > 0 ? rows.x0 : rows.x1, lastColumn = d > 0 ? rows.x1 : rows.x0;
    Generator random = generator;
    std::vector<uint8_t> active(rows.columns());

    for (int32_t y = firstRow; y != lastRow + d; y += d) {
        const Match* const before = y == firstRow ? rowBefore : &level.match[level.at(0, y - d)];
        findActive(level, rows, y, pass, active.data());
        bool hasMoved = false; // whether this pass has changed the match of the pixel before
        for (int32_t x = firstColumn; x != lastColumn + d; x += d) {
            const size_t at = level.at(x, y);
            if (!std::exchange(hasMoved, false) && active[x - rows.x0] < std::max(pass, 1))
                continue;
            // Sources need no match, and a distance of 0 can't be improved.
            if (level.pixels[at].isSource || (level.awake[at] && level.distance[at] == 0))
                continue;
            Search search(level, x, y);
            if (x != firstColumn)
                search.follow(level.match[level.at(x - d, y)], d, 0);
            if (before)
                search.follow(before[x], 0, d);
            search.lookAround(random);
            hasMoved = take(level, at, search, pass);
        }
    }
    generator = random;
}

void ircRefreshDistances(Level& level, int32_t rowStart, int32_t rowEnd)
{
    for (int32_t y = rowStart; y <= rowEnd; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x)
            if (const size_t at = level.at(x, y); level.awake[at] && !level.pixels[at].isSource)
                level.distance[at] = ircPatchDistance(level, x, y, level.match[at]);
}

} // namespace TARU
