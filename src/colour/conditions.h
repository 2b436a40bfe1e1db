// For functions whose logged condition is put together from macros.
#pragma once

#include "colour/functions.h"

// Expands the macros in the condition, before NMB_CHECK makes a text of it.
#define CHECK(...) NMB_CHECK(__VA_ARGS__)

// The bytes of a pixel, as the text has them.
#define BYTES_RGB565 2
#define BYTES_BGR565 2
#define BYTES_RGB888 3
#define BYTES_BGR888 3
#define BYTES_RGBA8888 4
#define BYTES_BGRA8888 4
