/*
 * Exercises a background model that keeps a linked list of code words, each a box of colours, for
 * every pixel. The fixture owns the model and the array of list heads, and its helpers learn a
 * frame, count the pixels that no word explains, and drop words that went unseen for too long.
 * Tests depend on the order of these calls, since each update also ages the words it doesn't
 * match. Larger fixtures cover the layout of the lists and the reuse of memory, and the last test
 * covers failing calls.
 */
#include "motion/codebook.h"
#include "nimbro.h"
#include "tests/fakes.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<uint8_t>;

class Codebook : public testing::Test {
protected:
    explicit Codebook(uint32_t width = 2, uint32_t height = 1) : width(width), height(height)
    {
        lists = nmbCreateBGCodeBookModel(width, height, &model);
    }
    ~Codebook() { nmbReleaseBGCodeBookModel(&model); }

    Bytes frame(uint8_t a, uint8_t b, uint8_t c) const
    {
        Bytes pixels;
        for (uint32_t i = 0; i < width * height; ++i)
            pixels.insert(pixels.end(), {a, b, c});
        return pixels;
    }

    uint32_t learn(const Bytes& pixels, const uint8_t* mask = nullptr)
    {
        // Starts at a value no test expects, so a call that leaves the count alone is noticed.
        uint32_t count = 99;
        nmbBGCodeBookUpdateu8(model, pixels.data(), width, height, 0, mask, 0, lists, &count);
        return count;
    }

    uint32_t foreground(const Bytes& pixels)
    {
        // Starts at 7, which is neither result. The two counts below add up to the frame's size
        // only if every pixel was set to 0 or 255.
        Bytes mask(width * height, 7);
        uint32_t count = 99;
        nmbBGCodeBookDiffu8(model, pixels.data(), width, height, 0, mask.data(), 0, lists, &count);
        EXPECT_EQ(std::count(mask.begin(), mask.end(), 255), count);
        EXPECT_EQ(std::count(mask.begin(), mask.end(), 0), width * height - count);
        return count;
    }

    void clearStale(int32_t threshold)
    {
        const Bytes everywhere(width * height, 1);
        nmbBGCodeBookClearStaleu8(model, threshold, everywhere.data(), width, height, 0, lists);
    }

    const uint32_t width, height;
    nmbBGCodeBookModel* model = nullptr;
    // One list head per pixel, in rows of the model's width. The update call changes the heads, so
    // read them again after learning.
    nmbBGCodeWord** lists;
};

TEST_F(Codebook, KnowsWhatItHasSeen)
{
    EXPECT_EQ(foreground(frame(100, 100, 100)), 2u);
    EXPECT_EQ(learn(frame(100, 100, 100)), 1u);
    // The default tolerance is 3 below and 10 above in the first channel, so 100 covers 97 to 110.
    // The others allow 1 either way, which admits 101 and 99 but not 102.
    for (int first = 90; first < 120; ++first)
        EXPECT_EQ(foreground(frame(uint8_t(first), 101, 99)), first >= 97 && first <= 110 ? 0u : 2u) << first;
    EXPECT_EQ(foreground(frame(100, 102, 100)), 2u);

    const uint8_t wide[] = {50, 50, 50}, none[] = {0, 0, 0};
    // The second array is the tolerance below a word: 100 - 50 just reaches 50. Nothing is allowed
    // above any more, so 101, accepted a moment ago, is now foreground.
    nmbConfigBGCodeBookModel(model, none, wide, none);
    EXPECT_EQ(foreground(frame(50, 50, 50)), 0u);
    EXPECT_EQ(foreground(frame(100, 101, 100)), 2u);
}

TEST_F(Codebook, LearnsALittleAtATime)
{
    learn(frame(100, 0, 250));
    // A reference to the first pixel's word, so bounds() shows its state at the time of each call.
    const nmbBGCodeWord& word = **lists;
    const auto bounds = [&] {
        std::vector<int> values;
        for (int c = 0; c < 3; ++c)
            values.insert(values.end(), {word.learnLow[c], word.learnHigh[c]});
        return values;
    };
    // A new word accepts 10 levels either side for learning, clamped to 0 and 255.
    EXPECT_EQ(bounds(), (std::vector<int>{90, 110, 0, 10, 240, 255}));
    learn(frame(105, 3, 250));
    // Bounds move by one level per update and only outwards: 105 would like 115 but takes 110 to
    // 111, while the low 90 is already below 95.
    EXPECT_EQ(bounds(), (std::vector<int>{90, 111, 0, 11, 240, 255}));
    EXPECT_EQ(*lists, &word);
    EXPECT_EQ(word.next, nullptr);
    // The 2 is past the tolerance of 1 above the original 0, so this passes only if the box itself
    // has grown.
    EXPECT_EQ(foreground(frame(103, 2, 250)), 0u);
}

TEST_F(Codebook, ForgetsWhatIsNotSeenAgain)
{
    const uint8_t onlyFirst[] = {1, 0};
    learn(frame(10, 10, 10), onlyFirst);
    EXPECT_EQ(foreground(frame(10, 10, 10)), 1u);
    for (int i = 0; i < 3; ++i)
        learn(frame(200, 200, 200));
    // The first pixel's 10 has now been missed by exactly 3 updates, and a word goes only when its
    // pause exceeds the threshold.
    clearStale(3);
    EXPECT_EQ(foreground(frame(10, 10, 10)), 1u);
    learn(frame(200, 200, 200));
    clearStale(0);
    EXPECT_EQ(foreground(frame(10, 10, 10)), 2u);
    EXPECT_EQ(foreground(frame(200, 200, 200)), 0u);
    // Even a word seen in the latest update has a pause of 0, which exceeds -1, so this empties
    // the model.
    clearStale(-1);
    EXPECT_EQ(foreground(frame(200, 200, 200)), 2u);
}

// Each element of "steps" is a grey to learn; or -n, which forgets greys that weren't seen for more than n
// updates in a row. known has the ranges of greys that are background afterwards.
TEST_F(Codebook, RemembersByTheLongestPause)
{
    struct Case {
        std::vector<int> steps;
        std::vector<std::pair<int, int>> known;
    };
    const std::pair fifty(49, 51), hundred(99, 101);
    // In the first case 50 goes despite its return, because its pause of 4 still counts. In the
    // second, clearing restarts the pauses of the words it keeps, so 50 has missed only one update
    // by the time of -2. In the last, 105 fits the learning bounds of both words but widens that
    // of 112, giving 105 to 112 and, with the tolerance, 104 to 113.
    for (const Case& c :
         std::vector<Case>{{{50, 100, 100, 100, 100, 50, 100, -3}, {hundred}},
                           {{50, 100, 100, 100, -3, 100, -2}, {fifty, hundred}},
                           {{50, 100, 100, 100, 100, 100, 100, -3, 150, -3}, {hundred, {149, 151}}},
                           {{100, 112, 105}, {hundred, {104, 113}}}}) {
        for (const int step : c.steps)
            if (step < 0)
                clearStale(-step);
            else
                learn(frame(uint8_t(step), uint8_t(step), uint8_t(step)));
        std::vector<std::pair<int, int>> known;
        for (int grey = 0; grey < 256; ++grey) {
            if (foreground(frame(uint8_t(grey), uint8_t(grey), uint8_t(grey))))
                continue;
            // Opens a new range unless this grey directly follows the last one.
            if (known.empty() || known.back().second != grey - 1)
                known.push_back({grey, grey});
            known.back().second = grey;
        }
        EXPECT_EQ(known, c.known);
        // All cases share one model, so it must be emptied before the next.
        clearStale(-1);
    }
}

struct OblongCodebook : Codebook {
    OblongCodebook() : Codebook(3, 2) {}

    static Bytes coloured(const Bytes& greys)
    {
        Bytes pixels;
        for (const uint8_t grey : greys)
            pixels.insert(pixels.end(), 3, grey);
        return pixels;
    }
    Bytes foregroundOf(const Bytes& greys) const
    {
        Bytes mask(6, 7);
        nmbBGCodeBookDiffu8(model, coloured(greys).data(), 3, 2, 0, mask.data(), 0, lists, nullptr);
        return mask;
    }
};

TEST_F(OblongCodebook, LearnsAndForgetsPixelByPixel)
{
    const Bytes narrow = coloured({0, 40, 80, 120});
    // The frame is narrower than the model, but its second row must still start at list 3, not 2.
    // The third column learns nothing and stays foreground.
    nmbBGCodeBookUpdateu8(model, narrow.data(), 2, 2, 0, nullptr, 0, lists, nullptr);
    EXPECT_EQ(foregroundOf({0, 40, 80, 80, 120, 160}), (Bytes{0, 0, 255, 0, 0, 255}));

    const uint8_t chessboard[] = {0, 1, 0, 1, 0, 1}, above[] = {1, 1, 1, 0, 0, 0};
    EXPECT_EQ(learn(frame(222, 222, 222), chessboard), 2u);
    for (int i = 0; i < 5; ++i)
        learn(frame(9, 9, 9));
    // Pixels 1, 3 and 5 know 222 and have missed it 5 times, but the mask covers only the upper
    // row, so just pixel 1 forgets it.
    nmbBGCodeBookClearStaleu8(model, 3, above, 3, 2, 0, lists);
    EXPECT_EQ(foregroundOf(Bytes(6, 222)), (Bytes{255, 255, 255, 0, 255, 0}));
}

struct LargeCodebook : Codebook {
    LargeCodebook() : Codebook(60, 50) {}
};

TEST_F(LargeCodebook, GrowsBeyondOneBlock)
{
    // The greys are too far apart to share a word, so 3000 pixels need 9000 words.
    for (const uint8_t grey : {0, 100, 200})
        learn(frame(grey, grey, grey));
    for (const uint8_t grey : {0, 100, 200})
        EXPECT_EQ(foreground(frame(grey, grey, grey)), 0u);
    EXPECT_EQ(foreground(frame(50, 50, 50)), 3000u);
    EXPECT_NE(model->storage->firstBlock, model->storage->currentBlock);
}

TEST_F(LargeCodebook, UsesItsMemoryAgain)
{
    const auto blocks = [&] {
        int count = 0;
        for (const nmbMemBlock* block = model->storage->firstBlock; block; block = block->next)
            ++count;
        return count;
    };
    int atFirst = 0;
    for (int i = 0; i < 10; ++i) {
        // Each grey misses at least one update per round, so a threshold of 0 drops all 6000
        // words. The next round must take them from the freed ones for the number of blocks to
        // stay the same.
        for (const uint8_t grey : {200, 50, 200})
            learn(frame(grey, grey, grey));
        clearStale(0);
        // The first round sets the number to compare with; 0 means not yet measured.
        EXPECT_EQ(atFirst = atFirst ? atFirst : blocks(), blocks());
    }
}

TEST_F(Codebook, ALargerFrameIsCutToTheModel)
{
    const Bytes pixels(3 * 5 * 4, 50);
    uint32_t count;
    nmbBGCodeBookUpdateu8(model, pixels.data(), 5, 4, 0, nullptr, 0, lists, &count);
    Bytes mask(5 * 4, 7);
    nmbBGCodeBookDiffu8(model, pixels.data(), 5, 4, 0, mask.data(), 0, lists, &count);
    EXPECT_EQ(count, 0u);
    // Only the model's 2 pixels of the 20 are written; the rest keep their 7.
    EXPECT_EQ(std::count(mask.begin(), mask.end(), 7), 18);
}

TEST_F(Codebook, LogsMissingMemoryAndArguments)
{
    CapturedLog log("E nimbro_lib_log: ");
    EXPECT_EQ(nmbCreateBGCodeBookModel(2, 2, nullptr), nullptr);
    nmbBGCodeBookModel* huge = nullptr;
    EXPECT_EQ(nmbCreateBGCodeBookModel(1 << 16, 1 << 16, &huge), nullptr);
    EXPECT_EQ(huge, nullptr);
    nmbReleaseBGCodeBookModel(&huge);
    nmbReleaseBGCodeBookModel(nullptr);
    nmbBGCodeBookUpdateu8(model, nullptr, 1, 1, 0, nullptr, 0, lists, nullptr);
    nmbBGCodeBookDiffu8(model, nullptr, 1, 1, 0, nullptr, 0, lists, nullptr);
    nmbBGCodeBookClearStaleu8(model, 1, nullptr, 1, 1, 0, lists);
    // Without storage, the model can't get a word for the new colour, so learning has to fail with
    // a message. The fixture still releases this model afterwards.
    freeMemStorage(&model->storage);
    learn(frame(1, 1, 1));
    // The texts must match exactly and in the order of the calls, including the numbers after the
    // @. Not every call logs: the two releases yield a single entry.
    const std::vector<std::string> texts = {
        "src/cpu/nimbroBGCodeBookC@272: cbmodel->cbMap Assertion failed\n",
        "Assertion failed @nmbReleaseBGCodeBookModel: cbmodel\n",
        "Assertion failed @nmbBGCodeBookUpdateu8: cbmodel && src && cbMap && srcStride >= srcWidth*3\n",
        "Assertion failed @nmbBGCodeBookDiffu8: cbmodel && src && fgMask && cbMap && srcStride >= "
        "srcWidth*3\n",
        "Assertion failed @nmbBGCodeBookClearStaleu8: cbmodel && fgMask && cbMap\n",
        "src/cpu/nimbroBGCodeBookC@440: cwfreelist Assertion failed\n"};
    EXPECT_EQ(log.take(), texts);
}

} // namespace
