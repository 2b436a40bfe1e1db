// The demo's picture consists of panels, in rows of two. A theme adds its own from a source file beside this
// one:
//
//     const AddPanel edges("its edges", [](Picture& picture) { ... });
#pragma once

#include <cstdint>
#include <cstdlib>
#include <vector>

using Bytes = std::vector<uint8_t>;

// RGB888 in packed rows.
struct Picture {
    static constexpr uint32_t width = 640, height = 360;

    Bytes rgb = Bytes(3 * width * height);

    uint8_t* at(uint32_t x, uint32_t y) { return &rgb[3 * (size_t(y) * width + x)]; }
};

// An evening in a harbour town; the sun sinks with time.
Picture scene(float time = 0);

struct Panel {
    const char* shows;
    void (*draw)(Picture&); // is given the scene
};

inline std::vector<Panel>& panels()
{
    static std::vector<Panel> all;
    return all;
}

struct AddPanel {
    AddPanel(const char* shows, void (*draw)(Picture&)) { panels().push_back({shows, draw}); }
};
