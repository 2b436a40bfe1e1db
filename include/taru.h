// The engine: its classes, records and status values.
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
