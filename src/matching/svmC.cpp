/*
 * Computes decision values of a support-vector machine in portable code. predict() first has the
 * kernel values of all vectors written to working memory, then sums them up with the coefficients
 * and subtracts rho. The functions for single kernel values also serve the vector variant.
 */
#include "matching/svm.h"

#include "core/convert.h"
#include "matching/functions.h"
#include "nimbro/arithmetic.h"
#include "nimbro/matching.h"

#include <bit>

using namespace nmb::matching;

namespace {

// 2 ^ t, up to 3 % off: t becomes the exponent and the fraction of a float, which is linear between powers of
// 2.
float exponential(float t)
{
    // The limit of -126 keeps the number positive for the conversion to unsigned. For t = 0 the
    // bits stand for exponent 126 and fraction 0.943, which is 1.943 / 2 = 0.971 instead of 1.
    return std::bit_cast<float>(
        toInteger<uint32_t>((std::max(t, -126.0f) + 126.94269561767578f) * 8388608.0f));
}

} // namespace

float nmb::matching::radialKernel(const SupportVectorMachine& machine, float squaredDistance)
{
    // exp(-gamma * d) is 2 ^ (-gamma * d * log2(e)). Equal vectors have d = 0 and thus give about
    // 0.971, not 1.
    return exponential((squaredDistance * machine.gamma) * -log2OfE);
}

float nmb::matching::kernelOf(const SupportVectorMachine& machine, const float* vector, size_t index)
{
    const float* const support = machine.supportVectors.row(index);
    // The radial kernel needs the distance of the vectors, the other three their dot product.
    if (machine.kernel == NIMBRO_SVM_RADIAL) {
        float sum = 0;
        for (size_t i = 0; i < machine.length; ++i) {
            const float difference = vector[i] - support[i];
            sum += difference * difference;
        }
        return radialKernel(machine, sum);
    }
    const float product = nmbDotProductf32(vector, support, machine.length);
    if (machine.kernel == NIMBRO_SVM_LINEAR)
        return product;
    const float scaled = machine.coef0 + product * machine.gamma;
    // A negative degree gives 1, whatever the product is.
    if (machine.kernel == NIMBRO_SVM_POLYNOMIAL)
        return power(scaled, machine.degree, 1.0f);
    // tanh(scaled) = (1 - e) / (1 + e) with e = exp(-2 * scaled). e is limited to 2^64, from which on the
    // result is -1; it would overflow from 2^128 on.
    const float e = exponential(std::min(scaled * -2.0f * log2OfE, 64.0f));
    return (1 - e) / (e + 1);
}

nmbResult nmbSVMPredict2Classf32C(uint32_t kernelType, int32_t degree, float gamma, float coef0,
                                  const float* supportVectors, uint32_t vectorLength,
                                  uint32_t numSupportVectors, uint32_t svStride, const float* svCoefficients,
                                  float rho, const float* vectors, uint32_t numVectors, uint32_t vectorStride,
                                  float* decisions)
{
    const SupportVectorMachine machine = {
        kernelType,        degree,         gamma, coef0, {supportVectors, svStride}, vectorLength,
        numSupportVectors, svCoefficients, rho};
    return predict(
        machine, {vectors, vectorStride}, numVectors, decisions,
        [](const SupportVectorMachine& m, const float* vector, float* to) {
            for (size_t i = 0; i < m.count; ++i)
                to[i] = kernelOf(m, vector, i);
        },
        [](const SupportVectorMachine& m, const float* kernels) {
            // Added strictly in order, so rounding may differ from the vector variant, which keeps
            // four partial sums.
            float sum = 0;
            for (size_t i = 0; i < m.count; ++i)
                sum += m.coefficients[i] * kernels[i];
            return sum;
        });
}
