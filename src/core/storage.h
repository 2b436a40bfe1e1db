// Takes memory from an nmbMemStorage, a list of large blocks. The class Blocks allocates them:
//
//     static void* take(uint32_t bytes);      static void giveBack(void* block);
#pragma once

#include "core/log.h"
#include "nimbro/core.h"

namespace nmb {

constexpr uint32_t storageBlockSize = 65408;

inline void logStorage(const char* message)
{
    logPrint(logError, libraryTag, "%s", message);
}

// Rounds down to a multiple of 4.
inline uint32_t wholeWords(uint32_t bytes)
{
    return bytes & ~3u;
}

// The bytes of a block that callers can use.
inline uint32_t payloadOf(const nmbMemStorage& storage)
{
    return wholeWords(storage.blockSize - sizeof(nmbMemBlock));
}

template <class Blocks>
bool addBlock(nmbMemStorage& storage)
{
    nmbMemBlock* const block = static_cast<nmbMemBlock*>(Blocks::take(storage.blockSize));
    if (!block) {
        logStorage("NULL storage pointer\n");
        return false;
    }
    *block = {storage.currentBlock, nullptr};
    (storage.currentBlock ? storage.currentBlock->next : storage.firstBlock) = block;
    storage.currentBlock = block;
    storage.free_space = payloadOf(storage);
    return true;
}

// Takes memory from the current block, or from a new one if it doesn't fit there. "bytes" may be as many as a
// block holds, payloadOf(storage).
template <class Blocks>
void* carve(nmbMemStorage& storage, uint32_t bytes)
{
    if ((!storage.currentBlock || storage.free_space < bytes) && !addBlock<Blocks>(storage))
        return nullptr;
    uint8_t* const end = reinterpret_cast<uint8_t*>(storage.currentBlock + 1) + payloadOf(storage);
    void* const carved = end - storage.free_space;
    storage.free_space = wholeWords(storage.free_space - bytes);
    return carved;
}

template <class Blocks>
void releaseBlocks(nmbMemStorage& storage)
{
    for (nmbMemBlock* block = storage.firstBlock; block;) {
        nmbMemBlock* const next = block->next;
        Blocks::giveBack(block);
        block = next;
    }
    storage.firstBlock = storage.currentBlock = nullptr;
    storage.free_space = 0;
}

} // namespace nmb
