// The largest of many deviations.
#pragma once

#include <cmath>

// Once one of both isn't a number, neither is the result, so that no comparison accepts it.
inline double larger(double a, double b)
{
    return std::isnan(a) || a >= b ? a : b;
}
