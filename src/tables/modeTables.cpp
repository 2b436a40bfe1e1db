// Fixed lists of functions to run on the DSP or GPU in three operation modes, by id, for callers that fill an
// NMB_FUNC_MANAGER themselves. nmbSetOperationMode uses the remote library's lists instead.
#include "nimbro/unprefixed.h"
#include "tables/tables.h"

namespace {

struct IdRange {
    uint16_t first, last;
    constexpr IdRange(int id) : IdRange(id, id) {}
    constexpr IdRange(int first, int last) : first(uint16_t(first)), last(uint16_t(last)) {}
};

constexpr IdRange lowPowerDsp[] = {
    1,          {3, 4},     10,         {12, 13}, {15, 21},   {29, 31},   {43, 45},   {137, 138},
    141,        {148, 160}, 162,        192,      200,        {202, 206}, 208,        {211, 214},
    {216, 217}, 230,        235,        247,      257,        260,        265,        270,
    272,        274,        277,        282,      {285, 287}, {293, 294}, {307, 308}, 337,
    341,        346,        {348, 349}, 351,      368,        383,        394};
constexpr IdRange performanceDsp[] = {
    18,         {29, 31}, 43,         45,         144, {148, 152}, {154, 155}, {159, 160}, 192,
    {200, 202}, 213,      260,        {282, 283}, 337, {345, 346}, 351,        368,        376,
    395,        402,      {404, 405}, 411,        415, 428,        {435, 437}, 457,        460};
constexpr IdRange performanceGpu[] = {{1, 2}, 29, 136, {329, 330}, 338, 349, {394, 395}};
constexpr IdRange cpuOffloadDsp[] = {
    {0, 2},     4,          {6, 8},     {10, 11},   13,         {15, 21},   {24, 25},   {29, 31},
    {42, 46},   {48, 50},   66,         75,         79,         92,         107,        {136, 144},
    {148, 160}, 162,        190,        192,        195,        197,        {200, 214}, {216, 218},
    {223, 224}, {227, 228}, 230,        235,        247,        {257, 258}, 260,        262,
    {264, 267}, {270, 287}, 289,        293,        {296, 297}, {304, 305}, {307, 308}, {329, 330},
    {337, 346}, {348, 349}, 351,        {355, 361}, 368,        {374, 376}, 379,        381,
    {383, 386}, {394, 395}, 398,        {400, 411}, {414, 415}, {417, 422}, {426, 428}, {430, 432},
    {434, 441}, {448, 449}, {451, 461}, {466, 469}};

template <unsigned Count>
void choose(NMB_FUNC_MANAGER& manager, const IdRange (&ids)[Count], uint32_t variant)
{
    for (const IdRange range : ids)
        for (uint32_t id = range.first; id <= range.last && id < manager.ids; ++id)
            manager.implTable[id] = variant;
}

bool isComplete(const NMB_FUNC_MANAGER* manager)
{
    return manager && manager->implTable && manager->internalImplTable;
}

template <unsigned Count>
bool chooseDsp(NMB_FUNC_MANAGER& manager, unsigned hardware, const IdRange (&ids)[Count])
{
    if (!(hardware & NIMBRO_HW_DSP) || manager.impls <= NIMBRO_IMPL_DSP)
        return false;
    constexpr uint32_t probeTime = 10; // the internal id of probeKXTime
    if (manager.internalIds > probeTime)
        manager.internalImplTable[probeTime] = NIMBRO_IMPL_DSP;
    choose(manager, ids, NIMBRO_IMPL_DSP);
    return true;
}

template <unsigned Count>
unsigned dspTable(NMB_FUNC_MANAGER* manager, const IdRange (&ids)[Count])
{
    return isComplete(manager) && chooseDsp(*manager, nmbAvailableHardware(nmbModeLowPower), ids) ? 0 : 1;
}

} // namespace

unsigned uHWLowPowerModeTable(NMB_FUNC_MANAGER* manager)
{
    return dspTable(manager, lowPowerDsp);
}

unsigned uKCpuOffloadModeTable(NMB_FUNC_MANAGER* manager)
{
    return dspTable(manager, cpuOffloadDsp);
}

unsigned uHWPerformanceModeTable(NMB_FUNC_MANAGER* manager)
{
    if (!isComplete(manager))
        return 1;
    const unsigned hardware = nmbAvailableHardware(nmbModeLowPower);
    chooseDsp(*manager, hardware, performanceDsp);
    if ((hardware & NIMBRO_HW_GPU) && manager->impls > NIMBRO_IMPL_GPU && manager->ids >= 2)
        choose(*manager, performanceGpu, NIMBRO_IMPL_GPU);
    return 0;
}

unsigned uHWLowPowerMode()
{
    return nmbAvailableHardware(nmbModeLowPower);
}

unsigned uHWPerformanceMode()
{
    return nmbAvailableHardware(nmbModePerformance);
}

unsigned uKCpuOffloadMode()
{
    return nmbAvailableHardware(nmbModeCpuOffload);
}
