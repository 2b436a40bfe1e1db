// Sizes that come from a caller: sums and products that cannot wrap.
#pragma once

#include <cstdint>

namespace nmb {

// A byte count of up to 32 bits. A sum or product beyond them stays "too large" through all that follows,
// so that one test at the end covers the whole expression.
class Size {
public:
    // A negative number is too large as well.
    constexpr Size(uint64_t value) : value_(value < tooLarge ? value : tooLarge) {}

    friend constexpr Size operator+(Size a, Size b) { return a.value_ + b.value_; }
    friend constexpr Size operator*(Size a, Size b)
    {
        uint64_t product = 0;
        return __builtin_mul_overflow(a.value_, b.value_, &product) ? tooLarge : product;
    }

    constexpr bool fits() const { return value_ < tooLarge; }
    // Only when it fits.
    constexpr uint32_t value() const { return static_cast<uint32_t>(value_); }

private:
    static constexpr uint64_t tooLarge = uint64_t(1) << 32;

    uint64_t value_;
};

constexpr bool isPowerOfTwo(uint32_t n)
{
    return n && !(n & (n - 1));
}

} // namespace nmb
