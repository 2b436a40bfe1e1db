/*
 * Fills the same masks as the pixelwise variant, but 16 pixels at a time with NEON. The two
 * store() overloads hide the record layouts, so one template serves both.
 */
#include "features/mserMask.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"

using namespace nmb::features;

namespace {

void store(MserMaskRecord* to, uint8x16_t grey, uint8x16_t flags)
{
    vst2q_u8(reinterpret_cast<uint8_t*>(to), (uint8x16x2_t{{grey, flags}}));
}

// The flags have 16 bits here. The comparisons fill the low byte; the high byte starts as zero,
// and close() sets its bits for closed directions.
void store(MserMaskRecordNN8* to, uint8x16_t grey, uint8x16_t flags)
{
    const uint8x16_t zero = vdupq_n_u8(0);
    vst4q_u8(reinterpret_cast<uint8_t*>(to), (uint8x16x4_t{{grey, zero, flags, zero}}));
}

// Blocks of 16 pixels always fit a row: nmbMserHandles are only made for images wider than 50 pixels.
template <class Record, bool minus>
uint32_t setMaskInVectors(nmbMserHandle* handle)
{
    constexpr int directions = Record::directions;
    return setMask<Record, minus>(handle, [](const uint8_t* pixels, uint32_t n,
                                             const NeighbourOffsets<directions>& offsets, Record* records) {
        // Each record depends only on the source pixels, so a record written by two blocks would
        // get the same value twice.
        coverBlocks<16>(0, n, [&](size_t x) {
            const uint8x16_t grey = vld1q_u8(pixels + x);
            uint8x16_t flags = vdupq_n_u8(0);
            for (int i = 0; i < directions; ++i) {
                const uint8x16_t neighbour = vld1q_u8(pixels + x + offsets.offset[i]);
                const uint8x16_t earlier = minus ? vcltq_u8(grey, neighbour) : vcgtq_u8(grey, neighbour);
                // A comparison gives 0xFF or 0 for each pixel, of which only bit i is kept:
                // direction 2 adds 4.
                flags = vorrq_u8(flags, vandq_u8(earlier, vdupq_n_u8(uint8_t(1 << i))));
            }
            store(records + x, grey, flags);
        });
    });
}

} // namespace

uint32_t MSER_PreProcessPlusV(nmbMserHandle* handle)
{
    return setMaskInVectors<MserMaskRecord, false>(handle);
}

uint32_t MSER_PreProcessMinusV(nmbMserHandle* handle)
{
    return setMaskInVectors<MserMaskRecord, true>(handle);
}

uint32_t MSER_NN8_PreProcessPlusV(nmbMserHandle* handle)
{
    return setMaskInVectors<MserMaskRecordNN8, false>(handle);
}

uint32_t MSER_NN8_PreProcessMinusV(nmbMserHandle* handle)
{
    return setMaskInVectors<MserMaskRecordNN8, true>(handle);
}
