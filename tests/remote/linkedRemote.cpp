// A remote library that links to ours and has no entry itself: a look-up in it finds our own exports.
#include "nimbro.h"

extern "C" NIMBRO_API int64_t linkedRemoteTime()
{
    return nmbGetTime();
}
