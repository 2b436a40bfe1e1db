#include "engine/removal/patchMatch.h"

#include "lanes/neon.h"
#include "nimbro/filters.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace TARU {
namespace {

constexpr int32_t patchSize = 2 * patchRadius + 1;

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

    // Returns the distance to the source's patch, or an incomplete sum as soon as that has reached the limit.
    float distance(Match source, float limit) const
    {
        if (source.x == x_ && source.y == y_)
            return 0;
        const Pixel* const there = &level_.pixels[level_.at(source)];
        float32x4_t sums = vdupq_n_f32(0);
        addRow(sums, there, 0);
        for (int32_t by = 1;; ++by) {
            const float32x2_t pairs = vadd_f32(vget_low_f32(sums), vget_high_f32(sums));
            const float sum = vget_lane_f32(pairs, 0) + vget_lane_f32(pairs, 1);
            if (sum >= limit || by > patchRadius)
                return sum;
            addRow(sums, there, -by);
            addRow(sums, there, by);
        }
    }

private:
    void addRow(float32x4_t& sums, const Pixel* there, ptrdiff_t row) const
    {
        const uint8_t* const a = pixels_[row * stride_ - patchRadius].colour;
        const uint8_t* const b = there[row * level_.width - patchRadius].colour;
        const float* const weight = weights_ + row * stride_ - patchRadius;
        const uint8x16_t colours = vreinterpretq_u8_u32(vdupq_n_u32(0xFFFFFF));
        // Squares the differences of pixels. Each pixel gives two sums: of channels 0 and 1, and of channel
        // 2.
        const auto squares = [](uint8x8_t difference) {
            return vpaddlq_u16(vmull_u8(difference, difference));
        };
        const auto toFloat = [](uint32x4_t a) { return vcvtq_f32_s32(vreinterpretq_s32_u32(a)); };
        for (int i = 0; i < 8; i += 4) {
            const uint8x16_t difference =
                vandq_u8(vabdq_u8(vld1q_u8(a + 4 * i), vld1q_u8(b + 4 * i)), colours);
            const uint32x4x2_t parts =
                vuzpq_u32(squares(vget_low_u8(difference)), squares(vget_high_u8(difference)));
            sums = vaddq_f32(
                sums, vmulq_f32(vld1q_f32(weight + i), toFloat(vaddq_u32(parts.val[0], parts.val[1]))));
        }
        // The ninth pixel. Its two sums stay in two lanes, as all lanes are added up at the end.
        const uint8x8_t last = vand_u8(vabd_u8(vld1_u8(a + 32), vld1_u8(b + 32)), vcreate_u8(0xFFFFFF));
        sums = vaddq_f32(sums, vmulq_f32(vdupq_n_f32(weight[8]), toFloat(squares(last))));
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

struct Range {
    int32_t first, size;
};

// The positions from "first" to "last", both included, that are at most "radius" away from the centre. When
// there are none, the size is 0 or negative.
Range window(int32_t centre, int32_t radius, int32_t first, int32_t last)
{
    first = std::max(centre - radius, first);
    return {first, std::min(centre + radius, last) - first + 1};
}

int32_t pick(uint32_t random, Range range)
{
    const float part = float(random) * 0x1p-32f; // may round to 1
    return range.first + std::min(int32_t(part * float(range.size)), range.size - 1);
}

// Improves the match of one pixel.
class Search {
public:
    Search(Level& level, int32_t x, int32_t y)
        : best(level.match[level.at(x, y)]), level_(level), patch_(level, x, y)
    {
        const size_t at = level.at(x, y);
        // level.distance is only valid for awake pixels. For others, colours in the patches may have changed
        // since it was computed.
        if (!std::exchange(level.awake[at], 1))
            level.distance[at] = patch_.distance(best, INFINITY);
        least = level.distance[at];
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
        const Area& area = level_.search;
        for (int32_t radius = level_.imageSize; radius > 0; radius /= 2) {
            const Range columns = window(best.x, radius, area.x0, area.x1);
            const Range rows = window(best.y, radius, area.y0, area.y1);
            if (columns.size <= 0 || rows.size <= 0)
                return;
            for (int attempt = 0; attempt < 10; ++attempt) {
                const int32_t column = pick(random(), columns), row = pick(random(), rows);
                if (level_.pixels[level_.at(column, row)].isSource) {
                    offer({int16_t(column), int16_t(row)});
                    break;
                }
            }
        }
    }

    Match best;
    float least; // the distance of the best match

private:
    void offer(Match candidate)
    {
        if (candidate.x == best.x && candidate.y == best.y)
            return;
        const float distance = patch_.distance(candidate, least);
        if (distance < least) {
            best = candidate;
            least = distance;
        }
    }

    const Level& level_;
    const Patch patch_;
};

// Tells whether to search for a better match. Sources need none, and a distance of 0 can't be improved. Pass
// 0 treats all awake pixels. Besides, each pass treats pixels whose own match or a neighbour's has changed
// since the pass before; neighbours outside "rows" don't count, because other threads may be changing them.
bool mayImprove(const Level& level, const Area& rows, int32_t x, int32_t y, int32_t pass)
{
    const size_t at = level.at(x, y);
    if (level.pixels[at].isSource || (level.awake[at] && level.distance[at] == 0))
        return false;
    const auto hasMoved = [&](size_t there) { return level.moved[there] >= std::max(pass, 1); };
    return (pass == 0 && level.awake[at]) || hasMoved(at) || (x != rows.x0 && hasMoved(at - 1)) ||
           (x != rows.x1 && hasMoved(at + 1)) || (y != rows.y0 && hasMoved(at - level.width)) ||
           (y != rows.y1 && hasMoved(at + level.width));
}

void take(Level& level, int32_t x, int32_t y, const Search& found, int32_t pass)
{
    const size_t at = level.at(x, y);
    if (found.least >= level.distance[at])
        return;
    level.state[at] = std::min<uint8_t>(level.state[at], hole);
    level.match[at] = found.best;
    level.distance[at] = found.least;
    level.moved[at] = uint8_t(pass + 1);
}

} // namespace

float ircPatchDistance(const Level& level, int32_t x, int32_t y, Match source)
{
    return Patch(level, x, y).distance(source, INFINITY);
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

    for (int32_t y = firstRow; y != lastRow + d; y += d) {
        const Match* const before = y == firstRow ? rowBefore : &level.match[level.at(0, y - d)];
        for (int32_t x = firstColumn; x != lastColumn + d; x += d) {
            if (!mayImprove(level, rows, x, y, pass))
                continue;
            Search search(level, x, y);
            if (x != firstColumn)
                search.follow(level.match[level.at(x - d, y)], d, 0);
            if (before)
                search.follow(before[x], 0, d);
            search.lookAround(random);
            take(level, x, y, search, pass);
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
