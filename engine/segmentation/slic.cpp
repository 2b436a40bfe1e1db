#include "engine/segmentation/slic.h"

#include "engine/graph/strips.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <thread>

namespace TARU {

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
    // Makes the grid's cells larger until the clusters' numbers fit the 16 bits that slicIterate() has for
    // them.
    state.step = int32_t(std::sqrt(float(std::max(area, 16))) + 0.5f);
    while (int64_t(cells(width)) * cells(height) > 65535)
        ++state.step;
    state.columns = cells(width);
    state.rows = cells(height);
    state.centres.resize(size_t(state.columns) * state.rows);
}

void slicInitSeeds(SlicState& state)
{
    // The pixels that the grid doesn't cover are spread evenly between its cells.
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

int32_t slicEnforceConnectivity(const SlicState& state, int32_t* labels)
{
    // A run is a sequence of pixels with the same label in a row. Runs that touch are linked to a segment.
    // Meanwhile "labels" holds the number of each pixel's run.
    struct Run {
        int32_t label; // the cluster; finally, in the first run of a segment, its superpixel
        int32_t link;  // an earlier run of the same segment; in its first run the negated number of pixels
    };
    const int32_t width = state.width, size = int32_t(state.size());
    std::vector<Run> runs;
    const auto firstOf = [&](int32_t run) {
        while (runs[run].link >= 0)
            run = runs[run].link;
        return run;
    };
    for (int32_t start = 0, end; start < size; start = end) {
        const int32_t label = labels[start], rowEnd = start - start % width + width;
        int32_t first = int32_t(runs.size()), above = -1;
        const int32_t run = first;
        runs.push_back({label, 0});
        for (end = start; end < rowEnd && labels[end] == label; ++end) {
            labels[end] = run;
            if (end < width || labels[end - width] == above)
                continue;
            above = labels[end - width];
            if (runs[above].label != label)
                continue;
            const int32_t other = firstOf(above);
            if (other == first)
                continue;
            const auto [earlier, later] = std::minmax({first, other});
            runs[earlier].link += runs[later].link;
            runs[later].link = first = earlier;
        }
        runs[first].link -= end - start;
    }

    // A segment of up to "most" pixels, a quarter of a superpixel's average size, joins a neighbour. That is
    // the superpixel below, to the right, above or to the left of its first pixel: the first of these that
    // has a number already.
    const int32_t expected = std::max(size / (state.step * state.step), 1), most = size / expected / 4;
    int32_t next = 0, known = 0;
    const auto numberBeside = [&](int32_t at) {
        const int32_t run = labels[at], x = at % width;
        const int32_t below = at < size - width ? firstOf(labels[at + width]) : run;
        const int32_t right = x + 1 < width ? firstOf(labels[at + 1]) : run;
        return below < run   ? runs[below].label
               : right < run ? runs[right].label
               : at >= width ? labels[at - width]
               : x > 0       ? labels[at - 1]
                             : 0;
    };
    for (int32_t at = 0; at < size; ++at) {
        const int32_t run = labels[at], first = firstOf(run);
        if (run == known) {
            ++known;
            if (first == run)
                runs[run].label = -runs[run].link > most ? next++ : numberBeside(at);
        }
        labels[at] = runs[first].label;
    }
    return std::max(next, 1);
}

int32_t slicRun(SlicState& state, int32_t compactness, std::unique_ptr<int32_t[]>& labels)
{
    labels = std::make_unique_for_overwrite<int32_t[]>(state.size());
    if (state.centres.empty()) { // too small for a grid
        std::fill_n(labels.get(), state.size(), 0);
        return 1;
    }
    slicInitSeeds(state);
    slicIterate(state, compactness, labels.get());
    return state.isCancelled() ? 0 : slicEnforceConnectivity(state, labels.get());
}

} // namespace TARU
