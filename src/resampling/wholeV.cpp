#include "resampling/whole.h"

#include <algorithm>

namespace nmb::resampling {

namespace {

// Takes one pixel from each block of Size x Size: of the two or four in its middle the last one.
template <size_t Size>
bool takeCentres(const Scaling image)
{
    for (size_t y = 0; y < image.dstHeight; ++y) {
        const uint8_t* const from = image.src.row(Size * y + Size / 2);
        uint8_t* const to = image.dst.row(y);
        const auto read = [=](size_t x) {
            prefetchAhead<16 * Size>(from + Size * x);
            if constexpr (Size == 2)
                return vld2q_u8(from + 2 * x).val[1];
            else
                return vld4q_u8(from + 4 * x).val[2];
        };
        if (!moveBlocks<16, 2>(image.dstWidth, read,
                               [=](size_t x, uint8x16_t all) { vst1q_u8(to + x, all); }))
            return false;
    }
    return true;
}

// Writes the means of the middle 2 x 2 of 4 x 4 pixels.
void quarter(const Scaling image)
{
    const size_t next = rowsAhead(image.src.stride, 4);
    for (size_t y = 0; y < image.dstHeight; ++y) {
        const uint8_t *const top = image.src.row(4 * y + 1), *const bottom = image.src.row(4 * y + 2);
        uint8_t* const to = image.dst.row(y);
        const auto eight = [=](size_t x) {
            const uint8x8x4_t a = vld4_u8(top + 4 * x), b = vld4_u8(bottom + 4 * x);
            return vrshrn_n_u16(vaddq_u16(vaddl_u8(a.val[1], a.val[2]), vaddl_u8(b.val[1], b.val[2])), 2);
        };
        coverColumns(
            image.dstWidth, [=](size_t x) { vst1_u8(to + x, eight(x)); },
            [=](size_t x) {
                prefetchAhead<64>(top + 4 * x + next);
                prefetchAhead<64>(bottom + 4 * x + next);
                const uint8x8_t left = eight(x), right = eight(x + 8);
                vst1q_u8(to + x, vcombine_u8(left, right));
            });
    }
}

// Eight neighbouring columns at 1/4 and at 3/4 of the way from one source row to the next, times 128
struct Quarters {
    uint16x8_t upper, lower;

    Quarters(uint8x8_t top, uint8x8_t bottom) : upper(mix(top, bottom)), lower(mix(bottom, top)) {}

private:
    static uint16x8_t mix(uint8x8_t near, uint8x8_t far)
    {
        return vmlal_u8(vmull_u8(near, vdup_n_u8(96)), far, vdup_n_u8(32));
    }
};

// Returns the pixels at 1/4 and at 3/4 of the way from one column to the next. For pixels a and b of these
// columns, left is 128 a and right 128 b. So middle + left is 256 (3 a + b) / 4, which vraddhn rounds and
// narrows at once.
uint8x8x2_t between(uint16x8_t left, uint16x8_t right)
{
    const uint16x8_t middle = vhaddq_u16(left, right);
    return {{vraddhn_u16(middle, left), vraddhn_u16(middle, right)}};
}

void doubleBilinear(const Scaling image)
{
    const size_t width = image.srcWidth, height = image.srcHeight;
    // Each pair of neighbouring source rows gives the two rows between their centres. Above the first centre
    // and below the last one, a row is paired with itself, and gives the same row twice.
    for (size_t y = 0; y <= height; ++y) {
        const size_t above = y ? y - 1 : 0, below = std::min(y, height - 1);
        const uint8_t *const top = image.src.row(above), *const bottom = image.src.row(below);
        uint8_t *const upper = image.dst.row(above + y), *const lower = image.dst.row(below + y);
        // The first and the last column of the result lie outside the centres of all source columns: they are
        // interpolated only between rows.
        const auto end = [=](size_t from, size_t to) {
            const uint32_t a = top[from], b = bottom[from];
            upper[to] = static_cast<uint8_t>((3 * a + b + 2) / 4);
            lower[to] = static_cast<uint8_t>((a + 3 * b + 2) / 4);
        };
        end(0, 0);
        end(width - 1, 2 * width - 1);
        const auto write = [=](size_t x, const Quarters& left, const Quarters& right) {
            vst2_u8(upper + 2 * x + 1, between(left.upper, right.upper));
            vst2_u8(lower + 2 * x + 1, between(left.lower, right.lower));
        };
        coverColumns(
            width - 1,
            [=](size_t x) {
                write(x, {vld1_u8(top + x), vld1_u8(bottom + x)},
                      {vld1_u8(top + x + 1), vld1_u8(bottom + x + 1)});
            },
            [=](size_t x) {
                prefetchAhead<16>(bottom + x);
                const uint8x16_t a = vld1q_u8(top + x), b = vld1q_u8(bottom + x), c = vld1q_u8(top + x + 1),
                                 d = vld1q_u8(bottom + x + 1);
                write(x, {vget_low_u8(a), vget_low_u8(b)}, {vget_low_u8(c), vget_low_u8(d)});
                write(x + 8, {vget_high_u8(a), vget_high_u8(b)}, {vget_high_u8(c), vget_high_u8(d)});
            });
    }
}

// Whether a float holds all source positions exactly.
bool isExact(const Scaling& image)
{
    return std::max({image.srcWidth, image.srcHeight, image.dstWidth, image.dstHeight}) < 1 << 22;
}

} // namespace

bool halve(const Scaling image)
{
    return image.reducesBy(2) && halve<true>(image.src, image.dst, image.dstWidth, image.dstHeight);
}

bool repeatTwice(const Scaling image)
{
    if (image.srcWidth < 16 || !image.enlargesBy(2))
        return false;
    for (size_t y = 0; y < image.srcHeight; ++y) {
        const uint8_t* const from = image.src.row(y);
        uint8_t *const upper = image.dst.row(2 * y), *const lower = image.dst.below(upper);
        coverBlocks<16>(0, image.srcWidth, [=](size_t x) {
            prefetchAhead<16>(from + x);
            const uint8x16_t pixels = vld1q_u8(from + x);
            const uint8x16x2_t twice = {{pixels, pixels}};
            vst2q_u8(upper + 2 * x, twice);
            vst2q_u8(lower + 2 * x, twice);
        });
    }
    return true;
}

bool nearestByTwo(const Scaling image)
{
    if (!isExact(image))
        return false;
    return repeatTwice(image) || (image.reducesBy(2) && takeCentres<2>(image)) ||
           (image.reducesBy(4) && takeCentres<4>(image));
}

bool bilinearByTwo(const Scaling image)
{
    if (!isExact(image))
        return false;
    if (image.dstWidth >= 8 && image.reducesBy(4))
        quarter(image);
    else if (image.srcWidth >= 9 && image.enlargesBy(2))
        doubleBilinear(image);
    else
        return halve(image);
    return true;
}

} // namespace nmb::resampling
