#include "tests/bothVariants.h"

#include "nimbro.h"

#include <vector>

namespace {

class ScratchMemory : public BothVariants {
protected:
    ScratchMemory() { nmbMemInit(); }
    ~ScratchMemory() { nmbMemDeInit(); }
};
IN_BOTH_VARIANTS(ScratchMemory);

constexpr uint32_t width = 200, height = 30;

template <auto scale, nmbInterpolationType... interpolation>
void scaled(const uint8_t* src, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight)
{
    scale(src, width, height, 0, dst, dstWidth, dstHeight, 0, interpolation...);
}

template <auto transform, class From = uint8_t, class To = int16_t>
void transformed(const uint8_t* src, uint8_t* dst, uint32_t w, uint32_t h)
{
    transform(reinterpret_cast<const From*>(src), w, h, 0, reinterpret_cast<To*>(dst), 0);
}

// All threads share the pool, so each call must do with the one buffer that is left here.
TEST_P(ScratchMemory, IsOneBufferForACall)
{
    const struct {
        const char* name;
        void (*call)(const uint8_t* src, uint8_t* dst, uint32_t w, uint32_t h);
        uint32_t w, h;
    } rows[] = {
        {"boxes", scaled<nmbScaleDownMNu8>, 170, 20},
        {"boxes of pairs", scaled<nmbScaleDownMNInterleaveu8>, 170, 20},
        {"bilinear in integers", scaled<nmbScaleDownBLu8>, 170, 20},
        {"nearest from the corner", scaled<nmbScaleDownNNu8>, 170, 20},
        {"sharp", scaled<nmbScaleUpPolyu8>, 210, 40},
        {"sharp, of pairs", scaled<nmbScaleUpPolyInterleaveu8>, 210, 40},
        {"nearest", scaled<nmbScaleu8, NIMBRO_INTERP_NEAREST>, 170, 20},
        {"bilinear", scaled<nmbScaleu8, NIMBRO_INTERP_BILINEAR>, 170, 20},
        {"area", scaled<nmbScaleu8, NIMBRO_INTERP_AREA>, 170, 20},
        {"area, larger", scaled<nmbScaleu8, NIMBRO_INTERP_AREA>, 210, 40},
        {"Haar", transformed<nmbDWTHaaru8>, 40, 30},
        {"Haar, turned", transformed<nmbDWTHaarTransposeu8>, 40, 30},
        {"5/3", transformed<nmbDWT53Tabs16, int16_t>, 40, 30},
        {"5/3, turned", transformed<nmbDWT53TabTransposes16, int16_t>, 40, 30},
        {"Haar back", transformed<nmbIDWTHaars16, int16_t, uint8_t>, 40, 30},
        {"Haar back, turned", transformed<nmbIDWTHaarTransposes16, int16_t, uint8_t>, 40, 30},
        {"5/3 back", transformed<nmbIDWT53Tabs16, int16_t>, 40, 30},
        {"5/3 back, turned", transformed<nmbIDWT53TabTransposes16, int16_t>, 40, 30},
        {"Fourier", transformed<nmbFFTu8, uint8_t, float>, 32, 16},
        {"Fourier back", transformed<nmbIFFTf32, float, uint8_t>, 32, 16},
    };
    std::vector<uint8_t> src(2 * width * height);
    for (size_t i = 0; i < src.size(); ++i)
        src[i] = uint8_t(i % 4 == 3 ? 64 : i * 7); // ordinary numbers as floats too
    std::vector<void*> held;
    for (const auto& row : rows) {
        std::vector<uint8_t> expected(2 * 210 * 40), dst(expected.size());
        row.call(src.data(), expected.data(), row.w, row.h);
        EXPECT_NE(expected, dst) << row.name;
        for (int i = 0; i < 31; ++i)
            held.push_back(nmbGetScratchBufferAligned_(1, 16));
        row.call(src.data(), dst.data(), row.w, row.h);
        for (void* buffer : held)
            nmbReleaseScratchBuffer_(buffer);
        held.clear();
        EXPECT_EQ(dst, expected) << row.name;
    }
}

} // namespace
