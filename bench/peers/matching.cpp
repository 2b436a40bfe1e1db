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

// No peer for linear machines: training leaves them a single vector, the sum of the support vectors.
std::function<void()> classify(const variants::Call& call)
{
    const int kernel = int(call.value(0)); // our numbers for the kernels are also OpenCV's
    if (kernel == cv::ml::SVM::LINEAR)
        return nullptr;
    const cv::Mat supports = mat(call, 0).clone();
    cv::Mat labels(supports.rows, 1, CV_32S);
    for (int i = 0; i < labels.rows; ++i)
        labels.at<int>(i) = i * 7 % 2;
    const cv::Ptr<cv::ml::SVM> machine = cv::ml::SVM::create();
    machine->setKernel(kernel);
    machine->setGamma(0.1);
    machine->setCoef0(0.5);
    // The labels follow no rule, so that training keeps nearly all vectors as support vectors.
    machine->train(supports, cv::ml::ROW_SAMPLE, labels);
    return [=, vectors = mat(call, 2).clone(), result = cv::Mat()]() mutable {
        machine->predict(vectors, result, cv::ml::StatModel::RAW_OUTPUT);
    };
}

// Searches a patch of 8 x 8 pixels at side x side places: as many as our function tries at its largest size.
// At its smallest there is nothing to search, and no peer.
template <int largest, int side>
std::function<void()> correlate(const variants::Call& call)
{
    if (call.value(6) != largest)
        return nullptr;
    const cv::Rect region(0, 0, side + 7, side + 7);
    return [patch = mat(call, 0).reshape(1, 8), image = mat(call, 1)(region), scores = cv::Mat()]() mutable {
        double score;
        cv::Point best;
        cv::matchTemplate(image, patch, scores, cv::TM_CCOEFF_NORMED);
        cv::minMaxLoc(scores, nullptr, &score, nullptr, &best);
    };
}

const AddPeer all[] = {{"nmbClusterEuclideanf32", findNearestCenters},
                       {"nmbClusterEuclideanu8", findNearestCenters},
                       {"nmbLinearSearch8x36s8", findNearestDescriptors},
                       {"nmbSVMPredict2Classf32", classify},
                       {"nmbNCCPatchOnSquare8x8u8_v2", correlate<11, 11>},
                       {"nmbNCCPatchOnCircle8x8u8_v2", correlate<5, 9>}}; // a disc of radius 5 has 81 places

} // namespace
