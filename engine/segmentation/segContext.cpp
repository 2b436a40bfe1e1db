/*
 * Cuts a picture into superpixels once, then labels each of them object or background for every
 * set of strokes. The constructor fills the label plane, the colour means and the weighted pairs,
 * all of them indexed by superpixel number. run() is const and only reads these, passing a local
 * vector of states from step to step: votes under the strokes give seeds, the seeds' pixels train
 * two colour models, and a cut decides the rest. Only the last step goes back from superpixels to
 * pixels.
 */
#include "engine/segmentation/segContext.h"

#include "engine/segmentation/colourModel.h"
#include "engine/segmentation/cutGraph.h"
#include "lanes/prefetch.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <future>

namespace TARU {

SegContext::SegContext(SlicState picture, int32_t compactness) : slic_(std::move(picture))
{
    // The new sums start at zero, so runs can simply be added to them. A picture too small for a
    // grid still gives one superpixel; 0 means only cancelled.
    superpixels_.resize(size_t(slicRun(slic_, compactness, labels_)));
    if (superpixels_.empty()) // cancelled
        return;
    for (int32_t y = 0; y < slic_.height; ++y)
        slicSumRuns(slic_, &labels_[size_t(y) * slic_.width], y, 0, slic_.width,
                    [&](int32_t label, const SlicSums& run) { superpixels_[label].add(run); });
    for (const SlicSums& superpixel : superpixels_)
        means_.push_back(superpixel.mean());
    // Weighing needs the complete list of pairs, because it scales by their average colour
    // difference.
    findPairs();
    weighPairs();
}

void SegContext::findPairs()
{
    // Each superpixel has a list of neighbours; a pair is entered in one of its two lists. A list has room
    // for log(n) entries. Further pairs are dropped: only very long superpixels have more, and those of tiny
    // pictures.
    const size_t room = size_t(std::lround(std::log(double(superpixels_.size()))));
    // One flat table holds all lists: with 1000 superpixels, log gives 6.9, so room is 7 and the
    // list of superpixel 3 starts at 21.
    std::vector<int32_t> neighbours(superpixels_.size() * room);
    std::vector<uint8_t> counts(superpixels_.size());
    const auto has = [&](int32_t i, int32_t j) {
        const auto first = neighbours.begin() + std::ptrdiff_t(i * room), end = first + counts[i];
        return std::find(first, end, j) != end;
    };
    const auto add = [&](int32_t i, int32_t j) {
        // Both lists are searched because the pair may have been met from the other side; a second
        // entry would count its edge twice in the cut. When the list of i is full, the pair can
        // still enter that of j if a later pixel calls add(j, i).
        if (counts[i] < room && !has(i, j) && !has(j, i)) {
            neighbours[i * room + counts[i]++] = j;
            pairs_.push_back({i, j, 0});
        }
    };
    for (int32_t y = 0; y < slic_.height; ++y) {
        const int32_t* const row = &labels_[size_t(y) * slic_.width];
        // The first row is its own "above", so up equals own and no pair comes from it.
        const int32_t* const above = y ? row - slic_.width : row;
        for (int32_t x = 1; x < slic_.width; ++x) {
            const int32_t left = row[x - 1], own = row[x], up = above[x];
            if (left != own)
                add(own, left);
            // When up equals left, the line before has already tried this pair.
            if (up != own && up != left)
                add(own, up);
        }
    }
}

// Neighbours of similar colour that lie close together are expensive to separate.
void SegContext::weighPairs()
{
    double sum = 0;
    const auto square = [](float v) { return v * v; };
    for (Pair& pair : pairs_) {
        const SlicCentre &p = means_[pair.first], &q = means_[pair.second];
        // Until the second loop, weight holds the squared colour difference.
        pair.weight = square(p.l - q.l) + square(p.a - q.a) + square(p.b - q.b);
        sum += pair.weight;
    }
    // Beta is 1 / (2 * average squared difference). With an average of 100 it is 0.005, so a pair
    // of just that difference with centres 10 pixels apart weighs 50 / 10 * exp(-0.5), about 3. If
    // all colours are equal, beta is 0 and only the distance counts.
    const double beta = sum > 1.1920929e-7 ? double(pairs_.size()) / (2 * sum) : 0;
    for (Pair& pair : pairs_) {
        const SlicCentre &p = means_[pair.first], &q = means_[pair.second];
        // A superpixel and another that it surrounds can have the same centre.
        const double distance = std::max(std::hypot(p.x - q.x, p.y - q.y), 1e-3f);
        pair.weight = float(50 / distance * std::exp(-beta * pair.weight));
    }
}

void SegContext::run(SegPlane stroke, SegPlane mask) const
{
    std::vector<State> states = findSeeds(stroke);
    graphCut(states);
    labelFill(states);
    mergeMask(states, stroke, mask);
}

std::vector<SegContext::State> SegContext::findSeeds(SegPlane stroke) const
{
    std::vector<int32_t> votes(superpixels_.size());
    for (int32_t y = 0; y < slic_.height; ++y) {
        const uint8_t* const row = stroke.row(y);
        const int32_t* const label = &labels_[size_t(y) * slic_.width];
        // Each drawn pixel votes: 5 for foreground and 3 for background leave 2, a foreground
        // seed. A tie leaves the superpixel undecided, as if it had no strokes.
        for (int32_t x = 0; x < slic_.width; ++x)
            if (row[x] == segForeground || row[x] == segBackground)
                votes[label[x]] += row[x] == segForeground ? 1 : -1;
    }
    std::vector<State> states(superpixels_.size());
    std::transform(votes.begin(), votes.end(), states.begin(), [](int32_t vote) {
        return vote > 0 ? foregroundSeed : vote < 0 ? backgroundSeed : undecided;
    });
    return states;
}

void SegContext::graphCut(std::vector<State>& states) const
{
    SegColourModel models[2]; // background, foreground
    {
        std::vector<LabColour> samples[2];
        const int32_t* const labels = labels_.get();
        const State* const stateOf = states.data();
        // A seed contributes all its pixels, including those that no stroke touched.
        for (size_t i = 0, size = slic_.size(); i < size; ++i) {
            const State state = stateOf[labels[i]];
            if (state != undecided)
                samples[state == foregroundSeed].push_back({slic_.l[i], slic_.a[i], slic_.b[i]});
        }
        // When no thread can be created, get() runs this on the calling thread.
        std::future<void> other = std::async([&] { models[1].learn(samples[1]); });
        models[0].learn(samples[0]);
        // Besides waiting for the samples to be free again, get() rethrows an exception from the
        // other thread.
        other.get();
    }

    // Far above cost(), which can't exceed -log(1.1920929e-7), about 15.9.
    constexpr float certain = 450;
    // All likelihoods below the limit cost the same: the colour is unknown to the model, and the neighbours
    // decide. Replacing only 0 by the limit would make it cheaper than the smallest positive likelihoods.
    const auto cost = [](float likelihood) {
        return -float(std::log(double(std::max(likelihood, 1.1920929e-7f))));
    };
    SegCutGraph graph(superpixels_.size());
    for (size_t i = 0; i < superpixels_.size(); ++i) {
        const LabColour colour{means_[i].l, means_[i].a, means_[i].b};
        // The source side is foreground, so the first weight is the background model's cost: a
        // colour unlikely in the background pulls towards the foreground.
        if (states[i] == undecided)
            cutGraphAddTermWeights(graph, int32_t(i), cost(models[0].likelihood(colour)),
                                   cost(models[1].likelihood(colour)));
        else
            cutGraphAddTermWeights(graph, int32_t(i), states[i] == foregroundSeed ? certain : 0,
                                   states[i] == backgroundSeed ? certain : 0);
    }
    for (const Pair& pair : pairs_)
        cutGraphAddEdge(graph, pair.first, pair.second, pair.weight);
    cutGraphMaxFlow(graph);
    // Seeds keep their state whatever side the cut gave them, as edges between close centres can
    // outweigh "certain".
    for (size_t i = 0; i < superpixels_.size(); ++i)
        if (states[i] == undecided)
            states[i] = cutGraphInSourceSegment(graph, int32_t(i)) ? foreground : background;
}

void SegContext::paint(const std::vector<uint8_t>& values, int32_t y, uint8_t* row) const
{
    const int32_t width = slic_.width;
    const int32_t* const label = &labels_[size_t(y) * width];
    const uint8_t* const of = values.data();
    int32_t x = 0;
    for (; x + 4 <= width; x += 4) { // between single stores an in-order processor would wait for each value
        nmb::prefetchAhead<sizeof *label * 4>(label + x);
        // Four values are collected and stored at once; with a width of 10, the loop below handles
        // pixels 8 and 9.
        const uint8_t four[] = {of[label[x]], of[label[x + 1]], of[label[x + 2]], of[label[x + 3]]};
        std::memcpy(row + x, four, sizeof four);
    }
    for (; x < width; ++x)
        row[x] = of[label[x]];
}

void SegContext::mergeMask(const std::vector<State>& states, SegPlane stroke, SegPlane mask) const
{
    // Both buffers are allocated before the first write to the mask, which keeps it unchanged on
    // std::bad_alloc.
    std::vector<uint8_t> values(states.size()), found(size_t(slic_.width));
    std::transform(states.begin(), states.end(), values.begin(), [](State state) {
        return state == foregroundSeed || state == foreground ? segForeground : segBackground;
    });
    for (int32_t y = 0; y < slic_.height; ++y) {
        paint(values, y, found.data());
        // Drawn pixels override their superpixel, so a thin background stroke survives inside a
        // foreground one. Each stroke byte is read before its mask byte is written, so both planes
        // may be the same.
        std::transform(found.begin(), found.end(), stroke.row(y), mask.row(y),
                       [](uint8_t value, uint8_t drawn) {
                           return drawn == segForeground || drawn == segBackground ? drawn : value;
                       });
    }
}

} // namespace TARU
