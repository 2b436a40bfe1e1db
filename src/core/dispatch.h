// What every public function does before its implementation runs: default strides, the choice of the variant
// (portable, vector, DSP or GPU), the trace, and the argument check.
//
//     void nmbInvertu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* dst,
//                      uint32_t dstStride)
//     {
//         defaultStride(srcStride, width);
//         defaultStride(dstStride, width);
//         Choice<nmbInvertu8C> choice;
//         NMB_CHECK(choice, src && dst && width && height && (srcStride >= width) && (dstStride >= width));
//         choice.call(src, width, height, srcStride, dst, dstStride);
//     }
//
// Functions that return an nmbResult don't log a refused call:
//
//         if (!choice.accepts(height && isImage(src, width, srcStride) && isImage(dst, width, dstStride)))
//             return NIMBRO_RESULT_BAD_ARGUMENT;
//         return choice.callStatus(src, width, height, srcStride, dst, dstStride);
//
// Older functions may also have DSP and GPU variants in a remote library, with rules of their own:
//
//         choice.dspNeeds(width * height > smallImage && multiples(8, src, dst, srcStride));
//         choice.gpuNeeds(multiples(16, src, dst));
#pragma once

#include "core/log.h"
#include "nimbro/core.h"
#include "nimbro/unprefixed.h"

#include <cstddef>

// NMB_CHECK logs its conditions as text, and in some of them float has this name.
using float32_t = float;

namespace nmb {

// The DSP isn't worth its start-up for images of up to 176 x 144 pixels.
constexpr uint32_t smallImage = 25344;

inline void defaultStride(uint32_t& stride, uint32_t packed)
{
    stride = stride ? stride : packed;
}

// Returns true if there is an image, its width isn't 0, and a row fits its stride. A stride of 0 is first set
// to that of packed rows.
template <size_t Channels = 1, class T>
inline bool isImage(const T* image, uint32_t width, uint32_t& stride)
{
    const uint64_t packed = uint64_t(width) * Channels * sizeof(T);
    defaultStride(stride, static_cast<uint32_t>(packed));
    return image && width && stride >= packed;
}

// Whether all values, numbers or addresses, are multiples of "of", a power of two.
template <class... Values>
inline bool multiples(uint32_t of, Values... values)
{
    return (((uintptr_t)values | ...) & (of - 1)) == 0;
}

// Logs that a function refuses its arguments. Only for checks that come before the function has a Choice:
// later ones are logged by NMB_CHECK.
inline void logRefused(const char* function = __builtin_FUNCTION())
{
    logPrint(logError, libraryTag, "Error at %s\n", function);
}

// idOf<nmbInvertu8C> is the id of nmbInvertu8, the function with this portable variant: its index in
// nmbImplTable or, from NIMBRO_TABLE_IDS on, NIMBRO_TABLE_IDS plus its index in nmbInternalImplTable. The
// theme's functions.h defines the id for each row of its functions.def; a Choice of any other function
// doesn't compile.
inline constexpr struct NotInTheManifest {
} notInTheManifest;
template <auto& portable>
inline constexpr NotInTheManifest idOf;

// The addresses of the exported variables that every call reads. Code reads the address of an exported
// variable from the global offset table, which takes some cycles for each. These three are read together,
// from a structure that isn't exported itself.
[[gnu::visibility("hidden")]] extern const struct Exported {
    const uint32_t* choices;
    const nmbFunction* entries;
    const uint8_t* trace;
} exported;

// The variant that a call runs: the one chosen for the function, unless the arguments break its rules.
class Variant {
public:
    // If the GPU is chosen and the rule is false, the vector variant runs instead. Here and below, the tests
    // for accelerators come first, as unlikely branches: so other calls needn't calculate the rule.
    void gpuNeeds(bool rule)
    {
        if (chosen() == NIMBRO_IMPL_GPU) [[unlikely]]
            require(rule);
    }
    // If the DSP is chosen and the rule is false, the vector variant runs instead. Programs can set the
    // exported variable HW_constraint_checks_enable to 0: then the rule is ignored, and the DSP runs.
    void dspNeeds(bool rule)
    {
        if (chosen() == NIMBRO_IMPL_DSP) [[unlikely]]
            require(rule || !__atomic_load_n(&HW_constraint_checks_enable, __ATOMIC_RELAXED));
    }
    // If the DSP is chosen and the rule is false, the vector variant runs instead, even while
    // HW_constraint_checks_enable is 0.
    void dspAlwaysNeeds(bool rule)
    {
        if (chosen() == NIMBRO_IMPL_DSP) [[unlikely]]
            require(rule);
    }
    // If the DSP or the GPU is chosen and the rule is false, the vector variant runs instead, even while
    // HW_constraint_checks_enable is 0.
    void remoteNeeds(bool rule)
    {
        if (chosen() >= NIMBRO_IMPL_DSP) [[unlikely]]
            require(rule);
    }

    // If the vector variant is chosen and the rule is false, the portable one takes its place.
    void vectorNeeds(bool rule)
    {
        if (chosen() == NIMBRO_IMPL_VECTOR && !rule)
            variant_ = NIMBRO_IMPL_C;
    }

    bool is(uint32_t variant) const { return chosen() == variant; }
    // Whether the implementation belongs to the remote library.
    bool isRemote() const
    {
        return variant_ >= NIMBRO_IMPL_DSP &&
               entry() != __atomic_load_n(entries_ + NIMBRO_IMPL_VECTOR, __ATOMIC_RELAXED);
    }

    // Makes accepts() refuse the call if a packed row of this many bytes exceeds 32 bits. The conditions that
    // are logged would miss it, because they calculate in 32 bits.
    void row(uint64_t bytes) { tooWide_ |= bytes > UINT32_MAX; }

    // Logs the call if the trace is on (libLogPrint), also one that is refused. "arguments" says whether they
    // are valid. Returns whether the call may be made.
    bool accepts(bool arguments) const
    {
        // trace() is called after the test, in both branches, so that every condition is a branch of its own.
        // With the call before the test, compilers would calculate the truth value of each condition and
        // combine them, which takes longer.
        if (arguments && !tooWide_) [[likely]] {
            trace();
            return true;
        }
        trace();
        return false;
    }

    void logRejected(const char* condition) const
    {
        logPrint(logError, libraryTag, "Assertion failed @%s: %s\n", function_, condition);
    }

protected:
    Variant(uint32_t id, const char* function)
        : Variant(function,
                  id < NIMBRO_TABLE_IDS ? exported.choices + id
                                        : nmbInternalImplTable + (id - NIMBRO_TABLE_IDS),
                  id < NIMBRO_TABLE_IDS ? exported.entries + NIMBRO_IMPLS * id
                                        : nmbInternalFuncTable + NIMBRO_IMPLS * (id - NIMBRO_TABLE_IDS))
    {
    }

    // The implementation to run. Another thread may be setting a mode: it enters the implementation in the
    // table first and then chooses it. The entry's address depends on the choice, so no processor reads the
    // entry first, even without a barrier.
    nmbFunction entry() const { return __atomic_load_n(&entries_[variant_], __ATOMIC_RELAXED); }

    nmbFunction vectorEntry()
    {
        replaceByVector();
        return entry();
    }

private:
    void trace() const
    {
        if (__atomic_load_n(exported.trace, __ATOMIC_RELAXED)) [[unlikely]]
            logPrint(logDebug, libraryTag, "%s_%c", function_, nmbImplChar[variant_]);
    }

    Variant(const char* function, const uint32_t* choice, const nmbFunction* entries)
        : function_(function), entries_(entries), variant_(__atomic_load_n(choice, __ATOMIC_RELAXED))
    {
    }

    // Returns variant_, but hides from the compiler that it does. After a comparison of variant_ with a
    // constant, the compiler could otherwise read the implementation at a constant address. A processor may
    // do that before it reads the variant, and so miss an implementation that another thread has just
    // entered.
    uint32_t chosen() const
    {
        uint32_t variant = variant_;
        asm("" : "+r"(variant));
        return variant;
    }

    void require(bool rule)
    {
        asm volatile(""); // keeps compilers from testing the rule before the variant, in every call
        if (!rule)
            replaceByVector();
    }

    // Makes the call run the vector variant. Its entry in the table has a constant address: without the
    // barrier, a processor could read the entry before it reads the variant, and miss an implementation that
    // another thread has just entered.
    void replaceByVector()
    {
        variant_ = NIMBRO_IMPL_VECTOR;
        __atomic_thread_fence(__ATOMIC_ACQUIRE);
    }

    const char* function_;
    const nmbFunction* entries_;
    uint32_t variant_;
    bool tooWide_ = false;
};

// A call of the function that has this portable variant, such as Choice<nmbInvertu8C>. The log names the
// function in which the Choice is declared.
template <auto& portable>
class Choice : public Variant {
public:
    explicit Choice(const char* function = __builtin_FUNCTION()) : Variant(idOf<portable>, function) {}

    template <class... Arguments>
    auto call(Arguments... arguments) const
    {
        return as(entry())(arguments...);
    }

    // If a DSP or GPU implementation returns NIMBRO_RESULT_DECLINED, the vector variant runs instead.
    template <class... Arguments>
    nmbResult callStatus(Arguments... arguments)
    {
        nmbResult result = call(arguments...);
        if (result == NIMBRO_RESULT_DECLINED) [[unlikely]]
            if (const nmbFunction vector = vectorEntry()) // null until a mode is set
                result = as(vector)(arguments...);
        // Keeps the compiler from making the second call a jump. It would then overwrite the stack arguments
        // in place, and therefore copy them all before the first call.
        asm("" : "+r"(result));
        return result;
    }

private:
    static auto as(nmbFunction function) { return reinterpret_cast<decltype(&portable)>(function); }
};

// True while calls to the function with this portable variant can be observed, because they are traced or go
// to the remote library.
template <auto& portable>
bool isObserved()
{
    return __atomic_load_n(exported.trace, __ATOMIC_RELAXED) || Choice<portable>().isRemote();
}

// Returns the kernel to which its pointer, the cell, points now. The cell may change during a call, when
// another thread sets a mode: a function that needs the same kernel throughout reads it once.
template <class Kernel>
inline Kernel* current(Kernel* const& cell)
{
    return __atomic_load_n(&cell, __ATOMIC_RELAXED);
}

} // namespace nmb

// Returns from the function if the condition is false, and logs the condition's text. Readers of the log know
// this text, so its blanks must stay as they are; a line break counts as one blank.
#define NMB_CHECK(choice, ...)                                                                               \
    if (!(choice).accepts(__VA_ARGS__))                                                                      \
    return (choice).logRejected(#__VA_ARGS__)
