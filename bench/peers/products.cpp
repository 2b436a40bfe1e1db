/*
 * Pairs names with OpenCV's dot product and matrix product over the call's buffers.
 */
#include "opencv.h"

namespace {

std::function<void()> dot(const variants::Call& call)
{
    // Storing to a volatile keeps the compiler from dropping a product whose result nobody reads.
    return [a = mat(call, 0), b = mat(call, 1)] { [[maybe_unused]] volatile double result = a.dot(b); };
}

std::function<void()> multiply(const variants::Call& call)
{
    return [a = mat(call, 0), b = mat(call, 1), d = mat(call, 2)] { cv::gemm(a, b, 1, {}, 0, d); };
}

const AddPeer all[] = {{"nmbDotProducts8", dot},       {"nmbDotProductu8", dot},
                       {"nmbDotProductf32", dot},      {"nmbBlockDotProductu8", dot},
                       {"nmbBlockDotProductf32", dot}, {"nmbMatrixMultiplyf32", multiply}};

} // namespace
