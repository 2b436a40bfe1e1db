#include "opencv.h"

#include <algorithm>
#include <cmath>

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

// Random pixels have a contour for every 15 of them. No mask has so many, and OpenCV takes very long to find
// their hierarchy. Both libraries get the smoothed pixels instead: some hundred blobs with holes.
Peer findContours(int retrieval)
{
    return [=](const variants::Call& call) {
        cv::Mat image = mat(call, 0), smooth;
        cv::GaussianBlur(image * 255, smooth, {}, 6);
        cv::threshold(smooth, image, 127, 1, cv::THRESH_BINARY);
        return [=, mask = image.clone(), found = std::vector<std::vector<cv::Point>>(),
                links = std::vector<cv::Vec4i>()]() mutable {
            cv::findContours(mask, found, links, retrieval, cv::CHAIN_APPROX_NONE);
        };
    };
}

std::function<void()> boundingRectangle(const variants::Call& call)
{
    return [all = points(call.buffers()[0], call.sizes().count)] { cv::boundingRect(all); };
}

// Our function takes only polygons that don't cross themselves. Both libraries get one: the random points, in
// the order of their directions from the middle.
std::function<void()> convexHull(const variants::Call& call)
{
    std::vector<cv::Point> all = points(call.buffers()[0], call.sizes().count / 2);
    std::sort(all.begin(), all.end(), [](cv::Point a, cv::Point b) {
        return std::atan2(a.y - 499.5, a.x - 499.5) < std::atan2(b.y - 499.5, b.x - 499.5);
    });
    memcpy(call.buffers()[0].data, all.data(), all.size() * sizeof all[0]);
    return [=, out = std::vector<cv::Point>()]() mutable { cv::convexHull(all, out); };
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

// nmbHoughLineu8 has no peer: it joins short lines to a few long ones, cv::HoughLinesP lists hundreds.
const AddPeer all[] = {{"nmbFindContoursExternalu8", findContours(cv::RETR_EXTERNAL)},
                       {"nmbFindContoursListu8", findContours(cv::RETR_LIST)},
                       {"nmbFindContoursCcompu8", findContours(cv::RETR_CCOMP)},
                       {"nmbFindContoursTreeu8", findContours(cv::RETR_TREE)},
                       {"nmbBoundingRectangle", boundingRectangle},
                       {"nmbFindConvexHull", convexHull},
                       {"nmbPointPolygonTest", pointPolygonTest},
                       {"nmbFillConvexPolyu8", fillConvexPolygon},
                       {"nmbFloodfillMergedu8", floodFill}};

} // namespace
