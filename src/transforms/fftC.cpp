/*
 * Scalar side of the Fourier transforms. PortableFft plugs into the same transformPixels and
 * transformSpectrum templates as VectorFft in fftV.cpp, which hands images that are too narrow for
 * it to the two entry points here. The remaining functions expose single steps of the calculation
 * on plain integers; the butterflies work in place on interleaved real and imaginary parts.
 */
#include "transforms/fft.h"

using namespace nmb::transforms;

namespace {

class PortableFft {
public:
    using Columns = Single;

    // The pointer goes unused: VectorFft keeps its rearranged factors there, and both classes must
    // be constructible alike.
    PortableFft(uint32_t n, int32_t*) : n_(n) {}

    template <class From, class Read>
    void fft(const From* from, Read read, int32_t* buffer, int32_t* to) const
    {
        fftSingle(n_, from, read, buffer, to);
    }

    static void split(int32_t* row, uint32_t n)
    {
        splitEnds(row, n);
        // Value k is paired with n / 2 - k, so a quarter is enough: for n = 16, k = 4 is its own
        // partner.
        for (size_t k = 1; k <= n / 4; ++k)
            splitPair(row, n, k);
        // Must come last, as it copies from finished values. 0 and n / 2 have no mirror image.
        for (size_t k = 1; k < n / 2; ++k)
            mirrorValue(row, n, k);
    }

private:
    const uint32_t n_;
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
    // 384 with 8 fractional bits gives 1.5. fracBits must be below 32.
    return float(value) * (1.0f / float(1u << fracBits));
}

uint32_t bitrev(int32_t x, int32_t bits)
{
    uint32_t reversed = 0;
    // The lowest bit enters first and ends up highest: x = 3 with 4 bits goes through 1, 3 and 6
    // to 12. Bits of x from "bits" upwards are dropped.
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
    // q.first and q.third stay multiplied by i, since the -i that cancels it is part of the
    // factors in Wtwiddles, which aren't applied here.
    const Quarters<Single> q(Single::load(p), Single::load(p + 2), Single::load(p + 4), Single::load(p + 6));
    Single::store(p, q.sum);
    Single::store(p + 2, q.first);
    Single::store(p + 4, q.second);
    Single::store(p + 6, q.third);
}
