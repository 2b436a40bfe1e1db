/*
 * Does a k-means step with plain loops over single elements. PortableSteps supplies the
 * arithmetic, and NMB_CLUSTERING builds the functions from it. For each point, nearest() offers
 * the squared distances to a NearestCenter, and add() sums the point into the centre found. At the
 * end, scale() turns the sums into means or unit vectors.
 */
#include "matching/clustering.h"

#include "matching/functions.h"

using namespace nmb::matching;

namespace {

template <class T>
float squaredDistance(const T* a, const float* b, size_t n)
{
    float sum = 0;
    for (size_t i = 0; i < n; ++i) {
        const float difference = static_cast<float>(a[i]) - b[i];
        sum += difference * difference;
    }
    return sum;
}

// |a - b|^2 = 2 - 2 * a * b for vectors of length 1.
template <class T>
float squaredDistanceOfUnits(const T* a, const float* b, size_t n)
{
    const auto product = [=](size_t i) { return static_cast<float>(a[i]) * b[i]; };
    float sum = 0;
    // With 36 elements, four sums take 9 products each; with 35, one sum takes them all. Float
    // addition depends on the order, so another grouping can change the last bits.
    if (n % 4) {
        for (size_t i = 0; i < n; ++i)
            sum += product(i);
    } else {
        float s0 = 0, s1 = 0, s2 = 0, s3 = 0;
        for (size_t i = 0; i < n; i += 4) {
            s0 += product(i);
            s1 += product(i + 1);
            s2 += product(i + 2);
            s3 += product(i + 3);
        }
        sum = ((s0 + s1) + s2) + s3;
    }
    const float squared = 2 - 2 * sum;
    // Rounding can lift the product above 1 for equal vectors. The bits of a negative float have
    // the top bit set, so NearestCenter would rank this centre behind the others although it is
    // the nearest.
    return squared < 0 ? 0 : squared;
}

struct PortableSteps {
    template <class T>
    static auto nearest(const T* point, const Clusters& clusters, bool areUnits)
    {
        const auto squared = areUnits ? squaredDistanceOfUnits<T> : squaredDistance<T>;
        // Compares roots: squares whose roots round to the same float are a tie, which the lower
        // index wins.
        NearestCenter<false> result;
        for (uint32_t c = 0; c < clusters.count; ++c)
            result.offer(c, std::bit_cast<uint32_t>(squared(point, clusters.centers.row(c), clusters.dim)));
        return result;
    }

    template <class T>
    static void add(const T* point, float* center, size_t n)
    {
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

NMB_CLUSTERING(C, PortableSteps)

int32_t nmbClusterEuclideanNormed36f32C(const float* points, uint32_t numPoints, uint32_t pointStride,
                                        const uint32_t* indices, int32_t numIndices, int32_t numClusters,
                                        const float* clusterCenters, uint32_t clusterCenterStride,
                                        float* newClusterCenters, uint32_t* clusterMemberCounts,
                                        uint32_t* clusterBindings, float* sumOfClusterDistances)
{
    // Calls the public function rather than the C variant, so a second Choice is made, now with 36
    // as dim.
    return nmbClusterEuclideanNormedf32(points, numPoints, 36, pointStride, indices, numIndices, numClusters,
                                        clusterCenters, clusterCenterStride, newClusterCenters,
                                        clusterMemberCounts, clusterBindings, sumOfClusterDistances);
}
