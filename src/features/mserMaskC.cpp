/*
 * Fills the flood masks one pixel at a time, for either polarity and either record type. setMask()
 * walks the rows and closes the border, while the lambda here writes each pixel's grey value and
 * direction flags.
 */
#include "features/mserMask.h"

using namespace nmb::features;

namespace {

template <class Record, bool minus>
uint32_t setMaskPixelwise(nmbMserHandle* handle)
{
    constexpr int directions = Record::directions;
    return setMask<Record, minus>(handle, [](const uint8_t* pixels, uint32_t n,
                                             const NeighbourOffsets<directions>& offsets, Record* records) {
        for (uint32_t x = 0; x < n; ++x) {
            uint32_t flags = 0;
            for (int i = 0; i < directions; ++i) {
                const uint8_t neighbour = pixels[ptrdiff_t(x) + offsets.offset[i]];
                // An equal neighbour sets no bit. For plus, a pixel of 100 with 90 to its right
                // sets bit 0; for minus it doesn't.
                flags |= uint32_t(minus ? pixels[x] < neighbour : pixels[x] > neighbour) << i;
            }
            records[x] = {pixels[x], decltype(Record::nDirFlags)(flags)};
        }
    });
}

} // namespace

uint32_t MSER_PreProcessPlusC(nmbMserHandle* handle)
{
    return setMaskPixelwise<MserMaskRecord, false>(handle);
}

uint32_t MSER_PreProcessMinusC(nmbMserHandle* handle)
{
    return setMaskPixelwise<MserMaskRecord, true>(handle);
}

uint32_t MSER_NN8_PreProcessPlusC(nmbMserHandle* handle)
{
    return setMaskPixelwise<MserMaskRecordNN8, false>(handle);
}

uint32_t MSER_NN8_PreProcessMinusC(nmbMserHandle* handle)
{
    return setMaskPixelwise<MserMaskRecordNN8, true>(handle);
}
