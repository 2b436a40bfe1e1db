#include "matching/functions.h"

using namespace nmb::matching;

int32_t nmbDescriptor17x17u8To36s8(const uint8_t* patch, int8_t* descriptor, int32_t* normSquared)
{
    Choice<nmbDescriptor17x17u8To36s8C> choice;
    choice.dspNeeds(multiples(4, patch, normSquared) && multiples(8, descriptor));
    if (!choice.accepts(patch && descriptor && normSquared))
        return -1;
    return choice.call(patch, descriptor, normSquared);
}

int32_t nmbDescriptorSampledMeanAndVar36f32(const float* descriptors, int32_t first, int32_t last,
                                            const uint32_t* indices, float* means, float* vars,
                                            uint32_t reserved)
{
    Choice<nmbDescriptorSampledMeanAndVar36f32C> choice;
    if (!choice.accepts(descriptors && indices && means && vars))
        return -1;
    return choice.call(descriptors, first, last, indices, means, vars, reserved);
}
