#include "opencv.h"

#include <opencv2/calib3d.hpp>

namespace {

// The call's buffer number "index" as a column vector
cv::Mat column(const variants::Call& call, size_t index)
{
    return mat(call, index).reshape(1, int(call.buffers()[index].columns));
}

// The call's buffer number "index" as points, whose coordinates are channels to OpenCV
cv::Mat points(const variants::Call& call, size_t index)
{
    const cv::Mat packed = mat(call, index).clone();
    return packed.reshape(packed.cols, packed.rows);
}

template <int method>
std::function<void()> solve(const variants::Call& call)
{
    return [A = mat(call, 0).clone(), b = column(call, 1).clone(), x = cv::Mat()]() mutable {
        cv::solve(A, b, x, method);
    };
}

std::function<void()> decompose(const variants::Call& call)
{
    return [A = mat(call, 0), w = cv::Mat(), U = cv::Mat(), Vt = cv::Mat()]() mutable {
        cv::SVDecomp(A, w, U, Vt);
    };
}

const cv::Matx33d calibration(500, 0, 320, 0, 400, 240, 0, 0, 1);
const cv::Vec4d distortion(0.1, 0.01, 0.001, 0.002);

// Our function iterates twice; OpenCV's default is five times.
std::function<void()> undistort(const variants::Call& call)
{
    return [from = points(call, 1), to = cv::Mat()]() mutable {
        cv::undistortPoints(from, to, calibration, distortion, {}, {}, {cv::TermCriteria::COUNT, 2, 0});
    };
}

std::function<void()> project(const variants::Call& call)
{
    return [from = points(call, 2), to = cv::Mat()]() mutable {
        cv::projectPoints(from, cv::Vec3d(0.1, 0.2, 0.3), cv::Vec3d(0, 0, 5), calibration, distortion, to);
    };
}

// The homographies have no peer: cv::findHomography refines its result by iterations, ours are solved for
// once.
const AddPeer all[] = {{"nmbSolveCholeskyf32", solve<cv::DECOMP_CHOLESKY>},
                       {"nmbSolveLDLf32", solve<cv::DECOMP_CHOLESKY>},
                       {"nmbSolveLUf32", solve<cv::DECOMP_LU>},
                       {"nmbSolvef32", solve<cv::DECOMP_SVD>},
                       {"nmbSVDf32", decompose},
                       {"nmbGeomUndistortPoint2xNf32", undistort},
                       {"nmbGeomProjectPoint3xNf32", project}};

} // namespace
