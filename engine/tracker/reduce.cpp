/*
 * Shrinks a client's frame to the small working image, with one luma plane and, for colour,
 * separate Cb and Cr planes. The frame height sets the factor, the factor selects a chain of
 * library filters for luma and chroma, and follow() runs each chain, writing its last step
 * straight into the working plane. Results in between alternate between two scratch images that
 * all planes reuse in turn. The scratch must have been sized by myrReduceScratch for the same
 * format.
 */
#include "engine/tracker/reduce.h"

#include "nimbro.h"

#include <utility>

namespace {

// The value of `end` must stay 0: entries that a Path leaves out are zero-initialised, and this is
// what terminates the chain.
enum class Step {
    end,
    smooth,
    enlarge,
    halve,      // with Gaussian smoothing
    halveMeans, // averages 2 x 2 pixels
    quarter,    // averages 4 x 4 pixels
    threeToTwo,
    average, // averages factor x factor pixels
};

struct Plane {
    const uint8_t* data;
    uint32_t width;
    uint32_t height;
    uint32_t stride;
};

// The steps from the client's planes to the working size. Chroma starts at half the luma's size.
struct Path {
    Step luma[4];
    Step chroma[4];
};

// The luma steps must multiply to the factor and the chroma steps to half of it. For 6, luma takes
// 4 x 1.5 and chroma 2 x 1.5. The reduction changes nothing for factors 1 and 2, whose luma is
// smoothed in either case.
Path pathFor(uint32_t factor, bool colour, myrReduction reduction)
{
    using enum Step;
    const bool smoothed = reduction == myrReduction::smooth;
    const Step last = smoothed ? smooth : end;
    const Step halveChroma = smoothed ? halve : halveMeans;
    switch (factor) {
    case 1:
        return {{smooth}, {enlarge}};
    case 2:
        return {{halve}, {smooth}};
    case 4:
        return {{quarter, last}, {halveChroma}};
    case 6:
        if (colour)
            return {{quarter, threeToTwo, last}, {halveChroma, threeToTwo}};
        [[fallthrough]];
    default:
        return {{average, last}, {average, last}};
    }
}

// Carries out one step and returns the resulting plane. Sizes are rounded down to what the functions accept.
Plane carryOut(Step step, const Plane& from, uint32_t factor, uint8_t* to, uint32_t stride)
{
    const uint8_t* const data = from.data;
    const uint32_t width = from.width, height = from.height, fromStride = from.stride;
    // Divides before multiplying, so incomplete groups of pixels are dropped: 271 rows at 3 to 2
    // give 90 * 2 = 180.
    const auto size = [&](uint32_t of, uint32_t by) {
        return Plane{to, width / of * by, height / of * by, stride};
    };
    switch (step) {
    case Step::end:
        break;
    case Step::smooth:
        nmbFilterGaussian3x3u8_v2(data, width, height, fromStride, to, stride, 1);
        break;
    case Step::enlarge:
        nmbScaleUpBy2Gaussian5x5u8_v2(data, width, height, fromStride, to, stride);
        return size(1, 2);
    case Step::halve:
        nmbScaleDownBy2Gaussian5x5u8_v2(data, width & ~1u, height & ~1u, fromStride, to, stride);
        return size(2, 1);
    case Step::halveMeans:
        nmbScaleDownBy2u8_v2(data, width & ~1u, height & ~1u, fromStride, to, stride);
        return size(2, 1);
    case Step::quarter:
        nmbScaleDownBy4u8_v2(data, width & ~3u, height & ~3u, fromStride, to, stride);
        return size(4, 1);
    case Step::threeToTwo:
        nmbScaleDown3To2u8(data, width, height, fromStride, to, stride);
        return size(3, 2);
    case Step::average: {
        // The source is trimmed to a whole multiple of the result. With factor 8, 1084 rows give
        // 135, and only 1080 are read.
        const Plane result = size(factor, 1);
        nmbScaleDownMNu8(data, result.width * factor, result.height * factor, fromStride, to, result.width,
                         result.height, stride);
        return result;
    }
    }
    return size(1, 1);
}

// Two temporary images for the results of all steps but the last. They have at most a quarter of the frame's
// width and height.
struct Between {
    uint8_t* images[2];
    uint32_t stride;
};

// Each chain needs at least one step, because the first entry is run without a test for `end`. The
// swap keeps a step from overwriting its own input: with three steps, the first writes one image,
// the second reads it and writes the other, and the third writes to the destination.
void follow(const Step* path, Plane from, uint32_t factor, uint8_t* to, uint32_t stride, Between between)
{
    for (; path[1] != Step::end; ++path) {
        from = carryOut(*path, from, factor, between.images[0], between.stride);
        std::swap(between.images[0], between.images[1]);
    }
    carryOut(*path, from, factor, to, stride);
}

uint32_t betweenStride(const myrFrameFormat& format)
{
    return (format.width / 4 + 7) & ~7u;
}

nmb::Size betweenSize(const myrFrameFormat& format)
{
    return nmb::Size(betweenStride(format)) * nmb::Size(format.height / 4);
}

uint32_t chromaStride(const myrFrameFormat& format)
{
    return (format.width / 2 + 7) & ~7u;
}

} // namespace

// Up to 1080 rows, the reduced height is at most 240. The limits are exclusive: 1080 rows give 6,
// and 1081 give 8.
uint32_t myrFrameFormat::factor() const
{
    return height > 1080 ? 8 : height > 960 ? 6 : height > 480 ? 4 : height > 240 ? 2 : 1;
}

// Rounds up to multiples of 8, so 1920 x 1080 becomes 320 x 184, although 1080 / 6 is 180.
zunSize2D myrFrameFormat::workingSize() const
{
    return {(width / factor() + 7) & ~7u, (height / factor() + 7) & ~7u};
}

// Describes the layout only; the caller allocates the pixels and sets the plane pointers.
myrImage myrFrameFormat::workingImage() const
{
    const zunSize2D size = workingSize();
    return {.width = size.width, .height = size.height, .stride = size.width, .planes = colour ? 3u : 1u};
}

// Must match the arrays that myrReduce takes: two images in between and, for colour, two chroma
// planes, with room to align each of the four.
nmb::Size myrReduceScratch(const myrFrameFormat& format)
{
    const nmb::Size chroma = nmb::Size(chromaStride(format)) * nmb::Size(format.height / 2);
    return (betweenSize(format) + (format.colour ? chroma : nmb::Size(0))) * 2 + 4 * myrScratch::alignment;
}

void myrReduce(const myrFrameFormat& format, const uint8_t* luma, const uint8_t* chroma,
               const myrImage& working, myrReduction reduction, myrScratch& scratch)
{
    const uint32_t factor = format.factor();
    const Path path = pathFor(factor, working.planes > 1, reduction);
    const nmb::Size size = betweenSize(format);
    const myrScratch::Array<uint8_t> first(scratch, size), second(scratch, size);
    const Between between{{first, second}, betweenStride(format)};
    follow(path.luma, {luma, format.width, format.height, format.lumaStride}, factor, working.plane[0],
           working.stride, between);
    // Without colour, the chroma pointer is never read.
    if (working.planes == 1)
        return;

    const uint32_t width = format.width / 2, height = format.height / 2, stride = chromaStride(format);
    const myrScratch::Array<uint8_t> cb(scratch, nmb::Size(stride) * height);
    const myrScratch::Array<uint8_t> cr(scratch, nmb::Size(stride) * height);
    // Only Cb and Cr are wanted, but the conversion also copies the luma. With the luma as its own
    // destination, it copies nothing.
    nmbColorYCbCr420PseudoPlanarToYCbCr420Planaru8(luma, chroma, 2 * width, 2 * height, format.lumaStride,
                                                   format.chromaStride, const_cast<uint8_t*>(luma), cb, cr,
                                                   format.lumaStride, stride, stride);
    // Chroma already has half the luma's resolution, hence half the factor. Only Step::average
    // uses it, so the 0 that results from factor 1 has no effect.
    follow(path.chroma, {cb, width, height, stride}, factor / 2, working.plane[1], working.stride, between);
    follow(path.chroma, {cr, width, height, stride}, factor / 2, working.plane[2], working.stride, between);
}
