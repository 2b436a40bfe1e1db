// What the editing classes have in common: checks of their images, and colours from calculated values.
#pragma once

#include "taru/types.h"

#include <algorithm>

namespace TARU {

// Returns TARU_SUCCESS for an image with pixels in four channels. Else it logs why the operation refuses the
// parameter called "name". When the colour format is the reason, "onName" ends the line: " on 'NAME'", or
// nothing.
Status checkPicture(const _Image* image, const char* operation, const char* name, const char* onName);

// Saturates and truncates. The tolerance keeps a whole number that rounding errors have made slightly
// smaller.
inline uint8_t toColour(float value)
{
    return uint8_t(std::clamp(value + 1.f / 64, 0.f, 255.f));
}

} // namespace TARU
