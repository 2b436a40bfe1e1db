// Temporary memory for the length of one call.
#pragma once

#include "core/size.h"
#include "nimbro/core.h"

namespace nmb {

// Takes a scratch buffer and gives it back on every path. Test it before use: the pool can be exhausted, and
// a size that leaves 32 bits gives none.
template <class T>
class Scratch {
public:
    explicit Scratch(Size count, unsigned alignment = 16)
    {
        const Size bytes = count * Size(sizeof(T));
        if (bytes.fits())
            buffer_ = static_cast<T*>(nmbGetScratchBufferAligned_(bytes.value(), alignment));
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

} // namespace nmb
