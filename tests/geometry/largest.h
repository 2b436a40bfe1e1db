// A maximum for deviations, which doesn't lose NaN
#pragma once

#include <cmath>

// Returns NaN if a or b is NaN: a comparison with the largest deviation then fails.
inline double larger(double a, double b)
{
    return std::isnan(a) || a >= b ? a : b;
}
