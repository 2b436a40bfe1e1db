// Shows the library at work: a picture with a panel for each theme.
#include "../png.h"
#include "lettering.h"
#include "nimbro.h"
#include "panel.h"

#include <algorithm>
#include <cstdio>

namespace {

struct Panel {
    void (*draw)(Picture&);
    const char *caption, *second; // below the picture's left and right half
};

constexpr Panel panels[] = {
    {follow, "follow: marked once", "found in all frames after"},
    {cutOut, "cut out: some strokes", "the object alone"},
    {removeObject, "remove: what is in the way", "the gap filled"},
    {clone, "clone: from another day", "its colours blended in"},
    {cameraFrame, "convert: a camera's luma", "and its chroma, to colours"},
    {difference, "compare: a frame", "what moves until the next"},
    {drawings, "find edges: for a pencil, a blueprint, ink", nullptr},
    {filters, "filter: blur, dilate, erode, specks, threshold", nullptr},
    {contours, "trace contours: of all that shines", nullptr},
    {lines, "find lines", nullptr},
    {corners, "find corners", nullptr},
    {flow, "measure motion: the camera comes nearer", nullptr},
    {alignment, "match: a view from elsewhere", "laid over this one in squares"},
    {views, "scale and warp", nullptr},
};
constexpr size_t features = 4;

constexpr uint32_t gap = 8, captionHeight = 26;
constexpr uint32_t width = 3 * gap + 2 * Picture::width;
constexpr uint32_t rowHeight = Picture::height + captionHeight + gap;

} // namespace

int main(int count, char** arguments)
{
    if (count != 3) {
        fprintf(stderr, "Usage: %s ALL.png FEATURES.png\n", arguments[0]);
        return 2;
    }
    nmbSetOperationMode(nmbModeCpuOnly);

    const Picture town = scene();
    Bytes all;
    for (size_t i = 0; i < std::size(panels); ++i) {
        const uint32_t left = gap + i % 2 * (Picture::width + gap), top = gap + uint32_t(i / 2) * rowHeight;
        all.resize(3 * size_t(width) * (top + rowHeight), frameColour);
        Picture picture = town;
        panels[i].draw(picture);
        for (uint32_t y = 0; y < Picture::height; ++y)
            std::copy_n(picture.at(0, y), 3 * Picture::width, &all[3 * ((top + y) * width + left)]);
        write(all, width, float(left + 2), float(top + Picture::height + 8), panels[i].caption);
        if (panels[i].second)
            write(all, width, float(left + Picture::half + 2), float(top + Picture::height + 8),
                  panels[i].second);
    }

    const uint32_t height = uint32_t(all.size() / 3 / width);
    const uint32_t featuresHeight = gap + features / 2 * rowHeight;
    for (const auto& [path, rows] :
         {std::pair(arguments[1], height), std::pair(arguments[2], featuresHeight)}) {
        if (!writePng(path, all.data(), width, rows, 3)) {
            fprintf(stderr, "%s can't be written.\n", path);
            return 1;
        }
    }
    printf("The picture: %s\n", arguments[1]);
}
