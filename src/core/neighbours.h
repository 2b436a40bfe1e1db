// What one theme defines for others beside its public functions.
#pragma once

#include "nimbro/core.h"
