#include "transforms/fft.h"

#include "core/convert.h"

using namespace nmb::transforms;

namespace {

struct PortableFft {
    static void fft(const int32_t* src, uint32_t n, int32_t* dst) { fft32x16(src, n, dst); }

    static void split(int32_t* buffer, uint32_t n)
    {
        splitEnds(buffer, n);
        for (size_t k = 1; k <= n / 4; ++k)
            splitPair(buffer, n, k);
        for (size_t k = 1; k < n / 2; ++k)
            mirrorValue(buffer, n, k);
    }

    using Columns = Single;

    static void toFloats(const int32_t* from, size_t n, int scale, Plane<float> to)
    {
        const auto real = [=](int32_t value) {
            return scale < 0 ? float(value) * float(1 << -scale) : float(value >> scale);
        };
        for (size_t y = 0; y < n; ++y) {
            to.row(y)[0] = real(from[2 * y]);
            to.row(y)[1] = real(from[2 * y + 1]);
        }
    }

    static void fromFloats(const float* from, size_t n, int scale, int32_t* to)
    {
        const auto fixed = [=](float value) {
            if (scale < 0)
                return toInteger<int32_t>(value / float(1 << -scale));
            return Single::saturate(int64_t(toInteger<int32_t>(value)) << scale);
        };
        for (size_t i = 0; i < n; ++i)
            Single::store(to + 2 * i, {fixed(from[2 * i + 1]), fixed(from[2 * i])});
    }

    static void toPixels(const int32_t* from, size_t n, Plane<uint8_t> to)
    {
        for (size_t i = 0; i < n; ++i)
            *to.row(i) = static_cast<uint8_t>(
                std::clamp<int64_t>((int64_t(from[2 * i + 1]) + (1 << 22)) >> 23, 0, 255));
    }
};

} // namespace

nmbResult nmbFFTu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                    uint32_t dstStride)
{
    return transformPixels<PortableFft>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbIFFTf32C(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstStride)
{
    return transformSpectrum<PortableFft>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// ---- Exported steps

float fix2float(int32_t value, uint32_t fracBits)
{
    return float(value) * (1.0f / float(1u << fracBits));
}

uint32_t bitrev(int32_t x, int32_t bits)
{
    uint32_t reversed = 0;
    for (int32_t i = 0; i < bits; ++i)
        reversed = reversed << 1 | (uint32_t(x) >> i & 1);
    return reversed;
}

void Radix2BTFLYsc32(int32_t* p)
{
    const Complex<int32_t> a = Single::load(p), b = Single::load(p + 2);
    Single::store(p, add<Single>(a, b));
    Single::store(p + 2, subtract<Single>(a, b));
}

void Radix4BTFLYsc32(int32_t* p)
{
    Complex<int32_t> e[4] = {Single::load(p), Single::load(p + 2), Single::load(p + 4), Single::load(p + 6)};
    finishQuarters<Single>(e);
    for (size_t i = 0; i < 4; ++i)
        Single::store(p + 2 * i, e[i]);
}

void Radix4BTFLYqv3sc32(int32_t* p)
{
    const Quarters<Single> q(Single::load(p), Single::load(p + 2), Single::load(p + 4), Single::load(p + 6));
    Single::store(p, q.sum);
    Single::store(p + 2, q.first);
    Single::store(p + 4, q.second);
    Single::store(p + 6, q.third);
}
