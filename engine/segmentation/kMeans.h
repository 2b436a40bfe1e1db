// Groups colours by their nearness.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace TARU {

using LabColour = std::array<float, 3>;

constexpr int32_t segClusters = 5;

// Gives each sample the number of its cluster; the same samples always get the same ones. Takes at least one
// sample, and throws without memory. Waits for strips on the shared runners, so it can't run in one.
std::vector<int32_t> segKMeans(const std::vector<LabColour>& samples);

} // namespace TARU
