/*
 * Solves A x = b in the least-squares sense through the singular value decomposition of A. Sums
 * are kept in double precision and rounded to float when they are added to x. If memory is
 * missing, x stays as it was, which callers can use to notice the failure.
 */
#include "core/scratch.h"
#include "geometry/functions.h"

#include <algorithm>
#include <cmath>

using namespace nmb::geometry;

void nmbSolvef32C(const float* A, int32_t numCols, int32_t numRows, const float* b, float* x)
{
    const Size rows = static_cast<uint32_t>(numRows), columns = static_cast<uint32_t>(numCols);
    const Size area = rows * columns, square = columns * columns;
    const ScratchParts<float, float, float, float, float> memory({area, columns, square, area, square});
    if (!memory)
        return;
    const auto [U, w, Vt, tmpU, tmpV] = memory.parts();
    const size_t m = rows.value(), n = columns.value();
    nmbSVDf32(A, rows.value(), columns.value(), w, U, Vt, tmpU, tmpV);

    std::fill_n(x, n, 0.0f);
    double sum = 0;
    for (size_t i = 0; i < n; ++i)
        sum += w[i];
    const double negligible = sum * double(1.2e-6f);
    for (size_t i = 0; i < n; ++i) {
        // If A is all zeros, the limit is 0 as well; "<=" then skips each value, which avoids a
        // division by 0 and leaves x at 0.
        if (std::abs(double(w[i])) <= negligible)
            continue;
        double part = 0;
        for (size_t j = 0; j < m; ++j)
            part += U[j * n + i] * b[j];
        part *= 1 / double(w[i]);
        for (size_t j = 0; j < n; ++j)
            x[j] = static_cast<float>(x[j] + part * Vt[i * n + j]);
    }
}
