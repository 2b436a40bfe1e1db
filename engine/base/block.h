// Arrays from MemAlloc that free themselves.
#pragma once

#include "core/size.h"
#include "taru/memory.h"

#include <memory>
#include <type_traits>

namespace TARU {

struct FreeBlock {
    void operator()(void* block) const { MemFree(block); }
};
template <class T>
using Block = std::unique_ptr<T[], FreeBlock>;

// Null when there is no memory, or for a count of 0. The elements are uninitialised.
template <class T>
Block<T> allocateBlock(nmb::Size count, _MemOption option = TARU_MEM_HEAP, uint32_t alignment = 16)
{
    static_assert(std::is_trivial_v<T>);
    const nmb::Size bytes = count * nmb::Size(sizeof(T));
    return Block<T>(bytes.fits() ? static_cast<T*>(MemAlloc(bytes.value(), alignment, option)) : nullptr);
}

} // namespace TARU
