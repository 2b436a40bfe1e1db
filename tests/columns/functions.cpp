#include "arguments.h"

#include "frame/tables.h"

namespace columns {
namespace {

template <class T>
T valueAs(const Value& value)
{
    T result;
    memcpy(&result, &value, sizeof result);
    return result;
}

template <class Result, class... Arguments, size_t... Index>
Value invokeWith(Result (*function)(Arguments...), const Value* values, std::index_sequence<Index...>)
{
    Value result = 0;
    if constexpr (std::is_void_v<Result>) {
        function(valueAs<Arguments>(values[Index])...);
    } else {
        const Result returned = function(valueAs<Arguments>(values[Index])...);
        memcpy(&result, &returned, sizeof returned);
    }
    return result;
}

template <class Result, class... Arguments>
Function describe(int id, const char* name, const char* arguments, nmbFunction portable, nmbFunction vector,
                  Result (*)(Arguments...))
{
    return {id,
            name,
            arguments,
            portable,
            vector,
            typeOf<Result>(),
            {typeOf<Arguments>()...},
            [](nmbFunction implementation, const Value* values) {
                return invokeWith(reinterpret_cast<Result (*)(Arguments...)>(implementation), values,
                                  std::index_sequence_for<Arguments...>());
            }};
}

} // namespace

const std::vector<Function>& functions()
{
    // A function without a vector implementation may still call kernels that have one.
    static const std::vector<Function> all = {
#define NMB_FUNCTION(id, function, portable, vector, arguments)                                              \
    describe(id, #function, arguments, nmbPortable[id], nmbVector[id], &portable),
#define NMB_PORTABLE(id, function, portable, arguments)                                                      \
    describe(id, #function, arguments, nmbPortable[id], nmbPortable[id], &portable),
#include "frame/functions.def"
#define NMB_KERNEL(kernel, portable, vector, arguments)                                                      \
    describe(-1, #kernel, arguments, nmbFunction(portable), nmbFunction(vector), &portable),
#include "frame/kernels.def"
    };
    return all;
}

} // namespace columns
