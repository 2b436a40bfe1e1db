#include "colour/functions.h"
#include "colour/rgbToYCbCr.h"
#include "lanes/blocks.h"
#include "lanes/pixels.h"

using namespace nmb;

namespace {

// (main * 128 - green * greenWeight - other * otherWeight) / 256, rounded. The saturation is that of the
// portable form, whose only value beyond a byte is 256.
template <uint8_t greenWeight, uint8_t otherWeight>
uint8x8_t chromaOf(uint8x8_t main, uint8x8_t green, uint8x8_t other)
{
    uint16x8_t sum = vshll_n_u8(main, 7);
    sum = vmlsl_u8(sum, green, vdup_n_u8(greenWeight));
    sum = vmlsl_u8(sum, other, vdup_n_u8(otherWeight));
    const int8x8_t value = vqrshrn_n_s16(vreinterpretq_s16_u16(sum), 8);
    return veor_u8(vreinterpret_u8_s8(value), vdup_n_u8(128));
}

uint8x8_t cbOf(uint8x8_t red, uint8x8_t green, uint8x8_t blue)
{
    return chromaOf<85, 43>(blue, green, red);
}

uint8x8_t crOf(uint8x8_t red, uint8x8_t green, uint8x8_t blue)
{
    return chromaOf<107, 21>(red, green, blue);
}

uint8x8_t lumaOf(uint8x8_t red, uint8x8_t green, uint8x8_t blue)
{
    uint16x8_t sum = vmull_u8(red, vdup_n_u8(77));
    sum = vmlal_u8(sum, green, vdup_n_u8(150));
    sum = vmlal_u8(sum, blue, vdup_n_u8(29));
    return vrshrn_n_u16(sum, 8);
}

uint8x8_t evenLanes(uint8x16_t lanes)
{
    return vmovn_u16(vreinterpretq_u16_u8(lanes));
}

struct NoChroma {
    void store(size_t, uint8x16_t, uint8x16_t) const {}
    void store(size_t, ChromaPair) const {}
};

struct ChromaPlanes {
    uint8_t *cb, *cr;

    void store(size_t k, uint8x16_t cbs, uint8x16_t crs) const
    {
        vst1q_u8(cb + k, cbs), vst1q_u8(cr + k, crs);
    }
    void store(size_t k, uint8x8_t cbs, uint8x8_t crs) const { vst1_u8(cb + k, cbs), vst1_u8(cr + k, crs); }
    void store(size_t k, ChromaPair pair) const { cb[k] = pair.cb, cr[k] = pair.cr; }
};

struct ChromaPairs {
    uint8_t* pairs;

    void store(size_t k, uint8x16_t cbs, uint8x16_t crs) const
    {
        const uint8x16x2_t both = {{cbs, crs}};
        vst2q_u8(pairs + 2 * k, both);
    }
    void store(size_t k, uint8x8_t cbs, uint8x8_t crs) const
    {
        const uint8x8x2_t both = {{cbs, crs}};
        vst2_u8(pairs + 2 * k, both);
    }
    void store(size_t k, ChromaPair pair) const { pairs[2 * k] = pair.cb, pairs[2 * k + 1] = pair.cr; }
};

// Chroma is that of the first of every "Step" pixels.
template <class Layout, int Step, class Chroma>
void convertRow(const uint8_t* src, uint8_t* dstY, int32_t width, Chroma chroma)
{
    if (width < 1 || width % Step)
        return;
    const auto block = [=](size_t i) {
        const Planes planes = loadPlanes<Layout>(src + i * Layout::bytes);
        vst1q_u8(dstY + i, inHalves(planes, lumaOf));
        if constexpr (Step == 1) {
            chroma.store(i, inHalves(planes, cbOf), inHalves(planes, crOf));
        } else {
            const uint8x8_t red = evenLanes(planes.red), green = evenLanes(planes.green),
                            blue = evenLanes(planes.blue);
            chroma.store(i / 2, cbOf(red, green, blue), crOf(red, green, blue));
        }
    };
    eachBlock<16>(width, block, [=](size_t i) {
        const Colour pixel = Layout::load(src + i * Layout::bytes);
        dstY[i] = nmb::lumaOf(pixel);
        if (i % Step == 0)
            chroma.store(i / Step, nmb::chromaOf(pixel));
    });
}

} // namespace

// These functions read the layouts of their names blue first.
#define LUMA_ROW(kernel, Layout)                                                                             \
    void kernel(const uint8_t* src, uint8_t* dstY, int32_t width)                                            \
    {                                                                                                        \
        convertRow<Layout, 1>(src, dstY, width, NoChroma());                                                 \
    }
LUMA_ROW(rgb5652yV, BGR565)
LUMA_ROW(rgb8882yV, BGR888)
LUMA_ROW(rgba88882yV, BGRA8888)

#define PLANAR_ROW(kernel, Layout, step)                                                                     \
    void kernel(const uint8_t* src, uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr, int32_t width)            \
    {                                                                                                        \
        convertRow<Layout, step>(src, dstY, width, ChromaPlanes{dstCb, dstCr});                              \
    }
PLANAR_ROW(rgb5652yuvpV, BGR565, 1)
PLANAR_ROW(rgb8882yuvpV, BGR888, 1)
PLANAR_ROW(rgba88882yuvpV, BGRA8888, 1)
PLANAR_ROW(rgb5652yyuvpV, BGR565, 2)
PLANAR_ROW(rgb8882yyuvpV, BGR888, 2)
PLANAR_ROW(rgba88882yyuvpV, BGRA8888, 2)

#define PAIRED_ROW(kernel, Layout, step)                                                                     \
    void kernel(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, int32_t width)                             \
    {                                                                                                        \
        convertRow<Layout, step>(src, dstY, width, ChromaPairs{dstC});                                       \
    }
PAIRED_ROW(rgb5652yuvV, BGR565, 1)
PAIRED_ROW(rgb8882yuvV, BGR888, 1)
PAIRED_ROW(rgba88882yuvV, BGRA8888, 1)
PAIRED_ROW(rgb5652yyuvV, BGR565, 2)
PAIRED_ROW(rgb8882yyuvV, BGR888, 2)
PAIRED_ROW(rgba88882yyuvV, BGRA8888, 2)
