// A step of k-means, shared by the portable and the vector variant. Each has a class Steps for the work on
// single vectors.
#pragma once

#include "core/rows.h"
#include "nimbro/core.h"

#include <algorithm>
#include <bit>
#include <cmath>

extern "C" {

// The exported helpers below bind the points to their nearest centres, but leave the sums of each cluster's
// points in newClusterCenters, where the public functions write the means.
using ClusterHelper = int32_t(const float* points, uint32_t numPoints, int32_t dim, uint32_t pointStride,
                              const uint32_t* indices, int32_t numIndices, int32_t numClusters,
                              const float* clusterCenters, uint32_t clusterCenterStride,
                              float* newClusterCenters, uint32_t* clusterMemberCounts,
                              uint32_t* clusterBindings, float* sumOfClusterDistances, int32_t normed);
NIMBRO_API ClusterHelper inmbClusterEuclideanf32HelperC, inmbClusterEuclideanf32HelperV;
}

namespace nmb::matching {

// The caller's arrays for "count" clusters of vectors with "dim" elements.
struct Clusters {
    size_t dim, count;
    Plane<const float> centers;
    Plane<float> newCenters;
    uint32_t* members;
    uint32_t* bindings;
    float* distances;

    Clusters(int32_t dim, int32_t count, const float* centers, uint32_t stride, float* newCenters,
             uint32_t* members, uint32_t* bindings, float* distances)
        : dim(static_cast<size_t>(dim)), count(static_cast<size_t>(count)), centers(centers, stride),
          newCenters(newCenters, stride), members(members), bindings(bindings), distances(distances)
    {
    }
};

// Keeps the nearest of the centres offered, and the first one among equals. The variants compare either
// squared distances or their roots, which can be equal, after rounding, for different squares. Squares are
// offered as the bits of a float, which sort like the float itself; a root is calculated only for a centre
// that may be nearer.
template <bool bySquares>
class NearestCenter {
public:
    void offer(uint32_t cluster, uint32_t squaredBits)
    {
        if (squaredBits >= squaredBits_)
            return;
        const float squared = std::bit_cast<float>(squaredBits);
        const float offered = bySquares ? squared : std::sqrt(squared);
        if (offered >= least_)
            return;
        // When the first distance is NaN, its centre stays: no comparison with NaN is true.
        squaredBits_ = std::isnan(squared) ? 0 : squaredBits;
        least_ = offered;
        this->cluster = cluster;
    }

    float distance() const { return bySquares ? std::sqrt(least_) : least_; }

    uint32_t cluster = 0;

private:
    float least_ = NAN;
    uint32_t squaredBits_ = UINT32_MAX;
};

// Binds n points to their nearest centres, and adds each to the new centre of its cluster. The points are
// listed by their indices or, when these are null, are the first n ones. areUnits says that points and
// centres have the length 1. Steps is a class of one variant, with
//
//     nearest(point, clusters, areUnits)     returns a NearestCenter to which all centres were offered
//     add(point, center, n)                  center += point, for vectors of n elements
//     scale(center, factor, n)               center *= factor
//     squaredLength(center, n)               returns the sum of the squared elements
template <class Steps, class T>
void bindPoints(Plane<const T> points, const uint32_t* indices, int32_t n, const Clusters& clusters,
                bool areUnits)
{
    for (size_t c = 0; c < clusters.count; ++c) {
        clusters.members[c] = 0;
        clusters.distances[c] = 0;
        std::fill_n(clusters.newCenters.row(c), clusters.dim, 0.0f);
    }
    for (int32_t i = 0; i < n; ++i) {
        const T* const point = points.row(indices ? indices[i] : static_cast<uint32_t>(i));
        const auto found = Steps::nearest(point, clusters, areUnits);
        clusters.bindings[i] = found.cluster;
        ++clusters.members[found.cluster];
        clusters.distances[found.cluster] += found.distance();
        Steps::add(point, clusters.newCenters.row(found.cluster), clusters.dim);
    }
}

template <class Steps>
void makeMeans(const Clusters& clusters)
{
    for (size_t c = 0; c < clusters.count; ++c)
        if (clusters.members[c])
            Steps::scale(clusters.newCenters.row(c), 1 / static_cast<float>(clusters.members[c]),
                         clusters.dim);
}

// Scales the new centres to the length 1. Sums of almost 0, and those whose length overflows, stay as they
// are.
template <class Steps>
void makeUnits(const Clusters& clusters)
{
    for (size_t c = 0; c < clusters.count; ++c) {
        float* const center = clusters.newCenters.row(c);
        const float length = std::sqrt(Steps::squaredLength(center, clusters.dim)), inverse = 1 / length;
        if (clusters.members[c] && length > 1e-6f && inverse > 0)
            Steps::scale(center, inverse, clusters.dim);
    }
}

} // namespace nmb::matching

// Defines the clustering functions of a variant, whose names end in its letter: C (portable) or V (vector).
#define NMB_CLUSTERING(letter, Steps)                                                                        \
    int32_t inmbClusterEuclideanf32Helper##letter(                                                           \
        const float* points, uint32_t, int32_t dim, uint32_t pointStride, const uint32_t* indices,           \
        int32_t numIndices, int32_t numClusters, const float* clusterCenters, uint32_t clusterCenterStride,  \
        float* newClusterCenters, uint32_t* clusterMemberCounts, uint32_t* clusterBindings,                  \
        float* sumOfClusterDistances, int32_t normed)                                                        \
    {                                                                                                        \
        const nmb::matching::Clusters clusters(dim, numClusters, clusterCenters, clusterCenterStride,        \
                                               newClusterCenters, clusterMemberCounts, clusterBindings,      \
                                               sumOfClusterDistances);                                       \
        nmb::matching::bindPoints<Steps>(nmb::Plane{points, pointStride}, indices, numIndices, clusters,     \
                                         normed);                                                            \
        return 0;                                                                                            \
    }                                                                                                        \
    NMB_CLUSTERING_F32(nmbClusterEuclideanf32##letter, Steps, false, makeMeans)                              \
    NMB_CLUSTERING_F32(nmbClusterEuclideanNormedf32##letter, Steps, true, makeUnits)                         \
    int32_t nmbClusterEuclideanu8##letter(                                                                   \
        const uint8_t* points, uint32_t, int32_t dim, uint32_t pointStride, int32_t numPointsToCluster,      \
        int32_t numClusters, const float* clusterCenters, uint32_t clusterCenterStride,                      \
        float* newClusterCenters, uint32_t* clusterMemberCounts, uint32_t* clusterBindings,                  \
        float* sumOfClusterDistances)                                                                        \
    {                                                                                                        \
        const nmb::matching::Clusters clusters(dim, numClusters, clusterCenters, clusterCenterStride,        \
                                               newClusterCenters, clusterMemberCounts, clusterBindings,      \
                                               sumOfClusterDistances);                                       \
        nmb::matching::bindPoints<Steps>(nmb::Plane{points, pointStride}, nullptr, numPointsToCluster,       \
                                         clusters, false);                                                   \
        nmb::matching::makeMeans<Steps>(clusters);                                                           \
        return 0;                                                                                            \
    }
#define NMB_CLUSTERING_F32(function, Steps, areUnits, finish)                                                \
    int32_t function(const float* points, uint32_t, int32_t dim, uint32_t pointStride,                       \
                     const uint32_t* indices, int32_t numIndices, int32_t numClusters,                       \
                     const float* clusterCenters, uint32_t clusterCenterStride, float* newClusterCenters,    \
                     uint32_t* clusterMemberCounts, uint32_t* clusterBindings, float* sumOfClusterDistances) \
    {                                                                                                        \
        const nmb::matching::Clusters clusters(dim, numClusters, clusterCenters, clusterCenterStride,        \
                                               newClusterCenters, clusterMemberCounts, clusterBindings,      \
                                               sumOfClusterDistances);                                       \
        nmb::matching::bindPoints<Steps>(nmb::Plane{points, pointStride}, indices, numIndices, clusters,     \
                                         areUnits);                                                          \
        nmb::matching::finish<Steps>(clusters);                                                              \
        return 0;                                                                                            \
    }
