#include "opencv.h"

namespace {

std::function<void()> lookUp(const variants::Call& call)
{
    return [a = mat(call, 0), table = mat(call, 1).reshape(1, 1), b = mat(call, 2)] { cv::LUT(a, table, b); };
}

std::function<void()> convertDepth(const variants::Call& call)
{
    return [a = mat(call, 0), b = mat(call, 1), shift = double(1 << call.value(4))] {
        a.convertTo(b, b.type(), b.depth() == CV_8U ? 1 / shift : shift);
    };
}

// OpenCV transforms floats only, so it gets and leaves them.
template <bool inverse>
std::function<void()> cosines(const variants::Call& call)
{
    cv::Mat levels;
    mat(call, 0).convertTo(levels, CV_32F);
    return [levels, out = cv::Mat(levels.size(), CV_32F)] {
        for (int y = 0; y < levels.rows; y += 8)
            for (int x = 0; x < levels.cols; x += 8) {
                const cv::Rect block(x, y, 8, 8);
                cv::Mat to = out(block);
                cv::dct(levels(block), to, inverse ? cv::DCT_INVERSE : 0);
            }
    };
}

const AddPeer all[] = {{"nmbTableLookupu8", lookUp},
                       {"nmbConvertDepthu8s16", convertDepth},
                       {"nmbConvertDepths16u8", convertDepth},
                       {"nmbDCTu8", cosines<false>},
                       {"nmbIDCTs16", cosines<true>}};

} // namespace
