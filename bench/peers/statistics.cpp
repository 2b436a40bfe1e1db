#include "opencv.h"

#include <opencv2/core/hal/hal.hpp>

namespace {

std::function<void()> average(const variants::Call& call)
{
    return [a = mat(call, 0)] { cv::mean(a); };
}

std::function<void()> minMax(const variants::Call& call)
{
    return [a = mat(call, 0)] {
        double low, high;
        cv::Point lowest, highest;
        cv::minMaxLoc(a, &low, &high, &lowest, &highest);
    };
}

std::function<void()> ones(const variants::Call& call)
{
    return [a = mat(call, 0)] { cv::norm(a, cv::NORM_HAMMING); };
}

std::function<void()> distance(const variants::Call& call)
{
    return [a = mat(call, 0), b = mat(call, 1)] { cv::norm(a, b, cv::NORM_HAMMING); };
}

// Without the cost of a matrix around so few bytes.
template <int bytes>
std::function<void()> shortDistance(const variants::Call& call)
{
    return [a = call.buffers()[0].data, b = call.buffers()[1].data] {
        [[maybe_unused]] volatile int result = cv::hal::normHamming(a, b, bytes);
    };
}

const AddPeer all[] = {{"nmbAverageu8", average},
                       {"nmbAverages32", average},
                       {"nmbMinMaxLocu8", minMax},
                       {"nmbMinMaxLocu16", minMax},
                       {"nmbMinMaxLocs16", minMax},
                       {"nmbMinMaxLocs32", minMax},
                       {"nmbMinMaxLocf32", minMax},
                       {"nmbBitCountu8", ones},
                       {"nmbHammingDistanceu8", distance},
                       {"nmbHammingDistance32x1u8", shortDistance<32>},
                       {"nmbHammingDistance64x1u8", shortDistance<64>}};

} // namespace
