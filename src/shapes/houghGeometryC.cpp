/*
 * Turns a line's theta and rho into the points where it crosses its tile's border, and fits lines
 * to points. computeGlobLineCoords() picks the corner function that suits theta, has
 * classifyEdgeType() name the part of the border for both points, then moves them into the image's
 * coordinates and orders them. getLineCoordsByLinearRegression() clips what linearRegression()
 * fits. Nothing is kept between calls.
 */
#include "shapes/houghLine.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

// The two points where a line crosses the border of its tile, y before x. The setters take coordinates in
// double precision and round them to float.
struct Crossing {
    // These are the caller's arrays, so a step can read back a point set just before, rounded to
    // float.
    float *p1, *p2;

    void set(double y1, double x1, double y2, double x2) const
    {
        setFirst(y1, x1);
        setSecond(y2, x2);
    }
    void setFirst(double y, double x) const { p1[0] = float(y), p1[1] = float(x); }
    void setSecond(double y, double x) const { p2[0] = float(y), p2[1] = float(x); }
    void setMissed() const { set(-1, -1, -1, -1); }
};

// Both borders count as inside, so a line along the tile's edge is kept. NaN is not within.
bool within(float value, float end)
{
    return 0 <= value && value <= end;
}

// Whether the line with this normal is closer to horizontal than to vertical.
bool isFlat(float theta)
{
    return theta > M_PI_4 && theta < 3 * M_PI_4;
}

// n must not be 0, or the result is NaN.
float mean(const float* values, uint16_t n)
{
    float sum = 0;
    for (uint16_t i = 0; i < n; ++i)
        sum += values[i];
    return sum / n;
}

} // namespace

// getLineCoordsInTileFromUpperLeft() and getLineCoordsInTileFromUpperRight() begin at the line's "foot", its
// point that is nearest to the corner: there the normal through the corner meets the line.

void getLineCoordsInTileFromUpperLeft(float theta, float rho, const uint16_t size[2], float p1[2],
                                      float p2[2])
{
    const Crossing crossing = {p1, p2};
    const float w = size[0], h = size[1];
    const double c = cos(double(theta)), s = sin(double(theta)), t = tan(double(theta));
    const float footX = float(rho * c), footY = float(rho * s);
    const bool inColumns = within(footX, w), inRows = within(footY, h);
    if (!inColumns && !inRows)
        return crossing.setMissed();
    // A vertical line needs its own case: s and t are 0, and the branches below divide by them.
    if (theta == 0)
        return crossing.set(0, footX, h, footX);
    // x falls by t for each row down. With w = h = 32, theta = pi / 4 and rho = 20, the foot is
    // (14.1, 14.1) and top is 28.3, so the line starts on the upper side. back is 17.9, more than
    // footX, so it ends on the left side at y = rho / s = 28.3.
    if (inColumns && inRows) {
        const double top = rho / c, back = t * (double(h) - footY);
        if (top <= w)
            crossing.setFirst(0, top);
        else
            crossing.setFirst((top - w) / t, w);
        if (back <= footX)
            crossing.setSecond(h, footX - back);
        else
            crossing.setSecond(rho / s, 0);
    } else if (footX > w && inRows) {
        // The foot is right of the tile, so follow the line down to x = w. The second point is
        // derived from p1, which must be set first. If p1[0] exceeds h, both points end up
        // outside.
        crossing.setFirst(footY + (double(footX) - w) / t, w);
        const double back = t * (double(h) - p1[0]);
        if (back < w)
            crossing.setSecond(h, w - back);
        else
            crossing.setSecond(h - (back - w) / t, 0);
    } else if (inColumns && footY > h) {
        // The foot is below the tile: here the lower point comes first, and the upper one is
        // derived from it.
        crossing.setSecond(h, footX + t * (double(footY) - h));
        const double up = (double(w) - p2[1]) / t;
        if (up < h)
            crossing.setFirst(h - up, w);
        else
            crossing.setFirst(0, p2[1] + t * h);
    } else {
        // The foot is left of the tile or above it, which can't happen for theta from 0 to below
        // pi / 2 and rho of at least 0.
        crossing.setMissed();
    }
}

void getLineCoordsInTileFromUpperRight(float theta, float rho, const uint16_t size[2], float p1[2],
                                       float p2[2])
{
    const Crossing crossing = {p1, p2};
    const float w = size[0], h = size[1];
    const double c = cos(double(theta)), s = sin(double(theta)), t = tan(double(theta));
    const float footX = float(w + rho * c), footY = float(rho * s);
    const bool inColumns = within(footX, w), inRows = within(footY, h);
    if (!inColumns && !inRows)
        return crossing.setMissed();
    // Near pi / 2, t becomes huge and changes its sign, so the products below would be useless.
    // Such a line counts as horizontal.
    if (std::abs(double(theta - 1.5707964f)) < 1e-5)
        return crossing.set(footY, 0, footY, w);
    // t is negative from here on, so x grows with y. With w = h = 32, theta = 3 * pi / 4 and rho =
    // 20, the foot is at x = 17.9, y = 14.1. The line starts at the top at x = 3.7 and leaves on
    // the right at y = 28.3.
    if (inColumns && inRows) {
        const double ahead = t * (double(footY) - h);
        if (-footY * t < footX)
            crossing.setFirst(0, footX + footY * t);
        else
            crossing.setFirst(footY + footX / t, 0);
        if (ahead <= double(w) - footX)
            crossing.setSecond(h, footX + ahead);
        else
            crossing.setSecond(footY + (double(footX) - w) / t, w);
    } else if (footX < 0 && inRows) {
        // Mirrors the case of a foot beyond the right side: enter at x = 0, then go on from p1.
        crossing.setFirst(footY + footX / t, 0);
        const double ahead = t * (double(p1[0]) - h);
        if (ahead < w)
            crossing.setSecond(h, ahead);
        else
            crossing.setSecond(p1[0] - w / t, w);
    } else if (inColumns && footY > h) {
        crossing.setSecond(h, footX - t * (double(h) - footY));
        if (-p2[1] / t < h)
            crossing.setFirst(h + p2[1] / t, 0);
        else
            crossing.setFirst(0, p2[1] + t * h);
    } else {
        crossing.setMissed();
    }
}

// Corners reach half a pixel along both sides and are tested last. Between them, only a y of
// exactly 0 means the upper side, which the literal 0 in the crossing functions ensures. The point
// (-1, -1) of a missed tile counts as the upper left corner.
void classifyEdgeType(const float p[2], uint32_t* type, const uint16_t size[2])
{
    const double y = p[0], x = p[1], right = size[0] - 0.5, bottom = size[1] - 0.5;
    if (x >= 0.5 && x <= right)
        *type = y == 0 ? houghTop : houghBottom;
    else if (x < 0.5 && y >= 0.5 && y <= bottom)
        *type = houghLeft;
    else if (x > right && y >= 0.5 && y <= bottom)
        *type = houghRight;
    else if (x < 0.5 && (y < 0.5 || y > bottom))
        *type = y < 0.5 ? houghUpperLeft : houghLowerLeft;
    else if (x > right && (y < 0.5 || y > bottom))
        *type = y < 0.5 ? houghUpperRight : houghLowerRight;
}

void computeGlobLineCoords(const HoughLineParams* params, const HoughTileInfo* tile, HoughGlobalLine* line)
{
    const uint16_t size[2] = {uint16_t(tile->width), uint16_t(tile->height)};
    // The float nearest to pi / 2 is slightly above M_PI_2, so a horizontal line goes to the upper
    // right function, which has a case for it.
    float p1[2], p2[2];
    (line->theta < M_PI_2 ? getLineCoordsInTileFromUpperLeft
                          : getLineCoordsInTileFromUpperRight)(line->theta, line->rho, size, p1, p2);
    uint32_t type1 = houghNoEdge, type2 = houghNoEdge;
    classifyEdgeType(p1, &type1, size);
    classifyEdgeType(p2, &type2, size);
    // Offsets use the full tile size from params, as tile->width and tile->height may be smaller
    // at the border.
    line->x1 = p1[1] + float(params->tileWidth * line->tileX[0]);
    line->y1 = p1[0] + float(params->tileHeight * line->tileY[0]);
    line->x2 = p2[1] + float(params->tileWidth * line->tileX[1]);
    line->y2 = p2[0] + float(params->tileHeight * line->tileY[1]);
    // tileX and tileY aren't swapped, so both of their entries must name the same tile.
    if (type2 < type1) {
        std::swap(line->x1, line->x2);
        std::swap(line->y1, line->y2);
        std::swap(type1, type2);
    }
    line->edgeType[0] = uint16_t(type1);
    line->edgeType[1] = uint16_t(type2);
}

// Moving the origin by the width changes the signed distance by cos(theta) * width. abs() drops
// the sign, so converting back needn't restore rho: theta 0, rho 10 and width 32 give 22, and the
// way back gives 54.
void convertDistFromUpLeftToUpRightCorner(float theta, float rho, float* out, const uint16_t* width)
{
    *out = std::abs(float(rho - cos(double(theta)) * *width));
}

void convertDistFromUpRightToUpLeftCorner(float theta, float rho, float* out, const uint16_t* width)
{
    *out = std::abs(float(rho + cos(double(theta)) * *width));
}

float calcDistOfPointFromLine(const float p[2], const float segment[4])
{
    const float x1 = segment[0], y1 = segment[1], x2 = segment[2], y2 = segment[3];
    const float length = std::sqrt((y2 - y1) * (y2 - y1) + (x2 - x1) * (x2 - x1));
    if (length == 0)
        return -1;
    // The cross product is twice the area of the triangle over the segment; divided by the base it
    // gives the height. p[0] is y, but segment[0] is x.
    return std::abs(((y2 * x1 - y1 * x2) + ((x2 - x1) * p[0] + (y1 - y2) * p[1])) / length);
}

float calcDistBtwPoints(const float p[2], float y, float x)
{
    return (p[0] - x) * (p[0] - x) + (p[1] - y) * (p[1] - y);
}

void linearRegression(const float* a, const float* b, uint16_t n, float* slope, float* intercept)
{
    float sumA = 0, sumB = 0, sumAB = 0, sumBB = 0;
    for (uint16_t i = 0; i < n; ++i) {
        sumA += a[i];
        sumB += b[i];
        sumAB += a[i] * b[i];
        sumBB += b[i] * b[i];
    }
    // This is also 0 for n of 0 or 1, so the division by n below is never reached with 0.
    const float spread = n * sumBB - sumB * sumB;
    if (spread == 0) {
        *slope = *intercept = FLT_MAX;
        return;
    }
    *slope = (n * sumAB - sumB * sumA) / spread;
    *intercept = (sumA - sumB * *slope) / n;
}

void getLineCoordsByLinearRegression(const float* ys, const float* xs, const float origin[2],
                                     const float size[2], float theta, uint16_t n, float out1[2],
                                     float out2[2])
{
    // Points are indexed with 0 for y and 1 for x. "along" is the index of the axis to which the line is
    // closer, "across" that of the other axis. The fit gives the coordinate "across" as a function of that
    // "along".
    const int along = isFlat(theta), across = !along;
    const float *const alongs = along ? xs : ys, *const acrosses = along ? ys : xs;
    float slope, intercept;
    linearRegression(acrosses, alongs, n, &slope, &intercept);
    float* const ends[2] = {out1, out2};
    // All points share one coordinate "along", so the line runs straight across the rectangle at
    // that place.
    if (slope == FLT_MAX || intercept == FLT_MAX) {
        for (int i = 0; i < 2; ++i) {
            ends[i][along] = mean(alongs, n);
            ends[i][across] = origin[across] + (i ? size[across] : 0);
        }
        return;
    }
    const float low = origin[across], high = origin[across] + size[across];
    for (int i = 0; i < 2; ++i) {
        float place = origin[along] + (i ? size[along] : 0);
        float value = intercept + slope * place;
        // Clip by solving the fit for the place where it meets the border. With slope 1, intercept
        // 10 and a range of 0 to 32 on both axes, place 32 gives 42, which becomes value 32 at
        // place 22. A slope of 0 has no such place.
        if (value < low || value > high) {
            value = value < low ? low : high;
            if (slope != 0)
                place = (value - intercept) / slope;
        }
        ends[i][along] = place;
        ends[i][across] = value;
    }
}
