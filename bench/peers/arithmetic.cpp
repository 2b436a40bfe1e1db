#include "opencv.h"

static const AddPeer absDiff("nmbAbsDiffu8", [](const columns::Call& call) {
    return [a = mat(call, 0), b = mat(call, 1), d = mat(call, 2)] { cv::absdiff(a, b, d); };
});
