// Sizes that come from a caller: sums and products that cannot wrap.
#pragma once

#include <cstdint>

namespace nmb {

// A byte count of up to 32 bits. A sum or product beyond them stays "too large" through all that follows,
// so that one test at the end covers the whole expression.
class Size {
public:
    constexpr Size(uint32_t value) : value_(value) {}

    friend constexpr Size operator+(Size a, Size b) { return limited(a.value_ + b.value_); }
    friend constexpr Size operator*(Size a, Size b)
    {
        if (a.value_ == 0 || b.value_ == 0)
            return Size(0);
        return a.fits() && b.fits() ? limited(a.value_ * b.value_) : limited(tooLarge);
    }

    constexpr bool fits() const { return value_ < tooLarge; }
    // Only when it fits.
    constexpr uint32_t value() const { return static_cast<uint32_t>(value_); }

private:
    static constexpr uint64_t tooLarge = uint64_t(1) << 32;

    static constexpr Size limited(uint64_t value)
    {
        Size size(0);
        size.value_ = value < tooLarge ? value : tooLarge;
        return size;
    }

    uint64_t value_;
};

constexpr bool isPowerOfTwo(uint32_t n)
{
    return n && !(n & (n - 1));
}

} // namespace nmb
