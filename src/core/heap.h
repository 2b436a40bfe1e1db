// Blocks of the C heap, each reported to the heap statistics: after it was asked for, also in vain, and
// before it is freed.
#pragma once

#include "core/size.h"
#include "nimbro/core.h"

#include <algorithm>
#include <cstdlib>

namespace nmb {

enum class Content { undefined, zeros };

// Null when there is no memory, or when the size doesn't fit 32 bits. A size of 0 gives a block too.
inline void* allocateHeap(Size size, Content content = Content::undefined)
{
    if (!size.fits())
        return nullptr;
    const uint32_t bytes = std::max(size.value(), 1u);
    void* const block = content == Content::zeros ? calloc(bytes, 1) : malloc(bytes);
    nmbHeapStatsMalloc(block, size.value());
    return block;
}

inline void freeHeap(void* block)
{
    if (!block)
        return;
    nmbHeapStatsFree(block);
    free(block);
}

// An array for the pointer given. Returns false, with a null pointer, when there is no memory.
template <class T>
bool allocateHeap(T*& array, Size count, Content content = Content::undefined)
{
    array = static_cast<T*>(allocateHeap(count * Size(sizeof(T)), content));
    return array;
}

} // namespace nmb
