// Exact means of bytes by multiplication instead of division
#pragma once

#include <cstdint>

namespace nmb::resampling {

// Calculates the mean of n bytes from their sum, rounded down.
class Mean {
public:
    explicit Mean(uint64_t n) : n_(n), reciprocal_(n < exact ? ((uint64_t(1) << 32) + n - 1) / n : 0) {}

    uint8_t operator()(uint64_t sum) const
    {
        return static_cast<uint8_t>(reciprocal_ ? sum * reciprocal_ >> 32 : sum / n_);
    }

private:
    // For n below this limit a multiplication gives the exact mean: reciprocal_ is too large by less than 1,
    // so sum * reciprocal_ / 2^32 is too large by less than 255 * n / 2^32. That is less than 1 / n, which
    // can't change the whole part.
    static constexpr uint64_t exact = 4096;

    uint64_t n_, reciprocal_;
};

} // namespace nmb::resampling
