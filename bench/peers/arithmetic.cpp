/*
 * Enters OpenCV's counterparts of our functions for arithmetic, bit counts, layout and conversion
 * into the map of peers(), by static AddPeer objects that run before main. Each peer works in two
 * steps: given a call, it makes the matrices from the call's buffers, and it returns a closure
 * that holds them and does the operation, so that the preparation is not timed. The key must be
 * the exact name of our function, and a second entry of the same name would replace the first. The
 * tables copy the peers they list, so a peer kept in a variable has to be defined above its table.
 */
#include "opencv.h"

#include <functional>
#include <opencv2/core/hal/hal.hpp>

namespace {

using cv::Mat;
using Operation = std::function<void(const Mat&, const Mat&, Mat&)>;

// Peer of a function with two source images and a result, which are the call's first three buffers.
Peer ofTwo(const Operation& operation)
{
    // Captures by value, because the closures outlive the parameters of ofTwo. The inner one is
    // mutable since the operation takes its result as a non-const Mat.
    return [=](const variants::Call& call) {
        return [=, a = mat(call, 0), b = mat(call, 1), d = mat(call, 2)]() mutable { operation(a, b, d); };
    };
}

// Peer of a function with one source image and a result.
Peer ofOne(const std::function<void(const Mat&, Mat&)>& operation, int channels = 1)
{
    return [=](const variants::Call& call) {
        return [=, a = mat(call, 0, channels), d = mat(call, 1, channels)]() mutable { operation(a, d); };
    };
}

Peer set(int channels)
{
    return [=](const variants::Call& call) {
        // OpenCV uses as many of the four values as there are channels, and writes them where the
        // mask is not 0.
        return
            [d = mat(call, 0, channels), m = mat(call, 1)]() mutable { d.setTo(cv::Scalar(1, 2, 3, 4), m); };
    };
}

// Where the mask is 0, our functions write 0, and OpenCV leaves the result as it is.
Peer masked = [](const variants::Call& call) {
    return [a = mat(call, 0), b = mat(call, 1), d = mat(call, 2), m = mat(call, 3)]() mutable {
        // Clearing first gives the pixels outside the mask our result, and its cost belongs to the
        // time.
        d.setTo(0);
        cv::bitwise_or(a, b, d, m);
    };
};

// Images with one channel use just the 10, those with three leave out the 40.
const cv::Scalar pixel(10, 20, 30, 40);

// A depth of -1 gives the result the depth of the sources, which must then be equal. Sources of
// different depths, as in nmbAddu16u8u16, need it stated.
template <int depth = -1>
void add(const Mat& a, const Mat& b, Mat& d)
{
    cv::add(a, b, d, cv::noArray(), depth);
}

template <int depth = -1>
void subtract(const Mat& a, const Mat& b, Mat& d)
{
    cv::subtract(a, b, d, cv::noArray(), depth);
}

template <int depth = -1>
void multiply(const Mat& a, const Mat& b, Mat& d)
{
    cv::multiply(a, b, d, 1, depth);
}

// The product is divided by 16 before it is saturated: 200 * 100 / 16 = 1250 fits 16 bits but
// becomes 255 in a byte.
template <int depth = -1>
void multiplyScaled(const Mat& a, const Mat& b, Mat& d)
{
    cv::multiply(a, b, d, 1. / 16, depth);
}

void difference(const Mat& a, Mat& d)
{
    cv::absdiff(a, pixel, d);
}

const AddPeer pixelByPixel[] = {
    {"nmbAbsDifff32", ofTwo([](auto& a, auto& b, auto& d) { cv::absdiff(a, b, d); })},
    {"nmbAbsDiffs32", ofTwo([](auto& a, auto& b, auto& d) { cv::absdiff(a, b, d); })},
    {"nmbAbsDiffu8", ofTwo([](auto& a, auto& b, auto& d) { cv::absdiff(a, b, d); })},
    {"nmbAbsDiffVc3f32", ofOne(difference, 3)},
    {"nmbAbsDiffVc3s32", ofOne(difference, 3)},
    {"nmbAbsDiffVc3u8", ofOne(difference, 3)},
    {"nmbAbsDiffVc4f32", ofOne(difference, 4)},
    {"nmbAbsDiffVc4s32", ofOne(difference, 4)},
    {"nmbAbsDiffVc4u8", ofOne(difference, 4)},
    {"nmbAbsDiffVf32", ofOne(difference)},
    {"nmbAbsDiffVs32", ofOne(difference)},
    {"nmbAbsDiffVu8", ofOne(difference)},
    {"nmbAddf32", ofTwo(add<>)},
    {"nmbAdds16", ofTwo(add<>)},
    {"nmbAddu8u16", ofTwo(add<CV_16U>)},
    {"nmbBitwiseOrs32", masked},
    {"nmbBitwiseOru8", masked},
    {"nmbElementMultiplyf32", ofTwo(multiply<>)},
    {"nmbElementMultiplyu8u16", ofTwo(multiply<CV_16U>)},
    {"nmbImageDifff32", ofTwo(subtract<>)},
    {"nmbImageDiffs16", ofTwo(subtract<>)},
    {"nmbImageDiffu8_v2", ofTwo(subtract<>)},
    {"nmbImageDiffu8f32", ofTwo(subtract<CV_32F>)},
    {"nmbSetElementsc3f32", set(3)},
    {"nmbSetElementsc3s32", set(3)},
    {"nmbSetElementsc3u8", set(3)},
    {"nmbSetElementsc4f32", set(4)},
    {"nmbSetElementsc4s32", set(4)},
    {"nmbSetElementsc4u8", set(4)},
    {"nmbSetElementsf32", set(1)},
    {"nmbSetElementss32", set(1)},
    {"nmbSetElementsu8", set(1)},
    {"nmbAddScalarf32", ofOne([](auto& a, auto& d) { cv::add(a, pixel, d); })},
    {"nmbAddScalars16", ofOne([](auto& a, auto& d) { cv::add(a, pixel, d); })},
    {"nmbMultiplyScalarf32", ofOne([](auto& a, auto& d) { a.convertTo(d, -1, 1.5); })},
    {"nmbMultiplyScalars16", ofOne([](auto& a, auto& d) { a.convertTo(d, -1, 1.5); })},
    {"nmbBitwiseAndu8", ofTwo([](auto& a, auto& b, auto& d) { cv::bitwise_and(a, b, d); })},
    {"nmbBitwiseXoru8", ofTwo([](auto& a, auto& b, auto& d) { cv::bitwise_xor(a, b, d); })},
    {"nmbBitwiseNotu8", ofOne([](auto& a, auto& d) { cv::bitwise_not(a, d); })},
    {"nmbAddu8", ofTwo(add<>)},
    {"nmbAdds16_v2", ofTwo(add<>)},
    {"nmbAddu16u8u16", ofTwo(add<CV_16U>)},
    {"nmbSubtractu8", ofTwo(subtract<>)},
    {"nmbSubtracts16", ofTwo(subtract<>)},
    {"nmbSubtractu8s16", ofTwo(subtract<CV_16S>)},
    {"nmbElementMultiplys16", ofTwo(multiplyScaled<>)},
    {"nmbElementMultiplyu8s16", ofTwo(multiplyScaled<CV_16S>)},
    {"nmbElementMultiplyu8", ofTwo(multiplyScaled<>)},
    {"nmbAddWeightedu8", ofTwo([](auto& a, auto& b, auto& d) { cv::addWeighted(a, .5, b, .5, 0, d); })},
    {"nmbAddSquaredu8u16", ofTwo([](auto& a, auto& b, auto& d) {
         // The result serves as the intermediate store, so the square must come first: a = 40
         // gives 1600 / 16 = 100, to which b is added.
         cv::multiply(a, a, d, 1. / 16, CV_16U);
         cv::add(d, b, d);
     })}};

std::function<void()> dot(const variants::Call& call)
{
    // The volatile variable keeps the compiler from dropping a product that nobody reads.
    return [a = mat(call, 0), b = mat(call, 1)] { [[maybe_unused]] volatile double result = a.dot(b); };
}

std::function<void()> matrixProduct(const variants::Call& call)
{
    // The empty matrix with factor 0 means that nothing is added to the product. As the closure is
    // not mutable, d is const: OpenCV writes into its present memory and raises an error if the
    // size or type does not fit.
    return [a = mat(call, 0), b = mat(call, 1), d = mat(call, 2)] { cv::gemm(a, b, 1, {}, 0, d); };
}

const AddPeer products[] = {{"nmbDotProducts8", dot},       {"nmbDotProductu8", dot},
                            {"nmbDotProductf32", dot},      {"nmbBlockDotProductu8", dot},
                            {"nmbBlockDotProductf32", dot}, {"nmbMatrixMultiplyf32", matrixProduct}};

std::function<void()> ones(const variants::Call& call)
{
    return [a = mat(call, 0)] { cv::norm(a, cv::NORM_HAMMING); };
}

std::function<void()> distance(const variants::Call& call)
{
    // Counts the bits that differ: 1010 and 0110 in binary give 2.
    return [a = mat(call, 0), b = mat(call, 1)] { cv::norm(a, b, cv::NORM_HAMMING); };
}

// Calls cv::hal::normHamming directly: for so few bytes, making the cv::Mat that cv::norm needs would take
// longer than counting the bits.
template <int bytes>
std::function<void()> shortDistance(const variants::Call& call)
{
    return [a = call.buffers()[0].data, b = call.buffers()[1].data] {
        [[maybe_unused]] volatile int result = cv::hal::normHamming(a, b, bytes);
    };
}

const AddPeer bitCounts[] = {{"nmbBitCountu8", ones},
                             {"nmbHammingDistanceu8", distance},
                             {"nmbHammingDistance32x1u8", shortDistance<32>},
                             {"nmbHammingDistance64x1u8", shortDistance<64>}};

Peer transpose(int channels)
{
    return [=](const variants::Call& call) {
        return [a = mat(call, 0, channels), d = mat(call, 1, channels)] { cv::transpose(a, d); };
    };
}

Peer flip(int channels)
{
    return [=](const variants::Call& call) {
        // Direction 1 mirrors each row, so 1 2 3 becomes 3 2 1; direction 2 turns the picture
        // upside down, and other values do both.
        const int direction = int(call.value(6)), code = direction == 1 ? 1 : direction == 2 ? 0 : -1;
        return [=, a = mat(call, 0, channels), d = mat(call, 1, channels)] { cv::flip(a, d, code); };
    };
}

const AddPeer layout[] = {{"nmbTransposeu8", transpose(1)},
                          {"nmbTransposeu16", transpose(1)},
                          {"nmbTransposef32", transpose(1)},
                          {"nmbTransposeRGB888u8", transpose(3)},
                          {"nmbFlipu8", flip(1)},
                          {"nmbFlipu16", flip(1)},
                          {"nmbFlipRGB888u8", flip(3)}};

std::function<void()> lookUp(const variants::Call& call)
{
    // cv::LUT wants 256 entries in one piece; reshape gives the table a single channel and row
    // without copying it.
    return [a = mat(call, 0), table = mat(call, 1).reshape(1, 1), b = mat(call, 2)] { cv::LUT(a, table, b); };
}

std::function<void()> convertDepth(const variants::Call& call)
{
    // The type of the result decides the direction. With a shift of 3, a byte of 100 becomes 800,
    // and 800 becomes 100 again; on the way to bytes OpenCV rounds and saturates, so 4000 / 8 =
    // 500 ends as 255.
    return [a = mat(call, 0), b = mat(call, 1), shift = double(1 << call.value(4))] {
        a.convertTo(b, b.type(), b.depth() == CV_8U ? 1 / shift : shift);
    };
}

const AddPeer levels[] = {{"nmbTableLookupu8", lookUp},
                          {"nmbConvertDepthu8s16", convertDepth},
                          {"nmbConvertDepths16u8", convertDepth}};

} // namespace
