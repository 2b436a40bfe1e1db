/*
 * Holds the portable variants of the contour drawers and of the mask segmentation. A drawer packs
 * its arguments into two canvases, which differ only in colour, and a Contours; drawContours()
 * then walks the outermost contours and drawContour() handles each one together with its nested
 * contours. Holes get their colour while the edges are collected, so the contour's own colour is
 * written after it. The segmentation instead replaces the mask by its filled outer contours, one
 * at a time.
 */
#include "shapes/drawing.h"
#include "shapes/functions.h"

using namespace nmb::shapes;

// Draws a contour with all contours inside it. Draws nothing when they have more points than pointBufferSize,
// the size of the finder's buffer: the hierarchy's links then form a loop.
template <class Canvas>
static void drawContour(const Canvas& canvas, const Canvas& holeCanvas, const Contours& contours,
                        int32_t outermost, uint32_t pointBufferSize, bool outline)
{
    // "points" becomes the size of the edge array, "left" is what remains of the limit. With a
    // limit of 10, contours of 4, 0 and 5 points leave 6, 5 and 0, and "points" is 9; one more
    // contour would fail.
    uint32_t points = 0, left = pointBufferSize;
    // This first walk just counts, so nothing is drawn before the size is known. eachWithin()
    // itself limits the depth but not the number of siblings: a loop among siblings ends because
    // "left" runs out.
    const bool fits = eachWithin(contours, outermost, [&](int32_t contour) {
        const uint32_t here = contours.starts[contour] ? contours.numPoints[contour] : 0;
        // Contours without points count as 1, so that a loop of such contours uses up "left", too.
        const uint32_t taken = std::max(here, 1u);
        // Comparing before subtracting keeps the unsigned "left" from wrapping around.
        if (taken > left)
            return false;
        left -= taken;
        points += here;
        return true;
    });
    if (!fits)
        return;
    // One edge per point is enough: n points give at most n - 1 edges between neighbours and one
    // that closes the contour.
    const Scratch<INMB_Edges> edges(points, unalignedScratch);
    if (!edges)
        return;
    uint32_t count = 0;
    // Appends each contour's edges behind the previous ones. A rejected contour returns 0, so the
    // next one overwrites what it left in the array.
    eachWithin(contours, outermost, [&](int32_t contour) {
        count += retrieveContour<FloatSlopes>(holeCanvas, contours, contour, edges + count);
        return true;
    });
    // Filling the edges in one go keeps nested contours apart. If a row crosses an outer contour
    // in columns 2 and 11 and an inner one in 5 and 8, columns 2 to 4 and 8 to 10 are filled, and
    // 5 to 7 keep what they had, such as the colour of a hole.
    if (outline)
        drawEdges<FloatSlopes>(canvas, edges, count);
    else
        fillEdges<FloatSlopes>(canvas, edges, count);
}

template <class Canvas>
static void drawContours(const Canvas& canvas, const Canvas& holeCanvas, const Contours& contours,
                         uint32_t nContours, uint32_t pointBufferSize, bool outline)
{
    // The walk starts at contour 0, which therefore has to be the first of the outermost ones.
    // nContours is tested for 0 but doesn't limit the walk; the links do.
    const nmbContourLinks* const links = contours.hierarchy;
    if (!nContours || !links)
        return;
    // In a loop 0, 1, 2, 0 "contour" becomes 1, 2, 0 while "ahead" becomes 2, 1, 0: they meet
    // after each contour was drawn once.
    int32_t contour = 0, ahead = 0; // "ahead" moves twice as fast: they meet only where the links form a loop
    do {
        drawContour(canvas, holeCanvas, contours, contour, pointBufferSize, outline);
        contour = links[contour].next;
        // Once negative, "ahead" stays so and is no longer used as an index.
        for (int i = 0; i < 2 && ahead >= 0; ++i)
            ahead = links[ahead].next;
    } while (contour >= 0 && contour != ahead);
}

void nmbDrawContouru8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint32_t nContours, const uint32_t* holeFlag, const uint32_t* numContourPoints,
                       uint32_t* const* contourStartPoints, uint32_t pointBufferSize, const uint32_t*,
                       const nmbContourLinks* hierarchy, uint32_t, uint32_t outline, uint8_t color,
                       uint8_t holeColor)
{
    drawContours<OneChannel>({src, srcStride, color}, {src, srcStride, holeColor},
                             {srcWidth, srcHeight, holeFlag, numContourPoints, contourStartPoints, hierarchy},
                             nContours, pointBufferSize, outline);
}

void nmbDrawContourInterleavedu8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                  uint32_t nContours, const uint32_t* holeFlag,
                                  const uint32_t* numContourPoints, uint32_t* const* contourStartPoints,
                                  uint32_t pointBufferSize, const uint32_t*, const nmbContourLinks* hierarchy,
                                  uint32_t, uint32_t outline, uint8_t color0, uint8_t color1, uint8_t color2,
                                  uint8_t holeColor0, uint8_t holeColor1, uint8_t holeColor2)
{
    drawContours<Interleaved>(
        {src, srcStride, {color0, color1, color2}}, {src, srcStride, {holeColor0, holeColor1, holeColor2}},
        {srcWidth, srcHeight, holeFlag, numContourPoints, contourStartPoints, hierarchy}, nContours,
        pointBufferSize, outline);
}

void nmbDrawContourPlanaru8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint32_t nContours, const uint32_t* holeFlag, const uint32_t* numContourPoints,
                             uint32_t* const* contourStartPoints, uint32_t pointBufferSize, const uint32_t*,
                             const nmbContourLinks* hierarchy, uint32_t, uint32_t outline, uint8_t color0,
                             uint8_t color1, uint8_t color2, uint8_t holeColor0, uint8_t holeColor1,
                             uint8_t holeColor2)
{
    // The canvases take the height as well, since they need it to find the second and third plane.
    drawContours<Planar>({src, srcStride, {color0, color1, color2}, srcHeight},
                         {src, srcStride, {holeColor0, holeColor1, holeColor2}, srcHeight},
                         {srcWidth, srcHeight, holeFlag, numContourPoints, contourStartPoints, hierarchy},
                         nContours, pointBufferSize, outline);
}

void nmbSegmentFGMasku8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint32_t,
                         uint32_t minContourPoints)
{
    constexpr char source[] = "src/cpu/nimbroSegmentMaskC";
    constexpr uint32_t maxContours = 126;
    uint32_t numPoints[maxContours];
    uint32_t* starts[maxContours];
    nmbContourLinks hierarchy[maxContours];
    // A border passes a pixel up to four times, and each time adds two values.
    const Size pointBufferSize = Size(srcWidth) * srcHeight * 8;
    // For a mask of 640 by 480 pixels these are 640 * 480 * 8 = 2457600 values.
    const Scratch<uint32_t> pointBuffer(pointBufferSize, unalignedScratch);
    NMB_ASSERT(source, 1649, , pointBuffer);
    nmbContourHandle* const handle = nmbFindContoursAllocate(srcStride);
    if (!handle)
        return;
    uint32_t count = 0;
    nmbFindContoursExternalu8(src, srcWidth, srcHeight, srcStride, maxContours, &count, numPoints, starts,
                              pointBuffer, pointBufferSize.value(), hierarchy, handle);
    nmbFindContoursDelete(handle);

    // The mask is input and output, so it may be cleared only after the finder has read it. The
    // bytes between the width and the stride become 0, too.
    memset(src, 0, size_t(srcStride) * srcHeight);
    for (uint32_t i = 0; i < count; ++i) {
        // The limit counts points, not area. A contour below it stays erased.
        if (numPoints[i] < minContourPoints)
            continue;
        // Each contour has its own array and is filled alone, so nothing inside it is left open.
        // If there is no memory for one, the loop goes on with the next.
        const Scratch<INMB_Edges> edges(numPoints[i], unalignedScratch);
        if (edges)
            fillEdges<FloatSlopes>(OneChannel{src, srcStride, 255}, edges,
                                   retrieveEdges(numPoints[i], starts[i], +edges));
    }
}
