/*
 * Runs the same windowGradients() as the portable variant, but with operations on vectors of four
 * floats.
 */
#include "analysis/functions.h"
#include "analysis/windowGradients.h"
#include "lanes/pointwise.h"

using namespace nmb;

void calcIxIy_32fV(const float* src, float* Ix, float* Iy, float* tmp, int32_t width, int32_t height)
{
    windowGradients([](auto operation) { return inVectors<4>(operation); }, src, Ix, Iy, tmp, width, height);
}
