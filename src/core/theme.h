/* Declares what a manifest names: the implementations with the types of their functions, so that a definition
 * with another signature doesn't compile, and the kernels with their cells; for C++ also the implementations'
 * ids. A theme's functions.h includes this file with NMB_ROWS as the theme's manifest. */
#include "nimbro/unprefixed.h"

#ifdef __cplusplus
#    include "core/dispatch.h"
#    define NMB_DECLARE extern "C"
#    define NMB_ID(portable, id)                                                                             \
        template <>                                                                                          \
        inline constexpr uint32_t nmb::idOf<portable> = id;
/* Counted over all themes, so that this one only knows where it stands. */
#    define NMB_NEW_ID(function)                                                                             \
        extern "C" const uint32_t function##Id;                                                              \
        template <>                                                                                          \
        inline const uint32_t& nmb::idOf<function##C> = function##Id;
#else
#    define NMB_DECLARE extern
#    define NMB_ID(portable, id)
#    define NMB_NEW_ID(function)
#endif

#pragma GCC visibility push(hidden)

#define NMB_EXPORTED_FROM_HERE _Pragma("GCC visibility push(default)")
#define NMB_HIDDEN_FROM_HERE _Pragma("GCC visibility pop")
#define NMB_BOTH(id, cell, function, name, symbol, arguments)                                                \
    NMB_DECLARE __typeof__(function) name##C;                                                                \
    NMB_DECLARE __typeof__(function) name##V __asm__(#symbol);                                               \
    NMB_ID(name##C, id)
#define NMB_ONE(id, cell, function, name, arguments)                                                         \
    NMB_DECLARE __typeof__(function) name##C;                                                                \
    NMB_ID(name##C, id)
#define NMB_NEW_BOTH(function, arguments)                                                                    \
    NMB_DECLARE __typeof__(function) function##C, function##V;                                               \
    NMB_NEW_ID(function)
#define NMB_NEW_ONE(function, arguments)                                                                     \
    NMB_DECLARE __typeof__(function) function##C;                                                            \
    NMB_NEW_ID(function)
#define NMB_CELL(kernel, type, portable, symbol, arguments)                                                  \
    NMB_DECLARE type portable;                                                                               \
    NMB_DECLARE NIMBRO_API type kernel##V __asm__(#symbol);                                                  \
    NMB_DECLARE NIMBRO_API type* kernel##_;
#include "core/rows.def"

#pragma GCC visibility pop

#undef NMB_DECLARE
#undef NMB_ID
#undef NMB_NEW_ID
