/*
 * Keeps a linked list of colour ranges (code words) for each pixel, to tell the background from
 * what is new. An update widens the first range that matches a pixel, or puts a new one at the
 * front of its list. The comparison marks pixels that no range covers, and clearing removes ranges
 * that went unmatched for too long. Code words are carved in batches from the model's storage and
 * handed out from its free list, where cleared ones return. Their memory is released only together
 * with the model, which must be created first and released last.
 */
#include "motion/codebook.h"

#include "core/assertion.h"
#include "core/heap.h"
#include "core/rows.h"
#include "core/storage.h"
#include "motion/functions.h"
#include "nimbro/unprefixed.h"

#include <algorithm>
#include <array>
#include <cstring>

using namespace nmb::motion;

namespace {

constexpr char source[] = "src/cpu/nimbroBGCodeBookC";

// Where the model's storage takes its blocks from: the C heap, like the model itself.
struct HeapBlocks {
    static void* take(uint32_t bytes) { return allocateHeap(bytes); }
    static void giveBack(void* block) { freeHeap(block); }
};

// Allocates a T on the C heap, filled with zeros. Returns null, and logs it, when there is no memory.
template <class T>
T* allocateZeros()
{
    T* made;
    if (!allocateHeap(made, 1, Content::zeros))
        logStorage("NULL storage pointer\n");
    return made;
}

// Clamps without branches. Lookups use 255 + pixel - bound to 255 + pixel + bound, that is 0 to
// 765, so each index is inside the table. Entry 250 is 0, entry 300 is 45, and entry 600 is 255.
constexpr std::array<uint8_t, 768> clipTable = [] {
    std::array<uint8_t, 768> table{};
    for (int i = 0; i < 768; ++i)
        table[i] = static_cast<uint8_t>(std::clamp(i - 255, 0, 255));
    return table;
}();

template <class Fits>
bool all(Fits fits)
{
    return fits(0) && fits(1) && fits(2);
}

// A pixel's colour, and the range of learnBounds around it. A code word that matches the colour is widened
// towards this range, by one level in each update.
struct LearntColour {
    const uint8_t* pixel;
    uint8_t low[3], high[3];

    // Keeps only a pointer to the pixel, so the frame must outlive this object. For a pixel of 5
    // and a bound of 10, low is entry 250, which is 0, and high is entry 270, which is 15.
    LearntColour(const nmbBGCodeBookModel& model, const uint8_t* pixel) : pixel(pixel)
    {
        for (int c = 0; c < 3; ++c) {
            low[c] = model.clipTable[255 + pixel[c] - model.learnBounds[c]];
            high[c] = model.clipTable[255 + pixel[c] + model.learnBounds[c]];
        }
    }

    // Learning tests learnLow to learnHigh, both ends included, while nmbBGCodeBookDiffu8C goes by
    // minSeen and maxSeen.
    bool isLearntBy(const nmbBGCodeWord& word) const
    {
        return all([&](int c) { return word.learnLow[c] <= pixel[c] && pixel[c] <= word.learnHigh[c]; });
    }

    void widen(nmbBGCodeWord& word) const
    {
        for (int c = 0; c < 3; ++c) {
            word.minSeen[c] = std::min(word.minSeen[c], pixel[c]);
            word.maxSeen[c] = std::max(word.maxSeen[c], pixel[c]);
            // The comparison adds 0 or 1, so the range never shrinks and can't pass 0 or 255. For
            // a pixel of 105 with a bound of 10, high is 115: a learnHigh of 110 becomes 111, and
            // a learnLow of 90 stays.
            word.learnHigh[c] += word.learnHigh[c] < high[c];
            word.learnLow[c] -= word.learnLow[c] > low[c];
        }
    }

    // Sets only the colours. The caller must fill in next, lastUpdate and staleRun, which may
    // still hold values from an earlier use.
    void start(nmbBGCodeWord& word) const
    {
        memcpy(word.minSeen, pixel, 3);
        memcpy(word.maxSeen, pixel, 3);
        memcpy(word.learnLow, low, 3);
        memcpy(word.learnHigh, high, 3);
    }
};

// Takes the head of the free list and fetches a new batch when the list is empty. The word's next
// still points into the free list, so the caller has to relink it. Returns null when no batch
// could be had.
nmbBGCodeWord* takeFree(nmbBGCodeBookModel& model)
{
    if (!model.freeList)
        model.freeList = inmbBGCodeWordListAllocate(model.storage);
    nmbBGCodeWord* const word = model.freeList;
    if (word)
        model.freeList = word->next;
    else
        logAssertion(source, 440, "cwfreelist");
    return word;
}

// Calls visit(x, y, list) for each pixel that lies both in the frame and in the model, until it returns
// false. "list" points to the pixel's first code word.
template <class List, class Visit>
void eachList(const nmbBGCodeBookModel& model, uint32_t width, uint32_t height, List* lists, Visit visit)
{
    // The lists are laid out by the model's width, not the frame's: in a model 640 wide, pixel (0,
    // 1) has list 640 even if the frame is only 320 wide.
    for (size_t y = 0; y < std::min(height, model.height); ++y)
        for (size_t x = 0; x < std::min(width, model.width); ++x)
            if (!visit(x, y, lists[y * model.width + x]))
                return;
}

} // namespace

// ---- Memory

nmbMemStorage* allocateMemStorage(void)
{
    nmbMemStorage* const storage = allocateZeros<nmbMemStorage>();
    if (storage)
        storage->blockSize = storageBlockSize;
    return storage;
}

void freeMemStorage(nmbMemStorage** storage)
{
    // The blocks go first, as they are reached through the storage. Neither storage nor *storage
    // may be null.
    releaseBlocks<HeapBlocks>(**storage);
    freeHeap(*storage);
    *storage = nullptr;
}

void* allocateMemBlock(nmbMemStorage* storage, uint32_t size)
{
    // A piece can't span blocks, so a size above one block's payload gives null.
    return size <= payloadOf(*storage) ? carve<HeapBlocks>(*storage, size) : nullptr;
}

nmbBGCodeWord* inmbBGCodeWordListAllocate(nmbMemStorage* storage)
{
    if (!storage)
        return nullptr;
    // numBlocks counts code words: as many as fit behind the block's header, but at most 1024.
    const uint32_t numBlocks =
        std::min<uint32_t>((storage->blockSize - sizeof(nmbMemBlock)) / sizeof(nmbBGCodeWord), 1024);
    NMB_ASSERT(source, 325, nullptr, numBlocks > 0);
    auto* const words =
        static_cast<nmbBGCodeWord*>(allocateMemBlock(storage, numBlocks * sizeof(nmbBGCodeWord)));
    if (words) {
        // Chains the batch in order of address and ends it with null, so that it can serve as a
        // free list at once.
        for (uint32_t i = 0; i + 1 < numBlocks; ++i)
            words[i].next = words + i + 1;
        words[numBlocks - 1].next = nullptr;
    }
    return words;
}

// ---- The model

nmbBGCodeWord** nmbCreateBGCodeBookModelC(uint32_t srcWidth, uint32_t srcHeight, nmbBGCodeBookModel** cbmodel)
{
    nmbBGCodeBookModel* model = allocateZeros<nmbBGCodeBookModel>();
    if (!model)
        return nullptr;
    // With these defaults, a channel first seen at 100 learns from 90 to 110. The comparison then
    // accepts 97 to 110 in the first channel and 99 to 101 in the others.
    constexpr uint8_t learnBounds[] = {10, 10, 10}, matchBelow[] = {3, 1, 1}, matchAbove[] = {10, 1, 1};
    nmbConfigBGCodeBookModelC(model, learnBounds, matchBelow, matchAbove);
    model->width = srcWidth;
    model->height = srcHeight;
    model->clipTable = clipTable.data();
    model->storage = allocateMemStorage();
    // The zeros matter: a null entry is an empty list.
    if (!allocateHeap(model->cbMap, Size(srcWidth) * srcHeight, Content::zeros)) {
        logAssertion(source, 272, "cbmodel->cbMap");
        // Release copes with a half-made model. The caller's *cbmodel keeps its value.
        nmbReleaseBGCodeBookModelC(&model);
        return nullptr;
    }
    *cbmodel = model;
    // The map still belongs to the model, which frees it on release.
    return model->cbMap;
}

void nmbReleaseBGCodeBookModelC(nmbBGCodeBookModel** cbmodel)
{
    if (!cbmodel || !*cbmodel)
        return;
    nmbBGCodeBookModel& model = **cbmodel;
    // The lists needn't be walked, since the storage owns all code words. The model goes last
    // because its members are read until then.
    if (model.storage)
        freeMemStorage(&model.storage);
    freeHeap(model.cbMap);
    freeHeap(&model);
    *cbmodel = nullptr;
}

void nmbConfigBGCodeBookModelC(nmbBGCodeBookModel* cbmodel, const uint8_t* learnBounds,
                               const uint8_t* matchBelow, const uint8_t* matchAbove)
{
    if (!cbmodel)
        return;
    memcpy(cbmodel->learnBounds, learnBounds, 3);
    memcpy(cbmodel->matchBelow, matchBelow, 3);
    memcpy(cbmodel->matchAbove, matchAbove, 3);
}

void nmbBGCodeBookUpdateu8C(nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                            uint32_t srcHeight, uint32_t srcStride, const uint8_t* fgMask,
                            uint32_t fgMaskStride, nmbBGCodeWord** cbMap, uint32_t* updateCount)
{
    // Counts from 1, and also counts updates in which the mask excludes pixels.
    const uint32_t now = ++cbmodel->time;
    const Plane image{src, srcStride};
    const Plane mask{fgMask, fgMaskStride};
    eachList(*cbmodel, srcWidth, srcHeight, cbMap, [&](size_t x, size_t y, nmbBGCodeWord*& list) {
        // A pixel with mask 0 is left alone, but the time still passes: a range matched in update
        // 5, masked in 6 and 7 and missed in 8 gets a staleRun of 3.
        if (fgMask && !mask.row(y)[x])
            return true;
        const LearntColour colour(*cbmodel, image.row(y) + 3 * x);
        bool isKnown = false;
        // The walk goes on after a match, because the remaining ranges still have to age. isKnown
        // keeps them from being widened too.
        for (nmbBGCodeWord* word = list; word; word = word->next) {
            if (!isKnown && colour.isLearntBy(*word)) {
                isKnown = true;
                colour.widen(*word);
                word->lastUpdate = now;
            }
            // A match makes the difference 0 but doesn't lower the maximum: matched in update 10
            // and missed until 14 gives 4, which stays 4 after a match in 15.
            word->staleRun = std::max(word->staleRun, static_cast<int32_t>(now - word->lastUpdate));
        }
        if (isKnown)
            return true;
        nmbBGCodeWord* const word = takeFree(*cbmodel);
        // Without memory the walk ends here, and later pixels miss this update.
        if (!word)
            return false;
        colour.start(*word);
        word->lastUpdate = now;
        word->staleRun = 0;
        word->next = list;
        // "list" refers to the entry in cbMap, so this changes the map itself.
        list = word;
        return true;
    });
    if (updateCount)
        *updateCount = now;
}

void nmbBGCodeBookDiffu8C(const nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                          uint32_t srcHeight, uint32_t srcStride, uint8_t* fgMask, uint32_t fgMaskStride,
                          nmbBGCodeWord* const* cbMap, uint32_t* numFgPixels)
{
    const Plane image{src, srcStride};
    const Plane mask{fgMask, fgMaskStride};
    uint32_t count = 0;
    eachList(*cbmodel, srcWidth, srcHeight, cbMap, [&](size_t x, size_t y, const nmbBGCodeWord* word) {
        const uint8_t* const pixel = image.row(y) + 3 * x;
        // The sums are computed as int, so they need no clamping: a minSeen of 2 less a matchBelow
        // of 3 is -1, and a pixel of 0 passes.
        const auto misses = [=](const nmbBGCodeWord& word) {
            return !all([&](int c) {
                return word.minSeen[c] - cbmodel->matchBelow[c] <= pixel[c] &&
                       pixel[c] <= word.maxSeen[c] + cbmodel->matchAbove[c];
            });
        };
        while (word && misses(*word))
            word = word->next;
        // An empty list ends up here with null as well, so a pixel that was never learnt is
        // foreground.
        mask.row(y)[x] = word ? 0 : 255;
        count += !word;
        return true;
    });
    if (numFgPixels)
        *numFgPixels = count;
}

void nmbBGCodeBookClearStaleu8C(nmbBGCodeBookModel* cbmodel, int32_t staleThreshold, const uint8_t* fgMask,
                                uint32_t width, uint32_t height, uint32_t fgMaskStride, nmbBGCodeWord** cbMap)
{
    const Plane mask{fgMask, fgMaskStride};
    eachList(*cbmodel, width, height, cbMap, [&](size_t x, size_t y, nmbBGCodeWord*& list) {
        if (fgMask && !mask.row(y)[x])
            return true;
        // "link" is the pointer that leads to the word, so removing the first one is no special
        // case. After a removal it stays put, as it already leads to the next word.
        for (nmbBGCodeWord** link = &list; *link;) {
            nmbBGCodeWord* const word = *link;
            // With a threshold of 30, a run of 30 stays and one of 31 goes.
            if (word->staleRun > staleThreshold) {
                *link = word->next;
                word->next = cbmodel->freeList;
                cbmodel->freeList = word;
            } else {
                // Without the new time, the next update would count the old gap again.
                word->lastUpdate = cbmodel->time;
                word->staleRun = 0;
                link = &word->next;
            }
        }
        return true;
    });
}
