// The memory of the ARM processor that emulatedProcessor.cpp simulates: two data caches, address translation,
// prefetches, and streams of stores that bypass the L1 cache. Times are in cycles at 1 GHz, from what is
// published of boards with a Cortex-A9 or A7.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

// A set-associative cache of lines, or of pages' addresses, that replaces what has been unused for longest. A
// line's number is its address divided by its size.
class Cache {
public:
    struct Line {
        uint32_t number = UINT32_MAX;
        uint64_t ready = 0; // when its data arrive
        bool dirty = false;
        bool prefetched = false; // automatically, and not used yet
        uint64_t used = 0;
    };

    Cache(uint32_t lines, uint32_t ways) : ways_(ways), sets_(lines / ways), lines_(lines) {}

    Line* find(uint32_t number)
    {
        if (lines_[last_].number == number)
            return &lines_[last_];
        for (Line *line = setOf(number), *const end = line + ways_; line < end; ++line)
            if (line->number == number) {
                line->used = ++clock_;
                last_ = line - lines_.data();
                return line;
            }
        return nullptr;
    }

    // Returns the line that had to go.
    Line add(Line line)
    {
        Line* const set = setOf(line.number);
        Line* const oldest =
            std::min_element(set, set + ways_, [](auto& a, auto& b) { return a.used < b.used; });
        line.used = ++clock_;
        last_ = oldest - lines_.data();
        return std::exchange(*oldest, line);
    }

private:
    Line* setOf(uint32_t number) { return &lines_[number % sets_ * ways_]; }

    uint32_t ways_, sets_;
    std::vector<Line> lines_;
    size_t last_ = 0; // the line that was found or added last
    uint64_t clock_ = 0;
};

class Memory {
public:
    struct Access {
        uint64_t done;        // when the data are there
        uint64_t blocked = 0; // until when no other access can begin
    };

    // A gain counts when each variation shows it too:
    //   slow        memory takes half as long again
    //   scattered   neighbouring pages lie anywhere in memory
    //   plain       no automatic prefetches, and no stores that bypass the cache
    //   stalling    the processor waits when it requests more lines (pld) than can be fetched at once
    //   dropping    ... or ignores such requests
    explicit Memory(bool isA7 = false, std::string_view variation = {})
        : lineSize_(isA7 ? 64 : 32), ahead_(isA7 ? 3 : 2), latency_(variation == "slow" ? 150 : 100),
          transfer_(lineSize_ * (variation == "slow" ? 8 : 5) / 8), first_(32768 / lineSize_, 4),
          second_(524288 / lineSize_, 8), recentPages_(isA7 ? 10 : 32, isA7 ? 10 : 32),
          pages_(isA7 ? 256 : 128, 2), fills_(isA7 ? 3 : 4), automaticFills_(ahead_), reads_(ahead_),
          writes_(4), scattered_(variation == "scattered"), plain_(variation == "plain"),
          stalling_(variation == "stalling"), dropping_(variation == "dropping")
    {
    }

    Access access(uint32_t address, uint32_t bytes, bool isStore, uint64_t now)
    {
        Access all = {now};
        for (const uint32_t end = address + bytes; address < end;) {
            const uint32_t next = std::min(end, (address / lineSize_ + 1) * lineSize_);
            const Access part = accessLine(address, next - address, isStore, now);
            all = {std::max(all.done, part.done), std::max(all.blocked, part.blocked)};
            address = next;
        }
        return all;
    }

    // Requests a line. Returns until when the processor waits.
    uint64_t request(uint32_t address, uint64_t now)
    {
        const uint64_t translated = now + translate(address, now);
        const uint32_t number = lineOf(address);
        if (first_.find(number))
            return now;
        uint64_t& fill = firstFree(fills_);
        if (dropping_ && fill > translated)
            return now;
        const uint64_t start = std::max(translated, fill);
        fill = fetch(number, start);
        keep({number, fill});
        return stalling_ ? start : now;
    }

private:
    // Lines that are read or written one after the other
    struct Stream {
        uint32_t line = UINT32_MAX;
        uint64_t bytes = 0; // a bit for each byte of the line that has been written
        uint64_t used = 0;
    };

    static constexpr uint64_t secondLatency = 25;

    static uint64_t& firstFree(std::vector<uint64_t>& fills)
    {
        return *std::min_element(fills.begin(), fills.end());
    }
    static Stream& oldest(std::vector<Stream>& streams)
    {
        return *std::min_element(streams.begin(), streams.end(),
                                 [](auto& a, auto& b) { return a.used < b.used; });
    }

    uint32_t lineOf(uint32_t address) const
    {
        const uint32_t page = address >> 12;
        return ((scattered_ ? page * 2654435761u : page) << 12 | address % 4096) / lineSize_;
    }

    // Returns how long the translation of an address takes.
    uint64_t translate(uint32_t address, uint64_t now)
    {
        const uint32_t page = address >> 12;
        if (recentPages_.find(page))
            return 0;
        recentPages_.add({page});
        if (pages_.find(page))
            return 3;
        pages_.add({page});
        // The table's entry is read like data; that of the level above is taken to be at hand.
        return 10 + fetch((0xF0000000 + page * 4) / lineSize_, now) - now;
    }

    // Returns when a line arrives from the second cache or from memory.
    uint64_t fetch(uint32_t number, uint64_t now)
    {
        if (const Cache::Line* line = second_.find(number))
            return std::max(now + secondLatency, line->ready);
        const uint64_t start = std::max(now + secondLatency, memoryFree_);
        memoryFree_ = start + transfer_;
        if (second_.add({number, start + latency_}).dirty)
            memoryFree_ += transfer_;
        return start + latency_;
    }

    void keep(const Cache::Line& line)
    {
        if (const Cache::Line gone = first_.add(line); gone.dirty)
            writeBack(gone.number);
    }

    void writeBack(uint32_t number)
    {
        if (Cache::Line* line = second_.find(number))
            line->dirty = true;
        else if (second_.add({number, 0, true}).dirty)
            memoryFree_ += transfer_;
    }

    Access accessLine(uint32_t address, uint32_t bytes, bool isStore, uint64_t now)
    {
        const uint64_t wait = translate(address, now);
        Access result = {now + wait, wait ? now + wait : 0};
        const uint32_t number = lineOf(address);
        if (Cache::Line* line = first_.find(number)) {
            line->dirty |= isStore;
            result.done = std::max(result.done, line->ready);
            if (std::exchange(line->prefetched, false))
                readAhead(number, now + wait, false);
        } else if (isStore && !plain_) {
            collect(number, ((1ull << bytes) - 1) << address % lineSize_, result);
        } else {
            const auto written = std::find_if(writes_.begin(), writes_.end(),
                                              [=](const Stream& stream) { return stream.line == number; });
            const bool isWritten = written != writes_.end();
            if (isWritten)
                *written = {};
            miss(number, isStore || isWritten, result);
        }
        return result;
    }

    // Reads a line into the L1 cache.
    void miss(uint32_t number, bool dirty, Access& result)
    {
        uint64_t& fill = firstFree(fills_);
        if (fill > result.done)
            result.blocked = std::max(result.blocked, fill);
        const uint64_t start = std::max(result.done, fill);
        fill = fetch(number, start);
        keep({number, fill, dirty});
        readAhead(number, result.done, true);
        result.done = fill;
    }

    // Collects stores until they have written a whole line, which then goes to the second cache. If they turn
    // to other lines before, the line is read.
    void collect(uint32_t number, uint64_t bytes, Access& result)
    {
        const auto known = std::find_if(writes_.begin(), writes_.end(),
                                        [=](const Stream& stream) { return stream.line == number; });
        Stream& stream = known == writes_.end() ? oldest(writes_) : *known;
        if (stream.line != number) {
            const Stream before = std::exchange(stream, {number, 0});
            if (before.line != UINT32_MAX) {
                Access read = result;
                miss(before.line, true, read);
                result.blocked = read.blocked;
            }
        }
        stream.bytes |= bytes;
        stream.used = ++clock_;
        if (stream.bytes != UINT64_MAX >> (64 - lineSize_))
            return;
        stream = {};
        writeBack(number);
        if (memoryFree_ > result.done + 400) // the second cache's write buffers are full
            result.blocked = std::max(result.blocked, memoryFree_ - 400);
    }

    // Is called for each line that has been missed, or that was prefetched here and is now used. If the line
    // before it was such a line, too, prefetches the lines after it.
    void readAhead(uint32_t number, uint64_t now, bool isMiss)
    {
        if (plain_)
            return;
        const auto known = std::find_if(reads_.begin(), reads_.end(),
                                        [=](const Stream& stream) { return stream.line + 1 == number; });
        if (known == reads_.end()) {
            if (isMiss)
                oldest(reads_) = {number, 0, ++clock_};
            return;
        }
        *known = {number, 0, ++clock_};
        const uint32_t linesOfPage = 4096 / lineSize_;
        for (uint32_t next = number + 1;
             next <= number + ahead_ && next / linesOfPage == number / linesOfPage; ++next) {
            uint64_t& fill = firstFree(automaticFills_);
            if (fill > now || first_.find(next))
                continue;
            fill = fetch(next, now);
            keep({next, fill, false, true});
        }
    }

    uint32_t lineSize_, ahead_;
    uint64_t latency_, transfer_; // of memory: until a line arrives, and how long it occupies the bus
    uint64_t memoryFree_ = 0;     // from when on the bus is free
    Cache first_, second_;
    Cache recentPages_, pages_;
    std::vector<uint64_t> fills_, automaticFills_; // when the lines arrive that are being fetched
    std::vector<Stream> reads_, writes_;
    uint64_t clock_ = 0;
    bool scattered_, plain_, stalling_, dropping_;
};
