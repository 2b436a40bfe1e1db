#include "geometry/functions.h"
#include "geometry/svd.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

using namespace nmb::geometry;

namespace {

struct Pair {
    float32x4_t x, y;
};

Pair rotated(float* x, float* y, float c, float s)
{
    const float32x4_t a = vld1q_f32(x), b = vld1q_f32(y);
    return {vmlaq_n_f32(vmulq_n_f32(a, c), b, s), vmlsq_n_f32(vmulq_n_f32(b, c), a, s)};
}

struct VectorSvd {
    static float dot(const float* a, const float* b, size_t n)
    {
        float sum = 0;
        size_t i = 0;
        if (n >= 4) {
            float32x4_t sums = vdupq_n_f32(0);
            for (; i + 4 <= n; i += 4)
                sums = vmlaq_f32(sums, vld1q_f32(a + i), vld1q_f32(b + i));
            sum = total(sums);
        }
        for (; i < n; ++i)
            sum += a[i] * b[i];
        return sum;
    }

    static void rotate(float* x, float* y, size_t n, float c, float s)
    {
        const auto put = [=](size_t i, const Pair& turned) {
            vst1q_f32(x + i, turned.x);
            vst1q_f32(y + i, turned.y);
        };
        size_t i = 0;
        for (; i + 8 <= n; i += 8) {
            Pair first = rotated(x + i, y + i, c, s), second = rotated(x + i + 4, y + i + 4, c, s);
            computeFirst(first.x, second.x);
            computeFirst(first.y, second.y);
            put(i, first);
            put(i + 4, second);
        }
        for (; i + 4 <= n; i += 4)
            put(i, rotated(x + i, y + i, c, s));
        for (; i < n; ++i)
            rotateOne(x[i], y[i], c, s);
    }

    static SquaredLengths rotateAndSquare(float* x, float* y, size_t n, float c, float s)
    {
        SquaredLengths squares = {};
        size_t i = 0;
        if (n >= 4) {
            float32x4_t xx = vdupq_n_f32(0), yy = vdupq_n_f32(0);
            for (; i + 4 <= n; i += 4) {
                const Pair turned = rotated(x + i, y + i, c, s);
                vst1q_f32(x + i, turned.x);
                vst1q_f32(y + i, turned.y);
                xx = vmlaq_f32(xx, turned.x, turned.x);
                yy = vmlaq_f32(yy, turned.y, turned.y);
            }
            squares = {total(xx), total(yy)};
        }
        for (; i < n; ++i) {
            rotateOne(x[i], y[i], c, s);
            squares.x += x[i] * x[i];
            squares.y += y[i] * y[i];
        }
        return squares;
    }
};

} // namespace

void nmbSVDf32V(const float* A, uint32_t m, uint32_t n, float* w, float* U, float* Vt, float* tmpU,
                float* tmpV)
{
    decompose<VectorSvd>(A, m, n, w, U, Vt, tmpU, tmpV, false);
}
