// The steps of the line detector: a Hough transform finds the strongest lines in each tile of the image, and
// lines that continue each other in neighbouring tiles are joined.
//
// A line in a tile is given by the angle of its normal, theta, from 0 to pi, and its distance from a corner
// of the tile, rho: from the upper left corner when theta is below pi / 2, else from the upper right one. So
// no distance is negative. Single points are y before x, segments x before y.
#pragma once

#include "nimbro/shapes.h"

NIMBRO_BEGIN

// A line found in a tile.
typedef struct HoughTileLine {
    uint16_t angle;    // theta in units of pi / 64
    uint16_t distance; // rho in pixels
    uint16_t votes;
    uint16_t used; // 1 once it is part of a line across tiles
    uint16_t rank; // among the tile's lines, 0 for the strongest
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

// A line across tiles, in the image's coordinates. It grows by one tile after another at both ends; its part
// in each tile is a segment. Arrays of two hold a value for each end.
typedef struct HoughGlobalLine {
    float x1, y1, x2, y2;
    float theta;
    float votes;
    float rho;
    float pointX[houghLinePoints], pointY[houghLinePoints]; // the two ends of every part
    uint16_t tileX[2], tileY[2];
    uint16_t edgeType[2];
    uint16_t pointCount; // the number of parts, each with two points
} HoughGlobalLine;

// Edge types: the corner or side of a tile at which a line ends, clockwise from the upper left corner.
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

// Writes a tile's strongest lines, up to maxLines, which is at most 3: the accumulator's local maxima with
// more votes than the threshold.
NIMBRO_API void localMaxSearchInArea(const uint16_t* accum, int32_t numAngles, int32_t numDists,
                                     HoughTileLine* lines, uint16_t* pCount, int32_t threshold,
                                     int32_t maxLines);
// Inserts a cell into the list of the three cells with the most votes. Entries are votes << 16 | cellIndex,
// in descending order.
NIMBRO_API void addLineIdxToList(uint32_t votes, uint32_t cellIndex, uint32_t list[3]);

// Set the two points where a line crosses the border of its tile. rho is the distance from the corner in the
// function's name, size the tile's width and height. For a line that misses the tile, these points lie
// outside it. Both are (-1, -1) if the line's point nearest to the corner lies beyond the tile's side and
// also below the tile.
NIMBRO_API void getLineCoordsInTileFromUpperLeft(float theta, float rho, const uint16_t size[2], float p1[2],
                                                 float p2[2]);
NIMBRO_API void getLineCoordsInTileFromUpperRight(float theta, float rho, const uint16_t size[2], float p1[2],
                                                  float p2[2]);
// Sets *type to the corner or side of the tile on which the point lies: a value of the enum above. Leaves it
// as it is when x is NaN.
NIMBRO_API void classifyEdgeType(const float p[2], uint32_t* type, const uint16_t size[2]);
// Sets the ends of a line in a single tile from theta and rho. The end with the smaller edge type comes
// first.
NIMBRO_API void computeGlobLineCoords(const HoughLineParams* params, const HoughTileInfo* tile,
                                      HoughGlobalLine* line);
// Convert rho between the two upper corners of a tile: from a line's distance from the first corner in the
// function's name to the same line's distance from the second.
NIMBRO_API void convertDistFromUpLeftToUpRightCorner(float theta, float rho, float* out,
                                                     const uint16_t* width);
NIMBRO_API void convertDistFromUpRightToUpLeftCorner(float theta, float rho, float* out,
                                                     const uint16_t* width);

// ---- points and lines

// The distance of a point from the line through a segment; -1 when the segment's ends are the same.
NIMBRO_API float calcDistOfPointFromLine(const float p[2], const float segment[4]);
// The squared distance of two points. Unlike in all other functions, p is x before y.
NIMBRO_API float calcDistBtwPoints(const float p[2], float y, float x);
// Fits a = intercept + slope * b to n pairs. Both results are FLT_MAX when all b are the same.
NIMBRO_API void linearRegression(const float* a, const float* b, uint16_t n, float* slope, float* intercept);
// Fits a line to n points and clips it to a rectangle, given by its upper left corner (y before x) and its
// size (height before width). theta, the line's approximate angle, decides along which axis the fit runs.
NIMBRO_API void getLineCoordsByLinearRegression(const float* ys, const float* xs, const float origin[2],
                                                const float size[2], float theta, uint16_t n, float out1[2],
                                                float out2[2]);

// ---- lines across tiles. tileLines has maxLinesPerTile entries for each tile, of which counts[tile] are
// lines.

// Puts together the lines that continue from tile to tile, and appends all lines to pLines until it has
// maxLines.
NIMBRO_API void mergeLineSegments(int32_t numTilesX, int32_t numTilesY, int32_t tileWidth, int32_t tileHeight,
                                  int32_t numAngles, int32_t imageWidth, int32_t imageHeight,
                                  int32_t maxLinesPerTile, HoughTileLine* tileLines, const uint16_t* counts,
                                  nmbLineSegment* pLines, uint32_t* pNumLines, int32_t maxLines);
// Starts a line from the line "candidateIndex" of *tile, extends it at both ends as far as possible and marks
// all its parts as used. *tile then serves as working memory: its content is lost.
NIMBRO_API void buildLineFromSegments(const HoughLineParams* params, HoughTileInfo* tile,
                                      uint32_t candidateIndex, HoughGlobalLine* line,
                                      HoughTileLine* tileLines, const uint16_t* counts);
// The modes of searchSimilarLinesInTile(): which lines it looks for.
enum {
    houghBeside, // lines close to the reference, which lies in the same tile
    houghOnward, // lines that continue the reference, which ends at refPoint in a neighbour tile
};
// Searches a tile for up to three unused lines that are nearly parallel to the reference and match it as
// "mode" says. Their indices go to "matched", whose other entries become 0xFFFF. "result" becomes a single
// segment, fitted to the lines found. Returns 0 when none is found, else 1.
NIMBRO_API uint32_t searchSimilarLinesInTile(const HoughLineParams* params, const HoughTileInfo* tile,
                                             const HoughGlobalLine* reference, HoughGlobalLine* result,
                                             uint16_t matched[3], const HoughTileLine* tileLines,
                                             const uint16_t* counts, const float refPoint[2], uint32_t mode);
// Extend a line at one end (0 or 1) into a neighbour tile. Return 0 when no neighbour has a line that
// continues this one, else 1. scratchTile and work are working memory. tryExtendWithPattern tries three
// neighbours in turn: pattern[i] is the edge type of the tile's corner or side beyond which neighbour i lies.
// extendGlobalLine calls it with the pattern for the edge type at which the line ends.
NIMBRO_API uint32_t extendGlobalLine(const HoughLineParams* params, HoughTileInfo* scratchTile,
                                     HoughGlobalLine* line, HoughGlobalLine* work, uint32_t end,
                                     HoughTileLine* tileLines, const uint16_t* counts);
NIMBRO_API uint32_t tryExtendWithPattern(const HoughLineParams* params, HoughTileInfo* scratchTile,
                                         HoughGlobalLine* line, HoughGlobalLine* work, uint32_t end,
                                         HoughTileLine* tileLines, const uint16_t* counts,
                                         const uint32_t pattern[3]);

NIMBRO_END
