// Means of many bytes without a division for each.
#pragma once

#include <cstdint>

namespace nmb::resampling {

// The mean of n bytes from their sum, rounded down.
class Mean {
public:
    explicit Mean(uint64_t n) : n_(n), reciprocal_(n < exact ? ((uint64_t(1) << 32) + n - 1) / n : 0) {}

    uint8_t operator()(uint64_t sum) const
    {
        return static_cast<uint8_t>(reciprocal_ ? sum * reciprocal_ >> 32 : sum / n_);
    }

private:
    // The reciprocal is too large by less than 1, which the largest sum, 255 n, turns into less than 1 / n.
    static constexpr uint64_t exact = 4096;

    uint64_t n_, reciprocal_;
};

} // namespace nmb::resampling
