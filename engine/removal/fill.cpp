#include "engine/removal/fill.h"

#include "engine/editing/picture.h"
#include "nimbro/filters.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace TARU {
namespace {

constexpr float infinite = 1e20f;

// Sets the weights of known pixels to 1, and those in the hole to weight(squared distance to the nearest
// known pixel).
template <class Weight>
void weigh(Level& level, Weight weight)
{
    const Area& target = level.target;
    const Area patches = target.widened(patchRadius).within(level.all());
    for (int32_t y = patches.y0; y <= patches.y1; ++y)
        std::fill_n(level.weights + level.at(patches.x0, y), patches.columns(), 1.f);
    const Area around = target.widened(1).within(level.all()); // with a margin of known pixels
    const std::vector<float> distances = squaredDistances(level.state.get(), level.width, around);
    auto distance = distances.begin();
    for (int32_t y = around.y0; y <= around.y1; ++y)
        for (int32_t x = around.x0; x <= around.x1; ++x, ++distance)
            if (*distance > 0)
                level.weights[level.at(x, y)] = float(weight(*distance));
}

// Computes weighted means of IrcRing::value, which holds colours or corrections of colours, for pixels in one
// row of the hole. The weight is the inverse squared distance between the pixel and a pixel of the ring.
// Pixels are collected and computed 8 at a time, as vectors.
class Batch {
public:
    Batch(const IrcRing& ring, int32_t y) : ring_(ring), y_(y), end_(ring.size())
    {
        // A hole such as lettering across a large picture has a ring that is too long to sum up for each
        // pixel. Of a ring with more than "many" pixels, only those at most "near" rows away are used, if
        // there are any: they have most of the weight.
        constexpr size_t many = 20000;
        constexpr int32_t near = 16;
        if (ring.size() > many) {
            const auto from = std::lower_bound(ring.y.begin(), ring.y.end(), y - near);
            const auto to = std::upper_bound(from, ring.y.end(), y + near);
            if (from != to) {
                first_ = size_t(from - ring.y.begin());
                end_ = size_t(to - ring.y.begin());
            }
        }
        if (ring.inverseSquares.empty())
            return;
        steps_.reserve(end_ - first_);
        for (size_t r = first_; r < end_; ++r)
            steps_.push_back(std::abs(ring.y[r] - y) * ring.stride + ring.stride / 2 - ring.x[r]);
    }

    // Adds the pixel in column x. Once 8 are collected, calls take(column, mean0, mean1, mean2) for each,
    // with the means of the three channels. finish() does so for the remaining pixels.
    template <class Take>
    void add(int32_t x, Take&& take)
    {
        columns_[count_++] = x;
        if (count_ == size)
            finish(take);
    }
    template <class Take>
    void finish(Take&& take)
    {
        if (!count_)
            return;
        std::iota(columns_ + count_, columns_ + size, columns_[count_ - 1] + 1);
        if (!steps_.empty() && columns_[size - 1] - columns_[0] == size - 1)
            sumUp([this](size_t r, float* weights) {
                std::copy_n(&ring_.inverseSquares[steps_[r - first_] + columns_[0]], size, weights);
            });
        else
            sumUp([this](size_t r, float* weights) {
                const float atX = float(ring_.x[r]), dy = float(ring_.y[r] - y_);
                for (int i = 0; i < size; ++i) {
                    const float dx = float(columns_[i]) - atX;
                    weights[i] = 1 / (dx * dx + dy * dy);
                }
            });
        for (int i = 0; i < count_; ++i)
            take(columns_[i], sums_[0][i] / total_[i], sums_[1][i] / total_[i], sums_[2][i] / total_[i]);
        count_ = 0;
    }

private:
    static constexpr int size = 8;

    // weigh(r, weights) computes the weights of the ring's pixel r for the 8 columns.
    template <class Weigh>
    void sumUp(Weigh&& weigh)
    {
        float weights[size], all[size] = {}, s0[size] = {}, s1[size] = {}, s2[size] = {};
        for (size_t r = first_; r < end_; ++r) {
            weigh(r, weights);
            const float v0 = ring_.value[0][r], v1 = ring_.value[1][r], v2 = ring_.value[2][r];
            for (int i = 0; i < size; ++i) {
                all[i] += weights[i];
                s0[i] += weights[i] * v0;
                s1[i] += weights[i] * v1;
                s2[i] += weights[i] * v2;
            }
        }
        std::copy_n(all, size, total_);
        std::copy_n(s0, size, sums_[0]);
        std::copy_n(s1, size, sums_[1]);
        std::copy_n(s2, size, sums_[2]);
    }

    const IrcRing& ring_;
    const int32_t y_;
    // The means are taken over the ring's pixels from index first_ to before end_: over all, or over those
    // in rows near y. The ring is sorted by y.
    size_t first_ = 0, end_;
    std::vector<int32_t> steps_; // where column 0 of row y has its weight for each of these pixels
    int count_ = 0;
    int32_t columns_[size];
    float total_[size], sums_[3][size];
};

} // namespace

void ircDistanceTransform1D(const float* f, float* d, Parabola* envelope, int32_t n)
{
    const auto meeting = [f](int32_t q, int32_t v) {
        return ((f[q] + float(q * q)) - (f[v] + float(v * v))) * (0.5f / float(q - v));
    };
    int32_t k = 0;
    envelope[0] = {-infinite, 0};
    for (int32_t q = 1; q < n; ++q) {
        float from = meeting(q, envelope[k].at);
        while (k > 0 && from < envelope[k].from)
            from = meeting(q, envelope[--k].at);
        envelope[++k] = {from, q};
    }
    envelope[k + 1].from = infinite;
    k = 0;
    for (int32_t q = 0; q < n; ++q) {
        while (envelope[k + 1].from < float(q))
            ++k;
        const int32_t away = q - envelope[k].at;
        d[q] = float(away * away) + f[envelope[k].at];
    }
}

std::vector<float> squaredDistances(const uint8_t* state, size_t stride, Area area)
{
    if (area.empty())
        return {};
    const int32_t width = area.columns(), height = area.rows();
    std::vector<float> result(size_t(width) * height);
    const auto row = [&](int32_t y) { return &result[size_t(y) * width]; };

    // First the distance to the nearest known pixel in the same column: upwards, then also downwards.
    for (int32_t y = 0; y < height; ++y) {
        const uint8_t* const marks = state + (area.y0 + y) * stride + area.x0;
        float* const to = row(y);
        const float* const above = y ? row(y - 1) : nullptr;
        for (int32_t x = 0; x < width; ++x)
            to[x] = marks[x] ? above ? above[x] + 1 : infinite : 0;
    }
    for (int32_t y = height - 2; y >= 0; --y) {
        float* const to = row(y);
        for (int32_t x = 0; x < width; ++x)
            to[x] = std::min(to[x], to[x + width] + 1);
    }

    std::vector<float> squares(width);
    std::vector<Parabola> envelope(width + 1);
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x)
            squares[x] = row(y)[x] < infinite ? row(y)[x] * row(y)[x] : infinite;
        ircDistanceTransform1D(squares.data(), row(y), envelope.data(), width);
    }
    return result;
}

void ircWeightMapPow(Level& level)
{
    weigh(level, [](float squared) { return std::pow(1.5, -std::sqrt(double(squared))); });
}

void ircWeightMapGauss(Level& level)
{
    weigh(level, [](float squared) { return std::exp(-double(squared * 0.02f)); });
}

IrcRing ringAround(const Level& level, Area area, uint8_t* scratch)
{
    IrcRing ring;
    if (area.empty())
        return ring;
    // Past the area's end there may be copies of the picture's last column and row. They are left out of
    // the dilation: a known pixel that touches the hole only among these copies has no seam to hide.
    nmbFilterDilate3x3u8_v2(level.state.get(), area.x1 + 1, area.y1 + 1, level.width, scratch, level.width);
    for (int32_t y = area.y0; y <= area.y1; ++y)
        for (int32_t x = area.x0; x <= area.x1; ++x)
            if (const size_t at = level.at(x, y); level.state[at] != scratch[at]) {
                ring.x.push_back(x);
                ring.y.push_back(y);
                for (int c = 0; c < 3; ++c)
                    ring.value[c].push_back(level.pixels[at].colour[c]);
            }
    const int32_t columns = area.columns() + 7; // batches reach 7 columns beyond the area
    const float steps = 2 * float(columns) * float(area.rows());
    if (steps < std::min(float(ring.size()) * float(ring.size()), 1e6f)) {
        ring.stride = 2 * columns + 1;
        ring.inverseSquares.reserve(size_t(ring.stride) * area.rows());
        for (int32_t dy = 0; dy < area.rows(); ++dy)
            for (int32_t dx = -columns; dx <= columns; ++dx)
                ring.inverseSquares.push_back(1 / (float(dx) * float(dx) + float(dy) * float(dy)));
    }
    return ring;
}

void ircInitialFill(Level& level, const IrcRing& ring, int32_t rowStart, int32_t rowEnd)
{
    for (int32_t y = rowStart; y <= rowEnd; ++y) {
        const auto paint = [&](int32_t x, float v0, float v1, float v2) {
            uint8_t* const colour = level.pixels[level.at(x, y)].colour;
            colour[0] = toColour(v0);
            colour[1] = toColour(v1);
            colour[2] = toColour(v2);
        };
        Batch batch(ring, y);
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x)
            if (level.state[level.at(x, y)])
                batch.add(x, paint);
        batch.finish(paint);
    }
}

void ircCopyCentre(Level& level, int32_t rowStart, int32_t rowEnd)
{
    for (int32_t y = rowStart; y <= rowEnd; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x)
            if (const size_t at = level.at(x, y); level.state[at] == hole)
                level.copyColour(at, level.at(level.match[at]));
}

void ircSmoothVote(Level& level, int32_t rowStart, int32_t rowEnd, Pixel* result)
{
    constexpr struct {
        int32_t x, y;
        uint32_t weight;
    } voters[] = {{0, 0, 8}, {-1, 0, 1}, {1, 0, 1}, {0, -1, 1}, {0, 1, 1}};
    const Area rows = {level.target.x0, level.target.x1, rowStart, rowEnd};

    for (int32_t y = rowStart; y <= rowEnd; ++y)
        for (int32_t x = rows.x0; x <= rows.x1; ++x) {
            const size_t at = level.at(x, y);
            Pixel& pixel = *result++ = level.pixels[at];
            if (level.state[at] == hole) {
                uint32_t sums[3] = {}, weights = 0;
                for (const auto& voter : voters) {
                    if (!rows.contains(x + voter.x, y + voter.y))
                        continue;
                    const Match match = level.match[level.at(x + voter.x, y + voter.y)];
                    const size_t source = level.at(match.x - voter.x, match.y - voter.y);
                    for (int c = 0; c < 3; ++c)
                        sums[c] += voter.weight * level.pixels[source].colour[c];
                    weights += voter.weight;
                }
                for (int c = 0; c < 3; ++c)
                    pixel.colour[c] = uint8_t(sums[c] / weights);
            }
            level.state[at] = std::min<uint8_t>(level.state[at], hole);
        }
}

void ircRingOffsets(const Level& level, IrcRing& ring)
{
    // How much a ring pixel may differ from its match in each channel. A larger difference comes from another
    // object, not from other light.
    constexpr float largest = 40;
    for (size_t i = 0; i < ring.size(); ++i) {
        const size_t source = level.at(level.match[level.at(ring.x[i], ring.y[i])]);
        bool small = true;
        for (int c = 0; c < 3; ++c) {
            ring.value[c][i] -= level.pixels[source].colour[c];
            small &= std::abs(ring.value[c][i]) <= largest;
        }
        if (!small)
            for (std::vector<float>& value : ring.value)
                value[i] = 0;
    }
}

void ircBlendRows(Level& level, const IrcRing& ring, Area area, int32_t rowStart, int32_t rowEnd)
{
    for (int32_t y = rowStart; y <= rowEnd; ++y) {
        const auto shift = [&](int32_t x, float v0, float v1, float v2) {
            const size_t at = level.at(x, y);
            const float weight = level.weights[at];
            uint8_t* const colour = level.pixels[at].colour;
            colour[0] = toColour(float(colour[0]) + weight * v0);
            colour[1] = toColour(float(colour[1]) + weight * v1);
            colour[2] = toColour(float(colour[2]) + weight * v2);
        };
        Batch batch(ring, y);
        for (int32_t x = area.x0; x <= area.x1; ++x)
            if (const size_t at = level.at(x, y); level.state[at] && level.weights[at] >= 0.01f)
                batch.add(x, shift);
        batch.finish(shift);
    }
}

} // namespace TARU
