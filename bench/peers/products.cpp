#include "opencv.h"

static std::function<void()> dot(const columns::Call& call)
{
    return [a = mat(call, 0), b = mat(call, 1)] { [[maybe_unused]] volatile double result = a.dot(b); };
}

static const AddPeer dotProducts[] = {{"nmbDotProducts8", dot},
                                      {"nmbDotProductu8", dot},
                                      {"nmbDotProductf32", dot},
                                      {"nmbBlockDotProductu8", dot},
                                      {"nmbBlockDotProductf32", dot}};

static const AddPeer product("nmbMatrixMultiplyf32", [](const columns::Call& call) {
    return [a = mat(call, 0), b = mat(call, 1), d = mat(call, 2)] { cv::gemm(a, b, 1, {}, 0, d); };
});
