// What every entry point does before its implementation runs: default strides, the choice of the variant, the
// trace, and the argument check.
//
//     void nmbThing(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint8_t* dst)
//     {
//         defaultStride(stride, width);
//         Choice<nmbThingC> choice;
//         choice.dspNeeds(width * height > smallImage && multiples(8, src, dst, stride));
//         choice.gpuNeeds(multiples(16, src, dst));
//         NMB_CHECK(choice, src && dst && width && height && (stride >= width));
//         choice.call(src, width, height, stride, dst);
//     }
//
// Functions with a result log nothing:
//
//         if (!choice.accepts(height && isImage(src, width, stride)))
//             return NIMBRO_RESULT_BAD_ARGUMENT;
//         return choice.callStatus(src, width, height, stride);
#pragma once

#include "core/log.h"
#include "nimbro/core.h"
#include "nimbro/unprefixed.h"

#include <cstddef>

// The element type's name in the conditions that are logged.
using float32_t = float;

namespace nmb {

// The DSP isn't worth its start-up for images of up to 176 x 144 pixels.
constexpr uint32_t smallImage = 25344;

inline void defaultStride(uint32_t& stride, uint32_t packed)
{
    stride = stride ? stride : packed;
}

// Whether there is an image whose rows hold "width" pixels. A stride of 0 becomes that of packed rows.
template <size_t Channels = 1, class T>
inline bool isImage(const T* image, uint32_t width, uint32_t& stride)
{
    const uint64_t packed = uint64_t(width) * Channels * sizeof(T);
    defaultStride(stride, static_cast<uint32_t>(packed));
    return image && width && stride >= packed;
}

// Whether all pointers and numbers are multiples of a power of two.
template <class... Values>
inline bool multiples(uint32_t of, Values... values)
{
    return (((uintptr_t)values | ...) & (of - 1)) == 0;
}

// For an argument that a function refuses before it chooses its variant.
inline void logRefused(const char* function = __builtin_FUNCTION())
{
    logPrint(logError, libraryTag, "Error at %s\n", function);
}

// The id under which the tables hold a function, from the row of its portable variant. Internal ids follow
// the others.
inline constexpr struct NotInTheManifest {
} notInTheManifest;
template <auto& portable>
inline constexpr NotInTheManifest idOf;

// The variant that a call gets, and the rules by which it may become another one.
class Variant {
public:
    // A call that an accelerator's rule doesn't admit runs on the vector variant.
    void gpuNeeds(bool rule) { keep(NIMBRO_IMPL_GPU, rule); }
    void dspNeeds(bool rule)
    {
        keep(NIMBRO_IMPL_DSP, rule || !__atomic_load_n(&HW_constraint_checks_enable, __ATOMIC_RELAXED));
    }
    // Whatever the switch of the DSP's rules says.
    void dspAlwaysNeeds(bool rule) { keep(NIMBRO_IMPL_DSP, rule); }
    void remoteNeeds(bool rule)
    {
        gpuNeeds(rule);
        dspAlwaysNeeds(rule);
    }

    // Calls too small for the vector variant run on the portable one.
    void vectorNeeds(bool rule)
    {
        if (variant_ == NIMBRO_IMPL_VECTOR && !rule)
            variant_ = NIMBRO_IMPL_C;
    }

    bool is(uint32_t variant) const { return variant_ == variant; }
    // Whether the implementation is another library's.
    bool isRemote() const
    {
        return variant_ >= NIMBRO_IMPL_DSP &&
               entry() != __atomic_load_n(entries_ + NIMBRO_IMPL_VECTOR, __ATOMIC_RELAXED);
    }

    // The bytes of a packed row. A call isn't accepted when no stride can tell them: conditions count in 32
    // bits.
    void row(uint64_t bytes) { tooWide_ |= bytes > UINT32_MAX; }

    // Passes on whether the arguments are fit for a call. Even one that isn't made is traced.
    bool accepts(bool arguments) const
    {
        if (__atomic_load_n(&libLogPrint, __ATOMIC_RELAXED)) [[unlikely]]
            logPrint(logDebug, libraryTag, "%s_%c", function_, nmbImplChar[variant_]);
        return arguments && !tooWide_;
    }

    void logRejected(const char* condition) const
    {
        logPrint(logError, libraryTag, "Assertion failed @%s: %s\n", function_, condition);
    }

protected:
    Variant(uint32_t id, const char* function)
        : Variant(function,
                  id < NIMBRO_TABLE_IDS ? nmbImplTable + id : nmbInternalImplTable + (id - NIMBRO_TABLE_IDS),
                  id < NIMBRO_TABLE_IDS ? nmbFuncTable + NIMBRO_IMPLS * id
                                        : nmbInternalFuncTable + NIMBRO_IMPLS * (id - NIMBRO_TABLE_IDS))
    {
    }

    // The entry is read at an address that depends on the choice. Processors keep that order, so a choice
    // that a mode is just setting finds the entry that was filled before it, without a barrier in every call.
    nmbFunction entry() const { return __atomic_load_n(&entries_[variant_], __ATOMIC_RELAXED); }

    nmbFunction vectorEntry()
    {
        replaceByVector();
        return entry();
    }

private:
    Variant(const char* function, const uint32_t* choice, const nmbFunction* entries)
        : function_(function), entries_(entries), variant_(__atomic_load_n(choice, __ATOMIC_RELAXED))
    {
    }

    void keep(uint32_t accelerator, bool rule)
    {
        uint32_t chosen = variant_;
        // The compiler would use the accelerator's number for the variant that equals it.
        asm("" : "+r"(chosen));
        if (chosen == accelerator && !rule)
            replaceByVector();
    }

    // A constant depends on nothing: only the barrier keeps the entry from being read before the choice.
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

// A call of the function with this portable variant, made from the public function that declares it.
template <auto& portable>
class Choice : public Variant {
public:
    explicit Choice(const char* function = __builtin_FUNCTION()) : Variant(idOf<portable>, function) {}

    template <class... Arguments>
    auto call(Arguments... arguments) const
    {
        return as(entry())(arguments...);
    }

    // An implementation may decline a call, which the vector variant then takes.
    template <class... Arguments>
    nmbResult callStatus(Arguments... arguments)
    {
        const nmbResult result = call(arguments...);
        if (result != NIMBRO_RESULT_DECLINED)
            return result;
        const nmbFunction vector = vectorEntry(); // null until a mode is set
        return vector ? as(vector)(arguments...) : result;
    }

private:
    static auto as(nmbFunction function) { return reinterpret_cast<decltype(&portable)>(function); }
};

// The kernel that a cell holds now. The operation mode may change while calls run: read it once for each row.
template <class Kernel>
inline Kernel* current(Kernel* const& cell)
{
    return __atomic_load_n(&cell, __ATOMIC_RELAXED);
}

} // namespace nmb

// Returns, with the condition in the log, when the arguments don't meet it. The text is that of the source,
// blank by blank: the formatter leaves it alone.
#define NMB_CHECK(choice, ...)                                                                               \
    if (!(choice).accepts(__VA_ARGS__))                                                                      \
    return (choice).logRejected(#__VA_ARGS__)
