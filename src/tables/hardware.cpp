// Detects the processor's features, the device's maker and its accelerators. The ordinary operation modes use
// vector code and accelerators only on devices of one maker, whom the build settings NIMBRO_MAKER_IMPLEMENTER
// and NIMBRO_BOARD_PREFIXES describe. An empty prefix fits every device.
#include "tables/hardware.h"

#include "core/log.h"
#include "core/platform.h"
#include "tables/tables.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <string_view>
#include <unistd.h>

using std::string_view;

nmbCpuInfo cpuInfo = {false, PTHREAD_ONCE_INIT, 0, 0};

namespace {

constexpr const char* boardPrefixes[] = {NIMBRO_BOARD_PREFIXES};

// Returns what follows the colon and a blank in the first line that begins with the key; empty without such a
// line.
string_view valueOf(string_view text, string_view key)
{
    for (size_t at = text.find(key); at != text.npos; at = text.find(key, at + key.size())) {
        if (at && text[at - 1] != '\n')
            continue;
        const size_t colon = text.find(':', at + key.size());
        if (colon == text.npos || colon + 1 >= text.size() || text[colon + 1] != ' ')
            return {};
        const string_view value = text.substr(colon + 2);
        return value.substr(0, value.find('\n'));
    }
    return {};
}

bool hasWord(string_view value, string_view word)
{
    constexpr string_view blanks = " \t";
    while (!value.empty()) {
        const size_t end = value.find_first_of(blanks);
        if (value.substr(0, end) == word)
            return true;
        if (end == value.npos)
            return false;
        value.remove_prefix(end + 1);
    }
    return false;
}

// A copy of a value with a terminating zero, which strtol needs. Values of more than 31 characters are cut
// off: no number is that long.
struct NumberText {
    explicit NumberText(string_view value) { value.copy(text, sizeof text - 1); }
    char text[32] = "";
};

string_view readProcessorText(char (&buffer)[4096])
{
    const int file = nmb::platform.open("/proc/cpuinfo", O_RDONLY);
    if (file < 0)
        return {};
    ssize_t size;
    do
        size = nmb::platform.read(file, buffer, sizeof buffer);
    while (size < 0 && errno == EINTR);
    nmb::platform.close(file);
    return size > 0 ? string_view(buffer, size) : string_view();
}

bool isSupportedPlatform()
{
    if (cpuInfo.implementer == NIMBRO_MAKER_IMPLEMENTER)
        return true;
    char board[nmb::propertySize] = "";
    nmb::platform.propertyGet("ro.board.platform", board);
    for (const char* prefix : boardPrefixes)
        if (!strncmp(board, prefix, strlen(prefix)))
            return true;
    return false;
}

bool usesOnlyTheCpu(nmbOperationMode mode)
{
    return mode == nmbModeCpuOnly || mode == nmbModePortable || mode == nmbModeVector ||
           mode == nmbModeVectorToo;
}

} // namespace

void nmbReadCpuInfo()
{
    char buffer[4096];
    const string_view text = readProcessorText(buffer);

    const NumberText architecture(valueOf(text, "CPU architecture"));
    const NumberText implementer(valueOf(text, "CPU implementer"));
    const string_view features = valueOf(text, "Features");
    cpuInfo.features = (strtol(architecture.text, nullptr, 10) >= 7 ? cpuArmv7 : 0) |
                       // The kernels of 64-bit processors call the same units "fp" and "asimd".
                       (hasWord(features, "vfp") || hasWord(features, "fp") ? cpuVfp : 0) |
                       (hasWord(features, "neon") || hasWord(features, "asimd") ? cpuNeon : 0);
    cpuInfo.implementer = static_cast<uint32_t>(strtoul(implementer.text, nullptr, 0));
    cpuInfo.probed = true;
}

unsigned nmbAvailableHardware(nmbOperationMode mode)
{
    pthread_once(&cpuInfo.once, nmbReadCpuInfo);

    const bool supported = isSupportedPlatform();
    unsigned hardware =
        (cpuInfo.probed ? NIMBRO_HW_CPU : 0) | (supported ? NIMBRO_HW_SUPPORTED_PLATFORM : 0) |
        (cpuInfo.features & cpuNeon ? NIMBRO_HW_NEON : 0) | (cpuInfo.features & cpuVfp ? NIMBRO_HW_VFP : 0) |
        (cpuInfo.features & cpuArmv7 ? NIMBRO_HW_ARMV7 : 0);
    if (!supported || usesOnlyTheCpu(mode))
        return hardware;

    if (nmbCheckRemoteLibSupport())
        hardware |= NIMBRO_HW_REMOTE_LIB;
    return (hardware | nmbRemoteLibAvailableHWComponent(mode)) & 0xFFFF;
}

unsigned nmbAvailableHWComponent()
{
    nmbInitSharedMem();
    return 0;
}

int nmbAvailableProcessors()
{
    const long processors = nmb::platform.sysconf(_SC_NPROCESSORS_ONLN);
    if (processors == -1) {
        nmb::logPrint(nmb::logError, nmb::libraryTag, "%s",
                      "Error in getting the number of available processor");
        return 1;
    }
    return static_cast<int>(processors);
}
