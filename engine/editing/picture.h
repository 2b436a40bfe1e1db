// The pictures with four channels that clients edit.
#pragma once

#include "taru/types.h"

namespace TARU {

// Refuses what can't be read as one. The log names the operation and the parameter; the second name is that
// in the text on colour formats, with its preposition.
Status checkPicture(const _Image* image, const char* operation, const char* name, const char* onName);

} // namespace TARU
