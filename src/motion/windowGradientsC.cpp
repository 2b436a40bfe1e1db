#include "core/pointwise.h"
#include "motion/functions.h"
#include "motion/windowGradients.h"

using namespace nmb::motion;

void calcIxIy_32fC(const float* src, float* Ix, float* Iy, float* tmp, int32_t width, int32_t height)
{
    windowGradients([](auto operation) { return singly(operation); }, src, Ix, Iy, tmp, width, height);
}
