/*
 * Runs windowGradients() one element at a time, with singly() making row functions of its
 * operations.
 */
#include "analysis/functions.h"
#include "analysis/windowGradients.h"
#include "core/pointwise.h"

using namespace nmb;

void calcIxIy_32fC(const float* src, float* Ix, float* Iy, float* tmp, int32_t width, int32_t height)
{
    windowGradients([](auto operation) { return singly(operation); }, src, Ix, Iy, tmp, width, height);
}
