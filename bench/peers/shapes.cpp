#include "opencv.h"

namespace {

// Converts a buffer that holds x and y of each point in turn.
std::vector<cv::Point> points(const variants::Buffer& buffer, size_t count)
{
    const int32_t* const values = reinterpret_cast<const int32_t*>(buffer.data);
    std::vector<cv::Point> all(count);
    for (size_t i = 0; i < count; ++i)
        all[i] = {values[2 * i], values[2 * i + 1]};
    return all;
}

Peer findContours(int retrieval)
{
    return [=](const variants::Call& call) {
        cv::Mat image = mat(call, 0) != 0; // nmbFindContours has left marks in the image
        return
            [=, found = std::vector<std::vector<cv::Point>>(), links = std::vector<cv::Vec4i>()]() mutable {
                cv::findContours(image, found, links, retrieval, cv::CHAIN_APPROX_NONE);
            };
    };
}

std::function<void()> boundingRectangle(const variants::Call& call)
{
    return [all = points(call.buffers()[0], call.sizes().count)] { cv::boundingRect(all); };
}

std::function<void()> convexHull(const variants::Call& call)
{
    return [all = points(call.buffers()[0], call.sizes().count / 2),
            out = std::vector<cv::Point>()]() mutable { cv::convexHull(all, out); };
}

std::function<void()> pointPolygonTest(const variants::Call& call)
{
    const cv::Point2f point(float(call.value(2)), float(call.value(3)));
    return [=, all = points(call.buffers()[0], call.sizes().count / 2)] {
        cv::pointPolygonTest(all, point, true);
    };
}

std::function<void()> fillConvexPolygon(const variants::Call& call)
{
    const int count = int(call.value(0));
    return [=, corners = points(call.buffers()[0], size_t(count)), image = mat(call, 2, 3)]() mutable {
        cv::fillConvexPoly(image, corners.data(), count, {1, 2, 3});
    };
}

std::function<void()> floodFill(const variants::Call& call)
{
    return [image = mat(call, 0), copy = cv::Mat(), flags = int(call.value(10))]() mutable {
        image.copyTo(copy);
        cv::floodFill(copy, {0, 0}, 7, nullptr, {}, {}, flags);
    };
}

std::function<void()> findLines(const variants::Call& call)
{
    return [image = mat(call, 0), found = std::vector<cv::Vec4i>()]() mutable {
        cv::HoughLinesP(image, found, 1, CV_PI / 64, 30, 30, 3);
    };
}

const AddPeer all[] = {{"nmbFindContoursExternalu8", findContours(cv::RETR_EXTERNAL)},
                       {"nmbFindContoursListu8", findContours(cv::RETR_LIST)},
                       {"nmbFindContoursCcompu8", findContours(cv::RETR_CCOMP)},
                       {"nmbFindContoursTreeu8", findContours(cv::RETR_TREE)},
                       {"nmbBoundingRectangle", boundingRectangle},
                       {"nmbFindConvexHull", convexHull},
                       {"nmbPointPolygonTest", pointPolygonTest},
                       {"nmbFillConvexPolyu8", fillConvexPolygon},
                       {"nmbFloodfillMergedu8", floodFill},
                       {"nmbHoughLineu8", findLines}};

} // namespace
