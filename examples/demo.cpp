// Shows the library at work: a picture with a panel for each theme.
#include "nimbro.h"
#include "panel.h"
#include "png.h"

#include <algorithm>
#include <cstdio>

int main(int count, char** arguments)
{
    const char* path = count > 1 ? arguments[1] : "demo.png";
    nmbSetOperationMode(nmbModeCpuOnly);

    constexpr size_t row = 3 * Picture::width;
    const size_t rows = (panels().size() + 1) / 2 * Picture::height;
    Bytes all(2 * row * rows);
    for (size_t i = 0; i < panels().size(); ++i) {
        Picture picture = scene();
        panels()[i].draw(picture);
        for (uint32_t y = 0; y < Picture::height; ++y)
            std::copy_n(picture.at(0, y), row, &all[(i / 2 * Picture::height + y) * 2 * row + i % 2 * row]);
        printf("%s%s", i ? (i % 2 ? " | " : "\n") : "", panels()[i].shows);
    }
    printf("\n");

    if (!writePng(path, all, 2 * Picture::width, uint32_t(rows))) {
        fprintf(stderr, "%s can't be written.\n", path);
        return 1;
    }
    printf("The picture: %s\n", path);
}
