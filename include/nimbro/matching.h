/* Descriptors and their search, patches in an image, clusters, support vectors, binary patterns. */
#ifndef NIMBRO_MATCHING_H
#define NIMBRO_MATCHING_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Descriptors and their search ======== */

/* Gradient sums over 3 x 3 cells of a packed patch of 17 x 17 pixels, scaled to the range of the 36 bytes,
 * and their squared length. Returns -1, with nothing written, for a patch without gradients. */
NIMBRO_API int32_t nmbDescriptor17x17u8To36s8(const uint8_t* patch, int8_t* descriptor, int32_t* normSquared);
/* Means and summed squared deviations of the descriptors indices[first..last], at most 101 of them. */
NIMBRO_API int32_t nmbDescriptorSampledMeanAndVar36f32(const float* descriptors, int32_t first, int32_t last,
                                                       const uint32_t* indices, float* means, float* vars,
                                                       uint32_t reserved);

/* A search tree over numVectors vectors of 36 bytes, which must stay as they are until it is destroyed.
 * Returns 0, 1 without memory, -1 for bad arguments. */
typedef struct nmbKDTree36s8f32 nmbKDTree36s8f32;
NIMBRO_API int32_t nmbKDTreeCreate36s8f32(const int8_t* vectors, const float* invLengths, int32_t numVectors,
                                          nmbKDTree36s8f32** kdtree);
NIMBRO_API int32_t nmbKDTreeDestroy36s8f32(nmbKDTree36s8f32* kdtree);
/* Up to maxNNs neighbours closer than maxDist, nearest first: the squared distance of vectors of length 1.
 * After maxChecks vectors the search takes what it has; only with maxNNs above the number of vectors is it
 * exact. A tree serves one query at a time. */
NIMBRO_API int32_t nmbKDTreeQuery36s8f32(nmbKDTree36s8f32* kdtree, const int8_t* query, float queryInvLen,
                                         int32_t maxNNs, float maxDist, int32_t maxChecks, uint32_t reserved,
                                         uint32_t* numNNsFound, uint32_t* NNInds, float* NNDists);

/* Descends a tree whose nodes have up to 10 centres of 36 bytes each, always to the one with the largest
 * scaled dot product. A child with bit 31 set ends the search and is returned without it. */
NIMBRO_API uint32_t nmbKMeansTreeSearch36x10s8(const int8_t* centers, const uint32_t* centerScales,
                                               const uint32_t* children, const uint8_t* numChildren,
                                               int32_t numNodes, const int8_t* key);

/* The up to 8 nearest database entries of each source descriptor, the nearest first, among those of its
 * range: dbLUT holds pairs {first entry, entries}, srcDescIdx the pair to take. Inverse lengths are 2^38 /
 * sqrt(normSquared). Distances are squared, of vectors of length 1, in Q31; a maxDistanceQ31 of UINT32_MAX
 * admits all below 2. */
NIMBRO_API void nmbLinearSearch8x36s8(const uint32_t* dbLUT, uint32_t numDBLUT, const int8_t* descDB,
                                      const uint32_t* descDBInvLenQ38, const uint16_t* descDBTargetId,
                                      uint32_t numDescDB, const int8_t* srcDesc,
                                      const uint32_t* srcDescInvLenQ38, const uint32_t* srcDescIdx,
                                      uint32_t numSrcDesc, const uint16_t* targetsToIgnore,
                                      uint32_t numTargetsToIgnore, uint32_t maxDistanceQ31,
                                      uint32_t* correspondenceDBIdx, uint32_t* correspondencSrcDescIdx,
                                      uint32_t* correspondenceDistanceQ31, uint32_t maxNumCorrespondences,
                                      uint32_t* numCorrespondences);
/* Sorts every range by target; descDBOriginalIdx moves along. Returns -1 at a range beyond the database. */
NIMBRO_API int32_t nmbLinearSearchPrepare8x36s8(const uint32_t* dbLUT, uint32_t numDBLUT, int8_t* descDB,
                                                uint32_t* descDBInvLenQ38, uint16_t* descDBTargetId,
                                                uint32_t* descDBOriginalIdx, uint32_t numDescDB);

/* ======== Search for a patch in an image ======== */

/* Normalised correlation of a packed patch of 8 x 8 pixels with a packed image, at every position within a
 * radius of up to 5, or in a square of up to 11 positions. A position is a window's pixel (4, 4). The score
 * is -128 to 128, for a window like the patch but for brightness and contrast; subX and subY say how far the
 * peak lies beside the position.
 *
 * Return 0; -1 for bad arguments, 1 or 3 for too large a search, 2 for one that leaves the image, 3 when
 * nothing correlates, and 4 or 5 when the patch's or the best window's summed squared deviation is below the
 * threshold (0 for none). */
NIMBRO_API int32_t nmbNCCPatchOnCircle8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                            uint32_t srcHeight, uint32_t searchCenterX,
                                            uint32_t searchCenterY, uint32_t searchRadius, uint16_t* bestX,
                                            uint16_t* bestY, int32_t* bestNCC, uint32_t findSubPixel,
                                            float* subX, float* subY);
NIMBRO_API int32_t nmbNCCPatchOnCircle8x8u8_v2(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                               uint32_t srcHeight, uint32_t searchCenterX,
                                               uint32_t searchCenterY, uint32_t searchRadius,
                                               int32_t varianceThreshold, uint16_t* bestX, uint16_t* bestY,
                                               int32_t* bestNCC, uint32_t findSubPixel, float* subX,
                                               float* subY);
NIMBRO_API int32_t nmbNCCPatchOnSquare8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                            uint32_t srcHeight, uint32_t searchCenterX,
                                            uint32_t searchCenterY, uint32_t searchSize, uint16_t* bestX,
                                            uint16_t* bestY, int32_t* bestNCC, uint32_t findSubPixel,
                                            float* subX, float* subY);
NIMBRO_API int32_t nmbNCCPatchOnSquare8x8u8_v2(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                               uint32_t srcHeight, uint32_t searchCenterX,
                                               uint32_t searchCenterY, uint32_t searchSize,
                                               int32_t varianceThreshold, uint16_t* bestX, uint16_t* bestY,
                                               int32_t* bestNCC, uint32_t findSubPixel, float* subX,
                                               float* subY);
/* The same for numSearches patches of any size, one behind the other, each around a centre of its own. The
 * first search that fails ends the call. */
NIMBRO_API nmbResult nmbNCCPatchesOnRectu8(const uint8_t* patches, uint32_t patchWidth, uint32_t patchHeight,
                                           const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, const uint32_t* searchCenterX,
                                           const uint32_t* searchCenterY, uint32_t searchWidth,
                                           uint32_t searchHeight, int32_t varianceThreshold, uint32_t* bestX,
                                           uint32_t* bestY, int32_t* bestNCC, uint32_t findSubPixel,
                                           float* subX, float* subY, uint32_t numSearches);

/* ======== Classification ======== */

/* One step of k-means: binds every point to its nearest centre and writes the new centres, each cluster's
 * members and the sum of their distances. Strides count bytes and aren't replaced when 0. Return 0, or -1 for
 * bad arguments. */
NIMBRO_API int32_t nmbClusterEuclideanf32(const float* points, uint32_t numPoints, int32_t dim,
                                          uint32_t pointStride, const uint32_t* indices, int32_t numIndices,
                                          int32_t numClusters, const float* clusterCenters,
                                          uint32_t clusterCenterStride, float* newClusterCenters,
                                          uint32_t* clusterMemberCounts, uint32_t* clusterBindings,
                                          float* sumOfClusterDistances);
/* For vectors of length 1, which the new centres have too. */
NIMBRO_API int32_t nmbClusterEuclideanNormedf32(const float* points, uint32_t numPoints, int32_t dim,
                                                uint32_t pointStride, const uint32_t* indices,
                                                int32_t numIndices, int32_t numClusters,
                                                const float* clusterCenters, uint32_t clusterCenterStride,
                                                float* newClusterCenters, uint32_t* clusterMemberCounts,
                                                uint32_t* clusterBindings, float* sumOfClusterDistances);
NIMBRO_API int32_t nmbClusterEuclideanNormed36f32(const float* points, uint32_t numPoints,
                                                  uint32_t pointStride, const uint32_t* indices,
                                                  int32_t numIndices, int32_t numClusters,
                                                  const float* clusterCenters, uint32_t clusterCenterStride,
                                                  float* newClusterCenters, uint32_t* clusterMemberCounts,
                                                  uint32_t* clusterBindings, float* sumOfClusterDistances);
NIMBRO_API int32_t nmbClusterEuclideanu8(const uint8_t* points, uint32_t numPoints, int32_t dim,
                                         uint32_t pointStride, int32_t numPointsToCluster,
                                         int32_t numClusters, const float* clusterCenters,
                                         uint32_t clusterCenterStride, float* newClusterCenters,
                                         uint32_t* clusterMemberCounts, uint32_t* clusterBindings,
                                         float* sumOfClusterDistances);

enum {
    NIMBRO_SVM_LINEAR = 0,     /* x . s */
    NIMBRO_SVM_POLYNOMIAL = 1, /* (gamma x . s + coef0) ^ degree */
    NIMBRO_SVM_RADIAL = 2,     /* exp(-gamma |x - s|^2) */
    NIMBRO_SVM_SIGMOID = 3     /* tanh(gamma x . s + coef0) */
};
/* The decision value of every vector: the weighted sum of the kernel over all support vectors, less rho.
 * Exponentials are approximations, some 3 % off. Strides count bytes; 0 means packed. */
NIMBRO_API nmbResult nmbSVMPredict2Classf32(uint32_t kernelType, int32_t degree, float gamma, float coef0,
                                            const float* supportVectors, uint32_t vectorLength,
                                            uint32_t numSupportVectors, uint32_t svStride,
                                            const float* svCoefficients, float rho, const float* vectors,
                                            uint32_t numVectors, uint32_t vectorStride, float* decisions);

/* Local binary patterns: bit k says whether the image is at least as bright at the k-th of up to 8 points on
 * a circle as in its centre. The first lies below it, the next ones to its left. dst is smaller than src by
 * the radius on each side; its rows are cleared up to their stride. */
NIMBRO_API nmbResult nmbGLBPu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t radius, uint32_t neighbors, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
