// The demo's picture consists of panels in two columns, each with a caption. One that compares has its two
// halves beside each other.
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

// An evening in a harbour town; the sun sinks with time.
Picture scene(float time = 0);

// A balloon over it, or a brighter one of another day with the sky around it.
struct Balloon {
    float x, y, radius; // of its envelope

    enum Part { Outside, Surroundings, Inside };

    void draw(Picture& picture) const;
    void drawWithDay(Picture& picture) const;
    // The surroundings are a few pixels wide.
    Part at(uint32_t x, uint32_t y) const;
};

// Parts the two halves.
inline void divide(Picture& picture)
{
    for (uint32_t y = 0; y < Picture::height; ++y)
        for (uint32_t x = 0; x < 3 * 4; ++x)
            picture.at(Picture::half - 2, y)[x] = frameColour;
}

// The panels: each is given the scene, and draws.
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
