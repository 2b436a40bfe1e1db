#include "opencv.h"

#include <opencv2/calib3d.hpp>
#include <opencv2/features2d.hpp>
#include <opencv2/ml.hpp>

namespace {

// A vector of our arguments as a column.
cv::Mat column(const variants::Call& call, size_t index)
{
    return mat(call, index).reshape(1, int(call.buffers()[index].columns));
}

// Points as OpenCV takes them.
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

template <int method>
std::function<void()> homography(const variants::Call& call)
{
    return [from = points(call, 0), to = points(call, 1)] { cv::findHomography(from, to, method, 0.01); };
}

const cv::Matx33d calibration(500, 0, 320, 0, 400, 240, 0, 0, 1);
const cv::Vec4d distortion(0.1, 0.01, 0.001, 0.002);

std::function<void()> undistort(const variants::Call& call)
{
    return [from = points(call, 1), to = cv::Mat()]() mutable {
        cv::undistortPoints(from, to, calibration, distortion);
    };
}

std::function<void()> project(const variants::Call& call)
{
    return [from = points(call, 2), to = cv::Mat()]() mutable {
        cv::projectPoints(from, cv::Vec3d(0.1, 0.2, 0.3), cv::Vec3d(0, 0, 5), calibration, distortion, to);
    };
}

std::function<void()> bind(const variants::Call& call)
{
    cv::Mat vectors;
    mat(call, 0).convertTo(vectors, CV_32F);
    const size_t centers = call.buffers()[1].type.kind == variants::Type::real ? 1 : 2;
    return [=, centers = mat(call, centers), distances = cv::Mat(), nearest = cv::Mat()]() mutable {
        cv::batchDistance(vectors, centers, distances, CV_32F, nearest, cv::NORM_L2, 1);
    };
}

std::function<void()> search(const variants::Call& call)
{
    cv::Mat database, sources;
    mat(call, 1).rowRange(1000, 2000).convertTo(database, CV_32F);
    mat(call, 4).convertTo(sources, CV_32F);
    return [=] {
        std::vector<std::vector<cv::DMatch>> matches;
        cv::BFMatcher().knnMatch(sources, database, matches, 8);
    };
}

std::function<void()> classify(const variants::Call& call)
{
    const cv::Mat supports = mat(call, 0).clone();
    cv::Mat labels(supports.rows, 1, CV_32S);
    for (int i = 0; i < labels.rows; ++i)
        labels.at<int>(i) = i * 7 % 2;
    const cv::Ptr<cv::ml::SVM> machine = cv::ml::SVM::create();
    machine->setKernel(cv::ml::SVM::RBF);
    machine->setGamma(0.1);
    machine->train(supports, cv::ml::ROW_SAMPLE, labels); // without a rule in them, all remain
    return [=, vectors = mat(call, 2).clone(), result = cv::Mat()]() mutable {
        machine->predict(vectors, result);
    };
}

// Whole windows around the centre, as many as we search.
std::function<void()> correlate(const variants::Call& call)
{
    const cv::Mat image = mat(call, 1);
    return [patch = mat(call, 0).reshape(1, 8).clone(), region = image(cv::Rect(0, 0, 18, 18)).clone(),
            scores = cv::Mat()]() mutable { cv::matchTemplate(region, patch, scores, cv::TM_CCOEFF_NORMED); };
}

const AddPeer all[] = {{"nmbSolveCholeskyf32", solve<cv::DECOMP_CHOLESKY>},
                       {"nmbSolveLDLf32", solve<cv::DECOMP_CHOLESKY>},
                       {"nmbSolveLUf32", solve<cv::DECOMP_LU>},
                       {"nmbSolvef32", solve<cv::DECOMP_SVD>},
                       {"nmbSVDf32", decompose},
                       {"nmbGeomHomographyFitf32", homography<0>},
                       {"nmbGeomHomographyRobustFitf32", homography<cv::RANSAC>},
                       {"nmbGeomUndistortPoint2xNf32", undistort},
                       {"nmbGeomProjectPoint3xNf32", project},
                       {"nmbClusterEuclideanf32", bind},
                       {"nmbClusterEuclideanu8", bind},
                       {"nmbLinearSearch8x36s8", search},
                       {"nmbSVMPredict2Classf32", classify},
                       {"nmbNCCPatchOnCircle8x8u8_v2", correlate},
                       {"nmbNCCPatchOnSquare8x8u8_v2", correlate}};

} // namespace
