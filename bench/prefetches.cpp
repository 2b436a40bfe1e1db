// In builds for the simulated processor loads stand for prefetches (lanes/prefetch.h). Here they fail as
// quietly as prefetches do. The guard page after a buffer becomes readable, so that only the first fault
// costs time.
#include "emulatedProcessor.h"

#include <csignal>
#include <ucontext.h>

namespace {

void allowPrefetch(int, siginfo_t* fault, void* context)
{
    auto& registers = static_cast<ucontext_t*>(context)->uc_mcontext;
    const auto* const code = reinterpret_cast<const uint16_t*>(registers.arm_pc);
    const bool isPrefetch = (code[0] & 0xFFF0) == 0xF890 && code[1] >> 12 == 12; // ldrb r12, [..., #...]
    const uintptr_t page = reinterpret_cast<uintptr_t>(fault->si_addr) & -4096;
    if (!isPrefetch)
        signal(SIGSEGV, SIG_DFL); // the fault happens again, and ends the program
    else if (mprotect(reinterpret_cast<void*>(page), 4096, PROT_READ))
        registers.arm_pc += 4; // nothing is there to read
}

[[maybe_unused]] const bool handles = [] {
    struct sigaction action = {};
    action.sa_sigaction = allowPrefetch;
    action.sa_flags = SA_SIGINFO;
    return !sigaction(SIGSEGV, &action, nullptr);
}();

} // namespace
