// One level of a wavelet transform, forward or back, along the rows and then along the columns.
//
// A line of n samples becomes a band of (n + 1) / 2 low frequencies and, behind it, one of n / 2 high ones.
// Forward or back, each step makes two results from a few neighbours of the line in which samples, or low and
// high frequencies, take turns. So the columns need no turning: a step takes whole rows as its neighbours,
// and only the last few of them are kept.
//
// A variant is a class with
//     along<Wavelet, inverse>(line, out, n)                  the steps of one line
//     across<Wavelet, inverse>(rows, first, second, width)   one step of all columns
//     turn(rows, pitch, width, dst, column, count)           writes up to 8 rows as columns
// whose lines have room beside them, as below.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "resampling/functions.h"

#include <algorithm>
#include <array>

namespace nmb {

// Cells that a variant may read before a line, and read or write behind it
constexpr size_t cellsBefore = 8, cellsBehind = 24;

constexpr uint32_t noPlace = UINT32_MAX;

// Pairs of neighbours
struct Haar {
    static constexpr uint32_t ahead = 0, kept = 2;

    // Which element stands for one beyond the end: a lone sample is its own partner, and a lone frequency has
    // none.
    template <bool inverse>
    static uint32_t place(int64_t i, uint32_t n)
    {
        return i < n ? static_cast<uint32_t>(i) : inverse ? noPlace : n - 1;
    }
};

// The 5/3 filters of LeGall: two further neighbours on either side
struct LeGall {
    static constexpr uint32_t ahead = 2, kept = 8;

    // Lines are mirrored at their outermost elements.
    template <bool inverse>
    static uint32_t place(int64_t i, uint32_t n)
    {
        if (n == 1)
            return inverse && i % 2 ? noPlace : 0;
        while (i < 0 || i >= n)
            i = i < 0 ? -i : 2 * (int64_t(n) - 1) - i;
        return static_cast<uint32_t>(i);
    }
};

// Both bands in turns. The kernel may be another variant's.
inline void mergeBands(const int16_t* bands, int16_t* line, uint32_t n)
{
    const uint32_t low = n - n / 2;
    current(interleaves16_)(bands, bands + low, n / 2, line);
    if (n % 2)
        line[n - 1] = bands[low - 1];
}

template <class Variant, class Wavelet, bool inverse, class From, class To>
class WaveletTransform {
public:
    WaveletTransform(Plane<const From> src, uint32_t width, uint32_t height, Plane<To> dst, bool turned)
        : src_(src), dst_(dst), width_(width), height_(height), low_(height - height / 2), turned_(turned),
          pitch_((size_t(width) + 7) / 8 * 8 + cellsBefore + cellsBehind),
          lines_(Size(pitch_) * (Wavelet::kept + 3 + (turned ? staged : 0)))
    {
    }

    // False without memory
    bool run()
    {
        if (!lines_)
            return false;
        std::fill_n(line(nothing), width_, int16_t(0));
        for (uint32_t k = 0; k < low_; ++k) {
            for (; ready_ < std::min(2 * k + 2 + Wavelet::ahead, height_); ++ready_)
                prepare(ready_);
            std::array<const int16_t*, 6> around;
            for (int i = 0; i < 6; ++i) {
                const uint32_t place = Wavelet::template place<inverse>(int64_t(2) * k - 2 + i, height_);
                around[i] = line(place == noPlace ? nothing : place % Wavelet::kept);
            }
            To* const second = 2 * k + 1 < height_ ? result(2 * k + 1) : spare();
            Variant::template across<Wavelet, inverse>(around.data() + 2, result(2 * k), second, width_);
            if (turned_ && (k % 8 == 7 || k + 1 == low_))
                turn(k - k % 8, k % 8 + 1);
        }
        return true;
    }

private:
    // Places of lines: the kept rows come first.
    enum : uint32_t { nothing = Wavelet::kept, raw, unused, firstStaged };
    static constexpr uint32_t staged = 16;

    int16_t* line(uint32_t place) { return lines_ + place * pitch_ + cellsBefore; }
    To* spare() { return reinterpret_cast<To*>(line(unused)); }

    // Where a row lies whose place is counted in turns
    uint32_t inBands(uint32_t i) const { return i / 2 + i % 2 * low_; }

    // A row of the source after its own transform
    void prepare(uint32_t i)
    {
        int16_t* const cells = line(raw);
        if constexpr (inverse)
            mergeBands(src_.row(inBands(i)), cells, width_);
        else
            std::copy_n(src_.row(i), width_, cells);
        for (const int64_t beyond : {int64_t(-2), int64_t(-1), int64_t(width_), int64_t(width_) + 1}) {
            if (beyond < 0 && !Wavelet::ahead)
                continue;
            const uint32_t place = Wavelet::template place<inverse>(beyond, width_);
            cells[beyond] = place == noPlace ? int16_t(0) : cells[place];
        }
        Variant::template along<Wavelet, inverse>(cells, line(i % Wavelet::kept), width_);
    }

    To* result(uint32_t i)
    {
        if (!turned_)
            return dst_.row(inverse ? i : inBands(i));
        const uint32_t place = inverse ? i % 16 : i / 2 % 8 + i % 2 * 8;
        return reinterpret_cast<To*>(line(firstStaged + place));
    }

    // The results of so many steps become columns.
    void turn(uint32_t k, uint32_t steps)
    {
        const uint32_t second = inverse ? 2 * k + 8 : low_ + k;
        const uint32_t rows = inverse ? std::min(2 * steps, height_ - 2 * k) : steps;
        const uint32_t further = inverse ? std::max(rows, 8u) - 8 : std::min(steps, height_ - low_ - k);
        turnRows(firstStaged, inverse ? 2 * k : k, std::min(rows, 8u));
        if (further)
            turnRows(firstStaged + 8, second, further);
    }

    void turnRows(uint32_t first, uint32_t column, uint32_t count)
    {
        Variant::turn(reinterpret_cast<const To*>(line(first)), pitch_ * sizeof(int16_t) / sizeof(To), width_,
                      dst_, column, count);
    }

    const Plane<const From> src_;
    const Plane<To> dst_;
    const uint32_t width_, height_, low_;
    const bool turned_;
    const size_t pitch_;
    const Scratch<int16_t> lines_;
    uint32_t ready_ = 0;
};

// False, without output, when there is no memory. The result may lie where the source does.
template <class Variant, class Wavelet, bool inverse, class From, class To>
bool transformByWavelet(const From* src, uint32_t width, uint32_t height, uint32_t srcStride, To* dst,
                        uint32_t dstStride, bool turned)
{
    defaultStride(srcStride, static_cast<uint32_t>(width * sizeof(From)));
    defaultStride(dstStride, static_cast<uint32_t>((turned ? height : width) * sizeof(To)));
    const Plane from(src, srcStride);
    const Plane to(dst, dstStride);
    const auto run = [&](Plane<const From> source) {
        return WaveletTransform<Variant, Wavelet, inverse, From, To>(source, width, height, to, turned).run();
    };
    const uint32_t resultRows = turned ? width : height, resultWidth = turned ? height : width;
    const void *const srcEnd = from.row(height - 1) + width, *const dstEnd =
                                                                 to.row(resultRows - 1) + resultWidth;
    if (srcEnd <= dst || dstEnd <= src)
        return run(from);

    const Scratch<From> copy(Size(width) * height);
    if (!copy)
        return false;
    for (size_t y = 0; y < height; ++y)
        std::copy_n(from.row(y), width, copy + y * width);
    return run(Plane<const From>(copy, static_cast<uint32_t>(width * sizeof(From))));
}

} // namespace nmb
