// For public functions that put their argument checks together from macros: the log must show the checks with
// these macros expanded.
#pragma once

#include "colour/functions.h"

// Expands the macros in the condition, before NMB_CHECK makes a text of it.
#define CHECK(...) NMB_CHECK(__VA_ARGS__)

// The size of a pixel: a literal, as the logged text has it.
#define BYTES_RGB565 2
#define BYTES_BGR565 2
#define BYTES_RGB888 3
#define BYTES_BGR888 3
#define BYTES_RGBA8888 4
#define BYTES_BGRA8888 4
