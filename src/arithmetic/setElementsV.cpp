#include "arithmetic/setElements.h"
#include "lanes/pointwise.h"

using namespace nmb;

namespace {

using Byte = Pixel<uint8_t, 1>;

// For each byte of eight pixels of so many bytes: which pixel it belongs to.
template <size_t Size>
constexpr std::array<uint8_t, 8 * Size> pixelOfByte = [] {
    std::array<uint8_t, 8 * Size> pixels{};
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = i / Size;
    return pixels;
}();

struct SetWhere {
    void operator()(Byte* row, const uint8_t* mask, uint32_t n, Byte pixel) const
    {
        const auto set = [=](uint8x16_t old, uint8x16_t where) {
            return vbslq_u8(vtstq_u8(where, where), vdupq_n_u8(pixel.channels[0]), old);
        };
        inVectors<16>(set)(n, row->channels, row->channels, mask);
    }

    // Eight pixels at a time: their mask bytes are spread over the bytes of the pixels.
    template <class P>
    void operator()(P* row, const uint8_t* mask, uint32_t n, P pixel) const
    {
        uint8_t same[8 * sizeof(P)];
        for (size_t i = 0; i < 8; ++i)
            memcpy(same + i * sizeof(P), &pixel, sizeof(P));
        uint32_t i = 0;
        for (; n - i >= 8; i += 8) {
            uint8_t* to = reinterpret_cast<uint8_t*>(row + i);
            const uint8x8_t where = vld1_u8(mask + i), set = vtst_u8(where, where);
            for (size_t b = 0; b < sizeof same; b += 8) {
                const uint8x8_t chosen = vtbl1_u8(set, vld1_u8(&pixelOfByte<sizeof(P)>[b]));
                vst1_u8(to + b, vbsl_u8(chosen, vld1_u8(same + b), vld1_u8(to + b)));
            }
        }
        for (; i < n; ++i)
            if (mask[i])
                row[i] = pixel;
    }
};

} // namespace

NMB_SET_ELEMENTS(float, SetWhere(), nmbSetElementsf32V, nmbSetElementsc3f32V, nmbSetElementsc4f32V)
NMB_SET_ELEMENTS(int32_t, SetWhere(), nmbSetElementss32V, nmbSetElementsc3s32V, nmbSetElementsc4s32V)
NMB_SET_ELEMENTS(uint8_t, SetWhere(), nmbSetElementsu8V, nmbSetElementsc3u8V, nmbSetElementsc4u8V)
