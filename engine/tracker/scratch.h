// Temporary arrays for the work on a frame. They lie in one block, which is allocated once, and are freed in
// reverse order.
#pragma once

#include "engine/base/block.h"

#include <new>

class myrScratch {
public:
    static constexpr uint32_t alignment = 16;

    // Throws when there is no memory.
    explicit myrScratch(nmb::Size capacity)
        : block(TARU::allocateBlock<uint8_t>(capacity)), capacity(block ? capacity.value() : 0)
    {
        if (!block)
            throw std::bad_alloc();
    }

    uint32_t remaining() const { return capacity - used; }

    // A temporary array, freed by its destructor. Throws when too little memory is left.
    template <class T>
    class Array {
    public:
        Array(myrScratch& scratch, nmb::Size count) : scratch(scratch)
        {
            const nmb::Size wanted = count * nmb::Size(sizeof(T)) + (alignment - 1);
            size = wanted.fits() ? wanted.value() & ~(alignment - 1) : 0;
            if (!wanted.fits() || size > scratch.remaining())
                throw std::bad_alloc();
            data = reinterpret_cast<T*>(scratch.block.get() + scratch.used);
            scratch.used += size;
        }
        ~Array() { scratch.used -= size; }
        Array(const Array&) = delete;
        Array& operator=(const Array&) = delete;

        operator T*() const { return data; }

    private:
        myrScratch& scratch;
        uint32_t size;
        T* data;
    };

private:
    TARU::Block<uint8_t> block;
    uint32_t capacity;
    uint32_t used = 0;
};
