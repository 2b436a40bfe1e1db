// Sums and products of sizes that are safe against overflow.
#pragma once

#include <cstdint>

namespace nmb {

// A size of up to 32 bits. Once a sum or product exceeds them, the result stays too large, unless it is
// multiplied by 0: one test of fits() at the end covers the whole expression.
class Size {
public:
    // A negative number converts to one that is too large.
    constexpr Size(uint64_t value) : value_(value < tooLarge ? value : tooLarge) {}

    friend constexpr Size operator+(Size a, Size b) { return a.value_ + b.value_; }
    friend constexpr Size operator*(Size a, Size b)
    {
        uint64_t product = 0;
        return __builtin_mul_overflow(a.value_, b.value_, &product) ? tooLarge : product;
    }

    constexpr bool fits() const { return value_ < tooLarge; }
    // Call only if fits() returns true.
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
