// Temporary arrays for the work on a frame. They lie in one block, which is allocated once, and are freed in
// reverse order.
#pragma once

#include "engine/base/block.h"

#include <new>

class myrScratch {
public:
    static constexpr uint32_t alignment = 16;

    // Throws when there is no memory.
    explicit myrScratch(nmb::Size capacity) : block_(TARU::allocateBlock<uint8_t>(capacity))
    {
        if (!block_)
            throw std::bad_alloc();
        capacity_ = capacity.value();
    }

    uint32_t remaining() const { return capacity_ - used_; }

    // A temporary array, freed by its destructor. Throws when too little memory is left.
    template <class T>
    class Array {
    public:
        Array(myrScratch& scratch, nmb::Size count) : scratch_(scratch)
        {
            const nmb::Size wanted = count * nmb::Size(sizeof(T)) + (alignment - 1);
            size_ = wanted.fits() ? wanted.value() & ~(alignment - 1) : 0;
            if (!wanted.fits() || size_ > scratch.remaining())
                throw std::bad_alloc();
            data_ = reinterpret_cast<T*>(scratch.block_.get() + scratch.used_);
            scratch.used_ += size_;
        }
        ~Array() { scratch_.used_ -= size_; }
        Array(const Array&) = delete;
        Array& operator=(const Array&) = delete;

        operator T*() const { return data_; }

    private:
        myrScratch& scratch_;
        uint32_t size_;
        T* data_;
    };

private:
    TARU::Block<uint8_t> block_;
    uint32_t capacity_ = 0;
    uint32_t used_ = 0;
};
