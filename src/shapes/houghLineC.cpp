// The line detector. shapes/houghLine.h explains its steps, and how lines are measured.
#include "core/convert.h"
#include "core/scratch.h"
#include "shapes/functions.h"
#include "shapes/houghLine.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace nmb::shapes;

namespace {

// Within a 32 x 32 tile a distance is at most sqrt(32 * 32 + 31 * 31) = 44.6, which rounds to 45,
// so the 46 cells from 0 to 45 suffice. linesPerTile equals the number of peaks that
// localMaxSearchInArea ranks.
constexpr int32_t tileSize = 32, angles = 64, distances = 46, linesPerTile = 3;
// As a float this is slightly more than pi, so angle 32 of 64 becomes slightly more than M_PI_2.
// The comparisons with M_PI_2 thus count it among the angles measured from the right corner, as
// the accumulator does.
constexpr float halfTurn = 3.1415927f;

float angleOf(const HoughTileLine& line)
{
    return float(line.angle) * halfTurn * 0.015625f;
}

// The last column and row of tiles get the rest of the image: of 100 pixels, tile 3 has 100 - 96 =
// 4. x and y must lie inside the grid, or the size isn't positive.
HoughTileInfo tileAt(const HoughLineParams& params, int32_t x, int32_t y)
{
    const auto part = [](int32_t image, int32_t tile, int32_t at) {
        return int16_t(std::min(image - tile * at, tile));
    };
    return {part(params.imageWidth, params.tileWidth, x), part(params.imageHeight, params.tileHeight, y),
            uint16_t(x), uint16_t(y)};
}

uint32_t tileIndex(const HoughLineParams& params, const HoughTileInfo& tile)
{
    return tile.tileX + uint32_t(params.numTilesX) * tile.tileY;
}

// Calculates theta from the line's ends.
void setAngle(HoughGlobalLine& line)
{
    if (line.y2 == line.y1) {
        line.theta = 1.5707964f;
        return;
    }
    // This is the angle of the line's normal, the same whichever end comes first: (0, 10) to (10,
    // 0) gives atan(-10 / -10) = pi / 4. Negative results move up by pi, to match the range of the
    // tile lines' angles. rho isn't adapted.
    line.theta = std::atan((line.x1 - line.x2) / (line.y2 - line.y1));
    if (line.theta < 0)
        line.theta += halfTurn;
}

void addPart(HoughGlobalLine& line, const HoughGlobalLine& part)
{
    // pointCount counts parts, each with two points. When the arrays are full, further parts are
    // dropped: the line's ends can still move, but the final fit uses the stored parts only.
    if (line.pointCount == houghLinePoints / 2)
        return;
    const uint32_t at = 2u * line.pointCount++;
    line.pointX[at] = part.x1;
    line.pointX[at + 1] = part.x2;
    line.pointY[at] = part.y1;
    line.pointY[at + 1] = part.y2;
}

// Whether a tile's line and the reference, a line of the same tile, have nearly the same distance from the
// reference's corner: less than 4 pixels apart. "distance" may be measured from the other upper corner; then
// it is converted.
bool liesBeside(const HoughGlobalLine& reference, float angle, float distance, uint16_t width)
{
    // Nearly parallel lines can be measured from different corners when their angles lie on both
    // sides of pi / 2, or near 0 and pi. A vertical line at column 10 of a tile 32 pixels wide has
    // distance 10 at angle 0, but about 22 at angle 63.
    if (reference.theta < M_PI_2 && angle >= M_PI_2)
        convertDistFromUpRightToUpLeftCorner(angle, distance, &distance, &width);
    else if (reference.theta >= M_PI_2 && angle < M_PI_2)
        convertDistFromUpLeftToUpRightCorner(angle, distance, &distance, &width);
    return std::abs(reference.rho - distance) < 4;
}

// Whether a tile's line, given by "angle" and "distance", continues a line of a neighbour tile that has the
// angle theta and ends at (x, y): it must pass within 4 pixels of this point. x and y are relative to the
// tile of the line that continues. As the lines are nearly parallel, the 4 pixels are measured along the
// normal of the line that ends.
bool continues(float x, float y, float theta, float angle, float distance, uint16_t width)
{
    const double c = cos(double(theta)), s = sin(double(theta));
    // The distance of a line with the angle theta through (x, y), by the formulas of
    // houghCPUAccumInAreaC. It is converted if the other line is measured from the other corner,
    // as the two couldn't be compared otherwise.
    float end;
    if (theta < M_PI_2) {
        end = float(x * c + y * s);
        if (angle >= M_PI_2)
            convertDistFromUpLeftToUpRightCorner(theta, end, &end, &width);
    } else {
        end = float(y * s - (width - x) * c);
        if (angle < M_PI_2)
            convertDistFromUpRightToUpLeftCorner(theta, end, &end, &width);
    }
    return std::abs(end - distance) < 4;
}

// Keeps later searches from taking these lines again. 0xFFFF stands for a slot without a match and
// must not become an index.
void markUsed(HoughTileLine* lines, const uint16_t (&matched)[3])
{
    for (const uint16_t i : matched)
        if (i != 0xFFFF)
            lines[i].used = 1;
}

} // namespace

// ---- one tile

void houghCPUAccumInAreaC(const uint8_t* src, uint32_t srcStride, uint16_t* accum, int32_t x0, int32_t y0,
                          int32_t w, int32_t h, int32_t numAngles, int32_t numDists, const float* cosTab,
                          const float* sinTab)
{
    // Votes are added to what accum holds, so the caller has to clear it for each tile. The two
    // extra cells of a row are empty borders, which let localMaxSearchInArea read all neighbours
    // without range checks.
    const size_t pitch = size_t(numDists) + 2;
    const auto vote = [](uint16_t* row, float distance) { // rounded to whole pixels
        // 3.5 becomes (7 + 1) >> 1 = 4, and 3.4 becomes (6 + 1) >> 1 = 3.
        ++row[(int32_t(distance * 2) + 1) >> 1];
    };
    for (int32_t y = 0; y < h; ++y) {
        const uint8_t* const row = src + size_t(y0 + y) * srcStride + x0;
        for (int32_t x = 0; x < w; ++x) {
            if (!row[x])
                continue;
            uint16_t* cells = accum + pitch + 1;
            int32_t k = 0;
            for (; k < numAngles / 2; ++k, cells += pitch)
                vote(cells, float(x) * cosTab[k] + float(y) * sinTab[k]);
            cells += pitch; // an empty row separates distances from the left and from the right corner
            // In this half the cosine is negative, or almost 0 at pi / 2. Distances from the left
            // corner could be negative and miss the row; counted back from column w they aren't.
            for (; k < numAngles; ++k, cells += pitch)
                vote(cells, float(y) * sinTab[k] - float(w - x) * cosTab[k]);
        }
    }
}

// Keeps the three best cells in descending order; a key that is displaced moves on to the next
// place. The votes are the upper 16 bits and decide first, and among equal votes the larger cell
// number wins. cellIndex must fit into the lower 16 bits.
void addLineIdxToList(uint32_t votes, uint32_t cellIndex, uint32_t list[3])
{
    uint32_t key = votes << 16 | cellIndex;
    for (int i = 0; i < 3; ++i)
        if (key > list[i])
            std::swap(key, list[i]);
}

void localMaxSearchInArea(const uint16_t* accum, int32_t numAngles, int32_t numDists, HoughTileLine* lines,
                          uint16_t* pCount, int32_t threshold, int32_t maxLines)
{
    const int32_t pitch = numDists + 2;
    uint32_t list[3] = {};
    for (int32_t row = 1; row < numAngles + 2; ++row) {
        const uint16_t* const cells = accum + row * pitch;
        uint16_t most = 0; // compilers vectorise the search for it, unlike the loop below
        for (int32_t d = 1; d <= numDists; ++d)
            most = std::max(most, cells[d]);
        for (int32_t d = 1; d <= numDists && most > threshold; ++d) {
            const uint16_t votes = cells[d];
            // Strict towards the earlier neighbours but not the later ones, so that of two equal
            // cells side by side only the first is a peak.
            if (votes > threshold && votes > cells[d - pitch] && votes > cells[d - 1] &&
                votes >= cells[d + pitch] && votes >= cells[d + 1])
                addLineIdxToList(votes, uint32_t(row * pitch + d), list);
        }
    }
    *pCount = 0;
    // A key of 0 is an unfilled place. The lines are stored with the most votes first, three at
    // most even if maxLines is larger.
    for (int32_t rank = 0; rank < maxLines && list[rank]; ++rank) {
        const uint32_t cell = list[rank] & 0xFFFF, row = cell / uint32_t(pitch);
        // The angles from pi / 2 on lie one row further down, behind the empty row. With 48 cells
        // in a row, cell 1640 is row 34, column 8, and so angle 32, distance 7.
        lines[rank] = {uint16_t(row - (int32_t(row) <= numAngles / 2 ? 1 : 2)),
                       uint16_t(cell % uint32_t(pitch) - 1), uint16_t(list[rank] >> 16), 0, uint16_t(rank)};
        ++*pCount;
    }
}

// ---- lines across tiles

uint32_t searchSimilarLinesInTile(const HoughLineParams* params, const HoughTileInfo* tile,
                                  const HoughGlobalLine* reference, HoughGlobalLine* result,
                                  uint16_t matched[3], const HoughTileLine* tileLines, const uint16_t* counts,
                                  const float refPoint[2], uint32_t mode)
{
    const uint32_t index = tileIndex(*params, *tile);
    const HoughTileLine* const lines = tileLines + size_t(index) * uint32_t(params->maxLinesPerTile);
    const float originX = float(params->tileWidth * tile->tileX),
                originY = float(params->tileHeight * tile->tileY);
    const float theta = reference->theta;
    const uint16_t width = uint16_t(tile->width);
    std::fill_n(matched, 3, uint16_t(0xFFFF));
    result->tileX[0] = result->tileX[1] = tile->tileX;
    result->tileY[0] = result->tileY[1] = tile->tileY;

    float xs[6], ys[6], votes = 0;
    uint16_t count = 0;
    for (uint16_t i = 0; i < counts[index] && count < 3; ++i) {
        const HoughTileLine& line = lines[i];
        const float angle = angleOf(line), turn = std::abs(theta - angle);
        // Directions repeat after pi, so a turn of almost pi is a small one too. Angles 1 and 63
        // are 62 steps apart but pass, as across pi it is only 2 steps; 10 and 14 don't pass.
        if (line.used || (turn >= 3 * M_PI / 64 && turn <= 61 * M_PI / 64))
            continue;
        // refPoint has y before x, in pixels of the image. Only the second case reads it, so
        // callers can pass null with houghBeside.
        const bool belongs = mode == houghBeside ? liesBeside(*reference, angle, line.distance, width)
                                                 : continues(refPoint[1] - originX, refPoint[0] - originY,
                                                             theta, angle, line.distance, width);
        if (!belongs)
            continue;
        result->theta = angle;
        result->rho = line.distance;
        computeGlobLineCoords(params, tile, result);
        xs[2 * count] = result->x1;
        xs[2 * count + 1] = result->x2;
        ys[2 * count] = result->y1;
        ys[2 * count + 1] = result->y2;
        votes += line.votes;
        matched[count++] = i;
    }
    if (!count)
        return 0;

    // The regression takes and returns y before x, in the points as well as in origin, size and
    // ends. edges, however, has the width first.
    const float origin[2] = {originY, originX}, size[2] = {float(tile->height), float(tile->width)};
    const uint16_t edges[2] = {uint16_t(tile->width), uint16_t(tile->height)};
    float ends[2][2];
    getLineCoordsByLinearRegression(ys, xs, origin, size, theta, uint16_t(2 * count), ends[0], ends[1]);
    result->x1 = ends[0][1];
    result->y1 = ends[0][0];
    result->x2 = ends[1][1];
    result->y2 = ends[1][0];
    setAngle(*result);
    // The average, so that parallel lines within one tile don't add up: 20 and 16 votes give 18.
    // Votes are summed only from tile to tile.
    result->votes = votes / count;
    for (int i = 0; i < 2; ++i) {
        const float inTile[2] = {ends[i][0] - originY, ends[i][1] - originX};
        uint32_t type = houghNoEdge;
        classifyEdgeType(inTile, &type, edges);
        result->edgeType[i] = uint16_t(type);
    }
    return 1;
}

// Moves one end of the line into the first of three neighbour tiles that continues it, and returns
// 1. With 0 the line is unchanged. The next call starts from the tile that was reached.
uint32_t tryExtendWithPattern(const HoughLineParams* params, HoughTileInfo* scratchTile,
                              HoughGlobalLine* line, HoughGlobalLine* work, uint32_t end,
                              HoughTileLine* tileLines, const uint16_t* counts, const uint32_t pattern[3])
{
    // Steps to the neighbour tile beyond each corner or side.
    constexpr int8_t stepX[8] = {-1, 0, 1, 1, 1, 0, -1, -1}, stepY[8] = {-1, -1, -1, 0, 1, 1, 1, 0};
    float &x = end ? line->x2 : line->x1, &y = end ? line->y2 : line->y1;
    for (int i = 0; i < 3; ++i) {
        const uint32_t side = std::min(pattern[i], uint32_t(houghLeft));
        // Skips the corners that the line can't cross: one that rises to the right never crosses the upper
        // left or the lower right corner of a tile.
        const bool leansRight = line->theta < M_PI_2; // from the lower left to the upper right
        if (((side == houghUpperLeft || side == houghLowerRight) && leansRight) ||
            ((side == houghUpperRight || side == houghLowerLeft) && !leansRight))
            continue;
        const int32_t tileX = line->tileX[end] + stepX[side], tileY = line->tileY[end] + stepY[side];
        if (tileX < 0 || tileX >= params->numTilesX || tileY < 0 || tileY >= params->numTilesY)
            continue;
        *scratchTile = tileAt(*params, tileX, tileY);
        const float from[2] = {y, x};
        uint16_t matched[3];
        if (!searchSimilarLinesInTile(params, scratchTile, line, work, matched, tileLines, counts, from,
                                      houghOnward))
            continue;
        const float segment[4] = {work->x1, work->y1, work->x2, work->y2};
        // The search compared the old end with single lines; this compares it with the segment
        // fitted to them. The negated form also refuses a NaN.
        if (!(calcDistOfPointFromLine(from, segment) < 4))
            continue;

        const float point[2] = {x, y};
        // The end of the new segment farther from the old end becomes the line's end. From (31,
        // 10), a segment from (32, 10) to (63, 12) makes "second" true, and the end moves to (63,
        // 12).
        const bool second =
            calcDistBtwPoints(point, work->y1, work->x1) < calcDistBtwPoints(point, work->y2, work->x2);
        line->votes += work->votes;
        line->tileX[end] = uint16_t(tileX);
        line->tileY[end] = uint16_t(tileY);
        line->edgeType[end] = work->edgeType[second];
        x = second ? work->x2 : work->x1;
        y = second ? work->y2 : work->y1;
        // Has to follow the update of both coordinates. The next search uses this angle, so a line
        // can bend slightly from tile to tile.
        setAngle(*line);
        addPart(*line, *work);
        // Each successful step uses up at least one line, which is why the loop in
        // buildLineFromSegments ends.
        markUsed(tileLines + size_t(tileIndex(*params, *scratchTile)) * uint32_t(params->maxLinesPerTile),
                 matched);
        return 1;
    }
    return 0;
}

uint32_t extendGlobalLine(const HoughLineParams* params, HoughTileInfo* scratchTile, HoughGlobalLine* line,
                          HoughGlobalLine* work, uint32_t end, HoughTileLine* tileLines,
                          const uint16_t* counts)
{
    // For each corner or side of a tile at which a line can end (the edge type): the neighbour tiles in which
    // to look for its continuation. First the one across that corner or side, then the two next to it.
    static constexpr uint32_t patterns[8][3] = {{0, 7, 1}, {1, 0, 2}, {2, 3, 1}, {3, 2, 4},
                                                {4, 3, 5}, {5, 4, 6}, {6, 7, 5}, {7, 0, 6}};
    const uint32_t type = line->edgeType[end];
    // The comparison guards the index into patterns. Type 3, for example, tries the tile to the
    // right, then those to the upper right and lower right.
    return type < houghNoEdge &&
           tryExtendWithPattern(params, scratchTile, line, work, end, tileLines, counts, patterns[type]);
}

void buildLineFromSegments(const HoughLineParams* params, HoughTileInfo* tile, uint32_t candidateIndex,
                           HoughGlobalLine* line, HoughTileLine* tileLines, const uint16_t* counts)
{
    // Found before the line is extended, because the extension overwrites *tile with the
    // neighbours it looks at.
    HoughTileLine* const lines =
        tileLines + size_t(tileIndex(*params, *tile)) * uint32_t(params->maxLinesPerTile);
    const HoughTileLine& seed = lines[candidateIndex];
    line->theta = angleOf(seed);
    line->rho = seed.distance;
    line->votes = seed.votes;
    line->tileX[0] = line->tileX[1] = tile->tileX;
    line->tileY[0] = line->tileY[1] = tile->tileY;
    line->pointCount = 0;

    HoughGlobalLine work;
    uint16_t matched[3];
    // The seed is still unused and matches itself with a difference of 0, so work gets filled.
    // Other lines beside it are merged into the same part.
    searchSimilarLinesInTile(params, tile, line, &work, matched, tileLines, counts, nullptr, houghBeside);
    line->x1 = work.x1;
    line->y1 = work.y1;
    line->x2 = work.x2;
    line->y2 = work.y2;
    line->theta = work.theta;
    line->votes = work.votes;
    std::copy_n(work.edgeType, 2, line->edgeType);
    addPart(*line, work);
    markUsed(lines, matched);
    // One end is followed until no neighbour continues it, then the other, with the angle reached
    // so far.
    for (uint32_t end = 0; end < 2; ++end)
        while (extendGlobalLine(params, tile, line, &work, end, tileLines, counts))
            ;

    const auto [left, right] = std::minmax(line->tileX[0], line->tileX[1]);
    const auto [top, bottom] = std::minmax(line->tileY[0], line->tileY[1]);
    // The rectangle from one end's tile to the other's, cut off at the image's border. Tile rows 2
    // and 3 of 32 pixels in an image 100 pixels high give the origin 64 and the size 100 - 64 =
    // 36.
    const float origin[2] = {float(params->tileHeight * top), float(params->tileWidth * left)};
    const float size[2] = {
        float(std::min<int32_t>((bottom + 1) * params->tileHeight, params->imageHeight)) - origin[0],
        float(std::min<int32_t>((right + 1) * params->tileWidth, params->imageWidth)) - origin[1]};
    float ends[2][2];
    getLineCoordsByLinearRegression(line->pointY, line->pointX, origin, size, line->theta,
                                    uint16_t(2 * line->pointCount), ends[0], ends[1]);
    line->x1 = ends[0][1];
    line->y1 = ends[0][0];
    line->x2 = ends[1][1];
    line->y2 = ends[1][0];
    setAngle(*line);
}

// Starts a line from each tile line that no earlier one has used up. The caller must set
// *pNumLines, as new lines are appended after that many, and all sizes must fit into 16 bits.
void mergeLineSegments(int32_t numTilesX, int32_t numTilesY, int32_t tileWidth, int32_t tileHeight,
                       int32_t numAngles, int32_t imageWidth, int32_t imageHeight, int32_t maxLinesPerTile,
                       HoughTileLine* tileLines, const uint16_t* counts, nmbLineSegment* pLines,
                       uint32_t* pNumLines, int32_t maxLines)
{
    const HoughLineParams params = {int16_t(numTilesX),   int16_t(numTilesY),      int16_t(tileWidth),
                                    int16_t(tileHeight),  int16_t(numAngles),      int16_t(imageWidth),
                                    int16_t(imageHeight), int16_t(maxLinesPerTile)};
    HoughGlobalLine line;
    for (int32_t y = 0; y < numTilesY; ++y)
        for (int32_t x = 0; x < numTilesX; ++x) {
            const size_t tile = size_t(y) * size_t(numTilesX) + size_t(x);
            for (uint32_t i = 0; i < counts[tile]; ++i) {
                if (tileLines[tile * size_t(maxLinesPerTile) + i].used)
                    continue;
                // Lines are built even when pLines is full: that marks their parts in tileLines, which
                // callers can see.
                HoughTileInfo info = tileAt(params, x, y);
                buildLineFromSegments(&params, &info, i, &line, tileLines, counts);
                if (int32_t(*pNumLines) < maxLines)
                    pLines[(*pNumLines)++] = {line.x1, line.y1, line.x2, line.y2};
            }
        }
}

// Finds up to three lines in each tile by voting, then joins them across tiles. It reports no
// lines if a side of the image exceeds 32767 pixels or there is no scratch memory.
void nmbHoughLineu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     float threshold, uint32_t maxLines, uint32_t* pNumLines, nmbLineSegment* pLines)
{
    *pNumLines = 0;
    if (std::max(srcWidth, srcHeight) > INT16_MAX)
        return;
    const int32_t width = int32_t(srcWidth), height = int32_t(srcHeight);
    const int32_t columns = (width + tileSize - 1) / tileSize, rows = (height + tileSize - 1) / tileSize;
    const Size tiles = Size(uint32_t(columns)) * uint32_t(rows);
    const ScratchParts<uint16_t, HoughTileLine> found({tiles, tiles * linesPerTile}, unalignedScratch);
    if (!found)
        return;
    const auto [counts, lines] = found.parts();

    float sines[angles], cosines[angles], angle = 0;
    for (int k = 0; k < angles; ++k) {
        sines[k] = std::sin(angle);
        cosines[k] = std::cos(angle);
        angle += halfTurn / angles;
    }
    // The limit of 1024, the number of a tile's pixels, avoids an overflow.
    const int32_t votes = std::min(toInteger<int32_t>(threshold * 8), 1024) + 8;

    for (int32_t y = 0; y < rows; ++y)
        for (int32_t x = 0; x < columns; ++x) {
            const int32_t left = x * tileSize, top = y * tileSize;
            const int32_t w = std::min(width - left, tileSize), h = std::min(height - top, tileSize);
            int32_t pixels = 0;
            for (int32_t row = top; row < top + h; ++row)
                for (int32_t i = 0; i < w; ++i)
                    pixels += src[size_t(row) * srcStride + size_t(left + i)] != 0;
            const size_t tile = size_t(y) * size_t(columns) + size_t(x);
            counts[tile] = 0;
            // A pixel has one vote per angle, so no cell can get more votes than the tile has
            // pixels. With a threshold of 2 the limit is 2 * 8 + 8 = 24, and a tile with 24 pixels
            // can't have a peak.
            if (pixels <= std::max(votes, 0))
                continue;
            uint16_t accumulator[(angles + 3) * (distances + 2)] = {};
            current(houghCPUAccumInArea_)(src, srcStride, accumulator, left, top, w, h, angles, distances,
                                          cosines, sines);
            localMaxSearchInArea(accumulator, angles, distances, lines + tile * linesPerTile, counts + tile,
                                 votes, linesPerTile);
        }
    // The cap keeps a large maxLines from turning negative as int32_t.
    mergeLineSegments(columns, rows, tileSize, tileSize, angles, width, height, linesPerTile, lines, counts,
                      pLines, pNumLines, int32_t(std::min<uint32_t>(maxLines, INT32_MAX)));
}
