#include "colour/conditions.h"

using namespace nmb::colour;

// clang-format off
// The smallest stride of a chroma plane, by the sampling and the planes of the image.
#define LEAST_444Planar srcWidth
#define LEAST_422Planar ((srcWidth+1)/2)
#define LEAST_420Planar ((srcWidth+1)/2)
#define LEAST_444PseudoPlanar (srcWidth*2)
#define LEAST_422PseudoPlanar srcWidth
#define LEAST_420PseudoPlanar srcWidth

#define GIVEN_Planar(image) image##Y && image##Cb && image##Cr
#define GIVEN_PseudoPlanar(image) image##Y && image##C
#define ENOUGH(stride, least) ( stride == 0 || stride >= least )
#define ROWS_Planar(image, least)                                                                            \
    ENOUGH(image##YStride, srcWidth) && ENOUGH(image##CbStride, least) && ENOUGH(image##CrStride, least)
#define ROWS_PseudoPlanar(image, least) ENOUGH(image##YStride, srcWidth) && ENOUGH(image##CStride, least)
// clang-format on

#define NMB_LAYOUT(id, function, from, fromChroma, to, toChroma)                                             \
    void function(NMB_LAYOUT_PARAMETERS(fromChroma, toChroma, const uint8_t*, uint8_t*, uint32_t))           \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(                                                                                  \
            multiples(16, NMB_PLANES_##fromChroma(, src), NMB_PLANES_##toChroma(, dst)) &&                   \
            multiples(8, srcWidth, NMB_STRIDES_##fromChroma(, src), NMB_STRIDES_##toChroma(, dst)));         \
        choice.row(uint64_t(srcWidth) * 2);                                                                  \
        CHECK(choice, GIVEN_##fromChroma(src) && GIVEN_##toChroma(dst) && srcWidth && srcHeight &&           \
                          ROWS_##fromChroma(src, LEAST_##from##fromChroma) &&                                \
                          ROWS_##toChroma(dst, LEAST_##to##toChroma));                                       \
        choice.call(NMB_LAYOUT_PARAMETERS(fromChroma, toChroma, , , ));                                      \
    }
#include "colour/layouts.def"
