// Lets loads that stand for prefetches (lanes/fetch.h) fail as quietly as a prefetch does. Only in builds for
// the simulated processor.
#include "emulatedProcessor.h"

#include <csignal>
#include <ucontext.h>

namespace {

void skipLoad(int, siginfo_t*, void* context)
{
    auto& registers = static_cast<ucontext_t*>(context)->uc_mcontext;
    const auto* const code = reinterpret_cast<const uint16_t*>(registers.arm_pc);
    if ((code[0] & 0xFFF0) == 0xF890 && code[1] >> 12 == 12) // ldrb r12, [..., #...]
        registers.arm_pc += 4;
    else
        signal(SIGSEGV, SIG_DFL); // any other fault happens again, and ends the program
}

[[maybe_unused]] const bool handles = [] {
    struct sigaction action = {};
    action.sa_sigaction = skipLoad;
    action.sa_flags = SA_SIGINFO;
    return !sigaction(SIGSEGV, &action, nullptr);
}();

} // namespace
