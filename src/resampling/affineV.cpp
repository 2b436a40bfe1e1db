/*
 * Warps single-channel images with NEON vectors, in two steps: the positions of a block of pixels
 * are turned into offsets and weights, then the pixels are loaded and mixed eight at a time.
 * Patches with float matrices walk through PointWalk and FloatPoints, while the 8 x 8 patch and
 * clipped images use Q16 positions and FixedPoints. The fixed-point mixing reads all four
 * neighbours even if their weight is 0, so points at the source's edge go to the scalar code.
 * Inputs the vectors can't handle are passed on whole to the portable functions.
 */
#include "lanes/blocks.h"
#include "resampling/affine.h"
#include "resampling/exported.h"
#include "resampling/functions.h"
#include "resampling/pairs.h"

#include <algorithm>

using namespace nmb::resampling;

namespace {

// ---- Patches

uint32x4_t zeroToThree()
{
    // The lower half of each 64-bit number is the first lane, so these are 0, 1 and 2, 3.
    return vcombine_u32(vcreate_u32(1ull << 32), vcreate_u32(3ull << 32 | 2));
}

// The source positions of four neighbouring pixels of a patch row
struct PointWalk {
    // The steps are those of four columns, since next() moves all lanes to the following four
    // pixels.
    float32x4_t x, y, xStep, yStep;

    // step[0] is the change of x from column to column and step[1] that of y. From startX = 10
    // with a step of 0.5, the lanes are 10, 10.5, 11 and 11.5, and next() adds 2 to each.
    PointWalk(float startX, float startY, const float* step)
    {
        const float32x4_t lanes = vcvtq_f32_u32(zeroToThree());
        x = vaddq_f32(vdupq_n_f32(startX), vmulq_n_f32(lanes, step[0]));
        y = vaddq_f32(vdupq_n_f32(startY), vmulq_n_f32(lanes, step[1]));
        xStep = vdupq_n_f32(4 * step[0]);
        yStep = vdupq_n_f32(4 * step[1]);
    }

    void next()
    {
        x = vaddq_f32(x, xStep);
        y = vaddq_f32(y, yStep);
    }
};

// The positions of the last width % 4 pixels of a row. The first of them is calculated from the start of the
// row, not from the four pixels before it, and each further one by a step: results depend on this rounding.
float32x4_t lastPoints(float start, float step, size_t width)
{
    // With start = 2, step = 0.5 and width = 10, the first is column 8 at 2 + 8 * 0.5 = 6,
    // followed by 6.5 and 7.
    const float first = start + static_cast<float>(width - width % 4) * step, second = first + step;
    // At most three pixels are left, so the fourth lane is spare. It repeats the first to hold a
    // usable position.
    const float points[] = {first, second, second + step, first};
    return vld1q_f32(points);
}

// Fills a patch whose corners the caller has found inside the source. The width and height must
// not be 0 or negative as int32_t, since the loops count unsigned.
void samplePatch(const Source& src, Plane<uint8_t> patch, uint32_t width, uint32_t height, float x, float y,
                 const float* columnStep, const float* rowStep)
{
    const uint32_t stride = src.pixels.stride;
    // Rounding errors add up along a row, so the last positions may lie a little outside the source.
    const auto inside = [](float32x4_t position, uint32_t size) {
        // For a size of 100, positions are held within 0 and 99.
        return vminq_f32(vmaxq_f32(position, vdupq_n_f32(0)), vdupq_n_f32(static_cast<float>(size - 1)));
    };
    FloatPoints points;
    for (size_t j = 0; j < height; ++j) {
        uint8_t* to = patch.row(j);
        PointWalk walk(x, y, columnStep);
        // The walk goes on from block to block. This needs pointsAhead to be a multiple of 8, so
        // that only the row's last block is rounded up.
        for (size_t first = 0; first < width; first += pointsAhead) {
            const size_t n = std::min(pointsAhead, width - first);
            // The source positions of up to 7 pixels after the row's last one are set as well. These are
            // sampled, too, though their values aren't stored, so inside() must keep them in the source.
            const auto set = [&](size_t i, float32x4_t columns, float32x4_t rows) {
                points.set(i, inside(columns, src.width), inside(rows, src.height), src.width, src.height,
                           stride);
            };
            // Rounds up to whole groups of eight: for n = 13, 16 positions are set in four passes.
            for (size_t i = 0; i < (n + 7) / 8 * 8; i += 4, walk.next())
                set(i, walk.x, walk.y);
            // Replaces the walk's positions for the row's last pixels, so it must follow the loop
            // above. For n = 13 these are the entries 12 to 15. Only the last block can get here,
            // and lastPoints() counts from the start of the row, hence x and y instead of the
            // walk.
            if (n % 4)
                set(n - n % 4, lastPoints(x, columnStep[0], width), lastPoints(y, columnStep[1], width));
            for (size_t i = 0; i < n; i += 8) {
                const uint8x8_t pixels = points.sample(i, src.pixels.data, stride);
                if (i + 8 <= n) {
                    vst1_u8(to + first + i, pixels);
                } else {
                    // A full store would write past the row's end. Of a row of 13 pixels, the
                    // second group stores only 5.
                    uint8_t few[8];
                    vst1_u8(few, pixels);
                    std::copy_n(few, n - i, to + first + i);
                }
            }
        }
        // Row starts are summed from row to row, as in the portable variant.
        x += rowStep[0];
        y += rowStep[1];
    }
}

// ---- Clipped images

struct FixedPoints {
    // Where the upper left of a point's four neighbours lies, counted from the source's first
    // pixel.
    uint32_t offsets[pointsAhead];
    // The weights of the right and the lower neighbours, in 1/65536.
    uint16_t x[pointsAhead], y[pointsAhead];
};

// a + (b - a) * part / 65536, rounded down
uint16x8_t mix(uint16x8_t a, uint16x8_t b, uint16x8_t part)
{
    // Wraps around where b is less than a. The values come from bytes, so the true step is within
    // -255 and 255, and the highest bit tells its sign.
    const uint16x8_t step = vsubq_u16(b, a);
    const uint16x8_t high =
        vcombine_u16(vshrn_n_u32(vmull_u16(vget_low_u16(step), vget_low_u16(part)), 16),
                     vshrn_n_u32(vmull_u16(vget_high_u16(step), vget_high_u16(part)), 16));
    // vmull_u16 is unsigned and takes a negative step for step + 65536. That makes the product too large by
    // 65536 * part, and its high half by "part".
    const uint16x8_t tooMuch =
        vandq_u16(part, vreinterpretq_u16_s16(vshrq_n_s16(vreinterpretq_s16_u16(step), 15)));
    // For a = 200, b = 100 and part = 32768, "high" is 32718 and "tooMuch" 32768. Their difference
    // is -50 modulo 65536, and the sum wraps back to 150.
    return vaddq_u16(a, vsubq_u16(high, tooMuch));
}

uint8x8_t mix(const uint8_t* src, uint32_t stride, const uint32_t* offsets, uint16x8_t x, uint16x8_t y)
{
    // The row below is read for all eight points, even where y is 0, so callers must bring only
    // points that have a next row and column.
    const Pairs top(src, offsets), bottom(src + stride, offsets);
    // Mixes along x first and then along y, rounding down each time, just as the scalar
    // sampleBilinear() does. A point therefore gets the same value whichever of the two samples
    // it. Results stay within 0 and 255, so narrowing loses nothing.
    return vmovn_u16(mix(mix(vmovl_u8(top.first), vmovl_u8(top.second), x),
                         mix(vmovl_u8(bottom.first), vmovl_u8(bottom.second), x), y));
}

void sampleBilinear(const Source& src, uint8_t* to, const ClippedSpan& span)
{
    // For points at the edges, where a neighbour may be missing: the scalar function clamps the
    // position.
    const auto single = [&](size_t column) {
        to[column] = sampleBilinear(src, span.xAt(column), span.yAt(column));
    };
    // Negative steps wrap: -65536 becomes 0xFFFF0000. Sums modulo 2^32 are still right, because
    // the positions sampled by vectors fit 32 bits.
    const uint32_t stride = src.pixels.stride, xStep = static_cast<uint32_t>(span.xStep),
                   yStep = static_cast<uint32_t>(span.yStep);
    const uint32x4_t lanes = zeroToThree();
    // Samples n columns from "first" on. The arrays of FixedPoints limit n to pointsAhead.
    const auto part = [&](size_t first, size_t n) {
        // Each part starts from the exact 64-bit position of its first column, so it doesn't
        // depend on the parts before it.
        uint32x4_t x = vmlaq_n_u32(vdupq_n_u32(static_cast<uint32_t>(span.xAt(first))), lanes, xStep),
                   y = vmlaq_n_u32(vdupq_n_u32(static_cast<uint32_t>(span.yAt(first))), lanes, yStep);
        FixedPoints points;
        for (size_t i = 0; i < n; i += 8) {
            const uint32x4_t nextX = vaddq_u32(x, vdupq_n_u32(4 * xStep)),
                             nextY = vaddq_u32(y, vdupq_n_u32(4 * yStep));
            const auto offsets = [=](uint32x4_t column, uint32x4_t row) {
                // With a stride of 100, x = 0x28000 and y = 0x10000 give 100 + 2 = 102. The
                // fraction 0x8000 of x is kept separately as its weight.
                return vmlaq_n_u32(vshrq_n_u32(column, 16), vshrq_n_u32(row, 16), stride);
            };
            const uint32x4_t low = offsets(x, y), high = offsets(nextX, nextY);
            // Narrowing drops the upper 16 bits, the whole pixels, and leaves the fraction.
            vst1q_u16(points.x + i, vcombine_u16(vmovn_u32(x), vmovn_u32(nextX)));
            vst1q_u16(points.y + i, vcombine_u16(vmovn_u32(y), vmovn_u32(nextY)));
            vst1q_u32(points.offsets + i, low);
            vst1q_u32(points.offsets + i + 4, high);
            x = vaddq_u32(nextX, vdupq_n_u32(4 * xStep));
            y = vaddq_u32(nextY, vdupq_n_u32(4 * yStep));
        }
        eachEight(n, [&](size_t i) {
            vst1_u8(to + first + i, mix(src.pixels.data, stride, points.offsets + i, vld1q_u16(points.x + i),
                                        vld1q_u16(points.y + i)));
        });
    };
    // The largest Q16 position along an axis of "size" pixels that still has a next pixel to interpolate
    // with. It must also fit 32 bits.
    const auto limit = [](uint32_t size) { return (std::min<int64_t>(size, 0x10000) - 1) * 65536 - 1; };
    // For 100 columns the limit is 99 * 65536 - 1, just before the last column, so column + 1 is
    // at most 99. A size of 1 gives -1: no point counts as inner, and all go to "single".
    span.split(
        limit(src.width), limit(src.height),
        [&](size_t from, size_t end) {
            // Where coverParts() returns false, the columns are sampled one by one.
            if (!coverParts(from, end, part))
                for (; from < end; ++from)
                    single(from);
        },
        single);
}

} // namespace

int32_t nmbTransformAffineu8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const float* center, const float* affine, uint8_t* patch,
                                 uint32_t patchWidth, uint32_t patchHeight, uint32_t patchStride)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    // Sizes that are 0 or negative as int32_t must not reach samplePatch(), which would count them
    // as huge. The portable loops make no pass for them.
    if (!from.isServed() || int32_t(patchWidth) < 1 || int32_t(patchHeight) < 1)
        return nmbTransformAffineu8_v2C(src, srcWidth, srcHeight, srcStride, center, affine, patch,
                                        patchWidth, patchHeight, patchStride);
    const PatchFrame frame(from, center, affine, patchWidth, patchHeight);
    if (!frame.isInside)
        return 1;
    // The matrix is stored row by row, but a step to the next pixel changes x by affine[0] and y
    // by affine[2], a column of the matrix.
    const float columnStep[] = {affine[0], affine[2]}, rowStep[] = {affine[1], affine[3]};
    samplePatch(from, {patch, patchStride}, patchWidth, patchHeight, frame.x, frame.y, columnStep, rowStep);
    return 0;
}

// Samples dst from the position "start", moving by colStep for each pixel and by rowStep for each
// row. No position is tested, so the caller must choose them all inside the source. PointWalk and
// lastPoints() round them as in samplePatch().
void nmbVHa1(const uint8_t* src, uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
             uint32_t dstStride, const float* start, const float* colStep, const float* rowStep)
{
    const Plane to{dst, dstStride};
    float x = start[0], y = start[1];
    for (size_t j = 0; j < dstHeight; ++j, x += rowStep[0], y += rowStep[1]) {
        PointWalk walk(x, y, colStep);
        for (size_t i = 0; i < dstWidth; ++i) {
            // For a width of 10 this happens at i = 8. If the width is a multiple of 4, i never
            // gets there and the walk serves the whole row.
            if (i == dstWidth - dstWidth % 4) {
                walk.x = lastPoints(x, colStep[0], dstWidth);
                walk.y = lastPoints(y, colStep[1], dstWidth);
            }
            float columns[4], rows[4];
            vst1q_f32(columns, walk.x);
            vst1q_f32(rows, walk.y);
            const Between column(columns[i % 4], UINT32_MAX), row(rows[i % 4], UINT32_MAX);
            // The size of the source isn't known here, so a neighbour without weight must not be read.
            const uint8_t* at = src + size_t(row.pixel) * srcStride + column.pixel;
            // The third argument is the distance to the right neighbour: 0 takes the same pixel
            // again.
            to.row(j)[i] =
                mixTruncated(at, row.part > 0 ? at + srcStride : at, column.part > 0, column.part, row.part);
            // The fourth lane has been used, so the walk moves on. lastPoints() fills at most
            // three lanes that count, so its positions are never stepped.
            if (i % 4 == 3)
                walk.next();
        }
    }
}

int32_t nmbTransformAffine8x8u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const int32_t* center, const int32_t* affine,
                                 uint8_t* patch, uint32_t patchStride)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    const Patch8x8 points(center, affine);
    const int64_t right = (int64_t(srcWidth) - 1) << 16, bottom = (int64_t(srcHeight) - 1) << 16;
    // The vector code reads all four neighbours, so all of them must exist.
    bool isInner = from.isServed() && srcWidth <= 0xFFFF && srcHeight <= 0xFFFF;
    // Positions change linearly, so if the corners are inside, all 64 points are. The upper limits
    // are exclusive, unlike in isWithin(): a corner exactly on the last column is valid but has no
    // right neighbour.
    for (const int j : {0, 7})
        for (const int i : {0, 7})
            isInner = isInner && points.xAt(i, j) >= 0 && points.xAt(i, j) < right && points.yAt(i, j) >= 0 &&
                      points.yAt(i, j) < bottom;
    // The portable function tells the two cases apart: it returns 1 for a patch that leaves the
    // source and samples one that only touches its edge.
    if (!isInner)
        return nmbTransformAffine8x8u8C(src, srcWidth, srcHeight, srcStride, center, affine, patch,
                                        patchStride);
    const Plane to{patch, patchStride};
    const uint32x4_t lanes = zeroToThree();
    // All 64 points are stored before any is sampled, so pointsAhead must be at least 64.
    FixedPoints fixed;
    for (size_t i = 0; i < 64; i += 4) {
        // The column is 0 or 4: each pass covers half a row.
        const int column = i % 8, row = static_cast<int>(i / 8);
        const auto at = [=](int64_t first, int32_t step) {
            return vmlaq_n_u32(vdupq_n_u32(static_cast<uint32_t>(first)), lanes, static_cast<uint32_t>(step));
        };
        // Both halves of each row start from an exact position, so no error adds up across the
        // patch.
        const uint32x4_t x = at(points.xAt(column, row), affine[0]),
                         y = at(points.yAt(column, row), affine[2]);
        const uint16x4_t counted = vdup_n_u16(0xFF00); // the fractional bits that are used
        // Whole pixels come from the unmasked position, since the mask below clears only
        // fractional bits.
        vst1q_u32(fixed.offsets + i, vmlaq_n_u32(vshrq_n_u32(x, 16), vshrq_n_u32(y, 16), srcStride));
        vst1_u16(fixed.x + i, vand_u16(vmovn_u32(x), counted));
        vst1_u16(fixed.y + i, vand_u16(vmovn_u32(y), counted));
    }
    for (size_t j = 0; j < 8; ++j)
        vst1_u8(to.row(j), mix(src, srcStride, fixed.offsets + 8 * j, vld1q_u16(fixed.x + 8 * j),
                               vld1q_u16(fixed.y + 8 * j)));
    return 0;
}

nmbResult nmbTransformAffineClippedu8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                          uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                          uint32_t* dstBorder, nmbInterpolationType interpolation)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    // Nearest neighbours use the shared scalar loop. Values beyond NIMBRO_INTERP_AREA go along so
    // that the portable function refuses them.
    if (interpolation == NIMBRO_INTERP_NEAREST || interpolation > NIMBRO_INTERP_AREA || !from.isServed())
        return nmbTransformAffineClippedu8_v2C(src, srcWidth, srcHeight, srcStride, affineMatrix, dst,
                                               dstWidth, dstHeight, dstStride, dstBorder, interpolation);
    // All remaining interpolation types are sampled bilinearly, as in the portable variant.
    eachClippedRow<1>(from, affineMatrix, {dst, dstStride}, dstWidth, dstHeight, dstBorder, bilinearReach,
                      [&](uint8_t* row, const ClippedSpan& span) { sampleBilinear(from, row, span); });
    return NIMBRO_RESULT_OK;
}

void nmbTransformAffineClippedu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                  uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                  uint32_t* dstBorder)
{
    // The status is dropped: bilinear is a valid type, so neither variant returns an error for it.
    nmbTransformAffineClippedu8_v2V(src, srcWidth, srcHeight, srcStride, affineMatrix, dst, dstWidth,
                                    dstHeight, dstStride, dstBorder, NIMBRO_INTERP_BILINEAR);
}
