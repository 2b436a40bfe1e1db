#define NMB_ROWS "tables/functions.def"
#include "core/declarations.def"

using namespace nmb;

uint64_t probeKXTime(uint32_t first, uint32_t second)
{
    return Choice<probeKXTimeC>().call(first, second);
}

// Returns the time that an accelerator measured; without one there is none.
uint64_t probeKXTimeC(uint32_t, uint32_t)
{
    return 0;
}
