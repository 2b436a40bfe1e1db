// The demo's picture consists of panels in two columns, each with a caption. Some have two halves to compare.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

using Bytes = std::vector<uint8_t>;

// RGB888 in packed rows.
struct Picture {
    static constexpr uint32_t width = 480, height = 270, half = width / 2;

    Bytes rgb = Bytes(3 * width * height);

    uint8_t* at(uint32_t x, uint32_t y) { return &rgb[3 * (size_t(y) * width + x)]; }
};

constexpr uint8_t frameColour = 28;

// An evening in a harbour town. The sun sinks as the time goes from 0 to 1.
Picture scene(float time = 0);

struct Balloon {
    float x, y, radius; // centre and radius of the balloon without its basket, in pixels

    enum Part { Outside, Surroundings, Inside };

    void draw(Picture& picture) const;
    // Draws the balloon, and around it the sky of another day.
    void drawWithDay(Picture& picture) const;
    // Tells where a pixel lies. The surroundings reach 6 pixels from the balloon.
    Part at(uint32_t x, uint32_t y) const;
};

// Draws the line between the two halves.
inline void divide(Picture& picture)
{
    for (uint32_t y = 0; y < Picture::height; ++y)
        for (uint32_t x = 0; x < 3 * 4; ++x)
            picture.at(Picture::half - 2, y)[x] = frameColour;
}

// Each function draws one panel, over the scene that it is given.
void follow(Picture& picture);
void cutOut(Picture& picture);
void removeObject(Picture& picture);
void clone(Picture& picture);
void difference(Picture& picture);
void cameraFrame(Picture& picture);
void drawings(Picture& picture);
void filters(Picture& picture);
void contours(Picture& picture);
void lines(Picture& picture);
void corners(Picture& picture);
void flow(Picture& picture);
void alignment(Picture& picture);
void views(Picture& picture);
