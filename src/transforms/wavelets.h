// One level of a wavelet transform or of its inverse: first of the rows, then of the columns.
//
// A line is a row or a column. The transform turns its n samples into two bands: (n + 1) / 2 low frequencies
// and, after them, n / 2 high ones. The inverse reads the bands interleaved, so that element i is the
// frequency at the place of sample i.
#pragma once

#include "arithmetic/offers.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "lanes/blocks.h"
#include "transforms/functions.h"

#include <algorithm>
#include <array>

namespace nmb::transforms {

// Room beside the lines that along(), back() and turn() of a variant get: it may read so many numbers before
// a line, and read or write so many after it.
constexpr size_t cellsBefore = 8, cellsAfter = 24;

constexpr size_t pitchOf(uint32_t width)
{
    return (size_t(width) + 7) / 8 * 8 + cellsBefore + cellsAfter;
}

// Both wavelets need elements beyond the ends of a line. place(i, n) is the index of the element that takes
// the place of element i in a line of n, or noPlace where a 0 does.
constexpr uint32_t noPlace = UINT32_MAX;

struct Haar {
    static constexpr uint32_t lines = 1; // memory for transformImage(), in lines of pitchOf(width) numbers

    // In a line of odd length, the last low frequency has no high one beside it, which then counts as 0.
    template <bool inverse>
    static uint32_t place(int32_t i, int32_t n)
    {
        return i < 0 || i >= n ? noPlace : static_cast<uint32_t>(i);
    }
};

struct LeGall {
    static constexpr uint32_t lines = 10;

    // Lines are mirrored at their outermost elements, which aren't repeated.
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

// What the portable and the vector variant each provide. "first" and "second" get the two rows of a result:
// the low and the high frequencies of the columns or, from the inverse transform, two neighbouring rows of
// the image.
template <class V>
concept WaveletVariant = requires(const uint8_t* pixels, const int16_t* row, const int16_t* const* rows,
                                  int16_t* first, int16_t* second, size_t n)
{
    // Haar's transform, and its inverse, of the squares of 2 x 2 elements in two rows
    V::template squares<false>(pixels, pixels, first, second, n);
    V::template squares<true>(row, row, first, second, n);
    // LeGall's transform of n pairs of samples in a row, into its two bands
    V::along(row, first, second, n);
    // The inverse transform of a line of n samples, from its two bands
    V::template back<LeGall>(row, row, first, n);
    // LeGall's transform, and its inverse, of n columns: reads rows[-2] to rows[3]
    V::template across<false>(rows, first, second, n);
    V::template across<true>(rows, first, second, n);
    V::transposeBytes;
    V::transposeWords;
};

// ---- Lines

// The two bands of a line, with room before and after each. operator[] reads them interleaved: low[0],
// high[0], low[1] ...
struct Bands {
    int16_t *low, *high;

    // memory is a line of n numbers with room on both sides. The gap between the bands, cellsBefore numbers,
    // takes up part of the room after the line.
    Bands(int16_t* memory, uint32_t n) : low(memory), high(memory + (n - n / 2) + cellsBefore) {}

    int16_t& operator[](int32_t i) { return (i & 1 ? high : low)[i >> 1]; }
};

template <WaveletVariant Variant, class Wavelet, class To>
void rebuildLine(Bands bands, To* out, uint32_t n)
{
    const auto size = static_cast<int32_t>(n);
    for (const int32_t beyond : {-1, size, size + 1}) {
        const uint32_t place = Wavelet::template place<true>(beyond, size);
        bands[beyond] = place == noPlace ? int16_t(0) : bands[static_cast<int32_t>(place)];
    }
    Variant::template back<Wavelet>(bands.low, bands.high, out, n);
}

// ---- Rows. LeGall's filters need elements beyond the ends of a row, so they work on a copy with room beside
// it. Of rows with longRow elements or more, only both ends are copied: endPairs pairs of elements, and those
// that the filters need beside them.
constexpr uint32_t endPairs = 8, longRow = 64;

template <WaveletVariant Variant>
void transformLongRow(const int16_t* row, int16_t* copy, int16_t* out, uint32_t n)
{
    const uint32_t low = n - n / 2, last = low - endPairs, rest = n - 2 * last;
    std::copy_n(row, 2 * endPairs + 2, copy);
    copy[-1] = copy[1];
    copy[-2] = copy[2];
    Variant::along(copy, out, out + low, endPairs);
    Variant::along(row + 2 * endPairs, out + endPairs, out + low + endPairs, last - endPairs);
    std::copy_n(row + 2 * last - 2, rest + 2, copy - 2);
    copy[rest] = copy[rest - 2];
    copy[rest + 1] = copy[rest - 3];
    Variant::along(copy, out + last, out + low + last, endPairs);
}

template <WaveletVariant Variant>
void transformRow(const int16_t* row, int16_t* copy, int16_t* out, uint32_t n)
{
    if (n >= longRow)
        return transformLongRow<Variant>(row, copy, out, n);
    copyRow(copy, row, n);
    const auto size = static_cast<int32_t>(n);
    for (const int32_t beyond : {-2, -1, size, size + 1})
        copy[beyond] = copy[LeGall::place<false>(beyond, size)];
    const uint32_t low = n - n / 2;
    Variant::along(copy, out, out + low, low);
}

// The inverse of transformRow(): a row has the two bands one after the other.
template <WaveletVariant Variant>
void rebuildLongRow(const int16_t* row, int16_t* memory, int16_t* out, uint32_t n)
{
    const uint32_t low = n - n / 2, last = low - endPairs;
    const auto back = Variant::template back<LeGall, int16_t>;
    Bands copy(memory, 2 * endPairs);
    std::copy_n(row, endPairs + 1, copy.low);
    std::copy_n(row + low, endPairs + 1, copy.high);
    copy[-1] = copy[1];
    back(copy.low, copy.high, out, 2 * endPairs);
    back(row + endPairs, row + low + endPairs, out + 2 * endPairs, 2 * (last - endPairs));
    std::copy_n(row + last, endPairs, copy.low);
    std::copy(row + low + last - 1, row + n, copy.high - 1);
    const auto rest = static_cast<int32_t>(n - 2 * last);
    copy[rest] = copy[rest - 2];
    copy[rest + 1] = copy[rest - 3];
    back(copy.low, copy.high, out + 2 * last, n - 2 * last);
}

template <WaveletVariant Variant>
void rebuildRow(const int16_t* row, int16_t* memory, int16_t* out, uint32_t n)
{
    if (n >= longRow)
        return rebuildLongRow<Variant>(row, memory, out, n);
    const Bands copy(memory, n);
    copyRow(copy.low, row, n - n / 2);
    copyRow(copy.high, row + (n - n / 2), n / 2);
    rebuildLine<Variant, LeGall>(copy, out, n);
}

// ---- Images

// Tells a transform where to write the rows of its result. The columns are transformed in steps, of which
// each writes two rows: step k writes row k of the low frequencies and row k of the high ones. In the inverse
// transform it writes rows 2 k and 2 k + 1 of the image.
//
// Where the result has rows and columns exchanged (turned), the rows of several steps are collected in
// memory and then transposed: that writes whole lines of the cache, which needn't be read first.
template <WaveletVariant Variant, bool inverse, class To>
class ResultRows {
public:
    static uint32_t lines(uint32_t width, bool turned) { return turned ? 2 * stepsFor(width) + 1 : 1; }

    // memory has room for lines(width, turned) lines of pitchOf(width) numbers.
    ResultRows(Plane<To> dst, uint32_t width, uint32_t height, bool turned, int16_t* memory)
        : dst_(dst), width_(width), height_(height), low_(height - height / 2), turned_(turned),
          steps_(stepsFor(width)), pitch_(pitchOf(width) * sizeof(int16_t) / sizeof(To)),
          memory_(reinterpret_cast<To*>(memory))
    {
    }

    To* first(uint32_t k)
    {
        return turned_ ? staged(inverse ? k % steps_ * 2 : k % steps_) : dst_.row(firstRow(k));
    }

    // With an odd height, the last step has no second row: what it writes goes to spare memory.
    To* second(uint32_t k)
    {
        if (2 * k + 1 == height_)
            return memory_;
        return turned_ ? staged(inverse ? k % steps_ * 2 + 1 : k % steps_ + steps_) : dst_.row(secondRow(k));
    }

    // Must be called after each step k. For a result with rows and columns exchanged, it transposes the
    // collected rows when there is no room for more, and after the last step.
    void finish(uint32_t k)
    {
        if (!turned_ || ((k + 1) % steps_ && k + 1 != low_))
            return;
        const uint32_t begin = k - k % steps_, firsts = k + 1 - begin,
                       seconds = std::min(k + 1, height_ / 2) - begin;
        if constexpr (inverse) {
            turn(0, firstRow(begin), firsts + seconds);
        } else {
            turn(0, firstRow(begin), firsts);
            turn(steps_, secondRow(begin), seconds);
        }
    }

private:
    // The steps that are collected. More rows of a wide image would fill half of the second cache.
    static uint32_t stepsFor(uint32_t width) { return width > 640 ? 16 : 32; }

    uint32_t firstRow(uint32_t k) const { return inverse ? 2 * k : k; }
    uint32_t secondRow(uint32_t k) const { return inverse ? 2 * k + 1 : low_ + k; }
    To* staged(uint32_t place) { return memory_ + (1 + place) * pitch_; }

    void turn(uint32_t place, uint32_t column, uint32_t n)
    {
        const auto transpose = [&]<class T>(auto function, T) {
            function(reinterpret_cast<const T*>(staged(place)), width_, n, uint32_t(pitch_ * sizeof(T)),
                     reinterpret_cast<T*>(dst_.data) + column, dst_.stride);
        };
        if constexpr (sizeof(To) == 1)
            transpose(Variant::transposeBytes, uint8_t());
        else
            transpose(Variant::transposeWords, uint16_t());
    }

    const Plane<To> dst_;
    const uint32_t width_, height_, low_;
    const bool turned_;
    const uint32_t steps_;
    const size_t pitch_;
    To* const memory_;
};

// Haar's transform of columns needs only two rows at a time, so the transforms of rows and of columns are
// done in one go.
template <WaveletVariant Variant, bool inverse, class From, class To>
void transformImage(Haar, Plane<const From> src, uint32_t width, uint32_t height,
                    ResultRows<Variant, inverse, To> results, int16_t* memory)
{
    const uint32_t low = height - height / 2;
    // With an odd height, the last row of low frequencies has no row of high ones, which then count as 0.
    if (inverse && height % 2)
        std::fill_n(memory, width, int16_t(0));
    for (uint32_t k = 0; k < low; ++k) {
        const From *upper, *lower;
        if constexpr (inverse) {
            upper = src.row(k);
            lower = low + k < height ? src.row(low + k) : memory;
        } else {
            upper = src.row(2 * k);
            lower = src.row(std::min(2 * k + 1, height - 1));
        }
        Variant::template squares<inverse>(upper, lower, results.first(k), results.second(k), width);
        results.finish(k);
    }
}

// LeGall's transform of columns needs six transformed rows for each step. They are kept in a ring of eight
// lines: row y lies in line y % 8.
template <WaveletVariant Variant, bool inverse>
void transformImage(LeGall, Plane<const int16_t> src, uint32_t width, uint32_t height,
                    ResultRows<Variant, inverse, int16_t> results, int16_t* memory)
{
    const uint32_t low = height - height / 2;
    const size_t pitch = pitchOf(width);
    const auto line = [=](uint32_t place) { return memory + place * pitch + cellsBefore; };
    int16_t *const raw = line(8), *const zeros = line(9);
    if (inverse && height == 1)
        std::fill_n(zeros, width, int16_t(0));
    uint32_t ready = 0; // rows that have been transformed
    for (uint32_t k = 0; k < low; ++k) {
        for (; ready < std::min(2 * k + 4, height); ++ready) {
            int16_t* const to = line(ready % 8);
            if constexpr (inverse)
                rebuildRow<Variant>(src.row(ready % 2 ? low + ready / 2 : ready / 2), raw, to, width);
            else
                transformRow<Variant>(src.row(ready), raw, to, width);
        }
        std::array<const int16_t*, 6> around; // rows 2 k - 2 to 2 k + 3
        for (int i = 0; i < 6; ++i) {
            const uint32_t place = LeGall::place<inverse>(int32_t(2 * k) - 2 + i, int32_t(height));
            around[i] = place == noPlace ? zeros : line(place % 8);
        }
        Variant::template across<inverse>(around.data() + 2, results.first(k), results.second(k), width);
        results.finish(k);
    }
}

// Does one level of the transform or of its inverse. Returns false and writes nothing when there is no
// memory. dst may overlap src.
template <WaveletVariant Variant, class Wavelet, bool inverse, class From, class To>
bool transformRows(const From* src, uint32_t width, uint32_t height, uint32_t srcStride, To* dst,
                   uint32_t dstStride, bool turned)
{
    Plane<const From> from(src, srcStride);
    const Plane to(dst, dstStride);
    const uint32_t resultRows = turned ? width : height, resultWidth = turned ? height : width;
    const void *const srcEnd = from.row(height - 1) + width, *const dstEnd =
                                                                 to.row(resultRows - 1) + resultWidth;
    const bool overlap = srcEnd > dst && dstEnd > src;
    using Rows = ResultRows<Variant, inverse, To>;
    const ScratchParts<int16_t, From> memory(
        {Size(pitchOf(width)) * (Wavelet::lines + Rows::lines(width, turned)),
         overlap ? Size(width) * height : Size(0)},
        unalignedScratch);
    if (!memory)
        return false;
    const auto [own, copy] = memory.parts();
    if (overlap) {
        for (size_t y = 0; y < height; ++y)
            std::copy_n(from.row(y), width, copy + y * width);
        from = Plane<const From>(copy, static_cast<uint32_t>(width * sizeof(From)));
    }
    const Rows results(to, width, height, turned, own + Wavelet::lines * pitchOf(width));
    transformImage<Variant, inverse>(Wavelet(), from, width, height, results, own);
    return true;
}

template <WaveletVariant Variant, class Wavelet, class From>
bool transformByWavelet(const From* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dst,
                        uint32_t dstStride, bool turned)
{
    defaultStride(srcStride, static_cast<uint32_t>(width * sizeof(From)));
    defaultStride(dstStride, (turned ? height : width) * 2);
    return transformRows<Variant, Wavelet, false>(src, width, height, srcStride, dst, dstStride, turned);
}

// ---- The inverse transform for the case that another library has replaced the routine interleaves16: the
// replacement is then called for each row and each column.

// Rebuilds "lines" lines. Each row of src has the two bands of a line of n samples, which merge()
// interleaves. The samples become a row of dst or, if turned, a column. memory has room for three lines.
template <WaveletVariant Variant, class Wavelet, class To>
void rebuildLines(nmbInterleave* merge, Plane<const int16_t> src, uint32_t n, uint32_t lines, Plane<To> dst,
                  bool turned, int16_t* memory)
{
    const uint32_t low = n - n / 2;
    int16_t *const merged = memory, *const rebuilt = merged + 2 * pitchOf(n);
    Bands bands(memory + pitchOf(n) + cellsBefore, n);
    for (uint32_t y = 0; y < lines; ++y) {
        const int16_t* const line = src.row(y);
        merge(line, line + low, n / 2, merged);
        if (n % 2)
            merged[n - 1] = line[low - 1];
        for (uint32_t i = 0; i < n; ++i)
            bands[int32_t(i)] = merged[i];
        To* const samples = reinterpret_cast<To*>(rebuilt);
        rebuildLine<Variant, Wavelet>(bands, samples, n);
        for (uint32_t i = 0; i < n; ++i)
            (turned ? dst.row(i)[y] : dst.row(y)[i]) = samples[i];
    }
}

template <WaveletVariant Variant, class Wavelet, class To>
bool rebuildFromWavelet(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride, To* dst,
                        uint32_t dstStride, bool turned)
{
    defaultStride(srcStride, width * 2);
    defaultStride(dstStride, static_cast<uint32_t>((turned ? height : width) * sizeof(To)));
    nmbInterleave* const merge = current(interleaves16_);
    if (merge == interleaves16C || merge == interleaves16V)
        return transformRows<Variant, Wavelet, true>(src, width, height, srcStride, dst, dstStride, turned);

    const ScratchParts<int16_t, int16_t> memory(
        {Size(3) * pitchOf(std::max(width, height)), Size(width) * height}, unalignedScratch);
    if (!memory)
        return false;
    const auto [lines, columns] = memory.parts();
    rebuildLines<Variant, Wavelet>(merge, {src, srcStride}, width, height, Plane(columns, height * 2), true,
                                   lines);
    rebuildLines<Variant, Wavelet>(merge, {columns, height * 2}, height, width, Plane(dst, dstStride),
                                   !turned, lines);
    return true;
}

} // namespace nmb::transforms
