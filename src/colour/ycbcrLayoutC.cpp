#include "colour/chroma.h"
#include "colour/chromaRows.h"
#include "colour/functions.h"
#include "core/rows.h"
#include "lanes/blocks.h"

using namespace nmb::colour;

namespace {

// The chroma planes of an image. A plane of pairs counts as two, of which Cr begins one byte later.
template <Sampling S, bool Pairs, class Byte>
struct Chroma {
    static constexpr Sampling sampling = S;
    static constexpr bool pairs = Pairs;
    static constexpr bool half = S != Sampling::s444; // half the columns of luma
    static constexpr size_t step = Pairs ? 2 : 1;     // from sample to sample

    Byte *cb, *cr;
    size_t cbStride, crStride;
    uint32_t rowBytes;
    bool cut; // rows end before the Cr of an odd last column

    Chroma(uint32_t width, Byte* cb, Byte* cr, uint32_t cbStride, uint32_t crStride)
        : cb(cb), cr(cr), rowBytes(step * chromaColumns(sampling, width)),
          cut(half && pairs && pairsAreCut(width, cbStride))
    {
        rowBytes -= cut;
        defaultStride(cbStride, rowBytes);
        defaultStride(crStride, rowBytes);
        this->cbStride = cbStride;
        this->crStride = crStride;
    }
    Chroma(uint32_t width, Byte* c, uint32_t stride) : Chroma(width, c, c + 1, stride, stride) {}

    bool isPacked() const { return cbStride == rowBytes && crStride == rowBytes; }

    void nextRow()
    {
        cb += cbStride;
        cr = pairs ? cb + 1 : cr + crStride;
    }
    void omitEverySecondRow()
    {
        cbStride *= 2;
        crStride *= 2;
    }
};

// Not inlined, so that the loops over rows keep their addresses in registers.
[[gnu::noinline]] void copyBytes(uint8_t* to, const uint8_t* from, uint32_t n)
{
    copyRow(to, from, n);
}

// Copies n bytes to each row of a plane, from top to bottom. With "repeats", every two rows have the same
// source row. Not inlined for the same reason.
[[gnu::noinline]] void copyRows(const uint8_t* from, size_t fromStride, uint8_t* to, size_t toStride,
                                uint32_t n, uint32_t rows, bool repeats = false)
{
    joinRows(n, rows, fromStride == n && toStride == n && !repeats);
    // With "repeats", "step" alternates between 0 and fromStride.
    const size_t change = repeats ? fromStride : 0;
    for (size_t step = fromStride ^ change; rows; --rows, step ^= change) {
        copyRow(to, from, n);
        to += toStride;
        from += step;
    }
}

// Converts a chroma row of an image with an even width.
template <class From, class To>
void convertRow(From src, To dst, uint32_t width)
{
    constexpr bool shrinks = To::half && !From::half, grows = From::half && !To::half;
    const uint32_t samples = From::half ? width / 2 : width;
    if constexpr (From::pairs && To::pairs) {
        if constexpr (shrinks)
            current(downsample_horizontal_i_)(src.cb, dst.cb, width);
        else if constexpr (grows)
            current(chroma_up_hori_)(src.cb, dst.cb, width);
        else
            copyBytes(dst.cb, src.cb, 2 * samples);
    } else if constexpr (From::pairs) {
        if constexpr (shrinks)
            current(downsample_and_deinterleave_horizontal_)(src.cb, dst.cb, dst.cr, samples);
        else if constexpr (grows)
            current(upsample_and_deinterleave_horizontal_)(src.cb, dst.cb, dst.cr, samples);
        else
            current(inmb_yuv_deinterleave_cbcr_)(src.cb, samples, dst.cb, dst.cr);
    } else if constexpr (To::pairs) {
        if constexpr (shrinks)
            current(downsample_and_interleave_horizontal_)(src.cb, src.cr, dst.cb, samples);
        else if constexpr (grows)
            current(upsample_and_interleave_horizontal_)(src.cb, src.cr, dst.cb, samples);
        else
            current(inmb_yuv_interleave_chroma_)(dst.cb, samples, src.cb, src.cr);
    } else {
        const auto plane = [=](const uint8_t* from, uint8_t* to) {
            if constexpr (shrinks)
                current(downsample_horizontal_)(from, to, samples);
            else if constexpr (grows)
                current(chroma_up_hori_planar_)(from, to, samples);
            else
                copyBytes(to, from, samples);
        };
        plane(src.cb, dst.cb);
        plane(src.cr, dst.cr);
    }
}

// Converts the chroma sample that an odd last column has for itself. Where samples are interpolated, the
// sample before it changes too.
template <class From, class To>
void convertLastColumn(From src, To dst, uint32_t width)
{
    constexpr bool grows = From::half && !To::half;
    const size_t from = (chromaColumns(From::sampling, width) - 1) * From::step;
    const size_t to = (chromaColumns(To::sampling, width) - 1) * To::step;
    const ChromaPair last = src.cut ? lastPair(src.cb, width) : ChromaPair{src.cb[from], src.cr[from]};
    const auto put = [=](uint8_t* plane, const uint8_t* samples, uint8_t sample) {
        plane[to] = sample;
        if (grows && From::pairs == To::pairs && width > 1) {
            const uint8_t before = samples[from - From::step];
            plane[to - To::step] = blend(before, sample);
            plane[to] = blend(sample, before);
        }
    };
    put(dst.cb, src.cb, last.cb);
    if (!dst.cut)
        put(dst.cr, src.cr, last.cr);
}

void copyLuma(const uint8_t* src, uint32_t srcStride, uint8_t* dst, uint32_t dstStride, uint32_t width,
              uint32_t height)
{
    defaultStride(srcStride, width);
    defaultStride(dstStride, width);
    if (dst != src)
        copyRows(src, srcStride, dst, dstStride, width, height);
}

template <class From, class To>
void convertChroma(From src, To dst, uint32_t width, uint32_t height)
{
    constexpr bool fromQuarter = From::sampling == Sampling::s420, toQuarter = To::sampling == Sampling::s420;
    constexpr bool splits = From::pairs && To::half && !To::pairs;
    if (splits && src.cut && width == 1) // the only pair lacks a byte: no chroma is written
        return;
    // Of two source rows that become one, the first is kept. Of two result rows that come from one, the first
    // is converted, and the second repeats it.
    constexpr bool repeats = fromQuarter && !toQuarter;
    const To first = dst;
    uint32_t rows = chromaRows(fromQuarter || toQuarter ? Sampling::s420 : Sampling::s444, height);
    if constexpr (toQuarter && !fromQuarter)
        src.omitEverySecondRow();
    if constexpr (From::pairs == To::pairs && From::half == To::half)
        if (!src.cut || dst.cut) {
            rows = chromaRows(To::sampling, height);
            copyRows(src.cb, src.cbStride, dst.cb, dst.cbStride, dst.rowBytes, rows, repeats);
            if (!To::pairs)
                copyRows(src.cr, src.crStride, dst.cr, dst.crStride, dst.rowBytes, rows, repeats);
            return;
        }
    if constexpr (repeats)
        dst.omitEverySecondRow();
    // Rows without gaps between them are converted as one long row. Not so in 4:2:0, whose kernels are called
    // once for each chroma row, nor where columns are added: interpolation would mix a row's last sample with
    // the next row's first.
    if (!fromQuarter && !toQuarter && From::half <= To::half &&
        rowsCanJoin(From::half || To::half ? Sampling::s422 : Sampling::s444, width))
        joinRows(width, rows, src.isPacked() && dst.isPacked());
    const uint32_t whole = width - width % 2;
    for (uint32_t lumaRows = height; rows; --rows, lumaRows -= 2) {
        if (whole)
            convertRow(src, dst, whole);
        if (width % 2)
            convertLastColumn(src, dst, width);
        if (repeats && lumaRows > 1) {
            copyBytes(dst.cb + first.cbStride, dst.cb, dst.rowBytes);
            if (!To::pairs)
                copyBytes(dst.cr + first.crStride, dst.cr, dst.rowBytes);
        }
        src.nextRow();
        dst.nextRow();
    }
}

template <Sampling sampling, class Byte>
using Planar = Chroma<sampling, false, Byte>;
template <Sampling sampling, class Byte>
using PseudoPlanar = Chroma<sampling, true, Byte>;

} // namespace

#define CHROMA_Planar(image) image##Cb, image##Cr, image##CbStride, image##CrStride
#define CHROMA_PseudoPlanar(image) image##C, image##CStride
#define NMB_LAYOUT(id, function, from, fromChroma, to, toChroma)                                             \
    void function##C(NMB_LAYOUT_PARAMETERS(fromChroma, toChroma, const uint8_t*, uint8_t*, uint32_t))        \
    {                                                                                                        \
        copyLuma(srcY, srcYStride, dstY, dstYStride, srcWidth, srcHeight);                                   \
        convertChroma(fromChroma<Sampling::s##from, const uint8_t>(srcWidth, CHROMA_##fromChroma(src)),      \
                      toChroma<Sampling::s##to, uint8_t>(srcWidth, CHROMA_##toChroma(dst)), srcWidth,        \
                      srcHeight);                                                                            \
    }
#include "colour/layouts.def"
