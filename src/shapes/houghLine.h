// The geometry of lines in the tiles of the Hough transform.
//
// A line has a normal angle and a distance along the normal from a corner of its tile, so that no distance is
// negative: below a quarter turn from the upper left corner, from there on from the upper right one. Both are
// measured in the tile's own columns and rows. Single points are y before x, segments x before y.
#pragma once

#include "nimbro/shapes.h"

NIMBRO_BEGIN

// A line found in a tile: the third strongest has rank 2.
typedef struct HoughTileLine {
    uint16_t angle; // in parts of a half turn
    uint16_t distance;
    uint16_t votes;
    uint16_t used; // 1 once it belongs to a line of the image
    uint16_t rank;
} HoughTileLine;

typedef struct HoughLineParams {
    int16_t numTilesX, numTilesY;
    int16_t tileWidth, tileHeight;
    int16_t numAngles;
    int16_t imageWidth, imageHeight;
    int16_t maxLinesPerTile;
} HoughLineParams;

typedef struct HoughTileInfo {
    int16_t width, height; // smaller at the image's right and lower border
    uint16_t tileX, tileY;
} HoughTileInfo;

enum { houghLinePoints = 512 };

// A line of the image while tiles are added at its ends.
typedef struct HoughGlobalLine {
    float x1, y1, x2, y2;
    float theta;
    float votes;
    float rho;
    float pointX[houghLinePoints], pointY[houghLinePoints]; // ends of its parts, two for each
    uint16_t tileX[2], tileY[2];
    uint16_t edgeType[2];
    uint16_t pointCount; // parts
} HoughGlobalLine;

// Where on a tile's border a line ends, clockwise from the upper left corner.
enum {
    houghUpperLeft,
    houghTop,
    houghUpperRight,
    houghRight,
    houghLowerRight,
    houghBottom,
    houghLowerLeft,
    houghLeft,
    houghNoEdge
};

// ---- one tile

// Writes a tile's strongest lines: cells with more votes than the threshold and their neighbours at the
// sides.
NIMBRO_API void localMaxSearchInArea(const uint16_t* accum, int32_t numAngles, int32_t numDists,
                                     HoughTileLine* lines, uint16_t* pCount, int32_t threshold,
                                     int32_t maxLines);
// Keeps the three largest keys, votes before cells, in descending order.
NIMBRO_API void addLineIdxToList(uint32_t votes, uint32_t cellIndex, uint32_t list[3]);

// The points where a line crosses its tile's border, (-1, -1) when it misses the tile. The size is width and
// height.
NIMBRO_API void getLineCoordsInTileFromUpperLeft(float theta, float rho, const uint16_t size[2], float p1[2],
                                                 float p2[2]);
NIMBRO_API void getLineCoordsInTileFromUpperRight(float theta, float rho, const uint16_t size[2], float p1[2],
                                                  float p2[2]);
NIMBRO_API void classifyEdgeType(const float p[2], uint32_t* type, const uint16_t size[2]);
// Sets a line's ends from its angle and distance, the one with the smaller edge type first.
NIMBRO_API void computeGlobLineCoords(const HoughLineParams* params, const HoughTileInfo* tile,
                                      HoughGlobalLine* line);
NIMBRO_API void convertDistFromUpLeftToUpRightCorner(float theta, float rho, float* out,
                                                     const uint16_t* width);
NIMBRO_API void convertDistFromUpRightToUpLeftCorner(float theta, float rho, float* out,
                                                     const uint16_t* width);

// ---- points and lines

// -1 when the segment is a point.
NIMBRO_API float calcDistOfPointFromLine(const float p[2], const float segment[4]);
// Squared; this point alone is x before y.
NIMBRO_API float calcDistBtwPoints(const float p[2], float y, float x);
// Fits a = intercept + slope * b. Both are the largest float when all b are the same.
NIMBRO_API void linearRegression(const float* a, const float* b, uint16_t n, float* slope, float* intercept);
// Fits a line of about this normal angle to points and cuts it at a rectangle: origin is y before x, size
// height before width.
NIMBRO_API void getLineCoordsByLinearRegression(const float* ys, const float* xs, const float origin[2],
                                                const float size[2], float theta, uint16_t n, float out1[2],
                                                float out2[2]);

// ---- lines across tiles

NIMBRO_API void mergeLineSegments(int32_t numTilesX, int32_t numTilesY, int32_t tileWidth, int32_t tileHeight,
                                  int32_t numAngles, int32_t imageWidth, int32_t imageHeight,
                                  int32_t maxLinesPerTile, HoughTileLine* tileLines, const uint16_t* counts,
                                  nmbLineSegment* pLines, uint32_t* pNumLines, int32_t maxLines);
NIMBRO_API void buildLineFromSegments(const HoughLineParams* params, HoughTileInfo* tile,
                                      uint32_t candidateIndex, HoughGlobalLine* line,
                                      HoughTileLine* tileLines, const uint16_t* counts);
// Which of a tile's lines belong to another one.
enum {
    houghBeside, // those that lie beside it: it is one of the same tile
    houghOnward, // those that go on where it ends: it is one of the next tile
};
// Fits one segment to the tile's lines that belong to the reference, which ends at refPoint. Returns whether
// there are any.
NIMBRO_API uint32_t searchSimilarLinesInTile(const HoughLineParams* params, const HoughTileInfo* tile,
                                             const HoughGlobalLine* reference, HoughGlobalLine* result,
                                             uint16_t matched[3], const HoughTileLine* tileLines,
                                             const uint16_t* counts, const float refPoint[2], uint32_t mode);
// Move one end of a line into a neighbour tile; return whether there was a way.
NIMBRO_API uint32_t extendGlobalLine(const HoughLineParams* params, HoughTileInfo* scratchTile,
                                     HoughGlobalLine* line, HoughGlobalLine* work, uint32_t end,
                                     HoughTileLine* tileLines, const uint16_t* counts);
NIMBRO_API uint32_t tryExtendWithPattern(const HoughLineParams* params, HoughTileInfo* scratchTile,
                                         HoughGlobalLine* line, HoughGlobalLine* work, uint32_t end,
                                         HoughTileLine* tileLines, const uint16_t* counts,
                                         const uint32_t pattern[3]);

NIMBRO_END
