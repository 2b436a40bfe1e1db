/*
 * Assigns points to their nearest cluster centers and calculates new centers, one element at a
 * time. The public functions pack the description of the clusters into a Clusters object and pass
 * it to bindPoints(), then to makeMeans() or makeUnits(). These templates get their arithmetic
 * from Singly, which also chooses between two formulas for the distance. The functions differ in
 * the type of the points, the use of an index list and the final step.
 */
#include "geometry/clustering.h"

#include "geometry/functions.h"

using namespace nmb;

namespace {

template <class T>
float squaredDistance(const T* a, const float* b, size_t n)
{
    float sum = 0;
    for (size_t i = 0; i < n; ++i) {
        // Bytes are converted before the subtraction, so the difference is formed in float for
        // both types of points.
        const float difference = static_cast<float>(a[i]) - b[i];
        sum += difference * difference;
    }
    return sum;
}

// Of vectors of length 1.
template <class T>
float squaredDistanceOfUnits(const T* a, const float* b, size_t n)
{
    float sums[4] = {};
    // Four sums run side by side only if n is a multiple of 4, such as 36; for n = 6, steps of 4
    // would read the elements 6 and 7, past the end. With one lane, the other sums stay 0.
    const size_t lanes = n % 4 ? 1 : 4;
    for (size_t i = 0; i < n; i += lanes)
        for (size_t l = 0; l < lanes; ++l)
            sums[l] += static_cast<float>(a[i + l]) * b[i + l];
    // For unit vectors, |a - b|^2 = |a|^2 + |b|^2 - 2ab = 2 - 2ab. Other lengths give wrong
    // distances: (2, 0) and (1, 0) have the product 2, so the result is 0 and not 1. The order of
    // the additions determines the rounding.
    const float squared = 2 - 2 * (((sums[0] + sums[1]) + sums[2]) + sums[3]);
    // Rounding can push the product of two equal vectors slightly above 1 and the result below 0.
    // nearest() needs it clamped, since the sign bit would make a negative distance the largest
    // integer.
    return squared < 0 ? 0 : squared;
}

// The arithmetic for the templates in clustering.h, which take this type as a parameter. It has no
// state; all results go to the caller's memory or are returned.
struct Singly {
    template <class T>
    static Nearest nearest(const T* point, const Clusters& clusters, bool areUnits)
    {
        // Both formulas have the same signature, so the choice is made once for a point and not
        // for each center.
        const auto squared = areUnits ? squaredDistanceOfUnits<T> : squaredDistance<T>;
        Nearest result;
        // Distances are offered as their bit patterns: floats that aren't negative have the same
        // order as their bits read as unsigned integers. For example, 1.0 is 0x3F800000 and 2.0 is
        // 0x40000000.
        for (uint32_t c = 0; c < clusters.count; ++c)
            result.offer(c, std::bit_cast<uint32_t>(squared(point, clusters.centers.row(c), clusters.dim)));
        return result;
    }

    template <class T>
    static void add(const T* point, float* center, size_t n)
    {
        // Adds to what the center already holds, so the sums must start from a defined value.
        // scale() can turn a sum into a mean or a unit vector afterwards.
        for (size_t i = 0; i < n; ++i)
            center[i] += static_cast<float>(point[i]);
    }

    static void scale(float* center, float factor, size_t n)
    {
        for (size_t i = 0; i < n; ++i)
            center[i] *= factor;
    }

    static float squaredLength(const float* center, size_t n)
    {
        float sum = 0;
        for (size_t i = 0; i < n; ++i)
            sum += center[i] * center[i];
        return sum;
    }
};

} // namespace

int32_t inmbClusterEuclideanf32HelperC(const float* points, uint32_t, int32_t dim, uint32_t pointStride,
                                       const uint32_t* indices, int32_t numIndices, int32_t numClusters,
                                       const float* clusterCenters, uint32_t clusterCenterStride,
                                       float* newClusterCenters, uint32_t* clusterMemberCounts,
                                       uint32_t* clusterBindings, float* sumOfClusterDistances,
                                       int32_t normed)
{
    // Ends after this step: neither makeMeans() nor makeUnits() runs here, unlike in the functions
    // below. The caller's "normed" takes the place of their fixed true or false.
    bindPoints<Singly>(Plane{points, pointStride}, indices, numIndices,
                       Clusters(dim, numClusters, clusterCenters, clusterCenterStride, newClusterCenters,
                                clusterMemberCounts, clusterBindings, sumOfClusterDistances),
                       normed);
    return 0;
}

int32_t nmbClusterEuclideanf32C(const float* points, uint32_t, int32_t dim, uint32_t pointStride,
                                const uint32_t* indices, int32_t numIndices, int32_t numClusters,
                                const float* clusterCenters, uint32_t clusterCenterStride,
                                float* newClusterCenters, uint32_t* clusterMemberCounts,
                                uint32_t* clusterBindings, float* sumOfClusterDistances)
{
    const Clusters clusters(dim, numClusters, clusterCenters, clusterCenterStride, newClusterCenters,
                            clusterMemberCounts, clusterBindings, sumOfClusterDistances);
    // Must come before makeMeans(), which gets nothing but the clusters. With false, the distance
    // is summed from differences, so vectors of any length will do.
    bindPoints<Singly>(Plane{points, pointStride}, indices, numIndices, clusters, false);
    makeMeans<Singly>(clusters);
    return 0;
}

int32_t nmbClusterEuclideanNormedf32C(const float* points, uint32_t, int32_t dim, uint32_t pointStride,
                                      const uint32_t* indices, int32_t numIndices, int32_t numClusters,
                                      const float* clusterCenters, uint32_t clusterCenterStride,
                                      float* newClusterCenters, uint32_t* clusterMemberCounts,
                                      uint32_t* clusterBindings, float* sumOfClusterDistances)
{
    const Clusters clusters(dim, numClusters, clusterCenters, clusterCenterStride, newClusterCenters,
                            clusterMemberCounts, clusterBindings, sumOfClusterDistances);
    // With true, the shorter formula for unit vectors is used, so points and centers must have
    // length 1. makeUnits() then takes the place of makeMeans().
    bindPoints<Singly>(Plane{points, pointStride}, indices, numIndices, clusters, true);
    makeUnits<Singly>(clusters);
    return 0;
}

int32_t nmbClusterEuclideanu8C(const uint8_t* points, uint32_t, int32_t dim, uint32_t pointStride,
                               int32_t numPointsToCluster, int32_t numClusters, const float* clusterCenters,
                               uint32_t clusterCenterStride, float* newClusterCenters,
                               uint32_t* clusterMemberCounts, uint32_t* clusterBindings,
                               float* sumOfClusterDistances)
{
    const Clusters clusters(dim, numClusters, clusterCenters, clusterCenterStride, newClusterCenters,
                            clusterMemberCounts, clusterBindings, sumOfClusterDistances);
    // There is no index list for bytes: null stands in its place, and the count is that of the
    // points themselves.
    bindPoints<Singly>(Plane{points, pointStride}, nullptr, numPointsToCluster, clusters, false);
    makeMeans<Singly>(clusters);
    return 0;
}

int32_t nmbClusterEuclideanNormed36f32C(const float* points, uint32_t numPoints, uint32_t pointStride,
                                        const uint32_t* indices, int32_t numIndices, int32_t numClusters,
                                        const float* clusterCenters, uint32_t clusterCenterStride,
                                        float* newClusterCenters, uint32_t* clusterMemberCounts,
                                        uint32_t* clusterBindings, float* sumOfClusterDistances)
{
    // Only fixes the dimension at 36, a multiple of 4, and returns the result of the general
    // function. That one expects the dimension between numPoints and pointStride.
    return nmbClusterEuclideanNormedf32(points, numPoints, 36, pointStride, indices, numIndices, numClusters,
                                        clusterCenters, clusterCenterStride, newClusterCenters,
                                        clusterMemberCounts, clusterBindings, sumOfClusterDistances);
}
