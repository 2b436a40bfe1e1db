/*
 * Vector variants of the matrix and dot products. Both matrix functions first transpose the second
 * matrix into scratch memory, so that the elements of a column lie side by side and can be loaded
 * as vectors. Bytes then go through eachDot(), floats through multiplyTile(). The portable
 * functions take over if there is no memory, and for float columns that don't fill a group of
 * four. The block dot products need no copy and read both sources row by row.
 */
#include "arithmetic/dotProductV.h"
#include "arithmetic/functions.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "lanes/blocks.h"

using namespace nmb::arithmetic;

namespace {

// Calculates Rows x 4 elements of a matrix product. "rows" are those of the first matrix, "columns" those of
// the second, which has been transposed. Each has "inner" elements.
template <size_t Rows>
void multiplyTile(Plane<const float> rows, Plane<const float> columns, size_t inner, Plane<float> dst)
{
    // One vector per row, with one lane for each of the four columns.
    float32x4_t sums[Rows] = {};
    size_t k = 0;
    for (; k + 4 <= inner; k += 4) {
        float32x4_t column[4];
        for (size_t c = 0; c < 4; ++c)
            column[c] = vld1q_f32(columns.row(c) + k);
        for (size_t r = 0; r < Rows; ++r) {
            const float32x4_t row = vld1q_f32(rows.row(r) + k);
            // Four floats are 16 bytes, so every second step enters the next 32 bytes.
            if (k % 8 == 0)
                prefetchAhead<32>(rows.row(r) + k);
            sums[r] = vaddq_f32(sums[r], totals(vmulq_f32(row, column[0]), vmulq_f32(row, column[1]),
                                                vmulq_f32(row, column[2]), vmulq_f32(row, column[3])));
        }
    }
    // At most three elements remain. With 7 in a row, the loop above takes 0 to 3, this step 4 and
    // 5, and the scalar code below the last.
    if (k + 2 <= inner) {
        for (size_t r = 0; r < Rows; ++r) {
            const float32x2_t row = vld1_f32(rows.row(r) + k);
            const auto pair = [&](size_t c) { return vmul_f32(row, vld1_f32(columns.row(c) + k)); };
            sums[r] =
                vaddq_f32(sums[r], vcombine_f32(vpadd_f32(pair(0), pair(1)), vpadd_f32(pair(2), pair(3))));
        }
        k += 2;
    }
    // The sums must be stored first, as the last product of an odd "inner" is added to them in
    // dst. k isn't advanced here, because every row needs that same element.
    for (size_t r = 0; r < Rows; ++r) {
        vst1q_f32(dst.row(r), sums[r]);
        for (size_t c = 0; k < inner && c < 4; ++c)
            dst.row(r)[c] += rows.row(r)[k] * columns.row(c)[k];
    }
}

} // namespace

void nmbMatrixMultiplys8s32V(const int8_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                             const int8_t* src2, uint32_t src2Width, uint32_t src2Stride, int32_t* dst,
                             uint32_t dstStride)
{
    const Scratch<uint8_t> columns(Size(src2Width) * src1Stride);
    // The portable variant needs no transposed copy.
    if (!columns)
        return nmbMatrixMultiplys8s32C(src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Stride,
                                       dst, dstStride);
    // Transposing only moves bytes, so their sign doesn't matter. The copy has src2Width rows of
    // src1Width elements, and src1Stride is long enough for them.
    nmbTransposeu8V(reinterpret_cast<const uint8_t*>(src2), src2Width, src1Width, src2Stride, columns,
                    src1Stride);
    const Plane turned{reinterpret_cast<const int8_t*>(+columns), src1Stride};
    // Four columns stay in the L1 cache while they are multiplied by 16 rows, and these rows stay there for
    // all columns.
    for (size_t top = 0; top < src1Height; top += 16)
        for (size_t x = 0; x < src2Width; x += 4)
            for (size_t y = top; y < std::min<size_t>(top + 16, src1Height); ++y) {
                // The last groups may be smaller: 10 columns are taken as 4, 4 and 2, and 40 rows
                // as 16, 16 and 8.
                int32_t* const to = Plane{dst, dstStride}.row(y) + x;
                eachDot(
                    src1 + y * src1Stride, src1Width, std::min<size_t>(src2Width - x, 4),
                    [=](size_t i) { return turned.row(x + i); }, [=](size_t i, int32_t sum) { to[i] = sum; });
            }
}

void nmbMatrixMultiplyf32V(const float* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                           const float* src2, uint32_t src2Width, uint32_t src2Stride, float* dst,
                           uint32_t dstStride)
{
    // The stride counts bytes, so this is also the size for floats.
    const Scratch<uint8_t> memory(Size(src2Width) * src1Stride);
    float* const columns = reinterpret_cast<float*>(+memory);
    // Columns for the vector code: 8 of 10, for example. Without memory it is 0, which leaves the
    // whole product to the portable call at the end.
    const uint32_t inFours = memory ? src2Width - src2Width % 4 : 0;
    nmbTransposef32V(src2, inFours, src1Width, src2Stride, columns, src1Stride);
    const Plane rows{src1, src1Stride};
    const Plane<const float> turned{columns, src1Stride};
    const Plane product{dst, dstStride};
    for (size_t x = 0; x < inFours; x += 4) {
        const auto tile = [&]<size_t Rows>(size_t y) {
            multiplyTile<Rows>({rows.row(y), src1Stride}, {turned.row(x), src1Stride}, src1Width,
                               {product.row(y) + x, dstStride});
        };
        size_t y = 0;
        for (; y + 2 <= src1Height; y += 2)
            tile.operator()<2>(y);
        // An odd height leaves one row.
        if (y < src1Height)
            tile.operator()<1>(y);
    }
    // Calculates the remaining columns, if any. The pointers skip inFours elements, while the
    // unchanged strides still lead from row to row.
    nmbMatrixMultiplyf32C(src1, src1Width, src1Height, src1Stride, src2 + inFours, src2Width - inFours,
                          src2Stride, dst + inFours, dstStride);
}

uint32_t nmbBlockDotProductu8V(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                               const uint8_t* src2, uint32_t src2Stride)
{
    uint32_t sum = 0;
    eachPixelRow(
        width, height,
        [&](const uint8_t* a, const uint8_t* b, uint32_t n) { sum += dots<true>(a, std::array{b}, n)[0]; },
        Groups{src1, src1Stride, 1}, Groups{src2, src2Stride, 1});
    return sum;
}

float nmbBlockDotProductf32V(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                             const float* src2, uint32_t src2Stride)
{
    // Four partial sums that run on through all rows. For a width of 6, they take elements 0 to 3
    // of each row, and "rest" takes 4 and 5.
    float32x4_t sums = vdupq_n_f32(0);
    float rest = 0; // sum of the products of the last width % 4 elements of every row
    for (size_t y = 0; y < height; ++y) {
        const float *const a = Plane{src1, src1Stride}.row(y), *const b = Plane{src2, src2Stride}.row(y);
        eachBlock<4>(
            width,
            [&](size_t x) {
                if (x % 8 == 0)
                    prefetchAhead<32>(a + x), prefetchAhead<32>(b + x);
                sums = vmlaq_f32(sums, vld1q_f32(a + x), vld1q_f32(b + x));
            },
            [&](size_t x) { rest += a[x] * b[x]; });
    }
    // This order of additions differs from that of nmbBlockDotProductf32C, so the last bits may
    // differ too.
    return rest + total(sums);
}
