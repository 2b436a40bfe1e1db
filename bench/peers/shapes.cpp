#include "opencv.h"

namespace {

// Points, every other value of which is a y, as OpenCV takes them.
std::vector<cv::Point> points(const variants::Buffer& buffer, size_t count)
{
    const int32_t* const values = reinterpret_cast<const int32_t*>(buffer.data);
    std::vector<cv::Point> all(count);
    for (size_t i = 0; i < count; ++i)
        all[i] = {values[2 * i], values[2 * i + 1]};
    return all;
}

Peer find(int retrieval)
{
    return [=](const variants::Call& call) {
        // Ours leaves its marks.
        cv::Mat image = mat(call, 0) != 0;
        return
            [=, found = std::vector<std::vector<cv::Point>>(), links = std::vector<cv::Vec4i>()]() mutable {
                cv::findContours(image, found, links, retrieval, cv::CHAIN_APPROX_NONE);
            };
    };
}

std::function<void()> bounds(const variants::Call& call)
{
    return [all = points(call.buffers()[0], call.sizes().count)] { cv::boundingRect(all); };
}

std::function<void()> hull(const variants::Call& call)
{
    return [all = points(call.buffers()[0], call.sizes().count / 2),
            out = std::vector<cv::Point>()]() mutable { cv::convexHull(all, out); };
}

std::function<void()> distance(const variants::Call& call)
{
    const cv::Point2f point(float(call.value(2)), float(call.value(3)));
    return [=, all = points(call.buffers()[0], call.sizes().count / 2)] {
        cv::pointPolygonTest(all, point, true);
    };
}

std::function<void()> convex(const variants::Call& call)
{
    const int count = int(call.value(0));
    return [=, corners = points(call.buffers()[0], size_t(count)), image = mat(call, 2, 3)]() mutable {
        cv::fillConvexPoly(image, corners.data(), count, {1, 2, 3});
    };
}

std::function<void()> fill(const variants::Call& call)
{
    return [image = mat(call, 0), copy = cv::Mat(), flags = int(call.value(10))]() mutable {
        image.copyTo(copy);
        cv::floodFill(copy, {0, 0}, 7, nullptr, {}, {}, flags);
    };
}

std::function<void()> lines(const variants::Call& call)
{
    return [image = mat(call, 0), found = std::vector<cv::Vec4i>()]() mutable {
        cv::HoughLinesP(image, found, 1, CV_PI / 64, 30, 30, 3);
    };
}

const AddPeer all[] = {{"nmbFindContoursExternalu8", find(cv::RETR_EXTERNAL)},
                       {"nmbFindContoursListu8", find(cv::RETR_LIST)},
                       {"nmbFindContoursCcompu8", find(cv::RETR_CCOMP)},
                       {"nmbFindContoursTreeu8", find(cv::RETR_TREE)},
                       {"nmbBoundingRectangle", bounds},
                       {"nmbFindConvexHull", hull},
                       {"nmbPointPolygonTest", distance},
                       {"nmbFillConvexPolyu8", convex},
                       {"nmbFloodfillMergedu8", fill},
                       {"nmbHoughLineu8", lines}};

} // namespace
