// The engine: its classes, records and status values.
//
// Deleting an instance finishes the work at hand, which can take a second: an application with a screen to
// draw does it on another thread. A library that has instances deletes them before it is closed: dlclose
// would wait for them, and their threads for dlclose.
#ifndef TARU_H
#define TARU_H

#include "taru/context.h"
#include "taru/imageCloning.h"
#include "taru/imageRemoval.h"
#include "taru/memory.h"
#include "taru/objectSegmentation.h"
#include "taru/objectTracker.h"
#include "taru/types.h"
#include "taru/utils.h"

#endif
