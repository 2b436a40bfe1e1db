// The engine: its classes, records and status values.
//
// Deleting an instance waits for the work that it has accepted, which can take a second: an application with
// a user interface does it on another thread. A shared library that has instances must delete them before it
// is closed. Its static destructors are too late: dlclose would wait there for the instances' threads, and
// these for dlclose.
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
