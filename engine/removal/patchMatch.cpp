#include "engine/removal/patchMatch.h"

#include "lanes/neon.h"

#include <cmath>
#include <cstring>

namespace TARU {
namespace {

constexpr int32_t patchSize = 2 * patchRadius + 1;

// The patch around one pixel, to be compared with many. Rows have 12 columns, the last three without weight,
// as have those beyond the picture's edge.
class Patch {
public:
    Patch(const Level& level, int32_t x, int32_t y) : level(level), x(x), y(y)
    {
        const Area inside = Area{x, x, y, y}.widened(patchRadius).within(level.all());
        first = inside.y0 - y + patchRadius;
        end = inside.y1 - y + patchRadius + 1;
        const int32_t left = inside.x0 - x + patchRadius;
        const bool whole = inside.columns() == patchSize;
        for (int32_t row = first; row < end; ++row) {
            const size_t from = level.at(inside.x0, y + row - patchRadius);
            if (whole) {
                for (int c = 0; c < 3; ++c)
                    memcpy(colours[row][c], &level.plane[c][from], 16);
                memcpy(weights[row], level.weights + from, patchSize * sizeof(float));
                memset(weights[row] + patchSize, 0, 3 * sizeof(float));
            } else {
                memset(colours[row], 0, sizeof colours[row]);
                memset(weights[row], 0, sizeof weights[row]);
                for (int c = 0; c < 3; ++c)
                    memcpy(colours[row][c] + left, &level.plane[c][from], inside.columns());
                memcpy(weights[row] + left, level.weights + from, inside.columns() * sizeof(float));
            }
        }
    }

    // Stops when the distance reaches the limit, and returns what it has by then.
    float distance(Match source, float limit) const
    {
        if (source.x == x && source.y == y)
            return 0;
        size_t at = level.at(source.x - patchRadius, source.y - patchRadius + first);
        float32x4_t sums = vdupq_n_f32(0), more = sums;
        float sum = 0;
        for (int32_t row = first; row < end;) {
            for (const int32_t stop = std::min(row + (row == first ? 1 : 2), end); row < stop;
                 ++row, at += level.width) {
                uint16x8_t squares[3];
                uint16x4_t last[3];
                for (int c = 0; c < 3; ++c) {
                    const uint8_t* const there = &level.plane[c][at];
                    const uint8x8_t a = vabd_u8(vld1_u8(colours[row][c]), vld1_u8(there));
                    const uint8x8_t b = vabd_u8(vld1_u8(colours[row][c] + 8), vld1_u8(there + 8));
                    squares[c] = vmull_u8(a, a);
                    last[c] = vget_low_u16(vmull_u8(b, b));
                }
                const auto weighted = [](uint16x4_t a, uint16x4_t b, uint16x4_t c, const float* weight) {
                    const uint32x4_t sum = vaddw_u16(vaddl_u16(a, b), c);
                    return vmulq_f32(vld1q_f32(weight), vcvtq_f32_s32(vreinterpretq_s32_u32(sum)));
                };
                sums = vaddq_f32(sums, weighted(vget_low_u16(squares[0]), vget_low_u16(squares[1]),
                                                vget_low_u16(squares[2]), weights[row]));
                more = vaddq_f32(more, weighted(vget_high_u16(squares[0]), vget_high_u16(squares[1]),
                                                vget_high_u16(squares[2]), weights[row] + 4));
                sums = vaddq_f32(sums, weighted(last[0], last[1], last[2], weights[row] + 8));
            }
            const float32x4_t both = vaddq_f32(sums, more);
            const float32x2_t pairs = vadd_f32(vget_low_f32(both), vget_high_f32(both));
            sum = vget_lane_f32(pairs, 0) + vget_lane_f32(pairs, 1);
            if (sum >= limit)
                break;
        }
        return sum;
    }

private:
    const Level& level;
    const int32_t x, y;
    int32_t first, end; // the rows inside the picture
    uint8_t colours[patchSize][3][16];
    float weights[patchSize][12];
};

// Draws pixels that can be matches.
class Drawing {
public:
    Drawing(const Level& level, Generator& generator) : level(level), area(level.search), generator(generator)
    {
        if (area.empty())
            return;
        for (int32_t y = area.y0; y <= area.y1; ++y)
            count +=
                std::count(level.valid + level.at(area.x0, y), level.valid + level.at(area.x1, y) + 1, 1);
        // Where they are few, it would take too long to hit one.
        if (count < size_t(area.columns()) * area.rows() / 64)
            for (int32_t y = area.y0; y <= area.y1; ++y)
                for (int32_t x = area.x0; x <= area.x1; ++x)
                    if (level.valid[level.at(x, y)])
                        few.push_back({int16_t(x), int16_t(y)});
    }

    bool possible() const { return count; }
    Match draw()
    {
        if (!few.empty())
            return few[generator() % few.size()];
        for (;;) {
            const int32_t x = area.x0 + int32_t(generator() % uint32_t(area.columns()));
            const int32_t y = area.y0 + int32_t(generator() % uint32_t(area.rows()));
            if (level.valid[level.at(x, y)])
                return {int16_t(x), int16_t(y)};
        }
    }

private:
    const Level& level;
    const Area area;
    Generator& generator;
    size_t count = 0;
    std::vector<Match> few;
};

struct Range {
    int32_t first, size;
};

// Around a place, but within the limits.
Range window(int32_t centre, int32_t radius, int32_t first, int32_t last)
{
    first = std::max(centre - radius, first);
    return {first, std::min(centre + radius, last) - first + 1};
}

int32_t pick(uint32_t random, Range range)
{
    // The largest numbers round up to the whole size.
    const float part = float(random) * 0x1p-32f * float(range.size);
    return range.first + std::min(int32_t(part), range.size - 1);
}

} // namespace

float ircPatchDistance(const Level& level, int32_t x, int32_t y, Match source)
{
    return Patch(level, x, y).distance(source, INFINITY);
}

void ircValidMap(Level& level, uint8_t* scratch)
{
    const Area& target = level.target;
    const int32_t beyondX = std::max(2 * patchRadius, target.columns());
    const int32_t beyondY = std::max(2 * patchRadius, target.rows());
    const Area asked =
        Area{target.x0 - beyondX, target.x1 + beyondX, target.y0 - beyondY, target.y1 + beyondY}.within(
            level.all());
    level.search = asked.within(level.all().widened(-patchRadius));

    // Whether there is a hole in the patch: first along the rows, then down the columns.
    const Area rows = asked.widened(patchRadius).within(level.all());
    for (int32_t y = rows.y0; y <= rows.y1; ++y) {
        const uint8_t* const from = &level.state[level.at(0, y)];
        uint8_t* const to = scratch + level.at(0, y);
        memcpy(to, from, level.width);
        for (int32_t by = 1; by <= std::min(patchRadius, level.width - 1); ++by) {
            for (int32_t x = by; x < level.width; ++x)
                to[x] |= from[x - by];
            for (int32_t x = 0; x < level.width - by; ++x)
                to[x] |= from[x + by];
        }
    }
    for (int32_t y = asked.y0; y <= asked.y1; ++y) {
        uint8_t* const to = level.valid + level.at(0, y);
        memset(to, 0, level.width);
        for (int32_t row = std::max(y - patchRadius, 0); row <= std::min(y + patchRadius, level.height - 1);
             ++row) {
            const uint8_t* const from = scratch + level.at(0, row);
            for (int32_t x = 0; x < level.width; ++x)
                to[x] |= from[x];
        }
        for (int32_t x = 0; x < level.width; ++x)
            to[x] = !to[x];
    }
}

bool ircInitNnf(Level& level, Generator& generator)
{
    Drawing drawing(level, generator);
    for (int32_t y = level.target.y0; y <= level.target.y1; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x) {
            const size_t at = level.at(x, y);
            level.match[at] =
                level.valid[at] || !drawing.possible() ? Match{int16_t(x), int16_t(y)} : drawing.draw();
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
            if (level.valid[at])
                continue;
            // A hole that vanished there left no matches.
            const Match above = coarse.target.contains(x >> 1, y >> 1)
                                    ? coarse.match[parent]
                                    : Match{int16_t(x >> 1), int16_t(y >> 1)};
            const Match candidate = {int16_t(2 * above.x + (x & 1)), int16_t(2 * above.y + (y & 1))};
            if (level.state[at]) {
                // In the hole there is still the object: the coarser level knows better.
                if (level.state[level.at(candidate)])
                    for (int c = 0; c < 3; ++c)
                        level.plane[c][at] = coarse.plane[c][parent];
                else
                    level.copyColour(at, level.at(candidate));
            }
            if (level.search.contains(candidate.x, candidate.y) && level.valid[level.at(candidate)])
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
    const Area target = level.target, search = level.search;
    const int32_t d = pass % 2 ? -1 : 1;
    const int32_t firstRow = d > 0 ? rowStart : rowEnd, lastRow = d > 0 ? rowEnd : rowStart;
    const int32_t firstColumn = d > 0 ? target.x0 : target.x1, lastColumn = d > 0 ? target.x1 : target.x0;
    Generator random = generator;

    for (int32_t y = firstRow; y != lastRow + d; y += d) {
        const Match* const before = y == firstRow ? rowBefore : &level.match[level.at(0, y - d)];
        for (int32_t x = firstColumn; x != lastColumn + d; x += d) {
            const size_t at = level.at(x, y);
            if (level.valid[at])
                continue;
            const Patch patch(level, x, y);
            Match best = level.match[at];
            float least = level.distance[at];
            const auto offer = [&](Match candidate) {
                if (candidate.x == best.x && candidate.y == best.y)
                    return;
                const float distance = patch.distance(candidate, least);
                if (distance < least) {
                    best = candidate;
                    least = distance;
                }
            };
            const auto isSource = [&](Match m) {
                return search.contains(m.x, m.y) && level.valid[level.at(m)];
            };

            if (x != firstColumn) {
                const Match beside = level.match[at - d];
                const Match candidate = {int16_t(beside.x + d), beside.y};
                if (isSource(candidate))
                    offer(candidate);
            }
            if (before) {
                const Match candidate = {before[x].x, int16_t(before[x].y + d)};
                if (isSource(candidate))
                    offer(candidate);
            }
            for (int32_t radius = std::max(level.width, level.height); radius > 0; radius /= 2) {
                const Range columns = window(best.x, radius, search.x0, search.x1);
                const Range rows = window(best.y, radius, search.y0, search.y1);
                if (columns.size <= 0 || rows.size <= 0)
                    break;
                for (int attempt = 0; attempt < 10; ++attempt) {
                    const int32_t column = pick(random(), columns), row = pick(random(), rows);
                    if (level.valid[level.at(column, row)]) {
                        offer({int16_t(column), int16_t(row)});
                        break;
                    }
                }
            }

            if (level.state[at] >= atRandom && least < level.distance[at])
                level.state[at] = hole;
            level.match[at] = best;
            level.distance[at] = least;
        }
    }
    generator = random;
}

void ircRefreshDistances(Level& level, int32_t rowStart, int32_t rowEnd)
{
    for (int32_t y = rowStart; y <= rowEnd; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x)
            if (const size_t at = level.at(x, y); !level.valid[at])
                level.distance[at] = ircPatchDistance(level, x, y, level.match[at]);
}

} // namespace TARU
