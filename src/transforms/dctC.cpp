#include "transforms/dct.h"

#include <algorithm>

using namespace nmb::transforms;

namespace {

// Unsigned, because the sums of arbitrary coefficients can overflow, and have to wrap then.
using Number = uint32_t;

// Sums and differences of cosines, times 2^13. Their names are their values: c0298 stands for 0.298.
constexpr Number c0298 = 2446, c0390 = 3196, c0541 = 4433, c0765 = 6270, c0899 = 7373, c1175 = 9633,
                 c1501 = 12299, c1847 = 15137, c1961 = 16069, c2053 = 16819, c2562 = 20995, c3072 = 25172;

int32_t rounded(Number value, int shift)
{
    return static_cast<int32_t>(value + (1u << (shift - 1))) >> shift;
}

// Turns the differences of samples 3 and 4, 2 and 5, 1 and 6, 0 and 7 into frequencies 7, 5, 3 and 1, or
// these into the differences: the matrix is symmetric.
void mixOdd(Number& a, Number& b, Number& c, Number& d)
{
    const Number z1 = (a + d) * -c0899, z2 = (b + c) * -c2562;
    const Number z5 = (a + b + c + d) * c1175;
    const Number z3 = z5 - (a + c) * c1961, z4 = z5 - (b + d) * c0390;
    a = a * c0298 + z1 + z3;
    b = b * c2053 + z2 + z4;
    c = c * c3072 + z2 + z3;
    d = d * c1501 + z1 + z4;
}

// Turns eight samples into frequencies. All but 0 and 4 come out 2^13 times as large.
void forward(Number (&d)[8])
{
    Number odd[4], even[4];
    for (int i = 0; i < 4; ++i) {
        even[i] = d[i] + d[7 - i];
        odd[i] = d[3 - i] - d[4 + i];
    }
    const Number outer = even[0] - even[3], inner = even[1] - even[2], turned = (outer + inner) * c0541;
    d[0] = even[0] + even[3] + (even[1] + even[2]);
    d[4] = even[0] + even[3] - (even[1] + even[2]);
    d[2] = turned + outer * c0765;
    d[6] = turned - inner * c1847;
    mixOdd(odd[0], odd[1], odd[2], odd[3]);
    for (int i = 0; i < 4; ++i)
        d[7 - 2 * i] = odd[i];
}

// Turns eight frequencies into samples, 2^13 times as large.
void inverse(Number (&c)[8])
{
    const Number turned = (c[2] + c[6]) * c0541, t2 = turned - c[6] * c1847, t3 = turned + c[2] * c0765;
    const Number t0 = (c[0] + c[4]) << 13, t1 = (c[0] - c[4]) << 13;
    const Number even[4] = {t0 + t3, t1 + t2, t1 - t2, t0 - t3};
    Number odd[4] = {c[7], c[5], c[3], c[1]};
    mixOdd(odd[0], odd[1], odd[2], odd[3]);
    for (int i = 0; i < 4; ++i) {
        c[i] = even[i] + odd[3 - i];
        c[7 - i] = even[i] - odd[3 - i];
    }
}

} // namespace

void jpege_engine_sw_fdct_u8(const uint8_t* src, int16_t* dst, uint32_t srcStride, uint32_t dstStride)
{
    int16_t rows[8][8];
    for (size_t y = 0; y < 8; ++y) {
        Number d[8];
        std::copy_n(src + y * srcStride, 8, d);
        forward(d);
        for (size_t u = 0; u < 8; ++u)
            rows[y][u] = static_cast<int16_t>(u % 4 ? rounded(d[u], 11) : int32_t(d[u] * 4));
    }
    const Plane to(dst, dstStride);
    for (size_t u = 0; u < 8; ++u) {
        Number d[8];
        for (size_t y = 0; y < 8; ++y)
            d[y] = static_cast<Number>(rows[y][u]);
        forward(d);
        for (size_t v = 0; v < 8; ++v)
            to.row(v)[u] = static_cast<int16_t>(rounded(d[v], v % 4 ? 18 : 5));
    }
    dst[0] = static_cast<int16_t>(dst[0] - 8 * 128);
}

void jpegd_engine_sw_idct_8x8_s16(const int16_t* src, uint8_t* dst, uint32_t srcStride, uint32_t dstStride)
{
    const Plane from(src, srcStride);
    Number work[8][8];
    for (size_t u = 0; u < 8; ++u) {
        Number c[8];
        for (size_t v = 0; v < 8; ++v)
            c[v] = static_cast<Number>(from.row(v)[u]);
        inverse(c);
        for (size_t y = 0; y < 8; ++y)
            work[y][u] = static_cast<Number>(rounded(c[y], 11));
    }
    for (size_t y = 0; y < 8; ++y) {
        inverse(work[y]);
        for (size_t x = 0; x < 8; ++x)
            dst[y * dstStride + x] =
                static_cast<uint8_t>(std::clamp(rounded(work[y][x], 18), -128, 127) + 128);
    }
}

void nmbDCTu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int16_t* dst,
               uint32_t dstStride)
{
    forwardDct(jpege_engine_sw_fdct_u8, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbIDCTs16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                 uint32_t dstStride)
{
    inverseDct(jpegd_engine_sw_idct_8x8_s16, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
