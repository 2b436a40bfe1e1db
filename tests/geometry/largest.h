// The largest of many deviations.
#pragma once

#include <cmath>

// NaN if one of both is NaN: comparisons with the largest deviation then fail.
inline double larger(double a, double b)
{
    return std::isnan(a) || a >= b ? a : b;
}
