/* Descriptors and their search, patches in an image, clusters, support vectors, binary patterns. */
#ifndef NIMBRO_MATCHING_H
#define NIMBRO_MATCHING_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Descriptors and their search ======== */

/* Descriptors of corners find a picture again when it is turned by up to 20 degrees, or reduced to no less
 * than 0.7 of its size. Beyond that the matches are wrong: nmbGeomHomographyRobustFitf32 may still succeed,
 * but with only 4 to 6 inliers. To find it at any angle, turn each patch by nmbCopyRotated17x17u8 first, as
 * examples/jobs/matchCorners.h does. To find it at smaller sizes, describe copies of the picture, too,
 * reduced in steps of 0.8. */

/* Describes a packed patch of 17 x 17 pixels by 36 bytes. The patch is divided into 3 x 3 cells, and each
 * cell has four bytes: the sum of its gradients in x, the sum of its gradients in y, and the sums of the
 * absolute values of both. Gradients near the middle have more weight, and all sums are scaled so that the
 * largest is 127.
 *
 * normSquared is the sum of the 36 squares. Returns 0; or -1, with nothing written, for a patch without
 * gradients. */
NIMBRO_API int32_t nmbDescriptor17x17u8To36s8(const uint8_t* patch, int8_t* descriptor, int32_t* normSquared);
/* Writes, for each of the 36 elements, its mean and the sum of the squared deviations from the mean (not
 * divided by the number of descriptors). The descriptors are those with the numbers indices[first] to
 * indices[last]; only the first 101 of them are used. */
NIMBRO_API int32_t nmbDescriptorSampledMeanAndVar36f32(const float* descriptors, int32_t first, int32_t last,
                                                       const uint32_t* indices, float* means, float* vars,
                                                       uint32_t reserved);

/* A search tree over numVectors vectors of 36 bytes. All vectors count as scaled to the length 1: invLengths
 * holds the inverse of each one's length. The vectors must stay unchanged until the tree is destroyed. The
 * functions return 0 on success, 1 without memory and -1 for bad arguments. */
typedef struct nmbKDTree36s8f32 nmbKDTree36s8f32;

/* Makes a search tree. */
NIMBRO_API int32_t nmbKDTreeCreate36s8f32(const int8_t* vectors, const float* invLengths, int32_t numVectors,
                                          nmbKDTree36s8f32** kdtree);
/* Frees a search tree. */
NIMBRO_API int32_t nmbKDTreeDestroy36s8f32(nmbKDTree36s8f32* kdtree);
/* Finds up to maxNNs neighbours whose squared distance is below maxDist, the nearest first. NNInds receives
 * their numbers, NNDists their squared distances. The search is approximate: it ends when it has compared
 * maxChecks vectors and found maxNNs. It is exact when maxNNs is at least the number of vectors. A tree
 * serves one query at a time. */
NIMBRO_API int32_t nmbKDTreeQuery36s8f32(nmbKDTree36s8f32* kdtree, const int8_t* query, float queryInvLen,
                                         int32_t maxNNs, float maxDist, int32_t maxChecks, uint32_t reserved,
                                         uint32_t* numNNsFound, uint32_t* NNInds, float* NNDists);

/* Descends a k-means tree from node 0 to a leaf, and returns the leaf's value without bit 31. A node n has
 * numChildren[n] centres of 36 bytes, at most 10, from centre 10 * n on; their scales and children have the
 * same indices. Each step goes to the child of the centre with the highest score: its dot product with the
 * key, multiplied by the centre's scale. A child is the number of a node or, with bit 31 set, the value of a
 * leaf. */
NIMBRO_API uint32_t nmbKMeansTreeSearch36x10s8(const int8_t* centers, const uint32_t* centerScales,
                                               const uint32_t* children, const uint8_t* numChildren,
                                               int32_t numNodes, const int8_t* key);

/* Finds, for each source descriptor, up to 8 nearest entries of a database. Only a range of the database is
 * searched: dbLUT holds ranges as pairs {first entry, number of entries}, and srcDescIdx says for each source
 * descriptor which pair applies. Each entry belongs to a target, whose number is in descDBTargetId: the
 * entries of targetsToIgnore are skipped. It may be null if numTargetsToIgnore is 0. Inverse lengths are 2^38
 * / sqrt(normSquared). Distances are the squared distances of the descriptors scaled to the length 1, in Q31.
 * Distances of 2 and more never match; a maxDistanceQ31 of UINT32_MAX allows all others.
 *
 * Matches are listed in the order of the source descriptors: those of the same one follow each other, the
 * nearest first. When there are maxNumCorrespondences of them, the search ends. A refused call leaves
 * numCorrespondences as it was; null pointers are refused even when there are no descriptors. */
NIMBRO_API void nmbLinearSearch8x36s8(const uint32_t* dbLUT, uint32_t numDBLUT, const int8_t* descDB,
                                      const uint32_t* descDBInvLenQ38, const uint16_t* descDBTargetId,
                                      uint32_t numDescDB, const int8_t* srcDesc,
                                      const uint32_t* srcDescInvLenQ38, const uint32_t* srcDescIdx,
                                      uint32_t numSrcDesc, const uint16_t* targetsToIgnore,
                                      uint32_t numTargetsToIgnore, uint32_t maxDistanceQ31,
                                      uint32_t* correspondenceDBIdx, uint32_t* correspondencSrcDescIdx,
                                      uint32_t* correspondenceDistanceQ31, uint32_t maxNumCorrespondences,
                                      uint32_t* numCorrespondences);
/* Sorts each range of a database by target, which makes the search faster. The arrays from descDB to
 * descDBOriginalIdx are reordered alike: fill descDBOriginalIdx with 0, 1, 2 ... to see where the entries
 * came from. Returns 0, or -1 when a range exceeds the database. */
NIMBRO_API int32_t nmbLinearSearchPrepare8x36s8(const uint32_t* dbLUT, uint32_t numDBLUT, int8_t* descDB,
                                                uint32_t* descDBInvLenQ38, uint16_t* descDBTargetId,
                                                uint32_t* descDBOriginalIdx, uint32_t numDescDB);

/* ======== Search for a patch in an image ======== */

/* The functions for 8 x 8 pixels find the window that is most similar to a packed patch, in a packed image,
 * by normalised cross-correlation. The position of a window is that of its pixel (4, 4). bestNCC is the
 * correlation times 128: 128 for a window that differs from the patch only in brightness and contrast. With
 * findSubPixel, subX and subY receive the offset of the correlation's peak from the best position.
 *
 * The best window is reported even when the image doesn't show the patch. In photographs bestNCC is then
 * mostly below 100, but small or smooth patches reach 120.
 *
 * varianceThreshold refuses patches and windows with little contrast, measured as the sum of the squared
 * deviations from their mean; 0 allows all.
 *
 * The functions return
 * - 0 when a window is found.
 * - -1 for bad arguments.
 * - 1 for a searchRadius above 9 or a searchSize above 19.
 * - 2 when the search would leave the image.
 * - 3 when no window correlates with the patch, when there is no memory, and for a searchRadius of 6 to 9 or
 * a searchSize of 12 to 19.
 * - 4 when the patch has too little contrast, 5 when the best window has. */

/* Older form of nmbNCCPatchOnCircle8x8u8_v2: without a varianceThreshold. */
NIMBRO_API int32_t nmbNCCPatchOnCircle8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                            uint32_t srcHeight, uint32_t searchCenterX,
                                            uint32_t searchCenterY, uint32_t searchRadius, uint16_t* bestX,
                                            uint16_t* bestY, int32_t* bestNCC, uint32_t findSubPixel,
                                            float* subX, float* subY);
/* Finds a patch of 8 x 8 pixels within a disc: at most searchRadius pixels, up to 5, from the centre. */
NIMBRO_API int32_t nmbNCCPatchOnCircle8x8u8_v2(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                               uint32_t srcHeight, uint32_t searchCenterX,
                                               uint32_t searchCenterY, uint32_t searchRadius,
                                               int32_t varianceThreshold, uint16_t* bestX, uint16_t* bestY,
                                               int32_t* bestNCC, uint32_t findSubPixel, float* subX,
                                               float* subY);
/* Older form of nmbNCCPatchOnSquare8x8u8_v2: without a varianceThreshold. */
NIMBRO_API int32_t nmbNCCPatchOnSquare8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                            uint32_t srcHeight, uint32_t searchCenterX,
                                            uint32_t searchCenterY, uint32_t searchSize, uint16_t* bestX,
                                            uint16_t* bestY, int32_t* bestNCC, uint32_t findSubPixel,
                                            float* subX, float* subY);
/* Finds a patch of 8 x 8 pixels within a square: searchSize x searchSize positions, up to 11 x 11, around the
 * centre. An even size counts as the next odd one. */
NIMBRO_API int32_t nmbNCCPatchOnSquare8x8u8_v2(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                               uint32_t srcHeight, uint32_t searchCenterX,
                                               uint32_t searchCenterY, uint32_t searchSize,
                                               int32_t varianceThreshold, uint16_t* bestX, uint16_t* bestY,
                                               int32_t* bestNCC, uint32_t findSubPixel, float* subX,
                                               float* subY);
/* Searches for numSearches packed patches (templates) of patchWidth x patchHeight pixels, which lie one
 * after the other. Each is searched around a centre of its own, in searchWidth x searchHeight positions;
 * even numbers count as the next odd ones. The position of a window is that of its pixel (patchWidth / 2,
 * patchHeight / 2).
 *
 * To search the whole image, give its middle as the centre, and srcWidth - patchWidth - 1 by srcHeight -
 * patchHeight - 1 positions. Only windows at its very edge are left out.
 *
 * For a patch of 200 x 200 pixels in a photograph of 12 megapixels, this takes 40 s on a desktop, but 20 ms
 * in two steps. First search copies of both that are n times smaller, so that the patch is some 25 pixels
 * wide: nmbScaleu8 makes them, with NIMBRO_INTERP_AREA. Then search the photograph around ((bestX + 0.5) * n,
 * (bestY + 0.5) * n), in 4 * n + 1 by 4 * n + 1 positions. Near the border, move this centre inwards: x must
 * be at least patchWidth / 2 + 2 * n, and at most srcWidth - 1 - patchWidth / 2 - 2 * n; likewise y.
 *
 * All centres are checked before the first search: when one is too near to the image's border, nothing is
 * searched and the result is NIMBRO_RESULT_BAD_ARGUMENT. The first search that fails ends the call:
 * with NIMBRO_RESULT_BAD_ARGUMENT when the patch has too little contrast, with NIMBRO_RESULT_FAIL when no
 * window matches it or the best window has too little contrast. */
NIMBRO_API nmbResult nmbNCCPatchesOnRectu8(const uint8_t* patches, uint32_t patchWidth, uint32_t patchHeight,
                                           const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, const uint32_t* searchCenterX,
                                           const uint32_t* searchCenterY, uint32_t searchWidth,
                                           uint32_t searchHeight, int32_t varianceThreshold, uint32_t* bestX,
                                           uint32_t* bestY, int32_t* bestNCC, uint32_t findSubPixel,
                                           float* subX, float* subY, uint32_t numSearches);

/* ======== Classification ======== */

/* One step of k-means over the points with the numbers indices[0] to indices[numIndices - 1]. clusterBindings
 * receives the nearest centre for each of them. For each cluster, newClusterCenters receives the mean of its
 * points (0 when it has none), clusterMemberCounts their number, and sumOfClusterDistances the sum of their
 * distances from the old centre. All points and centres have dim elements. Strides are in bytes; here 0
 * doesn't mean packed rows. Return 0, or -1 for bad arguments. */
NIMBRO_API int32_t nmbClusterEuclideanf32(const float* points, uint32_t numPoints, int32_t dim,
                                          uint32_t pointStride, const uint32_t* indices, int32_t numIndices,
                                          int32_t numClusters, const float* clusterCenters,
                                          uint32_t clusterCenterStride, float* newClusterCenters,
                                          uint32_t* clusterMemberCounts, uint32_t* clusterBindings,
                                          float* sumOfClusterDistances);
/* One step of k-means as by nmbClusterEuclideanf32, for points and centres that are vectors of the length 1.
 * The new centres are scaled to this length, too. */
NIMBRO_API int32_t nmbClusterEuclideanNormedf32(const float* points, uint32_t numPoints, int32_t dim,
                                                uint32_t pointStride, const uint32_t* indices,
                                                int32_t numIndices, int32_t numClusters,
                                                const float* clusterCenters, uint32_t clusterCenterStride,
                                                float* newClusterCenters, uint32_t* clusterMemberCounts,
                                                uint32_t* clusterBindings, float* sumOfClusterDistances);
/* One step of k-means as by nmbClusterEuclideanNormedf32, with a dim of 36. */
NIMBRO_API int32_t nmbClusterEuclideanNormed36f32(const float* points, uint32_t numPoints,
                                                  uint32_t pointStride, const uint32_t* indices,
                                                  int32_t numIndices, int32_t numClusters,
                                                  const float* clusterCenters, uint32_t clusterCenterStride,
                                                  float* newClusterCenters, uint32_t* clusterMemberCounts,
                                                  uint32_t* clusterBindings, float* sumOfClusterDistances);
/* One step of k-means as by nmbClusterEuclideanf32, over the first numPointsToCluster points. */
NIMBRO_API int32_t nmbClusterEuclideanu8(const uint8_t* points, uint32_t numPoints, int32_t dim,
                                         uint32_t pointStride, int32_t numPointsToCluster,
                                         int32_t numClusters, const float* clusterCenters,
                                         uint32_t clusterCenterStride, float* newClusterCenters,
                                         uint32_t* clusterMemberCounts, uint32_t* clusterBindings,
                                         float* sumOfClusterDistances);

/* The kernels of nmbSVMPredict2Classf32, for a vector x and a support vector s. gamma, coef0 and degree are
 * arguments of that function. */
enum {
    NIMBRO_SVM_LINEAR = 0,     /* x . s */
    NIMBRO_SVM_POLYNOMIAL = 1, /* (gamma x . s + coef0) ^ degree */
    NIMBRO_SVM_RADIAL = 2,     /* exp(-gamma |x - s|^2) */
    NIMBRO_SVM_SIGMOID = 3     /* tanh(gamma x . s + coef0) */
};
/* Writes the decision value of every vector x: the sum of svCoefficients[i] * kernel(x, support vector i),
 * less rho. Its sign tells the class. Exponentials are approximations, some 3 % off. Strides are in bytes; 0
 * means packed rows. */
NIMBRO_API nmbResult nmbSVMPredict2Classf32(uint32_t kernelType, int32_t degree, float gamma, float coef0,
                                            const float* supportVectors, uint32_t vectorLength,
                                            uint32_t numSupportVectors, uint32_t svStride,
                                            const float* svCoefficients, float rho, const float* vectors,
                                            uint32_t numVectors, uint32_t vectorStride, float* decisions);

/* Local binary patterns: each pixel is compared with up to 8 points ("neighbors") on a circle around it. Bit
 * k of its code is 1 when the image is at least as bright at point k as in the centre. Point 0 lies below the
 * centre, the others follow clockwise. dst has no codes for the outermost "radius" rows and columns of src:
 * its first code is that of the pixel (radius, radius). Gaps between the rows of dst are cleared. */
NIMBRO_API nmbResult nmbGLBPu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t radius, uint32_t neighbors, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
