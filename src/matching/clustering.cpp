/*
 * Checks the arguments of the public k-means functions before a variant gets them. Each function
 * tells its Choice whether the data is large, then has the arguments checked, and returns -1 if
 * they are refused. A call does a single step: it reads the old centres and writes new ones, so
 * iterating is up to the caller. The arrays all belong to the caller.
 */
#include "matching/functions.h"

using namespace nmb::matching;

namespace {

// Either the points or the centres are enough to make a call large; a size of exactly smallImage
// isn't. This runs before the arguments are checked, so it mustn't read the arrays, and
// numClusters may still be negative. The cast then turns it into a large number.
bool isLarge(uint32_t count, uint32_t stride, int32_t numClusters, uint32_t clusterCenterStride)
{
    return count * stride > smallImage ||
           clusterCenterStride * static_cast<uint32_t>(numClusters) > smallImage;
}

} // namespace

// clang-format off
#define CLUSTER(function)                                                                                    \
    int32_t function(const float* points, uint32_t numPoints, int32_t dim, uint32_t pointStride,             \
                     const uint32_t* indices, int32_t numIndices, int32_t numClusters,                       \
                     const float* clusterCenters, uint32_t clusterCenterStride, float* newClusterCenters,    \
                     uint32_t* clusterMemberCounts, uint32_t* clusterBindings, float* sumOfClusterDistances) \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(isLarge(numPoints, pointStride, numClusters, clusterCenterStride));                  \
        if (!choice.accepts(points && indices && clusterCenters && newClusterCenters &&                      \
                            clusterMemberCounts && clusterBindings && sumOfClusterDistances && dim >= 1 &&   \
                            numIndices >= 1 && numClusters >= 1))                                            \
            return -1;                                                                                       \
        return choice.call(points, numPoints, dim, pointStride, indices, numIndices, numClusters,            \
                           clusterCenters, clusterCenterStride, newClusterCenters, clusterMemberCounts,      \
                           clusterBindings, sumOfClusterDistances);                                          \
    }
// clang-format on

CLUSTER(nmbClusterEuclideanf32)
CLUSTER(nmbClusterEuclideanNormedf32)

int32_t nmbClusterEuclideanNormed36f32(const float* points, uint32_t numPoints, uint32_t pointStride,
                                       const uint32_t* indices, int32_t numIndices, int32_t numClusters,
                                       const float* clusterCenters, uint32_t clusterCenterStride,
                                       float* newClusterCenters, uint32_t* clusterMemberCounts,
                                       uint32_t* clusterBindings, float* sumOfClusterDistances)
{
    Choice<nmbClusterEuclideanNormed36f32C> choice;
    // The size is that of the whole array of numPoints rows, however few of them the indices list.
    choice.dspNeeds(isLarge(numPoints, pointStride, numClusters, clusterCenterStride));
    // There is no dim to check, as these vectors have 36 elements.
    if (!choice.accepts(points && indices && clusterCenters && newClusterCenters && clusterMemberCounts &&
                        clusterBindings && sumOfClusterDistances && numIndices >= 1 && numClusters >= 1))
        return -1;
    // Bindings follow the positions in indices, so clusterBindings needs numIndices entries. A
    // point that is listed twice gets two bindings and counts twice in its cluster.
    return choice.call(points, numPoints, pointStride, indices, numIndices, numClusters, clusterCenters,
                       clusterCenterStride, newClusterCenters, clusterMemberCounts, clusterBindings,
                       sumOfClusterDistances);
}

int32_t nmbClusterEuclideanu8(const uint8_t* points, uint32_t numPoints, int32_t dim, uint32_t pointStride,
                              int32_t numPointsToCluster, int32_t numClusters, const float* clusterCenters,
                              uint32_t clusterCenterStride, float* newClusterCenters,
                              uint32_t* clusterMemberCounts, uint32_t* clusterBindings,
                              float* sumOfClusterDistances)
{
    Choice<nmbClusterEuclideanu8C> choice;
    // Only the first numPointsToCluster rows are clustered, so these set the size, not numPoints.
    choice.dspNeeds(
        isLarge(static_cast<uint32_t>(numPointsToCluster), pointStride, numClusters, clusterCenterStride));
    if (!choice.accepts(points && clusterCenters && newClusterCenters && clusterMemberCounts &&
                        clusterBindings && sumOfClusterDistances && dim >= 1 && numPointsToCluster >= 1 &&
                        numClusters >= 1))
        return -1;
    // The points are bytes, but the centres are floats, since a mean is rarely a whole number.
    // clusterBindings needs numPointsToCluster entries; the member counts and distance sums need
    // numClusters.
    return choice.call(points, numPoints, dim, pointStride, numPointsToCluster, numClusters, clusterCenters,
                       clusterCenterStride, newClusterCenters, clusterMemberCounts, clusterBindings,
                       sumOfClusterDistances);
}
