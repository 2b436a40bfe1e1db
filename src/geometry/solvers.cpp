/*
 * Checks the arguments of three solvers for linear equations and passes them through Choice to a
 * variant.
 */
#include "geometry/functions.h"

using namespace nmb::geometry;

int nmbSolveCholeskyf32(float* A, const float* b, float* diag, uint32_t N, float* x)
{
    Choice<nmbSolveCholeskyf32C> choice;
    choice.gpuNeeds(A && b && diag && x && multiples(16, A, b, diag, x));
    if (!choice.accepts(A && b && diag && x))
        return -1;
    return choice.call(A, b, diag, N, x);
}

int nmbSolveLDLf32(float* A, const float* b, float* diag, uint32_t N, float* x)
{
    Choice<nmbSolveLDLf32C> choice;
    choice.gpuNeeds(A && b && diag && x && multiples(16, A, b, diag, x));
    // The result is also 0 for a matrix that can't be factored, so callers can't tell the two
    // cases apart.
    if (!choice.accepts(A && b && diag && x))
        return 0;
    return choice.call(A, b, diag, N, x);
}

nmbResult nmbSolveLUf32(float* A, float* b, uint32_t N, uint8_t* pivot, float* x)
{
    // pivot holds row numbers in bytes, 0 to 255, so it can't describe exchanges in a larger
    // matrix.
    constexpr uint32_t rowsOfPivot = 256;
    Choice<nmbSolveLUf32C> choice;
    choice.vectorNeeds(N >= 5);
    if (!choice.accepts(A && b && N && N <= rowsOfPivot && pivot && x))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(A, b, N, pivot, x);
}
