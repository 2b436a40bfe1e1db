/*
 * Computes a window's gradients one column at a time: windowGradients() holds the arithmetic, and
 * Column gives it loads and stores of single floats.
 */
#include "motion/functions.h"
#include "motion/windowGradients.h"

using namespace nmb::motion;

namespace {

struct Column {
    size_t x;

    float load(const float* row) const { return row[x]; }
    void store(float* row, float value) const { row[x] = value; }
    // Empty, because windowGradients() calls it for each block.
    void prefetchAhead(const float*) const {}
};

} // namespace

void calcIxIy_32fC(const float* src, float* Ix, float* Iy, float* tmp, int32_t width, int32_t height)
{
    const auto singly = [](size_t n, auto work) {
        for (size_t x = 0; x < n; ++x)
            work(Column{x});
    };
    windowGradients(singly, src, Ix, Iy, tmp, width, height);
}
