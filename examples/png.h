// Writes a picture that every viewer opens: a PNG, compressed well enough for drawings.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <queue>
#include <string>
#include <utility>
#include <vector>

namespace png {

// A Huffman code: the more often a symbol occurs, the shorter.
struct Code {
    std::vector<uint32_t> lengths, codes; // codes with their first bit lowest

    explicit Code(std::vector<uint32_t> counts) : lengths(counts.size()), codes(counts.size())
    {
        do {
            // Joins the two rarest until one is left; flatter counts give shorter codes when one gets too
            // long.
            std::priority_queue<std::pair<uint64_t, size_t>, std::vector<std::pair<uint64_t, size_t>>,
                                std::greater<>>
                rarest;
            std::vector<size_t> parents(2 * counts.size() - 1);
            for (size_t i = 0; i < counts.size(); ++i) {
                counts[i] = counts[i] / 2 + 1;
                rarest.push({counts[i], i});
            }
            for (size_t joined = counts.size(); joined < parents.size(); ++joined) {
                uint64_t count = 0;
                for (int child = 0; child < 2; ++child, rarest.pop()) {
                    count += rarest.top().first;
                    parents[rarest.top().second] = joined;
                }
                rarest.push({count, joined});
            }
            for (size_t i = 0; i < counts.size(); ++i) {
                lengths[i] = 0;
                for (size_t node = i; node + 1 < parents.size(); node = parents[node])
                    ++lengths[i];
            }
        } while (*std::max_element(lengths.begin(), lengths.end()) > 15);

        uint32_t next = 0;
        for (uint32_t length = 1; length <= 15; ++length, next *= 2)
            for (size_t i = 0; i < counts.size(); ++i)
                if (lengths[i] == length) {
                    for (uint32_t bit = 0; bit < length; ++bit)
                        codes[i] |= (next >> bit & 1) << (length - 1 - bit);
                    ++next;
                }
    }
};

class Compressor {
public:
    // Adds a block: its bytes, or how far back and how long the same ones stand.
    std::string block(const std::string& bytes, bool last)
    {
        constexpr uint32_t shortest = 12; // fewer bytes take less room by themselves
        struct Step {
            uint32_t symbol, extra, extraBits, distance, distanceExtra, distanceBits;
        };
        std::vector<Step> steps;
        std::vector<uint32_t> counts(286), distanceCounts(30), latest(1 << 15, UINT32_MAX);
        const uint32_t size = uint32_t(bytes.size());
        for (uint32_t at = 0; at < size;) {
            uint32_t length = 0, from = 0;
            if (at + 4 <= size) {
                uint32_t four = 0;
                for (uint32_t i = 0; i < 4; ++i)
                    four = four << 8 | uint8_t(bytes[at + i]);
                from = std::exchange(latest[four * 2654435761u >> 17], at);
                if (from < at && at - from <= 32768)
                    while (length < 257 && at + length < size && bytes[from + length] == bytes[at + length])
                        ++length;
            }
            Step step{uint8_t(bytes[at]), 0, 0, 0, 0, 0};
            if (length < shortest)
                length = 0;
            if (length) {
                split(length - 3, 3, step.symbol, step.extra, step.extraBits);
                split(at - from - 1, 2, step.distance, step.distanceExtra, step.distanceBits);
                step.symbol += 257;
                ++distanceCounts[step.distance];
            }
            ++counts[step.symbol];
            steps.push_back(step);
            at += length ? length : 1;
        }
        ++counts[256];

        const Code code(counts), distances(distanceCounts);
        put(last, 1);
        put(2, 2);
        put(29 | 29 << 5 | 15 << 10, 14);
        for (int i = 0; i < 19; ++i) // the lengths themselves have a code of four bits
            put(i < 3 ? 0 : 4, 3);
        for (const Code* each : {&code, &distances})
            for (uint32_t length : each->lengths)
                for (int bit = 3; bit >= 0; --bit)
                    put(length >> bit & 1, 1);
        for (const Step& step : steps) {
            put(code.codes[step.symbol], code.lengths[step.symbol]);
            put(step.extra, step.extraBits);
            if (step.symbol > 256) {
                put(distances.codes[step.distance], distances.lengths[step.distance]);
                put(step.distanceExtra, step.distanceBits);
            }
        }
        put(code.codes[256], code.lengths[256]);
        if (last)
            put(0, 7);
        return std::exchange(out_, {});
    }

private:
    // A value's highest bits choose its symbol, the others follow it.
    static void split(uint32_t value, int highest, uint32_t& symbol, uint32_t& extra, uint32_t& extraBits)
    {
        extraBits = uint32_t(std::max(0, int(std::bit_width(value)) - highest));
        symbol = (extraBits << (highest - 1)) + (value >> extraBits);
        extra = value & ((1u << extraBits) - 1);
    }

    void put(uint32_t value, uint32_t bits)
    {
        waiting_ |= uint64_t(value) << count_;
        for (count_ += bits; count_ >= 8; count_ -= 8, waiting_ >>= 8)
            out_ += char(waiting_);
    }

    std::string out_;
    uint64_t waiting_ = 0;
    uint32_t count_ = 0;
};

// The row as differences from what its neighbours foretell, in the way that leaves the smallest ones.
inline std::string filtered(const uint8_t* row, const uint8_t* above, size_t size)
{
    std::string best;
    uint64_t least = UINT64_MAX;
    for (int way = 0; way < 5; ++way) {
        std::string differences(1, char(way));
        uint64_t sum = 0;
        for (size_t i = 0; i < size; ++i) {
            const int left = i < 3 ? 0 : row[i - 3], up = above ? above[i] : 0;
            const int corner = i < 3 || !above ? 0 : above[i - 3];
            const int toLeft = std::abs(up - corner), toUp = std::abs(left - corner),
                      toCorner = std::abs(left + up - 2 * corner);
            const int nearest = toLeft <= toUp && toLeft <= toCorner ? left : toUp <= toCorner ? up : corner;
            const int foretold[] = {0, left, up, (left + up) / 2, nearest};
            const int8_t difference = int8_t(row[i] - foretold[way]);
            differences += char(difference);
            sum += uint64_t(std::abs(int(difference)));
        }
        if (sum < least) {
            least = sum;
            best = std::move(differences);
        }
    }
    return best;
}

} // namespace png

// RGB888 in packed rows. Returns whether the whole file is written.
inline bool writePng(const std::string& path, const std::vector<uint8_t>& rgb, uint32_t width,
                     uint32_t height)
{
    std::ofstream file(path, std::ios::binary);
    const auto number = [](uint32_t n) {
        return std::string{char(n >> 24), char(n >> 16), char(n >> 8), char(n)};
    };
    const auto chunk = [&](const std::string& data) { // its first four letters are its type
        uint32_t crc = ~0u;
        for (uint8_t byte : data) {
            crc ^= byte;
            for (int bit = 0; bit < 8; ++bit)
                crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
        }
        file << number(uint32_t(data.size() - 4)) << data << number(~crc);
    };

    file << "\x89PNG\r\n\x1a\n";
    chunk("IHDR" + number(width) + number(height) + std::string("\x08\x02\0\0\0", 5));
    png::Compressor compressor;
    const size_t row = 3 * size_t(width);
    uint32_t a = 1, b = 0;
    std::string bytes, start = "IDAT\x78\x01";
    for (uint32_t y = 0; y < height; ++y) {
        const uint8_t* const from = &rgb[row * y];
        const std::string differences = png::filtered(from, y ? from - row : nullptr, row);
        for (uint8_t byte : differences) {
            a = (a + byte) % 65521;
            b = (b + a) % 65521;
        }
        bytes += differences;
        const bool last = y + 1 == height;
        if (last || bytes.size() > 1 << 20) {
            chunk(start + compressor.block(bytes, last) + (last ? number(b << 16 | a) : ""));
            start = "IDAT";
            bytes.clear();
        }
    }
    chunk("IEND");
    file.close();
    return bool(file);
}
