#include "opencv.h"

#include <opencv2/features2d.hpp>
#include <opencv2/ml.hpp>

namespace {

std::function<void()> findNearestCenters(const variants::Call& call)
{
    cv::Mat vectors;
    mat(call, 0).convertTo(vectors, CV_32F);
    const size_t centers = call.buffers()[1].type.kind == variants::Type::real ? 1 : 2;
    return [=, centers = mat(call, centers), distances = cv::Mat(), nearest = cv::Mat()]() mutable {
        cv::batchDistance(vectors, centers, distances, CV_32F, nearest, cv::NORM_L2, 1);
    };
}

std::function<void()> findNearestDescriptors(const variants::Call& call)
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
    // The labels follow no rule, so that training keeps all vectors as support vectors.
    machine->train(supports, cv::ml::ROW_SAMPLE, labels);
    return [=, vectors = mat(call, 2).clone(), result = cv::Mat()]() mutable {
        machine->predict(vectors, result);
    };
}

// Correlates a patch of 8 x 8 pixels at 11 x 11 places, as many as our functions search at their largest
// size.
std::function<void()> correlate(const variants::Call& call)
{
    const cv::Mat image = mat(call, 1);
    return [patch = mat(call, 0).reshape(1, 8).clone(), region = image(cv::Rect(0, 0, 18, 18)).clone(),
            scores = cv::Mat()]() mutable { cv::matchTemplate(region, patch, scores, cv::TM_CCOEFF_NORMED); };
}

const AddPeer all[] = {
    {"nmbClusterEuclideanf32", findNearestCenters},    {"nmbClusterEuclideanu8", findNearestCenters},
    {"nmbLinearSearch8x36s8", findNearestDescriptors}, {"nmbSVMPredict2Classf32", classify},
    {"nmbNCCPatchOnCircle8x8u8_v2", correlate},        {"nmbNCCPatchOnSquare8x8u8_v2", correlate}};

} // namespace
