/* Linear systems, transforms between point sets, cameras and poses. */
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

NIMBRO_END

#endif
