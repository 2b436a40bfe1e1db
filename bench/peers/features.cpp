#include "opencv.h"

#include <opencv2/features2d.hpp>

namespace {

// The arguments behind the image's size and stride: barrier, border.
Peer fast(bool highest)
{
    return [=](const variants::Call& call) {
        return
            [=, image = mat(call, 0), barrier = int(call.value(4)),
             corners = std::vector<cv::KeyPoint>()]() mutable { cv::FAST(image, corners, barrier, highest); };
    };
}

const AddPeer all[] = {
    {"nmbCornerFast9u8", fast(false)},
};

} // namespace
