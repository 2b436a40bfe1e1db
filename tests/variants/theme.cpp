// Describes the functions of one theme, a folder of src/. It's compiled for each theme, with the theme's
// name, functions.h and functions.def as the macros NMB_THEME, NMB_THEME_HEADER and NMB_THEME_ROWS.
#include "arguments.h"

#include NMB_THEME_HEADER

namespace variants {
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
Function describe(const char* name, const char* arguments, Result (*entry)(Arguments...),
                  std::type_identity_t<Result (*)(Arguments...)> portable,
                  std::type_identity_t<Result (*)(Arguments...)> vector)
{
    const auto any = [](auto function) { return reinterpret_cast<nmbFunction>(function); };
    return {name,
            arguments,
            any(entry),
            any(portable),
            any(vector),
            typeOf<Result>(),
            {typeOf<Arguments>()...},
            [](nmbFunction implementation, const Value* values) {
                return invokeWith(reinterpret_cast<Result (*)(Arguments...)>(implementation), values,
                                  std::index_sequence_for<Arguments...>());
            }};
}

[[maybe_unused]] Function kernel(Function function)
{
    function.entry = nullptr;
    return function;
}

} // namespace

// Functions without a vector variant are tested in both modes too, with their portable one: it may call
// kernels that have a vector variant.
std::vector<Function> NMB_THEME()
{
    return {
#define NMB_ROWS NMB_THEME_ROWS
#define NMB_BOTH(id, cell, function, name, symbol, arguments)                                                \
    describe(#function, arguments, function, name##C, name##V),
#define NMB_ONE(id, cell, function, name, arguments)                                                         \
    describe(#function, arguments, function, name##C, name##C),
#define NMB_FURTHER(function, arguments) describe(#function, arguments, function, function, function),
#define NMB_CELL(name, type, portable, symbol, arguments)                                                    \
    kernel(describe(#name, arguments, portable, portable, name##V)),
#include "core/rows.def"
    };
}

} // namespace variants
