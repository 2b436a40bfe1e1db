// The loops that Interpolation (interpolate.h) asks for, in vectors, for lines of any type of number
#pragma once

#include "lanes/blocks.h"
#include "resampling/interpolate.h"
#include "resampling/lookUps.h"
#include "resampling/pairs.h"

#include <algorithm>
#include <concepts>

namespace nmb::resampling {

// Eight neighbouring elements of a line, which is a source row interpolated to the width of the result
template <class T>
concept LineNumbers = requires(const T numbers, typename T::Line* line, const typename T::Weight* weights,
                               typename T::Weights held, uint8_t* places, uint8x8_t pixels)
{
    T(line);
    numbers.store(line);
    pixels = T::mix(*weights, *weights)(numbers, numbers); // interpolates between two lines
    // T::Weights holds the weights of eight columns, and interpolates between them. set() returns false for
    // weights that it can't hold, which is never if holdsAll is true.
    bool(held.set(weights, weights, places));
    T(held(pixels, pixels));
    requires T::holdsAll ||
        std::constructible_from<T, uint8x8_t, uint8x8_t, decltype(weights), decltype(weights)>;
};

template <LineNumbers Numbers>
class VectorLines {
public:
    using Weight = typename Numbers::Weight;
    using Line = typename Numbers::Line;
    // The memory for tables holds a LookUp and Numbers::Weights for each block of eight columns.
    using Table = uint8_t;
    static Size tables(uint32_t width)
    {
        return Size(LookUps::count(width)) * Size(sizeof(LookUp) + sizeof(Weights));
    }

    VectorLines(const Axis<Weight>& columns, uint32_t srcWidth, uint8_t* memory)
        : count_(LookUps::count(columns.size)), firstHeld_(count_)
    {
        const uint32_t n = columns.size;
        LookUp* const blocks = reinterpret_cast<LookUp*>(memory);
        weights_ = reinterpret_cast<Weights*>(blocks + count_);
        lookUps_ = LookUps(blocks, n, srcWidth, 1, columns.at);
        for (uint32_t i = count_; i--; firstHeld_ = i) {
            const uint32_t x = LookUps::first(n, i);
            if (!weights_[i].set(columns.near + x, columns.far + x, lookUps_ ? blocks[i].places : nullptr))
                break;
        }
    }

    void along(const Axis<Weight>& columns, const uint8_t* row, Line* line) const
    {
        const uint8_t single[] = {*row, *row};
        const uint8_t* const from = columns.next ? row : single;
        // In the result the last two blocks of eight columns may overlap, in a line they don't: so Numbers
        // may store its elements in any order.
        const auto write = [=](size_t x, const Numbers& numbers) { numbers.store(line + (x + 7) / 8 * 8); };
        // held() interpolates with weights_[i], any() also with weights that don't fit there. i is the index
        // of a block, and x its first column.
        const auto held = [weights = weights_](size_t i, size_t, uint8x8_t a, uint8x8_t b) {
            return weights[i](a, b);
        };
        const auto any = [&] {
            if constexpr (Numbers::holdsAll)
                return held;
            else
                return [near = columns.near, far = columns.far](size_t, size_t x, uint8x8_t a, uint8x8_t b) {
                    return Numbers(a, b, near + x, far + x);
                };
        }();
        if (!lookUps_) {
            coverBlocks<8>(0, columns.size, [=, at = columns.at](size_t x) {
                const Pairs pairs(from, at + x);
                write(x, any((x + 7) / 8, x, pairs.first, pairs.second));
            });
            return;
        }
        const auto each = [&](uint32_t begin, uint32_t end, const auto& numbers) {
            const auto read = [=](size_t i, size_t x, uint8x8_t places, const auto& stretch) {
                return numbers(i, x, stretch.pick(places), stretch.pick(vadd_u8(places, vdup_n_u8(1))));
            };
            lookUps_.template each<true>(begin, end, read, write, from);
        };
        if constexpr (!Numbers::holdsAll)
            each(0, firstHeld_, any);
        if (firstHeld_ < count_)
            each(firstHeld_, count_, held);
    }

    // Not inlined, so that the compiler keeps more of the loop in registers.
    [[gnu::noinline]] void between(const Line* near, const Line* far, Weight nearWeight, Weight farWeight,
                                   uint8_t* to, size_t n) const
    {
        const auto mix = Numbers::mix(nearWeight, farWeight);
        const auto eight = [=](size_t x) { return mix(Numbers(near + x), Numbers(far + x)); };
        const size_t last = n - 8;
        size_t x = 0;
        for (; x < last; x += 16) {
            const uint8x8_t left = eight(x), right = eight(x + 8);
            vst1_u8(to + x, left);
            vst1_u8(to + std::min(x + 8, last), right);
        }
        if (x < n)
            vst1_u8(to + last, eight(x));
    }

private:
    using Weights = typename Numbers::Weights;

    LookUps lookUps_;
    Weights* weights_;
    uint32_t count_;     // number of blocks of eight columns
    uint32_t firstHeld_; // from this block on, all weights fit weights_
};

} // namespace nmb::resampling
