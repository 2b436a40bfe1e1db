/*
 * Turns windows into 0/1 features by comparing fixed pixel pairs, and scores them with a linear
 * model. setSize() first converts the pairs to byte offsets for one window size and stride; then
 * extract() gives the features of one window, while weigh() goes straight to the weighted sums of
 * a whole row. myrLinearModelClassify() adds the bias to such a sum and compares the score with
 * two thresholds. Weights and pairs must keep the same order, so the mask from
 * myrLinearModelSelect() belongs in the constructor of the matching myrPixelPairFeatures.
 */
#include "engine/tracker/linearModel.h"

#include "engine/tracker/numbers.h"
#include "lanes/neon.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace {

struct PixelPair {
    float x1, y1, x2, y2; // from 0 to 1 across the window
};

// Pseudo-random pixel pairs. The generator is fixed, because the DSP needs the same pairs to use our models.
constexpr auto pixelPairs = [] {
    std::array<PixelPair, myrFeaturesPerPlane> table{};
    uint32_t state = 1;
    const auto next = [&] {
        state = state * 214013 + 2531011;
        // Scales 15 bits to five decimals; 32767 * 100000 still fits in uint32_t. The first state,
        // 2745024, gives 41, then 125 and so 0.00125.
        return float((state >> 16 & 0x7FFF) * 100000 / 32767) / 100000;
    };
    for (PixelPair& pair : table) {
        pair.x1 = next();
        pair.y1 = next();
        pair.x2 = next();
        pair.y2 = next();
    }
    return table;
}();

// Loads every step-th of 8 * step pixels; "step" is 4 or 8.
template <uint32_t step>
uint8x8_t loadEvery(const uint8_t* from)
{
    // One vld4_u8 reads 32 pixels and keeps 0, 4 and so on to 28. For step 8, vuzp_u8 keeps every
    // other one of two such loads.
    const uint8x8_t fourth = vld4_u8(from).val[0];
    if constexpr (step == 4)
        return fourth;
    else
        return vuzp_u8(fourth, vld4_u8(from + 32).val[0]).val[0];
}

} // namespace

myrClassification myrLinearModelScore(const myrLinearModel& model, const int8_t* features)
{
    return myrLinearModelClassify(model, myrDot8x16(features, model.weights, model.dimension));
}

myrClassification myrLinearModelClassify(const myrLinearModel& model, int32_t sum)
{
    const float score = float(sum + model.bias) * myrLinearModel::unit;
    // Both comparisons are strict, so a score equal to a threshold is undecided: sum plus bias of
    // 2048 is exactly 0.5.
    return {score > model.upperThreshold   ? myrClass::object
            : score < model.lowerThreshold ? myrClass::other
                                           : myrClass::undecided,
            score};
}

myrFeatureMask myrLinearModelSelect(myrLinearModel& model, uint32_t kept)
{
    myrFeatureMask leftOut;
    const uint32_t dimension = model.dimension;
    if (dimension <= kept)
        return leftOut;
    std::array<uint32_t, myrMaxFeatures> order;
    std::iota(order.begin(), order.begin() + dimension, 0);
    // Among equal magnitudes the lower index is left out first: of 5, -9, 2, -5 with two kept, 2
    // and 5 go, and -9, -5 remain.
    std::stable_sort(order.begin(), order.begin() + dimension, [&](uint32_t a, uint32_t b) {
        return std::abs(model.weights[a]) < std::abs(model.weights[b]);
    });
    for (uint32_t i = 0; i < dimension - kept; ++i)
        leftOut.set(order[i]);
    // Closes the gaps in place, which works because writing never gets ahead of reading.
    model.dimension = 0;
    for (uint32_t i = 0; i < dimension; ++i)
        if (!leftOut[i])
            model.weights[model.dimension++] = model.weights[i];
    return leftOut;
}

myrPixelPairFeatures::myrPixelPairFeatures(uint32_t planes, const myrFeatureMask& leftOut)
{
    for (uint32_t i = 0; i < planes * myrFeaturesPerPlane; ++i)
        if (!leftOut[i])
            pairs_.push_back({i / myrFeaturesPerPlane, i % myrFeaturesPerPlane, 0, 0});
}

void myrPixelPairFeatures::setSize(zunSize2D window, uint32_t stride)
{
    if (window.width == size_.width && window.height == size_.height && stride == imageStride_)
        return;
    size_ = window;
    imageStride_ = stride;
    // A coordinate of 1 maps to the last pixel, hence the - 1. The window must not be empty, or
    // the subtraction wraps around.
    const auto offset = [&](float x, float y) {
        return myrRound<uint32_t>(float(size_.width - 1) * x) +
               imageStride_ * myrRound<uint32_t>(float(size_.height - 1) * y);
    };
    for (PairOffsets& pair : pairs_) {
        const PixelPair& at = pixelPairs[pair.feature];
        pair.first = offset(at.x1, at.y1);
        pair.second = offset(at.x2, at.y2);
    }
}

void myrPixelPairFeatures::extract(const myrImage& image, uint32_t x, uint32_t y, int8_t* features) const
{
    const size_t window = size_t(y) * image.stride + x;
    for (const PairOffsets& pair : pairs_) {
        const uint8_t* const pixels = image.plane[pair.plane] + window;
        *features++ = pixels[pair.first] > pixels[pair.second];
    }
}

void myrPixelPairFeatures::weigh(const myrImage& image, const myrWindowRow& row, const int16_t* weights,
                                 int32_t* sums) const
{
    const size_t first = size_t(row.y) * image.stride + row.x;
    // Windows are weighed in groups of eight, of which the last may overlap the one before it. Loading every
    // step-th pixel also reads step - 1 pixels past the last one, which may lie outside the image's last row.
    if (row.count >= 8 && row.y + size_.height < image.height) {
        for (uint32_t i = 0; i < row.count; i += 8) {
            // With 19 windows the groups start at 0, 8 and 11; sums 11 to 15 are written twice
            // with equal values.
            const uint32_t group = std::min(i, row.count - 8);
            const size_t window = first + size_t(group) * row.step;
            // Any step other than 8 is handled as 4 here, so rows of eight or more windows need
            // one of these two.
            if (row.step == 8)
                weighEight<8>(image, window, weights, sums + group);
            else
                weighEight<4>(image, window, weights, sums + group);
        }
        return;
    }
    for (uint32_t i = 0; i < row.count; ++i) {
        int8_t features[myrMaxFeatures];
        extract(image, row.x + i * row.step, row.y, features);
        sums[i] = myrDot8x16(features, weights, count());
    }
}

template <uint32_t step>
void myrPixelPairFeatures::weighEight(const myrImage& image, size_t window, const int16_t* weights,
                                      int32_t* sums) const
{
    int32x4_t low = vdupq_n_s32(0), high = low;
    for (const PairOffsets& pair : pairs_) {
        const uint8_t* const pixels = image.plane[pair.plane] + window;
        const uint8x8_t brighter =
            vcgt_u8(loadEvery<step>(pixels + pair.first), loadEvery<step>(pixels + pair.second));
        const int16x8_t minusOne = vmovl_s8(vreinterpret_s8_u8(brighter)); // where the feature is 1, else 0
        // Subtracting -1 times the weight adds it, without a branch. Both halves need the same
        // weight, so only the second line advances the pointer.
        low = vmlsl_n_s16(low, vget_low_s16(minusOne), *weights);
        high = vmlsl_n_s16(high, vget_high_s16(minusOne), *weights++);
    }
    vst1q_s32(sums, low);
    vst1q_s32(sums + 4, high);
}
