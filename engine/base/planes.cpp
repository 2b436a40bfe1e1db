#include "engine/base/planes.h"

#include <iterator>

namespace TARU {

static_assert(sizeof(_ImageDimension) == 32 && sizeof(_Rect) == 16);
static_assert(sizeof(void*) != 4 || sizeof(_Image) == 44);

void completePlanes(_ImageDimension& dimension, ColorFormat format)
{
    if (!dimension.stride || dimension.planeStride[0])
        return;
    constexpr uint32_t planesOfFormat[] = {1, 2, 2, 1, 1, 1};
    const uint32_t planes = format < std::size(planesOfFormat) ? planesOfFormat[format] : 0;
    for (uint32_t i = 0; i < 3; ++i)
        dimension.planeStride[i] = i < planes ? dimension.stride : 0;
}

} // namespace TARU
