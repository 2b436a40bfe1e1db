#include "arithmetic/setElements.h"

using namespace nmb::arithmetic;

namespace {

constexpr auto setWhere = [](auto pixel) {
    return [=](auto* row, const uint8_t* mask, uint32_t n) { setEach(row, mask, n, pixel); };
};

} // namespace

NMB_SET_ELEMENTS(float, setWhere, nmbSetElementsf32C, nmbSetElementsc3f32C, nmbSetElementsc4f32C)
NMB_SET_ELEMENTS(int32_t, setWhere, nmbSetElementss32C, nmbSetElementsc3s32C, nmbSetElementsc4s32C)
NMB_SET_ELEMENTS(uint8_t, setWhere, nmbSetElementsu8C, nmbSetElementsc3u8C, nmbSetElementsc4u8C)
