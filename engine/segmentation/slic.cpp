#include "engine/segmentation/slic.h"

#include "engine/graph/strips.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <thread>

namespace TARU {

void SlicSums::add(const SlicSums& other)
{
    l += other.l;
    a += other.a;
    b += other.b;
    x += other.x;
    y += other.y;
    count += other.count;
    lastX = other.lastX;
    lastY = other.lastY;
}

SlicCentre SlicSums::mean() const
{
    const double part = 1.0 / std::max(count, 1);
    return {float(l * part), float(a * part), float(b * part), float(double(x) * part),
            float(double(y) * part)};
}

uint32_t slicNodeCount()
{
    static const uint32_t count = std::max(std::thread::hardware_concurrency(), 4u);
    return count;
}

void slicSetGrid(int32_t width, int32_t height, uint32_t stride, int32_t area, SlicState& state)
{
    state.width = width;
    state.height = height;
    state.stride = stride;
    for (std::unique_ptr<float[]>* const plane : {&state.l, &state.a, &state.b})
        *plane = std::make_unique_for_overwrite<float[]>(state.size());

    const auto cells = [&](int32_t length) {
        const int32_t count = int32_t(float(length) / float(state.step) + 0.5f);
        return count - (count * state.step > length);
    };
    // A cluster's number has 16 bits in the comparison of distances.
    state.step = int32_t(std::sqrt(float(std::max(area, 16))) + 0.5f);
    while (int64_t(cells(width)) * cells(height) > 65535)
        ++state.step;
    state.columns = cells(width);
    state.rows = cells(height);
    state.centres.resize(size_t(state.columns) * state.rows);
}

void slicInitSeeds(SlicState& state)
{
    // What the grid leaves over is spread between its cells.
    const auto position = [&](int32_t i, int32_t cells, int32_t length) {
        const float gap = float(length - cells * state.step) / float(cells);
        return state.step * i + state.step / 2 + int32_t(float(i) * gap);
    };
    for (int32_t j = 0; j < state.rows; ++j)
        for (int32_t i = 0; i < state.columns; ++i) {
            const int32_t x = position(i, state.columns, state.width);
            const int32_t y = position(j, state.rows, state.height);
            const size_t at = size_t(y) * state.width + x;
            state.centres[size_t(j) * state.columns + i] = {state.l[at], state.a[at], state.b[at], float(x),
                                                            float(y)};
        }
}

void slicAccumulateStats(const SlicState& state, const int32_t* labels, int32_t y, SlicSums* sums)
{
    const size_t row = size_t(y) * state.width;
    const float *const l = &state.l[row], *const a = &state.a[row], *const b = &state.b[row];
    for (int32_t x = 0, end; x < state.width; x = end) {
        const int32_t label = labels[x];
        float sumL = 0, sumA = 0, sumB = 0;
        for (end = x; end < state.width && labels[end] == label; ++end) {
            sumL += l[end];
            sumA += a[end];
            sumB += b[end];
        }
        if (label < 0)
            continue;
        const int64_t count = end - x;
        sums[label].add({sumL, sumA, sumB, (x + end - 1) * count / 2, y * count, int32_t(count), end - 1, y});
    }
}

int32_t slicEnforceConnectivity(const SlicState& state, std::unique_ptr<int32_t[]>& labels)
{
    const int32_t width = state.width, height = state.height;
    const size_t size = state.size();
    auto made = std::make_unique_for_overwrite<int32_t[]>(size);
    std::fill_n(made.get(), size, -1);
    const int32_t expected = std::max(int32_t(size) / (state.step * state.step), 1);
    const size_t most = size / size_t(expected) / 4; // pixels of a segment that is too small
    int32_t next = 0, neighbour = 0;
    std::vector<int32_t> segment;

    // Left, up, right, down.
    const auto visitNeighbours = [&](int32_t at, int32_t x, auto visit) {
        if (x > 0)
            visit(at - 1);
        if (at >= width)
            visit(at - width);
        if (x + 1 < width)
            visit(at + 1);
        if (at < int32_t(size) - width)
            visit(at + width);
    };
    for (int32_t y = 0, start = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x, ++start) {
            if (made[start] >= 0)
                continue;
            visitNeighbours(start, x, [&](int32_t other) {
                if (made[other] >= 0)
                    neighbour = made[other];
            });
            const int32_t label = labels[start];
            made[start] = next;
            segment.assign(1, start);
            for (size_t i = 0; i < segment.size(); ++i)
                visitNeighbours(segment[i], segment[i] % width, [&](int32_t other) {
                    if (made[other] < 0 && labels[other] == label) {
                        made[other] = next;
                        segment.push_back(other);
                    }
                });
            if (segment.size() > most)
                ++next;
            else
                for (const int32_t at : segment)
                    made[at] = neighbour;
        }
    labels = std::move(made);
    return std::max(next, 1);
}

int32_t slicRun(SlicState& state, int32_t compactness, std::unique_ptr<int32_t[]>& labels)
{
    labels = std::make_unique_for_overwrite<int32_t[]>(state.size());
    if (state.centres.empty()) { // too small for a grid
        std::fill_n(labels.get(), state.size(), 0);
        return 1;
    }
    std::fill_n(labels.get(), state.size(), -1);
    slicInitSeeds(state);
    slicIterate(state, compactness, labels.get());
    return slicEnforceConnectivity(state, labels);
}

} // namespace TARU
