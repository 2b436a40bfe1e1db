#define NMB_ROWS "tables/functions.def"
#include "core/declarations.def"

using namespace nmb;

uint64_t probeKXTime(uint32_t first, uint32_t second)
{
    return Choice<probeKXTimeC>().call(first, second);
}

// Stands in for the remote library's implementation, which returns the time that an accelerator measured.
uint64_t probeKXTimeC(uint32_t, uint32_t)
{
    return 0;
}
