// One level of a wavelet transform, forward or back, along the rows and then along the columns.
//
// A line of n samples becomes a band of (n + 1) / 2 low frequencies and, behind it, one of n / 2 high ones.
// Forward or back, each step makes two results from a few neighbours of the line in which samples, or low and
// high frequencies, take turns.
//
// A variant is a class with
//     along<Wavelet, inverse>(line, out, n)      the steps of one line
//     across<Wavelet>(rows, low, high, width)    one forward step of all columns
//     turn(rows, pitch, width, dst, column, n)   writes up to 8 rows as columns
// whose lines have room beside them, as below.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "transforms/functions.h"

#include <algorithm>
#include <array>

namespace nmb::transforms {

// Cells that a variant may read before a line, and read or write behind it
constexpr size_t cellsBefore = 8, cellsBehind = 24;

constexpr size_t pitchOf(uint32_t width)
{
    return (size_t(width) + 7) / 8 * 8 + cellsBefore + cellsBehind;
}

constexpr uint32_t noPlace = UINT32_MAX;

// Pairs of neighbours
struct Haar {
    static constexpr uint32_t ahead = 0, kept = 2;

    // Which element stands for one beyond the end: a lone sample is its own partner, and a lone frequency has
    // none.
    template <bool inverse>
    static uint32_t place(int32_t i, int32_t n)
    {
        return i >= n && inverse ? noPlace : static_cast<uint32_t>(std::min(i, n - 1));
    }
};

// The 5/3 filters of LeGall: two further neighbours on either side
struct LeGall {
    static constexpr uint32_t ahead = 2, kept = 8;

    // Lines are mirrored at their outermost elements.
    template <bool inverse>
    static uint32_t place(int32_t i, int32_t n)
    {
        if (n == 1)
            return inverse && i % 2 ? noPlace : 0;
        while (i < 0 || i >= n)
            i = i < 0 ? -i : 2 * (n - 1) - i;
        return static_cast<uint32_t>(i);
    }
};

// The steps of a line with what lies beyond its ends, which is written beside it
template <class Variant, class Wavelet, bool inverse, class To>
void transformLine(int16_t* line, To* out, uint32_t n)
{
    const auto size = static_cast<int32_t>(n);
    const auto extend = [=](int32_t beyond) {
        const uint32_t place = Wavelet::template place<inverse>(beyond, size);
        line[beyond] = place == noPlace ? int16_t(0) : line[place];
    };
    if (Wavelet::ahead) {
        extend(-2);
        extend(-1);
    }
    extend(size);
    extend(size + 1);
    Variant::template along<Wavelet, inverse>(line, out, n);
}

// ---- Forward. The columns need no turning: a step takes whole rows as its neighbours, and only the last few
// of them are kept.

template <class Variant, class Wavelet, class From>
class WaveletTransform {
public:
    WaveletTransform(Plane<const From> src, uint32_t width, uint32_t height, Plane<int16_t> dst, bool turned,
                     int16_t* lines)
        : src_(src), dst_(dst), width_(width), height_(height), low_(height - height / 2), turned_(turned),
          pitch_(pitchOf(width)), lines_(lines)
    {
    }

    static Size cells(uint32_t width, bool turned)
    {
        return Size(pitchOf(width)) * (turned ? firstStaged + staged : firstStaged);
    }

    void run()
    {
        for (uint32_t k = 0; k < low_; ++k) {
            for (; ready_ < std::min(2 * k + 2 + Wavelet::ahead, height_); ++ready_) {
                std::copy_n(src_.row(ready_), width_, line(raw));
                transformLine<Variant, Wavelet, false>(line(raw), line(ready_ % Wavelet::kept), width_);
            }
            std::array<const int16_t*, 6> around;
            for (int i = 0; i < 6; ++i)
                around[i] = line(Wavelet::template place<false>(int32_t(2 * k) - 2 + i, int32_t(height_)) %
                                 Wavelet::kept);
            int16_t* const high = 2 * k + 1 < height_ ? result(k, true) : line(unused);
            Variant::template across<Wavelet>(around.data() + 2, result(k, false), high, width_);
            if (turned_ && (k % 8 == 7 || k + 1 == low_))
                turn(k - k % 8, k % 8 + 1);
        }
    }

private:
    // Places of lines: the kept rows come first.
    enum : uint32_t { raw = Wavelet::kept, unused, firstStaged };
    static constexpr uint32_t staged = 16;

    int16_t* line(uint32_t place) { return lines_ + place * pitch_ + cellsBefore; }

    int16_t* result(uint32_t k, bool isHigh)
    {
        return turned_ ? line(firstStaged + k % 8 + isHigh * 8) : dst_.row(k + isHigh * low_);
    }

    // The staged results of "steps" steps, the first of them step k, become columns.
    void turn(uint32_t k, uint32_t steps)
    {
        Variant::turn(line(firstStaged), pitch_, width_, dst_, k, steps);
        if (const uint32_t high = std::min(steps, height_ - low_ - k))
            Variant::turn(line(firstStaged + 8), pitch_, width_, dst_, low_ + k, high);
    }

    const Plane<const From> src_;
    const Plane<int16_t> dst_;
    const uint32_t width_, height_, low_;
    const bool turned_;
    const size_t pitch_;
    int16_t* const lines_;
    uint32_t ready_ = 0;
};

// False, without output, when there is no memory. The result may lie where the source does.
template <class Variant, class Wavelet, class From>
bool transformByWavelet(const From* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dst,
                        uint32_t dstStride, bool turned)
{
    using Transform = WaveletTransform<Variant, Wavelet, From>;
    defaultStride(srcStride, static_cast<uint32_t>(width * sizeof(From)));
    defaultStride(dstStride, (turned ? height : width) * 2);
    Plane<const From> from(src, srcStride);
    const Plane to(dst, dstStride);
    const uint32_t resultRows = turned ? width : height, resultWidth = turned ? height : width;
    const void *const srcEnd = from.row(height - 1) + width, *const dstEnd =
                                                                 to.row(resultRows - 1) + resultWidth;
    const bool overlap = srcEnd > dst && dstEnd > src;
    const ScratchParts<int16_t, From> memory(
        {Transform::cells(width, turned), overlap ? Size(width) * height : Size(0)}, unalignedScratch);
    if (!memory)
        return false;
    const auto [lines, copy] = memory.parts();
    if (overlap) {
        for (size_t y = 0; y < height; ++y)
            std::copy_n(from.row(y), width, copy + y * width);
        from = Plane<const From>(copy, static_cast<uint32_t>(width * sizeof(From)));
    }
    Transform(from, width, height, to, turned, lines).run();
    return true;
}

// ---- Back. Each line's bands are merged by a kernel that may be another variant's, so columns are turned to
// lines too.

// Rebuilds "lines" lines of n samples, as rows or as columns of dst. There is memory for 9 lines.
template <class Variant, class Wavelet, class To>
void rebuildLines(Plane<const int16_t> bands, uint32_t n, uint32_t lines, Plane<To> dst, bool turned,
                  int16_t* memory)
{
    const size_t pitch = pitchOf(n);
    const uint32_t low = n - n / 2;
    int16_t* const merged = memory + cellsBefore;
    To* const rebuilt = reinterpret_cast<To*>(memory + pitch);
    for (uint32_t first = 0; first < lines; first += 8) {
        const uint32_t count = std::min(lines - first, 8u);
        for (uint32_t i = 0; i < count; ++i) {
            const int16_t* const line = bands.row(first + i);
            current(interleaves16_)(line, line + low, n / 2, merged);
            if (n % 2)
                merged[n - 1] = line[low - 1];
            transformLine<Variant, Wavelet, true>(merged, rebuilt + i * pitch, n);
            if (!turned)
                std::copy_n(rebuilt + i * pitch, n, dst.row(first + i));
        }
        if (turned)
            Variant::turn(rebuilt, pitch, n, dst, first, count);
    }
}

template <class Variant, class Wavelet, class To>
bool rebuildFromWavelet(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride, To* dst,
                        uint32_t dstStride, bool turned)
{
    defaultStride(srcStride, width * 2);
    defaultStride(dstStride, static_cast<uint32_t>((turned ? height : width) * sizeof(To)));
    const ScratchParts<int16_t, int16_t> memory(
        {Size(9) * pitchOf(std::max(width, height)), Size(width) * height}, unalignedScratch);
    if (!memory)
        return false;
    const auto [lines, columns] = memory.parts();
    rebuildLines<Variant, Wavelet>({src, srcStride}, width, height, Plane(columns, height * 2), true, lines);
    rebuildLines<Variant, Wavelet>({columns, height * 2}, height, width, Plane(dst, dstStride), !turned,
                                   lines);
    return true;
}

} // namespace nmb::transforms
