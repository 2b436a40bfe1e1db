// Checks the images with four channels that the editing classes take.
#pragma once

#include "taru/types.h"

namespace TARU {

// Returns TARU_SUCCESS for an image with pixels in four channels. Else it logs the operation, the reason and
// the name of the parameter. Where the reason is the colour format, "onName" stands for the name: " on
// 'NAME'", or empty.
Status checkPicture(const _Image* image, const char* operation, const char* name, const char* onName);

} // namespace TARU
