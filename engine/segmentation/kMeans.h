// K-means clustering of colours.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace TARU {

using LabColour = std::array<float, 3>;

constexpr int32_t segClusters = 5;

// Returns the number of each sample's cluster. The same samples always give the same result. There must be at
// least one sample. Throws std::bad_alloc. The function waits for the shared runners, so it must not be
// called on one of them.
std::vector<int32_t> segKMeans(const std::vector<LabColour>& samples);

} // namespace TARU
