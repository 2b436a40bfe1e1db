// Small letters, drawn with a round pen.
#pragma once

#include "panel.h"

#include <algorithm>
#include <cmath>
#include <string_view>

// The letters from "a" to "z" as lines between points. Two digits are a point's column and row, counted from
// the upper left. A blank lifts the pen.
constexpr std::string_view letters[] = {"3236 3322120305162635",
                                        "0006 0312223335261605",
                                        "3322120305162635",
                                        "3036 3322120305162635",
                                        "04343322120305162635",
                                        "30201116 0222",
                                        "3237281807 3322120305162635",
                                        "0006 0312223336",
                                        "0206 0000",
                                        "121718 1010",
                                        "0006 3205 1336",
                                        "0006",
                                        "0206 03122326 23324346",
                                        "0206 0312223336",
                                        "122233352616050312",
                                        "0208 0312223335261605",
                                        "3238 3322120305162635",
                                        "0206 03122232",
                                        "33221203142435261605",
                                        "10152636 0222",
                                        "0205162635 3236",
                                        "022642",
                                        "0216233642",
                                        "0236 3206",
                                        "0226 4218",
                                        "02320636"};

// Writes a text whose upper left corner is (x, y), into an image with packed rows of "rowWidth" pixels.
inline void write(Bytes& rgb, uint32_t rowWidth, float x, float y, std::string_view text)
{
    constexpr float scale = 1.75f, pen = 0.95f;
    const auto dab = [&](float atX, float atY) {
        for (int row = int(atY) - 2; row <= int(atY) + 3; ++row)
            for (int column = int(atX) - 2; column <= int(atX) + 3; ++column) {
                const float ink = pen + 0.5f - std::hypot(float(column) - atX, float(row) - atY);
                uint8_t* const pixel = &rgb[3 * (size_t(row) * rowWidth + size_t(column))];
                for (int channel = 0; channel < 3; ++channel)
                    pixel[channel] = std::max(pixel[channel], uint8_t(240 * std::clamp(ink, 0.f, 1.f)));
            }
    };
    for (const char letter : text) {
        std::string_view strokes = letter == ','    ? "1507"
                                   : letter == '\'' ? "1002"
                                   : letter == ':'  ? "0202 0606"
                                                    : "";
        if (letter >= 'a' && letter <= 'z')
            strokes = letters[letter - 'a'];
        float right = strokes.empty() ? 1 : 0;
        for (size_t i = 0; i + 1 < strokes.size(); i += 2) {
            if (strokes[i] == ' ')
                ++i;
            const float fromX = float(strokes[i] - '0'), fromY = float(strokes[i + 1] - '0');
            const bool ends = i + 3 >= strokes.size() || strokes[i + 2] == ' ';
            const float toX = ends ? fromX : float(strokes[i + 2] - '0');
            const float toY = ends ? fromY : float(strokes[i + 3] - '0');
            for (float share = 0; share <= 1; share += 0.125f)
                dab(x + scale * (fromX + share * (toX - fromX)), y + scale * (fromY + share * (toY - fromY)));
            right = std::max(right, fromX);
        }
        x += scale * (right + 1.9f);
    }
}
