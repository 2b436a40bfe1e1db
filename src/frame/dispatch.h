// What every entry point does before its implementation runs: default strides, the choice of the variant, the
// trace, and the argument check.
//
//     void nmbThing(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint8_t* dst)
//     {
//         defaultStride(stride, width);
//         Choice choice(5);
//         choice.dspNeeds(width * height > smallImage && multiples(8, src, dst, stride));
//         choice.gpuNeeds(multiples(16, src, dst));
//         NMB_CHECK(choice, src && dst && width && height && (stride >= width));
//         choice.call(nmbThingC, src, width, height, stride, dst);
//     }
//
// Functions that return a status end with NMB_STATUS instead of the last two lines.
#pragma once

#include "frame/implementations.h"
#include "frame/log.h"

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

// Whether there is an image whose rows hold so many pixels. A stride of 0 becomes that of packed rows.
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

struct InternalId {
    uint32_t id;
};

class Choice {
public:
    explicit Choice(uint32_t id) : Choice(nmbImplTable[id], nmbFuncTable + NIMBRO_IMPLS * id) {}
    explicit Choice(InternalId internal)
        : Choice(nmbInternalImplTable[internal.id], nmbInternalFuncTable + NIMBRO_IMPLS * internal.id)
    {
    }

    // A call that an accelerator's rule doesn't admit runs on the vector column.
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

    void trace(const char* function) const
    {
        if (__atomic_load_n(&libLogPrint, __ATOMIC_RELAXED)) [[unlikely]]
            logPrint(logDebug, libraryTag, "%s_%c", function, nmbImplChar[variant_]);
    }

    template <class Result, class... Parameters, class... Arguments>
    Result call(Result (&portable)(Parameters...), Arguments... arguments) const
    {
        return entry(portable, variant_)(arguments...);
    }

    // An implementation may decline a call, which the vector column then takes.
    template <class... Parameters, class... Arguments>
    nmbResult callStatus(nmbResult (&portable)(Parameters...), Arguments... arguments) const
    {
        const nmbResult result = call(portable, arguments...);
        return result == NIMBRO_RESULT_DECLINED ? entry(portable, NIMBRO_IMPL_VECTOR)(arguments...) : result;
    }

private:
    // The entry is read at an address that depends on the choice. Processors keep that order, so a choice
    // that a mode is just setting finds the entry that was filled before it, without a barrier in every call.
    Choice(const uint32_t& variant, const nmbFunction* entries)
        : entries_(entries), variant_(__atomic_load_n(&variant, __ATOMIC_RELAXED))
    {
    }

    void keep(uint32_t accelerator, bool rule)
    {
        if (variant_ == accelerator && !rule)
            variant_ = NIMBRO_IMPL_VECTOR;
    }

    template <class Function>
    Function* entry(Function&, uint32_t variant) const
    {
        return reinterpret_cast<Function*>(__atomic_load_n(&entries_[variant], __ATOMIC_RELAXED));
    }

    const nmbFunction* entries_;
    uint32_t variant_;
};

inline void logRejected(const char* function, const char* condition)
{
    logPrint(logError, libraryTag, "Assertion failed @%s: %s\n", function, condition);
}

} // namespace nmb

// Traces the call and returns, with the condition in the log, when its arguments don't meet it. The text is
// that of the source, blank by blank.
#define NMB_CHECK(choice, ...)                                                                               \
    (choice).trace(__func__);                                                                                \
    if (!(__VA_ARGS__))                                                                                      \
    return nmb::logRejected(__func__, #__VA_ARGS__)

// For functions with a result: returns the failure value, without a log line.
#define NMB_CHECK_VALUE(choice, failure, ...)                                                                \
    (choice).trace(__func__);                                                                                \
    if (!(__VA_ARGS__))                                                                                      \
    return failure

// The whole of a function that returns a status: trace, check, call. Arguments: table id, (condition),
// portable implementation, its arguments.
#define NMB_STATUS(id, condition, ...)                                                                       \
    const nmb::Choice choice(id);                                                                            \
    NMB_CHECK_VALUE(choice, NIMBRO_RESULT_BAD_ARGUMENT, condition);                                          \
    return choice.callStatus(__VA_ARGS__)
