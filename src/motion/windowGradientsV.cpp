// -Wpsabi warns that code with and without AVX passes vectors of 32 bytes differently. All of the library is
// built for the same processor.
#pragma clang diagnostic ignored "-Wpsabi"

#include "lanes/columns.h"
#include "motion/functions.h"
#include "motion/windowGradients.h"

using namespace nmb::motion;

void calcIxIy_32fV(const float* src, float* Ix, float* Iy, float* tmp, int32_t width, int32_t height)
{
    windowGradients([](size_t n, auto work) { inColumns<8>(n, work); }, src, Ix, Iy, tmp, width, height);
}
