#include "matching/descriptor.h"

#include "matching/functions.h"

#include <algorithm>

using namespace nmb::matching;

int32_t nmbDescriptor17x17u8To36s8C(const uint8_t* patch, int8_t* descriptor, int32_t* normSquared)
{
    int32_t sums[descriptorSize] = {};
    for (int y = 0; y < 15; ++y)
        for (int x = 0; x < 15; ++x) {
            const uint8_t* const pixel = patch + patchSide * (y + 1) + x + 1;
            const int32_t weight = gradientWeights[y][x];
            const int32_t dx = weight * (pixel[1] - pixel[-1]);
            const int32_t dy = weight * (pixel[patchSide] - pixel[-patchSide]);
            int32_t* const cell = sums + 4 * (y / cellSide * 3 + x / cellSide);
            cell[0] += dx;
            cell[1] += dy;
            cell[2] += std::abs(dx);
            cell[3] += std::abs(dy);
        }
    uint32_t squares = 0;
    for (int32_t& sum : sums) {
        sum >>= 3;
        squares += static_cast<uint32_t>(sum) * static_cast<uint32_t>(sum);
    }
    if (!squares)
        return -1;
    const int32_t limit = clampingLimit(squares);
    int32_t largest = 0;
    for (int32_t& sum : sums) {
        sum = std::clamp(sum, -limit, limit);
        largest = std::max(largest, std::abs(sum));
    }
    const float scale = 127.0f / static_cast<float>(largest);
    int32_t norm = 0;
    for (int i = 0; i < descriptorSize; ++i) {
        const int32_t value = static_cast<int32_t>(scale * static_cast<float>(sums[i]));
        descriptor[i] = static_cast<int8_t>(value);
        norm += value * value;
    }
    *normSquared = norm;
    return 0;
}

int32_t nmbDescriptorSampledMeanAndVar36f32C(const float* descriptors, int32_t first, int32_t last,
                                             const uint32_t* indices, float* means, float* vars, uint32_t)
{
    std::fill_n(means, descriptorSize, 0.0f);
    std::fill_n(vars, descriptorSize, 0.0f);
    const int32_t n = sampleSize(first, last);
    if (!n)
        return 0;
    for (int32_t k = 0; k < n; ++k) {
        const float* const descriptor = descriptors + size_t(indices[first + k]) * descriptorSize;
        for (int j = 0; j < descriptorSize; ++j) {
            vars[j] += descriptor[j] * descriptor[j];
            means[j] += descriptor[j];
        }
    }
    const float inverse = 1 / static_cast<float>(n);
    for (int j = 0; j < descriptorSize; ++j) {
        const float sum = means[j];
        means[j] = inverse * sum;
        vars[j] -= sum * means[j];
    }
    return 0;
}
