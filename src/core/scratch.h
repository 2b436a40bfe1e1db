// Temporary memory for a function while it runs.
#pragma once

#include "core/size.h"
#include "nimbro/core.h"

#include <cstddef>
#include <tuple>
#include <utility>

namespace nmb {

// Pass this as "alignment" to take the buffer from nmbGetScratchBufferUnaligned_.
constexpr unsigned unalignedScratch = 0;

// A scratch buffer of "count" elements, released by the destructor. It is null if there is no memory, if the
// size exceeds 32 bits, or if all buffers are taken: there may be only 32 for all threads. A function that
// needs several arrays therefore takes one buffer for them, by ScratchParts.
template <class T>
class Scratch {
public:
    explicit Scratch(Size count, unsigned alignment = 16)
    {
        const Size bytes = count * Size(sizeof(T));
        if (!bytes.fits())
            return;
        buffer_ = static_cast<T*>(alignment == unalignedScratch
                                      ? nmbGetScratchBufferUnaligned_(bytes.value())
                                      : nmbGetScratchBufferAligned_(bytes.value(), alignment));
    }
    ~Scratch()
    {
        if (buffer_)
            nmbReleaseScratchBuffer_(buffer_);
    }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;

    explicit operator bool() const { return buffer_; }
    operator T*() const { return buffer_; }

private:
    T* buffer_ = nullptr;
};

// Several arrays in one scratch buffer, each at a multiple of 16 bytes:
//
//     const ScratchParts<float, uint32_t> memory({width, height});
//     if (!memory)
//         return NIMBRO_RESULT_NO_MEMORY;
//     const auto [sums, counts] = memory.parts();
template <class... T>
class ScratchParts {
public:
    explicit ScratchParts(const Size (&counts)[sizeof...(T)], unsigned alignment = 16)
        : ScratchParts(counts, alignment, std::index_sequence_for<T...>())
    {
    }

    explicit operator bool() const { return bool(memory_); }
    // Call only if the object converts to true, which means that there is memory.
    const std::tuple<T*...>& parts() const { return parts_; }

private:
    static constexpr uintptr_t step = 16;

    template <size_t... Index>
    ScratchParts(const Size (&counts)[sizeof...(T)], unsigned alignment, std::index_sequence<Index...>)
        : memory_((... + (counts[Index] * Size(sizeof(T)) + Size(step))), alignment)
    {
        if (!memory_)
            return;
        uint8_t* next = memory_;
        const auto cut = [&](auto*& part, Size count) {
            next += -reinterpret_cast<uintptr_t>(next) % step;
            part = reinterpret_cast<std::remove_reference_t<decltype(part)>>(next);
            next += count.value() * sizeof *part;
        };
        (cut(std::get<Index>(parts_), counts[Index]), ...);
    }

    const Scratch<uint8_t> memory_;
    std::tuple<T*...> parts_;
};

} // namespace nmb
