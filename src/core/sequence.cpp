#include "core/storage.h"

#include <algorithm>
#include <cstring>

using namespace nmb;

namespace {

struct ScratchBlocks {
    static void* take(uint32_t bytes) { return nmbGetScratchBufferUnaligned_(bytes); }
    static void giveBack(void* block) { nmbReleaseScratchBuffer_(block); }
};

uint8_t* elementsOf(const nmbSeq& seq, nmbMemBlock* block)
{
    return reinterpret_cast<uint8_t*>(block) + seq.headerSize;
}

uint32_t bytesPerBlock(const nmbSeq& seq)
{
    return seq.elemSize * seq.elemsPerBlock;
}

// Takes a new block of the storage for the next elements. Every block holds elemsPerBlock of them from its
// start on, so that an element's index tells its address.
bool startBlock(nmbSeq& seq)
{
    const uint32_t bytes = bytesPerBlock(seq);
    if (!seq.storage)
        logStorage("NULL storage pointer\n");
    else if (bytes && seq.storage->free_space < bytes && addBlock<ScratchBlocks>(*seq.storage)) {
        seq.writePtr = elementsOf(seq, seq.storage->currentBlock);
        seq.blockEnd = seq.writePtr + bytes;
        seq.storage->free_space = wholeWords(seq.storage->free_space - bytes);
        return true;
    }
    logStorage("cannot allocate new block\n");
    return false;
}

void append(nmbSeq& seq, const uint8_t* elements, uint32_t count)
{
    memcpy(seq.writePtr, elements, size_t(count) * seq.elemSize);
    seq.writePtr += size_t(count) * seq.elemSize;
    seq.total += static_cast<int32_t>(count);
}

} // namespace

void nmbInitMemStorage(nmbMemStorage* storage)
{
    *storage = {nullptr, nullptr, storageBlockSize, 0};
}

void nmbDeInitMemStorage(nmbMemStorage* storage)
{
    if (storage)
        releaseBlocks<ScratchBlocks>(*storage);
    else
        logStorage("NULL storage pointer\n");
}

void* nmbAllocateMemBlock(nmbMemStorage* storage, int32_t size)
{
    if (!storage) {
        logStorage("NULL storage pointer\n");
        return nullptr;
    }
    if (static_cast<uint32_t>(size) > payloadOf(*storage)) {
        logStorage("Too large memory block is requested\n");
        return nullptr;
    }
    return carve<ScratchBlocks>(*storage, static_cast<uint32_t>(size));
}

void nmbInitSeq(nmbSeq* seq, uint32_t elemSize, nmbMemStorage* storage)
{
    *seq = {};
    seq->elemSize = elemSize;
    seq->elemsPerBlock = storage && elemSize ? (storage->blockSize - sizeof(nmbMemBlock)) / elemSize : 0;
    seq->headerSize = sizeof(nmbMemBlock);
    seq->storage = storage;
}

void nmbClearSeq(nmbSeq* seq)
{
    nmbDeInitMemStorage(seq->storage);
    seq->blockEnd = seq->writePtr = nullptr;
    seq->total = 0;
}

void nmbSeqPush(nmbSeq* seq, const void* elem)
{
    if (seq->writePtr != seq->blockEnd || startBlock(*seq))
        append(*seq, static_cast<const uint8_t*>(elem), 1);
}

void* nmbGetSeqElem(nmbSeq* seq, int32_t index)
{
    if (index < 0 || index >= seq->total) {
        logStorage("bad index\n");
        return nullptr;
    }
    const uint32_t place = static_cast<uint32_t>(index);
    nmbMemBlock* block = seq->storage->firstBlock;
    for (uint32_t before = place / seq->elemsPerBlock; before; --before)
        block = block->next;
    return elementsOf(*seq, block) + place % seq->elemsPerBlock * seq->elemSize;
}

void nmbSeqPushMulti(nmbSeq* seq, const void* elems, int32_t count)
{
    if (seq->total) {
        logStorage("seq is not clear or initialized\n");
        return;
    }
    const uint8_t* from = static_cast<const uint8_t*>(elems);
    while (count > 0 && startBlock(*seq)) {
        const uint32_t here = std::min(static_cast<uint32_t>(count), seq->elemsPerBlock);
        append(*seq, from, here);
        from += size_t(here) * seq->elemSize;
        count -= static_cast<int32_t>(here);
    }
}

void nmbSeqPopMulti(nmbSeq* seq, void* dst, int32_t count)
{
    if (count > seq->total) {
        logStorage("require too pop too much elements\n");
        return;
    }
    uint8_t* to = static_cast<uint8_t*>(dst);
    for (nmbMemBlock* block = count > 0 ? seq->storage->firstBlock : nullptr; count > 0;
         block = block->next) {
        const uint32_t here = std::min(static_cast<uint32_t>(count), seq->elemsPerBlock);
        memcpy(to, elementsOf(*seq, block), size_t(here) * seq->elemSize);
        to += size_t(here) * seq->elemSize;
        count -= static_cast<int32_t>(here);
    }
}

void nmbStartReadSeq(nmbSeq* seq, nmbSeqReader* reader)
{
    nmbMemBlock* const first = seq->storage ? seq->storage->firstBlock : nullptr;
    *reader = {nullptr, nullptr, first, seq};
    if (first) {
        reader->current = elementsOf(*seq, first);
        reader->blockEnd = reader->current + bytesPerBlock(*seq);
    }
}

void nmbNextSeqElem(nmbSeqReader* reader, uint32_t step)
{
    if (step < static_cast<size_t>(reader->blockEnd - reader->current)) {
        reader->current += step;
    } else if (reader->block && reader->block->next) {
        reader->block = reader->block->next;
        reader->current = elementsOf(*reader->seq, reader->block);
        reader->blockEnd = reader->current + bytesPerBlock(*reader->seq);
    }
}
