/* Descriptors, matching, geometry and solvers. */
#ifndef NIMBRO_GEOMETRY_H
#define NIMBRO_GEOMETRY_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Linear systems ======== */

/* Matrices are packed, row by row, and have no stride. What is said to be factored is overwritten. */

/* Solves A x = b for a symmetric positive definite A of order N, of which only the upper triangle is read and
 * factored; diag is N values of work space. Returns 1; 0 when A isn't positive definite or its diagonal spans
 * more than about 8 decimal places, with x as it was; -1 for a null pointer. */
NIMBRO_API int nmbSolveCholeskyf32(float* A, const float* b, float* diag, uint32_t N, float* x);
/* The same for any symmetric A that needs no pivoting, from its lower triangle. Returns 1, or 0 for a pivot
 * of 0 or a null pointer. */
NIMBRO_API int nmbSolveLDLf32(float* A, const float* b, float* diag, uint32_t N, float* x);
/* The same for any regular A of order up to 256, with pivoting; pivot receives N row numbers. b is restored
 * before the call returns. A singular A gives NIMBRO_RESULT_FAIL. */
NIMBRO_API nmbResult nmbSolveLUf32(float* A, float* b, uint32_t N, uint8_t* pivot, float* x);

/* A = U diag(w) Vt for an m x n matrix; with k = min(m, n), w has k values, U is m x k and Vt k x n. The
 * portable variant sorts w from the largest, the vector one doesn't. tmpU (m x n) and tmpV (k x k) are work
 * space. */
NIMBRO_API void nmbSVDf32(const float* A, uint32_t m, uint32_t n, float* w, float* U, float* Vt, float* tmpU,
                          float* tmpV);
/* The x of smallest length among those that bring A x closest to b, for at least as many rows as columns. x
 * stays as it was when there is no memory. */
NIMBRO_API void nmbSolvef32(const float* A, int32_t numCols, int32_t numRows, const float* b, float* x);

/* ---- The same in fixed point, without the dispatch ----
 *
 * A number is a mantissa and, at the same index of a second array, an exponent Q: mantissa / 2^Q. */

/* U is m x n, Vt n x n and w n values, sorted from the largest; what min(m, n) vectors leave of them is 0. */
NIMBRO_API void nmbSVDs32C(const int32_t* A, const uint16_t* Qa, uint32_t m, uint32_t n, int32_t* w,
                           uint16_t* Qw, int32_t* U, uint16_t* Qu, int32_t* Vt, uint16_t* Qvt);
/* Solves for nb right-hand sides b (m x nb) from singular values and vectors: x is n x nb. Without b it is
 * the pseudo-inverse, n x m. Vectors are columns, or rows where uT or vT says so; ld... are elements from row
 * to row. buffer holds a row of x and isn't needed for one column. Arguments aren't checked. */
NIMBRO_API void nmbSVBkSb_32s(int32_t m, int32_t n, const int32_t* w, const int16_t* Qw, int32_t incw,
                              const int32_t* u, const int16_t* Qu, int32_t ldu, int32_t uT, const int32_t* v,
                              const int16_t* Qv, int32_t ldv, int32_t vT, const int32_t* b, const int16_t* Qb,
                              int32_t ldb, int32_t nb, int32_t* x, int16_t* Qx, int32_t ldx, int32_t* buffer,
                              int16_t* Qbuffer);
NIMBRO_API void nmbSwap_fixed32(int32_t* a, uint16_t* qa, int32_t* b, uint16_t* qb);

/* ======== Transforms between point sets ======== */

/* Correspondence k pairs the point at from + k * fromStride with that at to + k * toStride; strides count
 * floats. Functions visit those that indices names, in that order. */
typedef struct nmbCorrespondences {
    const float* from;
    const float* to;
    uint32_t fromStride;
    uint32_t toStride;
    uint32_t numCorrespondences;
    const uint16_t* indices;
    uint32_t numIndices;
} nmbCorrespondences;

/* Transforms are 3 x 3 matrices, row by row.
 *
 * Evaluations write the numbers of the correspondences whose squared distance after the transform lies below
 * the threshold; inliers has room for numIndices. They return 0 when all do, else -1, as for bad arguments.
 */

/* The least-squares fit, with the last row (0, 0, 1). Fewer than three correspondences give 9 zeros,
 * degenerate ones 0 in the first 6 elements, and so may coordinates beyond 10,000: keep them smaller. */
NIMBRO_API void nmbGeomAffineFitf32(const nmbCorrespondences* corrs, float* affine);
NIMBRO_API int nmbGeomAffineEvaluatef32(const nmbCorrespondences* corrs, const float* affine, float threshold,
                                        uint16_t* inliers, uint32_t* numInliers);
/* The first two rows of a singular transform's inverse are 0. */
NIMBRO_API nmbResult nmbInvertAffineTransformf32(const float* affine, float* inverse);

/* The least-squares fit of X - x W, with a last element of 1. Fewer than four correspondences give 9 zeros,
 * degenerate ones 0 in the first 8 elements. */
NIMBRO_API void nmbGeomHomographyFitf32(const nmbCorrespondences* corrs, float* homography);
/* The same in double precision, without the dispatch; the other falls back on it. */
NIMBRO_API void nmbGeomHomographyFitDPf32C(const nmbCorrespondences* corrs, float* homography);
NIMBRO_API int nmbGeomHomographyEvaluatef32(const nmbCorrespondences* corrs, const float* homography,
                                            float threshold, uint16_t* inliers, uint32_t* numInliers);
/* Also writes each inlier's squared distance times W * W. */
NIMBRO_API int nmbGeomHomographyEvaluatef32_v2(const nmbCorrespondences* corrs, const float* homography,
                                               float threshold, uint16_t* inliers, float* errors,
                                               uint32_t* numInliers);
/* Fits in spite of outliers, by random samples, which are the same in every call. The threshold is a squared
 * distance too: 9 for 3 pixels. A negative one means 3. NIMBRO_RESULT_BAD_ARGUMENT also says that no four
 * correspondences agreed; homography then stays as it was. NIMBRO_RESULT_OK says no more than that four did:
 * count the inliers with nmbGeomHomographyEvaluatef32. */
NIMBRO_API nmbResult nmbGeomHomographyRobustFitf32(const nmbCorrespondences* corrs, float* homography,
                                                   float threshold);

/* The homography that maps four points (x, y each) onto four others. It stays as it was when all points of a
 * set are equal. */
NIMBRO_API void nmbGetPerspectiveTransformf32(const float* src1, const float* src2,
                                              float* transformCoefficient);
/* sqrt(x * x + y * y) without overflow on the way. */
NIMBRO_API float nmbHypotC(float x, float y);

/* ======== Cameras ======== */

/* A calibration is fx, fy, cx, cy, the radial coefficients k1 and k2 and the tangential ones p1 and p2. A
 * pose is the 3 x 4 matrix [R | t], row by row, from the scene to a camera that looks along +z. Camera points
 * lie on its plane z = 1, device points are pixels. */

/* Strides count bytes and aren't replaced when 0. */
NIMBRO_API void nmbGeomDistortPoint2x1f32(const float* cameraCalibration, const float* xyCamera,
                                          float* xyDevice);
NIMBRO_API void nmbGeomDistortPoint2xNf32(const float* cameraCalibration, const float* xyCamera,
                                          uint32_t srcStride, uint32_t numPoints, float* xyDevice,
                                          uint32_t dstStride);
/* The way back, in two steps of an iteration: close near the middle, but pixels off in the corners of a
 * picture with strong distortion. Give 1 / fx and 1 / fy in place of fx and fy.
 *
 * To undistort a picture, distort the place of each pixel of the result and hand the map to nmbRemapu8. */
NIMBRO_API void nmbGeomUndistortPoint2x1f32(const float* cameraCalibration, const float* xyDevice,
                                            float* xyCamera);
NIMBRO_API void nmbGeomUndistortPoint2xNf32(const float* cameraCalibration, const float* xyDevice,
                                            uint32_t srcStride, uint32_t numPoints, float* xyCamera,
                                            uint32_t dstStride);
/* Return or write whether points lie in front of the camera. A depth of 0 leaves a point's outputs as they
 * were. */
NIMBRO_API int nmbGeomProjectPoint3x1f32(const float* pose, const float* cameraCalibration, const float* xyz,
                                         float* xyCamera, float* xyDevice);
NIMBRO_API void nmbGeomProjectPoint3xNf32(const float* pose, const float* cameraCalibration, const float* xyz,
                                          uint32_t srcStride, uint32_t numPoints, float* xyCamera,
                                          float* xyDevice, uint32_t dstStride, uint32_t* inFront);

/* ---- Poses from scene points and camera points ---- */

/* Writes, for each of the n correspondences, its projection (n values x, then n values y), what is missing to
 * the camera point (likewise), 1 / depth, and the squared error. Returns the root of the mean squared error,
 * -1 for bad arguments. */
NIMBRO_API float nmbGeomPoseEvaluateErrorf32(const nmbCorrespondences* corrs, const float* pose,
                                             float* projected, float* residuals, float* invDepths,
                                             float* errorsSquared);
/* Inliers, as above. */
NIMBRO_API int nmbGeomPoseEvaluatef32(const nmbCorrespondences* corrs, const float* pose, float threshold,
                                      uint16_t* inliers, uint32_t* numInliers);
/* One step of Gauss and Newton from what the error evaluation writes. Far outliers have no weight. deltaPose
 * applies after the pose: the new one is deltaPose * pose. Return 0; 1 when there is no step, which leaves
 * the output as it was; -1 for a null pointer. */
NIMBRO_API int nmbGeomPoseUpdatef32(const float* projected, const float* residuals, const float* invDepths,
                                    const float* errorsSquared, uint32_t numPoints, float* deltaPose);
NIMBRO_API int nmbGeomPoseOptimizeGNf32(const float* projected, const float* residuals,
                                        const float* invDepths, const float* errorsSquared,
                                        uint32_t numPoints, float* pose);
/* Repeats such steps until one gains less than 5 %, after at least minIterations. Returns the error of the
 * best pose met, -1 for fewer than 6 correspondences. */
NIMBRO_API float nmbGeomPoseRefineGNf32(const nmbCorrespondences* corrs, int32_t minIterations,
                                        int32_t maxIterations, uint32_t reserved, const float* initialPose,
                                        float* refinedPose);

/* The poses, up to 4 in 12 floats each, that fit the first three correspondences. indices isn't read but
 * mustn't be null. */
NIMBRO_API void nmbGeom3PointPoseEstimatef32(const nmbCorrespondences* corrs, float* pose, int32_t* numPoses);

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
