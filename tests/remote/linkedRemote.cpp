// A remote library without any function of its own. It links to ours, so dlsym finds our exports in it.
#include "nimbro.h"

extern "C" NIMBRO_API int64_t linkedRemoteTime()
{
    return nmbGetTime();
}
