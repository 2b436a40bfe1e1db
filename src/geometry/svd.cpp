#include "geometry/functions.h"

using namespace nmb::geometry;

void nmbSVDf32(const float* A, uint32_t m, uint32_t n, float* w, float* U, float* Vt, float* tmpU,
               float* tmpV)
{
    Choice<nmbSVDf32C> choice;
    choice.gpuNeeds(multiples(16, A, w, U, Vt, tmpU, tmpV));
    choice.dspNeeds(4 * m * n > smallImage);
    NMB_CHECK(choice, (A != NULL) && (m > 0) && (n > 0) && (w != NULL) && (U != NULL) && (Vt != NULL) &&
              (tmpU != NULL) && (tmpV != NULL));
    choice.call(A, m, n, w, U, Vt, tmpU, tmpV);
}

void nmbSolvef32(const float* A, int32_t numCols, int32_t numRows, const float* b, float* x)
{
    Choice<nmbSolvef32C> choice;
    // NMB_CHECK's condition accepts a negative numCols. choice.row() makes it refuse the call all the same,
    // as if the size of a row didn't fit 32 bits.
    if (numCols < 0)
        choice.row(UINT64_MAX);
    NMB_CHECK(choice, A && b && x && numRows && numCols && numRows >= numCols);
    choice.call(A, numCols, numRows, b, x);
}

void nmbGetPerspectiveTransformf32(const float* src1, const float* src2, float* transformCoefficient)
{
    Choice<nmbGetPerspectiveTransformf32C> choice;
    choice.dspNeeds(false);
    NMB_CHECK(choice, src1 && src2 && transformCoefficient);
    choice.call(src1, src2, transformCoefficient);
}
