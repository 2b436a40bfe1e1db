#include "nimbro.h"
#include "panel.h"

namespace {

const AddPanel change("what changed until the next frame", [](Picture& picture) {
    constexpr uint32_t width = 3 * Picture::width, height = Picture::height;
    const Picture next = scene(1);
    uint8_t* const rgb = picture.rgb.data();
    nmbAbsDiffu8(rgb, next.rgb.data(), width, height, 0, rgb, 0);
    nmbAddWeightedu8(rgb, width, height, 0, rgb, 0, 1.5f, 1.5f, rgb, 0); // three times as bright
});

} // namespace
