#include "geometry/functions.h"
#include "geometry/svd.h"

using namespace nmb::geometry;

namespace {

struct PortableSvd {
    static float dot(const float* a, const float* b, size_t n)
    {
        float sum = 0;
        for (size_t i = 0; i < n; ++i)
            sum += a[i] * b[i];
        return sum;
    }

    static void rotate(float* x, float* y, size_t n, float c, float s)
    {
        for (size_t i = 0; i < n; ++i)
            rotateOne(x[i], y[i], c, s);
    }

    static SquaredLengths rotateAndSquare(float* x, float* y, size_t n, float c, float s)
    {
        SquaredLengths squares = {};
        for (size_t i = 0; i < n; ++i) {
            rotateOne(x[i], y[i], c, s);
            squares.x += x[i] * x[i];
            squares.y += y[i] * y[i];
        }
        return squares;
    }
};

} // namespace

void nmbSVDf32C(const float* A, uint32_t m, uint32_t n, float* w, float* U, float* Vt, float* tmpU,
                float* tmpV)
{
    decompose<PortableSvd>(A, m, n, w, U, Vt, tmpU, tmpV, true);
}
