/*
 * Smooths 8-bit images with bilateral filters of 5x5, 7x7 and 9x9: each output pixel is a mean of
 * its neighbours, weighted by their distance and by their difference in value. The public
 * functions choose the weights, either the constant tables here or a pair of sigmas, and pass them
 * to filterBilateral along with filterRow, which computes one row. The reach of 2, 3 or 4 ties
 * together the disc of neighbours, the spatial table and the row function, so all three must
 * change together.
 */
#include "edges/bilateral.h"

#include "edges/functions.h"

using namespace nmb;

// ---- Weights: exponentials, to six places

const float colorWeight[256] = {
    1.0f,      0.9998f,   0.9992f,   0.998202f, 0.996805f, 0.995012f, 0.992826f, 0.990248f, 0.987282f,
    0.983931f, 0.980199f, 0.97609f,  0.971611f, 0.966765f, 0.961558f, 0.955997f, 0.950089f, 0.943839f,
    0.937255f, 0.930345f, 0.923116f, 0.915578f, 0.907738f, 0.899605f, 0.891188f, 0.882497f, 0.873541f,
    0.864331f, 0.854875f, 0.845185f, 0.83527f,  0.825142f, 0.81481f,  0.804286f, 0.793581f, 0.782705f,
    0.771669f, 0.760484f, 0.749162f, 0.737713f, 0.726149f, 0.71448f,  0.702718f, 0.690872f, 0.678955f,
    0.666977f, 0.654948f, 0.642878f, 0.630779f, 0.61866f,  0.606531f, 0.594402f, 0.582282f, 0.570182f,
    0.55811f,  0.546074f, 0.534085f, 0.52215f,  0.510278f, 0.498476f, 0.486752f, 0.475114f, 0.463569f,
    0.452123f, 0.440784f, 0.429557f, 0.418449f, 0.407465f, 0.396611f, 0.385891f, 0.375311f, 0.364875f,
    0.354588f, 0.344452f, 0.334473f, 0.324652f, 0.314995f, 0.305502f, 0.296176f, 0.287021f, 0.278037f,
    0.269227f, 0.260592f, 0.252133f, 0.24385f,  0.235746f, 0.22782f,  0.220072f, 0.212503f, 0.205112f,
    0.197899f, 0.190863f, 0.184004f, 0.17732f,  0.170811f, 0.164474f, 0.15831f,  0.152316f, 0.14649f,
    0.14083f,  0.135335f, 0.130003f, 0.12483f,  0.119816f, 0.114957f, 0.110251f, 0.105695f, 0.101287f,
    0.097024f, 0.092903f, 0.088922f, 0.085077f, 0.081366f, 0.077786f, 0.074333f, 0.071005f, 0.0678f,
    0.064713f, 0.061741f, 0.058883f, 0.056135f, 0.053493f, 0.050956f, 0.048519f, 0.04618f,  0.043937f,
    0.041786f, 0.039724f, 0.037749f, 0.035858f, 0.034047f, 0.032316f, 0.03066f,  0.029077f, 0.027565f,
    0.026121f, 0.024743f, 0.023429f, 0.022175f, 0.02098f,  0.019841f, 0.018757f, 0.017725f, 0.016743f,
    0.015809f, 0.014921f, 0.014077f, 0.013276f, 0.012515f, 0.011794f, 0.011109f, 0.01046f,  0.009845f,
    0.009262f, 0.008711f, 0.008189f, 0.007695f, 0.007228f, 0.006787f, 0.00637f,  0.005976f, 0.005604f,
    0.005254f, 0.004923f, 0.004612f, 0.004318f, 0.004041f, 0.003781f, 0.003536f, 0.003305f, 0.003089f,
    0.002885f, 0.002694f, 0.002514f, 0.002346f, 0.002187f, 0.002039f, 0.0019f,   0.00177f,  0.001648f,
    0.001534f, 0.001427f, 0.001327f, 0.001234f, 0.001146f, 0.001065f, 0.000989f, 0.000918f, 0.000851f,
    0.000789f, 0.000732f, 0.000678f, 0.000628f, 0.000582f, 0.000538f, 0.000498f, 0.00046f,  0.000426f,
    0.000393f, 0.000363f, 0.000335f, 0.00031f,  0.000286f, 0.000263f, 0.000243f, 0.000224f, 0.000206f,
    0.00019f,  0.000175f, 0.000161f, 0.000148f, 0.000136f, 0.000125f, 0.000115f, 0.000105f, 0.000097f,
    0.000089f, 0.000081f, 0.000074f, 0.000068f, 0.000063f, 0.000057f, 0.000052f, 0.000048f, 0.000044f,
    0.00004f,  0.000037f, 0.000033f, 0.000031f, 0.000028f, 0.000025f, 0.000023f, 0.000021f, 0.000019f,
    0.000018f, 0.000016f, 0.000015f, 0.000013f, 0.000012f, 0.000011f, 0.00001f,  0.000009f, 0.000008f,
    0.000007f, 0.000007f, 0.000006f, 0.000006f, 0.000005f, 0.000005f, 0.000004f, 0.000004f, 0.000003f,
    0.000003f, 0.000003f, 0.000002f, 0.000002f};
// The weights are exp(-r² / (2 sigma²)) with a sigma of 1, for the 13 points at most 2 from the
// middle, row by row: 1, 3, 5, 3 and 1 of them. A diagonal neighbour has r² = 2 and so exp(-1) =
// 0.367879.
const float spaceWeight55[13] = {0.135335f, 0.367879f, 0.606531f, 0.367879f, 0.135335f, 0.606531f, 1.0f,
                                 0.606531f, 0.135335f, 0.367879f, 0.606531f, 0.367879f, 0.135335f};
// The same with a sigma of 1.5 and a radius of 3, in rows of 1, 5, 5, 7, 5, 5 and 1. The point (3,
// 1) has r² = 10, beyond 9, and is left out.
const float spaceWeight77[29] = {0.135335f, 0.169013f, 0.329193f, 0.411112f, 0.329193f, 0.169013f,
                                 0.329193f, 0.64118f,  0.800737f, 0.64118f,  0.329193f, 0.135335f,
                                 0.411112f, 0.800737f, 1.0f,      0.800737f, 0.411112f, 0.135335f,
                                 0.329193f, 0.64118f,  0.800737f, 0.64118f,  0.329193f, 0.169013f,
                                 0.329193f, 0.411112f, 0.329193f, 0.169013f, 0.135335f};
// A sigma of 2 and a radius of 4, in rows of 1, 5, 7, 7, 9, 7, 7, 5 and 1. As in the smaller
// tables sigma is half the radius, so the outermost weight is again exp(-2) = 0.135335.
const float spaceWeight99[49] = {0.135335f, 0.196912f, 0.286505f, 0.324652f, 0.286505f, 0.196912f, 0.196912f,
                                 0.367879f, 0.535261f, 0.606531f, 0.535261f, 0.367879f, 0.196912f, 0.286505f,
                                 0.535261f, 0.778801f, 0.882497f, 0.778801f, 0.535261f, 0.286505f, 0.135335f,
                                 0.324652f, 0.606531f, 0.882497f, 1.0f,      0.882497f, 0.606531f, 0.324652f,
                                 0.135335f, 0.286505f, 0.535261f, 0.778801f, 0.882497f, 0.778801f, 0.535261f,
                                 0.286505f, 0.196912f, 0.367879f, 0.535261f, 0.606531f, 0.535261f, 0.367879f,
                                 0.196912f, 0.196912f, 0.286505f, 0.324652f, 0.286505f, 0.196912f, 0.135335f};

// ---- Filters

namespace {

// Filters n pixels, at most BilateralTile::width. "pixels" and "values" are read at the same
// offsets, so they need the same layout, with readable neighbours on all sides as far as the disc
// reaches.
template <int reach>
void filterRow(int n, uint8_t* to, const uint8_t* pixels, const float* values, const float* spatial,
               const float* colour)
{
    float sums[BilateralTile::width] = {}, weights[BilateralTile::width] = {};
    // Goes neighbour by neighbour, not pixel by pixel: the offset and the spatial weight stay
    // fixed while the inner loop runs along the row. The sums are thus complete only after the
    // last k, and the division has to wait until then.
    for (int k = 0; k < Disc<reach>::count; ++k) {
        const int at = disc<reach>.at[k];
        for (int x = 0; x < n; ++x) {
            // The difference runs from -255 to 255, so "colour" must point at the weight for 0,
            // with 255 entries on either side. For example, with the 5x5 tables a pixel of 100 and
            // a value of 150 right beside it give 0.606531 * 0.606531 = 0.367879.
            const float weight = spatial[k] * colour[pixels[x + at] - pixels[x]];
            weights[x] += weight;
            sums[x] += values[x + at] * weight;
        }
    }
    // The constant tables give the middle pixel a weight of 1 * 1, which keeps the divisor at 1 or
    // more. Adding 0.5 makes the truncating cast round to nearest: 99.6 becomes 100.
    for (int x = 0; x < n; ++x)
        to[x] = uint8_t(sums[x] / weights[x] + 0.5f);
}

} // namespace

void nmbBilateralFilter5x5u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    // filterRow reads Disc<2>::count spatial weights, so its reach must match the table: a larger
    // one would read past the table's end.
    filterBilateral<2>(src, srcWidth, srcHeight, srcStride, dst, dstStride, spaceWeight55, colorWeight,
                       filterRow<2>);
}

void nmbBilateralFilter7x7u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    filterBilateral<3>(src, srcWidth, srcHeight, srcStride, dst, dstStride, spaceWeight77, colorWeight,
                       filterRow<3>);
}

void nmbBilateralFilter9x9u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    filterBilateral<4>(src, srcWidth, srcHeight, srcStride, dst, dstStride, spaceWeight99, colorWeight,
                       filterRow<4>);
}

nmbResult nmbBilateralFilter5x5u8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride, float sigmaColor,
                                      float sigmaSpace)
{
    // The constant tables stand for exactly these sigmas: colorWeight[50] is exp(-0.5) = 0.606531,
    // so its sigma is 50. Both numbers are exact as floats, and a sigma that is off by the least
    // bit takes the general path. Unlike the two larger sizes, this one calls the function without
    // the C suffix.
    if (sigmaColor == 50 && sigmaSpace == 1.0f)
        nmbBilateralFilter5x5u8(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    else
        filterBilateral<2>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace,
                           filterRow<2>);
    // The result is the same on both paths; no argument is checked here.
    return NIMBRO_RESULT_OK;
}

nmbResult nmbBilateralFilter7x7u8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride, float sigmaColor,
                                      float sigmaSpace)
{
    // 1.5 is the sigma behind spaceWeight77. If that table changes, this condition has to change
    // with it, or equal sigmas would no longer give the filter they ask for.
    if (sigmaColor == 50 && sigmaSpace == 1.5f)
        nmbBilateralFilter7x7u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    else
        filterBilateral<3>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace,
                           filterRow<3>);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbBilateralFilter9x9u8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride, float sigmaColor,
                                      float sigmaSpace)
{
    // Here the spatial sigma is 2, that of spaceWeight99; other pairs go to filterBilateral as
    // sigmas in place of tables, with the same row function.
    if (sigmaColor == 50 && sigmaSpace == 2.0f)
        nmbBilateralFilter9x9u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    else
        filterBilateral<4>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace,
                           filterRow<4>);
    return NIMBRO_RESULT_OK;
}
