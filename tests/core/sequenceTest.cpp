#include "nimbro.h"
#include "tests/fakes.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr uint32_t blockBytes = 65408, header = sizeof(nmbMemBlock);

using Texts = std::vector<std::string>;

TEST(Storage, CarvesItsBlocks)
{
    CapturedLog log("E nimbro_lib_log: ");
    nmbMemStorage storage;
    nmbInitMemStorage(&storage);
    uint8_t* const first = static_cast<uint8_t*>(nmbAllocateMemBlock(&storage, 16));
    EXPECT_EQ(first, reinterpret_cast<uint8_t*>(storage.firstBlock) + header);
    EXPECT_EQ(nmbAllocateMemBlock(&storage, 13), first + 16);
    EXPECT_EQ(storage.free_space, blockBytes - header - 32);
    const int32_t all = blockBytes - header;
    EXPECT_EQ(nmbAllocateMemBlock(&storage, all), storage.firstBlock->next + 1);
    EXPECT_EQ(nmbAllocateMemBlock(&storage, all + 1), nullptr);
    EXPECT_EQ(nmbAllocateMemBlock(&storage, -1), nullptr);
    nmbDeInitMemStorage(&storage);
    EXPECT_EQ(storage.firstBlock, nullptr);
    EXPECT_EQ(storage.blockSize, blockBytes);
    nmbDeInitMemStorage(nullptr);
    EXPECT_EQ(nmbAllocateMemBlock(nullptr, 1), nullptr);
    EXPECT_EQ(log.take(),
              (Texts{"Too large memory block is requested\n", "Too large memory block is requested\n",
                     "NULL storage pointer\n", "NULL storage pointer\n"}));
}

TEST(Sequence, GrowsByBlocks)
{
    CapturedLog log("E nimbro_lib_log: ");
    nmbMemStorage storage;
    nmbSeq seq;
    nmbInitMemStorage(&storage);
    nmbInitSeq(&seq, 8, &storage);
    const int32_t perBlock = (blockBytes - header) / 8;
    for (uint64_t i = 0; i < uint64_t(perBlock) + 1; ++i)
        nmbSeqPush(&seq, &i);
    EXPECT_EQ(seq.total, perBlock + 1);
    EXPECT_EQ(nmbGetSeqElem(&seq, perBlock), storage.firstBlock->next + 1);
    EXPECT_EQ(*static_cast<uint64_t*>(nmbGetSeqElem(&seq, perBlock - 1)), uint64_t(perBlock) - 1);

    nmbSeqReader reader;
    nmbStartReadSeq(&seq, &reader);
    for (uint64_t i = 0; i < uint64_t(perBlock) + 1; ++i, nmbNextSeqElem(&reader, 8))
        ASSERT_EQ(*reinterpret_cast<uint64_t*>(reader.current), i);

    std::vector<uint64_t> copy(perBlock);
    nmbSeqPopMulti(&seq, copy.data(), perBlock);
    EXPECT_EQ(copy.back(), uint64_t(perBlock) - 1);
    nmbSeqPopMulti(&seq, copy.data(), perBlock + 2);
    EXPECT_EQ(nmbGetSeqElem(&seq, -1), nullptr);
    EXPECT_EQ(nmbGetSeqElem(&seq, perBlock + 1), nullptr);
    nmbClearSeq(&seq);
    EXPECT_EQ(storage.firstBlock, nullptr);
    EXPECT_EQ(log.take(), (Texts{"require too pop too much elements\n", "bad index\n", "bad index\n"}));
}

TEST(Sequence, IsFilledAtOnce)
{
    CapturedLog log("E nimbro_lib_log: ");
    nmbMemStorage storage;
    nmbSeq seq;
    nmbInitMemStorage(&storage);
    nmbInitSeq(&seq, 4, &storage);
    std::vector<int32_t> numbers(20000), copy(20001);
    std::iota(numbers.begin(), numbers.end(), 1);
    for (int round = 0; round < 2; ++round) {
        nmbSeqPushMulti(&seq, numbers.data(), 20000);
        nmbSeqPushMulti(&seq, numbers.data(), 1);
        nmbSeqPush(&seq, &numbers[6]);
        EXPECT_EQ(seq.total, 20001);
        nmbSeqPopMulti(&seq, copy.data(), 20001);
        EXPECT_TRUE(std::equal(numbers.begin(), numbers.end(), copy.begin()));
        EXPECT_EQ(copy[20000], 7);
        nmbClearSeq(&seq);
    }
    // Where a sequence ends with a full block, nmbNextSeqElem leaves the reader on the last element.
    const int32_t perBlock = (blockBytes - header) / 4;
    nmbSeqPushMulti(&seq, numbers.data(), perBlock);
    nmbSeqReader reader;
    nmbStartReadSeq(&seq, &reader);
    for (int32_t i = 0; i < perBlock + 5; ++i)
        nmbNextSeqElem(&reader, 4);
    EXPECT_EQ(*reinterpret_cast<int32_t*>(reader.current), perBlock);
    nmbClearSeq(&seq);
    EXPECT_EQ(log.take(), Texts(2, "seq is not clear or initialized\n"));
}

TEST(Sequence, StaysEmptyWithoutMemory)
{
    CapturedLog log("E nimbro_lib_log: ");
    nmbSeq seq;
    const uint8_t element = 1;
    nmbInitSeq(&seq, 1, nullptr);
    nmbSeqPush(&seq, &element);
    nmbMemStorage storage;
    nmbInitMemStorage(&storage);
    for (const uint32_t size : {0u, blockBytes}) {
        nmbInitSeq(&seq, size, &storage);
        nmbSeqPush(&seq, &element);
        nmbSeqPushMulti(&seq, &element, 1);
        EXPECT_EQ(seq.total, 0);
    }
    const std::string no = "cannot allocate new block\n";
    EXPECT_EQ(log.take(), (Texts{"NULL storage pointer\n", no, no, no, no, no}));
}

} // namespace
