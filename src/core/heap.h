// Heap memory, reported to nmbHeapStatsMalloc and nmbHeapStatsFree.
#pragma once

#include "core/size.h"
#include "nimbro/core.h"

#include <algorithm>
#include <cstdlib>

namespace nmb {

enum class Content { undefined, zeros };

// Returns null if there is no memory, or if the size exceeds 32 bits. A size of 0 gives a block too.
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

// Allocates an array of "count" elements. Returns false, and sets the pointer to null, if there is no memory.
template <class T>
bool allocateHeap(T*& array, Size count, Content content = Content::undefined)
{
    array = static_cast<T*>(allocateHeap(count * Size(sizeof(T)), content));
    return array;
}

} // namespace nmb
