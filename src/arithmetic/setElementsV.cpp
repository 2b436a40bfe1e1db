#include "arithmetic/setElements.h"
#include "lanes/pointwise.h"

using namespace nmb::arithmetic;

namespace {

// For each byte of eight pixels, the index of the pixel to which it belongs. A pixel has Size bytes.
template <size_t Size>
constexpr std::array<uint8_t, 8 * Size> pixelOfByte = [] {
    std::array<uint8_t, 8 * Size> pixels{};
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = i / Size;
    return pixels;
}();

// Sets the pixels of a row whose mask isn't 0. Masks mostly consist of large areas, so that eight pixels at a
// time are usually all set or all left alone.
template <class P>
class SetPixels {
public:
    explicit SetPixels(P pixel) : pixel_(pixel) { eight_.fill(pixel); }

    void operator()(P* row, const uint8_t* mask, uint32_t n) const
    {
        for (; n >= 8; n -= 8) {
            prefetchAhead<8>(mask);
            setMasked(row, mask);
            movePointer(row, 8);
            movePointer(mask, 8);
        }
        setFew(row, mask, n);
    }

private:
    void setMasked(P* row, const uint8_t* mask) const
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

    // Returns a number other than 0 if one of the four bytes is 0. Only then does subtracting 1 from each
    // byte set a top bit that was clear before.
    static uint32_t hasZero(uint32_t bytes) { return (bytes - 0x01010101) & ~bytes & 0x80808080; }

    // Sets those of eight pixels whose mask isn't 0. For pixels of up to 4 bytes, each mask byte is repeated
    // for every byte of its pixel, and vectors select between the old and the new bytes.
    void setSome(P* row, const uint8_t* mask) const
    {
        if constexpr (sizeof(P) > 4)
            return setFew(row, mask, 8);
        const uint8x8_t where = vld1_u8(mask), set = vtst_u8(where, where);
        uint8_t* const to = reinterpret_cast<uint8_t*>(row);
#pragma clang loop unroll(full)
        for (size_t b = 0; b < sizeof eight_; b += 8) {
            const uint8x8_t chosen = vtbl1_u8(set, vld1_u8(&pixelOfByte<sizeof(P)>[b]));
            vst1_u8(to + b, vbsl_u8(chosen, vld1_u8(bytes() + b), vld1_u8(to + b)));
        }
    }

    void setEight(P* row) const
    {
        uint8_t* to = reinterpret_cast<uint8_t*>(row);
        // Makes the compiler address all stores from one pointer. It would otherwise keep one for each store.
        asm("" : "+r"(to));
        constexpr size_t rest = sizeof eight_ % 16, whole = sizeof eight_ - rest;
#pragma clang loop unroll(full)
        for (size_t b = 0; b < whole; b += 16)
            store<16>(to + b, load<16>(bytes() + b));
        if constexpr (rest)
            store<rest>(to + whole, load<rest>(bytes() + whole));
    }

    const uint8_t* bytes() const
    {
        return reinterpret_cast<const uint8_t*>(eight_.data());
    }

    P pixel_;
    std::array<P, 8> eight_;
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

} // namespace

NMB_SET_ELEMENTS(float, setWhere, nmbSetElementsf32V, nmbSetElementsc3f32V, nmbSetElementsc4f32V)
NMB_SET_ELEMENTS(int32_t, setWhere, nmbSetElementss32V, nmbSetElementsc3s32V, nmbSetElementsc4s32V)
NMB_SET_ELEMENTS(uint8_t, setWhere, nmbSetElementsu8V, nmbSetElementsc3u8V, nmbSetElementsc4u8V)
