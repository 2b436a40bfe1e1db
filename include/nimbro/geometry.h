/* Linear systems, transforms between point sets, cameras and poses. */
#ifndef NIMBRO_GEOMETRY_H
#define NIMBRO_GEOMETRY_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Linear systems ======== */

/* Matrices are stored row by row, without gaps. Where A may be changed, its factors overwrite it. */

/* Solves A x = b for a symmetric positive definite A of N rows. Only its upper triangle is read and
 * overwritten. diag is work space for N values. Returns 1; 0, and leaves x as it was, when A isn't positive
 * definite, or when its largest diagonal element is more than about 10^8 times the smallest; -1 for a null
 * pointer. */
NIMBRO_API int nmbSolveCholeskyf32(float* A, const float* b, float* diag, uint32_t N, float* x);
/* Solves A x = b for a symmetric A that needs no pivoting. Only its lower triangle is read and
 * overwritten. diag is work space for N values. Returns 1, or 0 for a pivot of 0 or a null pointer. */
NIMBRO_API int nmbSolveLDLf32(float* A, const float* b, float* diag, uint32_t N, float* x);
/* Solves A x = b for any regular A of up to 256 rows, with pivoting; pivot gets N row numbers. b is changed
 * during the call, but restored. A singular A gives NIMBRO_RESULT_FAIL. */
NIMBRO_API nmbResult nmbSolveLUf32(float* A, float* b, uint32_t N, uint8_t* pivot, float* x);

/* The singular value decomposition A = U diag(w) Vt of an m x n matrix. With k = min(m, n), w gets k values,
 * U is m x k and Vt is k x n. The portable variant sorts w from the largest, the vector one doesn't. tmpU (m
 * x n) and tmpV (k x k) are work space. */
NIMBRO_API void nmbSVDf32(const float* A, uint32_t m, uint32_t n, float* w, float* U, float* Vt, float* tmpU,
                          float* tmpV);
/* Solves A x = b in the least-squares sense, for at least as many rows as columns. Of several solutions x is
 * the shortest. x stays as it was when there is no memory. */
NIMBRO_API void nmbSolvef32(const float* A, int32_t numCols, int32_t numRows, const float* b, float* x);

/* ---- In fixed point ----
 *
 * Each number has a mantissa and, at the same index of a second array, an exponent Q: its value is mantissa /
 * 2^Q. These functions have no vector variant. */

/* The singular value decomposition A = U diag(w) Vt of an m x n matrix. With k = min(m, n), U gets m x k
 * numbers, w gets k, sorted from the largest, and Vt k x n. U, w and Vt need room for m x n, n and n x n
 * numbers; the numbers that are left over become 0. */
NIMBRO_API void nmbSVDs32C(const int32_t* A, const uint16_t* Qa, uint32_t m, uint32_t n, int32_t* w,
                           uint16_t* Qw, int32_t* U, uint16_t* Qu, int32_t* Vt, uint16_t* Qvt);
/* Solves A x = b by the singular value decomposition of A, m x n, for nb right-hand sides: b is m x nb and x
 * n x nb. Without b, x becomes the pseudo-inverse of A, n x m. Singular values lie incw elements apart.
 * Singular vectors are the columns of u and v, or their rows where uT or vT isn't 0. ldu, ldv, ldb and ldx
 * are the strides of the rows, in elements. buffer and Qbuffer are work space for a row of x, and may be null
 * when it has one element. Arguments aren't checked. */
NIMBRO_API void nmbSVBkSb_32s(int32_t m, int32_t n, const int32_t* w, const int16_t* Qw, int32_t incw,
                              const int32_t* u, const int16_t* Qu, int32_t ldu, int32_t uT, const int32_t* v,
                              const int16_t* Qv, int32_t ldv, int32_t vT, const int32_t* b, const int16_t* Qb,
                              int32_t ldb, int32_t nb, int32_t* x, int16_t* Qx, int32_t ldx, int32_t* buffer,
                              int16_t* Qbuffer);
/* Exchanges two fixed-point numbers. */
NIMBRO_API void nmbSwap_fixed32(int32_t* a, uint16_t* qa, int32_t* b, uint16_t* qb);

/* ======== Transforms between point sets ======== */

/* Pairs of points. Number k pairs the point at from + k * fromStride with that at to + k * toStride; strides
 * count floats. Functions use only the numIndices pairs whose numbers are in indices, in that order. */
typedef struct nmbCorrespondences {
    const float* from;
    const float* to;
    uint32_t fromStride;
    uint32_t toStride;
    uint32_t numCorrespondences;
    const uint16_t* indices;
    uint32_t numIndices;
} nmbCorrespondences;

/* Transforms are 3 x 3 matrices, row by row, which take points of "from" to points of "to". Functions refuse
 * correspondences with a null pointer.
 *
 * The Evaluate functions find the inliers: correspondences whose transformed point lies closer to its partner
 * than the threshold, a squared distance. They write the numbers of these correspondences to inliers, which
 * has room for numIndices, and return 0 when all are inliers, else -1, as for bad arguments. */

/* The affine transform that fits best in the least-squares sense. Its last row is 0, 0, 1.
 *
 * Check the correspondences before: fewer than three give 9 zeros. When their points are equal or lie on a
 * line, the first 6 elements are 0, or a transform that means nothing. The same can happen with coordinates
 * beyond 10,000, which are too large for single precision. */
NIMBRO_API void nmbGeomAffineFitf32(const nmbCorrespondences* corrs, float* affine);
/* Finds the inliers of an affine transform. */
NIMBRO_API int nmbGeomAffineEvaluatef32(const nmbCorrespondences* corrs, const float* affine, float threshold,
                                        uint16_t* inliers, uint32_t* numInliers);
/* The inverse of an affine transform. If there is none, its first two rows are 0. */
NIMBRO_API nmbResult nmbInvertAffineTransformf32(const float* affine, float* inverse);

/* The homography that fits best in the least-squares sense, with a last element of 1. What is minimised are
 * the points' errors times W, the third homogeneous coordinate.
 *
 * Check the correspondences before: fewer than four give 9 zeros. When their points don't determine a
 * homography, because all or all but one lie on a line, the first 8 elements are 0, or a homography that
 * means nothing. */
NIMBRO_API void nmbGeomHomographyFitf32(const nmbCorrespondences* corrs, float* homography);
/* Fits a homography as nmbGeomHomographyFitf32 does, but in double precision. That function calls this one
 * itself where single precision isn't enough. */
NIMBRO_API void nmbGeomHomographyFitDPf32C(const nmbCorrespondences* corrs, float* homography);
/* Finds the inliers of a homography. */
NIMBRO_API int nmbGeomHomographyEvaluatef32(const nmbCorrespondences* corrs, const float* homography,
                                            float threshold, uint16_t* inliers, uint32_t* numInliers);
/* Finds the inliers as nmbGeomHomographyEvaluatef32 does, and also writes an error for each: the squared
 * distance between the transformed point and its partner, times W * W, where W is the transformed point's
 * third homogeneous coordinate. */
NIMBRO_API int nmbGeomHomographyEvaluatef32_v2(const nmbCorrespondences* corrs, const float* homography,
                                               float threshold, uint16_t* inliers, float* errors,
                                               uint32_t* numInliers);
/* Fits a homography although some correspondences are wrong. Of many random samples of four it takes the one
 * whose homography has the most inliers, and fits the result to these. The samples are the same in every
 * call. The threshold is a squared distance, 9 for 3 pixels; a negative one means 3.
 *
 * At least 30 % of the correspondences should be right. For a more exact result, give the inliers that
 * nmbGeomHomographyEvaluatef32 finds to nmbGeomHomographyFitf32.
 *
 * NIMBRO_RESULT_OK only says that four correspondences agreed, which four wrong ones may do: count the
 * inliers with nmbGeomHomographyEvaluatef32. When none agreed, the result is NIMBRO_RESULT_BAD_ARGUMENT, as
 * for bad arguments, and homography stays as it was. */
NIMBRO_API nmbResult nmbGeomHomographyRobustFitf32(const nmbCorrespondences* corrs, float* homography,
                                                   float threshold);

/* The homography that takes the four points of src1 to those of src2. transformCoefficient gets its 3 x 3
 * matrix, but stays as it was when all points of src1 or all points of src2 are equal. */
NIMBRO_API void nmbGetPerspectiveTransformf32(const float* src1, const float* src2,
                                              float* transformCoefficient);
/* The length sqrt(x * x + y * y), also where the squares would overflow. */
NIMBRO_API float nmbHypotC(float x, float y);

/* ======== Cameras ======== */

/* A calibration is fx, fy, cx, cy, the radial coefficients k1 and k2 and the tangential ones p1 and p2. A
 * pose is the 3 x 4 matrix [R | t], row by row, from the scene to a camera that looks along +z. Camera points
 * lie on its plane z = 1, device points are pixels. */

/* Converts a camera point to a device point. */
NIMBRO_API void nmbGeomDistortPoint2x1f32(const float* cameraCalibration, const float* xyCamera,
                                          float* xyDevice);
/* Converts camera points to device points. Strides are in bytes; 0 doesn't mean packed points. */
NIMBRO_API void nmbGeomDistortPoint2xNf32(const float* cameraCalibration, const float* xyCamera,
                                          uint32_t srcStride, uint32_t numPoints, float* xyDevice,
                                          uint32_t dstStride);

/* From device points to camera points the distortion is undone by a fixed-point iteration of only two steps:
 * the result is close near the middle of a picture, but several pixels off in its corners where the
 * distortion is strong.
 *
 * To undistort a whole picture, distort the place of each pixel of the result instead, and give these places
 * to nmbRemapu8. */

/* Converts a device point to a camera point. cameraCalibration begins with 1 / fx and 1 / fy here. */
NIMBRO_API void nmbGeomUndistortPoint2x1f32(const float* cameraCalibration, const float* xyDevice,
                                            float* xyCamera);
/* Converts device points to camera points. cameraCalibration begins with 1 / fx and 1 / fy here. Strides are
 * in bytes; 0 doesn't mean packed points. */
NIMBRO_API void nmbGeomUndistortPoint2xNf32(const float* cameraCalibration, const float* xyDevice,
                                            uint32_t srcStride, uint32_t numPoints, float* xyCamera,
                                            uint32_t dstStride);

/* The projection of a scene point has its camera point and its device point as results. A point in the
 * camera's own plane (depth 0) can't be projected: its places in xyCamera and xyDevice stay as they were. */

/* Projects a scene point. Returns 1 if it lies in front of the camera, else 0. */
NIMBRO_API int nmbGeomProjectPoint3x1f32(const float* pose, const float* cameraCalibration, const float* xyz,
                                         float* xyCamera, float* xyDevice);
/* Projects scene points. inFront gets 1 for each point in front of the camera, else 0. */
NIMBRO_API void nmbGeomProjectPoint3xNf32(const float* pose, const float* cameraCalibration, const float* xyz,
                                          uint32_t srcStride, uint32_t numPoints, float* xyCamera,
                                          float* xyDevice, uint32_t dstStride, uint32_t* inFront);

/* ---- Poses from scene points and camera points ---- */

/* Measures how well a pose fits n correspondences between scene points and camera points. projected gets the
 * scene points as this pose projects them: first n values x, then n values y. residuals gets the camera
 * points minus the projected ones, in the same order. invDepths gets n values 1 / depth, errorsSquared n
 * squared distances. Returns the root of the mean of these, or -1 for bad arguments. */
NIMBRO_API float nmbGeomPoseEvaluateErrorf32(const nmbCorrespondences* corrs, const float* pose,
                                             float* projected, float* residuals, float* invDepths,
                                             float* errorsSquared);
/* Finds the inliers of a pose: correspondences whose scene point is projected closer to its camera point than
 * the threshold, a squared distance. inliers has room for numIndices numbers. Returns 0 when all are inliers,
 * else -1, as for bad arguments. */
NIMBRO_API int nmbGeomPoseEvaluatef32(const nmbCorrespondences* corrs, const float* pose, float threshold,
                                      uint16_t* inliers, uint32_t* numInliers);

/* One Gauss-Newton step leads to a better pose, deltaPose * pose. It is calculated from the results of
 * nmbGeomPoseEvaluateErrorf32; outliers have no weight. Both functions return 0; 1 when no step can be found,
 * which leaves the output as it was; -1 for a null pointer. */

/* Calculates the step to a better pose. */
NIMBRO_API int nmbGeomPoseUpdatef32(const float* projected, const float* residuals, const float* invDepths,
                                    const float* errorsSquared, uint32_t numPoints, float* deltaPose);
/* Calculates the step to a better pose, and applies it to the pose. */
NIMBRO_API int nmbGeomPoseOptimizeGNf32(const float* projected, const float* residuals,
                                        const float* invDepths, const float* errorsSquared,
                                        uint32_t numPoints, float* pose);
/* Makes Gauss-Newton steps until one reduces the error by less than 5 %: at least minIterations steps, and at
 * most maxIterations. refinedPose gets the best pose met. Returns its error, or -1 for fewer than 6
 * correspondences. */
NIMBRO_API float nmbGeomPoseRefineGNf32(const nmbCorrespondences* corrs, int32_t minIterations,
                                        int32_t maxIterations, uint32_t reserved, const float* initialPose,
                                        float* refinedPose);

/* Finds the poses that project the first three scene points to the first three camera points. pose has room
 * for 4 poses of 12 floats, and numPoses gets their number. indices isn't read, but must not be null.
 *
 * For some nine of ten triangles, the camera's pose is among them: so try several, and see which pose suits
 * the other points, too. */
NIMBRO_API void nmbGeom3PointPoseEstimatef32(const nmbCorrespondences* corrs, float* pose, int32_t* numPoses);

NIMBRO_END

#endif
