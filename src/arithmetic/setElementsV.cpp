#include "arithmetic/setElements.h"
#include "lanes/pointwise.h"

using namespace nmb::arithmetic;

namespace {

// For each byte of eight pixels of Size bytes: which pixel it belongs to.
template <size_t Size>
constexpr std::array<uint8_t, 8 * Size> pixelOfByte = [] {
    std::array<uint8_t, 8 * Size> pixels{};
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = i / Size;
    return pixels;
}();

// Masks are mostly of one piece: of eight pixels at a time, all or none are set.
template <class P>
class SetPixels {
public:
    explicit SetPixels(P pixel) : pixel_(pixel) { same_.fill(pixel); }

    void operator()(P* row, const uint8_t* mask, uint32_t n) const
    {
        uint32_t i = 0;
        for (; i + 8 <= n; i += 8)
            setOf(row + i, mask + i);
        setFew(row + i, mask + i, n - i);
    }

private:
    void setOf(P* row, const uint8_t* mask) const
    {
        uint32_t where[2];
        memcpy(where, mask, sizeof where);
        if (!(where[0] | where[1]))
            return;
        if (hasZero(where[0]) | hasZero(where[1]))
            setSome(row, mask);
        else
            setEight(row);
    }

    void setFew(P* row, const uint8_t* mask, size_t n) const
    {
        if constexpr (sizeof(P) <= 4)
            return setEach(row, mask, n, pixel_);
        const uint8x16_t pixel = vld1q_u8(bytes());
        for (size_t i = 0; i < n; ++i)
            if (mask[i])
                memcpy(row + i, &pixel, sizeof(P));
    }

    // Only a byte of 0 borrows its top bit without having had it, and those above it may.
    static uint32_t hasZero(uint32_t bytes) { return (bytes - 0x01010101) & ~bytes & 0x80808080; }

    // The mask's bytes are spread over those of small pixels.
    void setSome(P* row, const uint8_t* mask) const
    {
        if constexpr (sizeof(P) > 4)
            return setFew(row, mask, 8);
        const uint8x8_t where = vld1_u8(mask), set = vtst_u8(where, where);
        uint8_t* const to = reinterpret_cast<uint8_t*>(row);
#pragma clang loop unroll(full)
        for (size_t b = 0; b < sizeof same_; b += 8) {
            const uint8x8_t chosen = vtbl1_u8(set, vld1_u8(&pixelOfByte<sizeof(P)>[b]));
            vst1_u8(to + b, vbsl_u8(chosen, vld1_u8(bytes() + b), vld1_u8(to + b)));
        }
    }

    void setEight(P* row) const
    {
        uint8_t* const to = reinterpret_cast<uint8_t*>(row);
        constexpr size_t rest = sizeof same_ % 16, whole = sizeof same_ - rest;
#pragma clang loop unroll(full)
        for (size_t b = 0; b < whole; b += 16)
            store<16>(to + b, load<16>(bytes() + b));
        memcpy(to + whole, bytes() + whole, rest);
    }

    const uint8_t* bytes() const
    {
        return reinterpret_cast<const uint8_t*>(same_.data());
    }

    P pixel_;
    std::array<P, 8> same_;
};

constexpr auto setWhere = [](auto pixel) {
    if constexpr (sizeof pixel > 1)
        return SetPixels(pixel);
    else
        return [=](auto* row, const uint8_t* mask, uint32_t n) {
            const auto set = [=](uint8x16_t old, uint8x16_t where) {
                return vbslq_u8(vtstq_u8(where, where), vdupq_n_u8(pixel.channels[0]), old);
            };
            inVectors<16>(set)(n, row->channels, row->channels, mask);
        };
};

constexpr auto copy = [](size_t n, auto* to, const auto* from) {
    copyRow(reinterpret_cast<uint8_t*>(to), reinterpret_cast<const uint8_t*>(from), n * sizeof *to);
};

} // namespace

NMB_SET_ELEMENTS(float, setWhere, copy, nmbSetElementsf32V, nmbSetElementsc3f32V, nmbSetElementsc4f32V)
NMB_SET_ELEMENTS(int32_t, setWhere, copy, nmbSetElementss32V, nmbSetElementsc3s32V, nmbSetElementsc4s32V)
NMB_SET_ELEMENTS(uint8_t, setWhere, copy, nmbSetElementsu8V, nmbSetElementsc3u8V, nmbSetElementsc4u8V)
