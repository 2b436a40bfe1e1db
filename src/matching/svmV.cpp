/*
 * Computes the decision values of a support-vector machine with NEON, four support vectors at a
 * time. predict() calls writeKernels() for each vector and then sumKernels() on the stored values.
 * The formulas match the portable variant, but the order of additions and the estimated reciprocal
 * can change the last digits.
 */
#include "matching/svm.h"

#include "lanes/inverseV.h"
#include "lanes/lanes.h"
#include "matching/functions.h"
#include "matching/rowProductsV.h"

using namespace nmb::matching;

namespace {

// 2 ^ t, calculated as in the portable variant.
float32x4_t exponential(float32x4_t t)
{
    // Both constants must stay equal to those of the portable variant, since support vectors of
    // one machine can go through either function.
    const float32x4_t shifted = vaddq_f32(vmaxq_f32(t, vdupq_n_f32(-126)), vdupq_n_f32(126.94269561767578f));
    return vreinterpretq_f32_u32(vcvtq_u32_f32(vmulq_n_f32(shifted, 8388608.0f)));
}

// The kernel's values for a vector with four support vectors, by the same formulas as kernelOf().
float32x4_t fourKernels(const SupportVectorMachine& m, const float* vector, const float* const (&rows)[4])
{
    // Each lane holds the value for one of the four rows, so the result can be stored as it is.
    if (m.kernel == NIMBRO_SVM_RADIAL) {
        const float32x4_t squares = sumTerms(vector, rows, m.length, addSquaredDifference);
        return exponential(vmulq_n_f32(squares, m.gamma * -log2OfE));
    }
    const float32x4_t products = sumTerms(vector, rows, m.length, addProduct);
    if (m.kernel == NIMBRO_SVM_LINEAR)
        return products;
    const float32x4_t scaled = vmlaq_n_f32(vdupq_n_f32(m.coef0), products, m.gamma), one = vdupq_n_f32(1);
    if (m.kernel == NIMBRO_SVM_POLYNOMIAL)
        return power(scaled, m.degree, one);
    // The limit of 64 keeps e finite, so that the quotient below tends to -1 for very negative
    // inputs.
    const float32x4_t e = exponential(vminq_f32(vmulq_n_f32(scaled, -2 * log2OfE), vdupq_n_f32(64)));
    // (1 - e) / (1 + e), with the division replaced by a multiplication with an estimated
    // reciprocal.
    return vmulq_f32(vsubq_f32(one, e), estimatedInverse<2>(vaddq_f32(e, one)));
}

// The kernel's value for one of the last support vectors, fewer than four. The radial kernel adds up squares
// in vectors of four, the others are those of the portable variant.
float remainingKernel(const SupportVectorMachine& m, const float* vector, size_t index)
{
    // The other kernels work on a dot product, which kernelOf() gets from a library function.
    if (m.kernel != NIMBRO_SVM_RADIAL)
        return kernelOf(m, vector, index);
    const float* const support = m.supportVectors.row(index);
    float32x4_t sums = vdupq_n_f32(0);
    size_t i = 0;
    // Here the four lanes are elements of one support vector, not four support vectors as in
    // fourKernels(), so they must be added up at the end.
    for (; i + 4 <= m.length; i += 4)
        sums = addSquaredDifference(sums, vld1q_f32(vector + i), vld1q_f32(support + i));
    float sum = total(sums);
    for (; i < m.length; ++i)
        sum += (vector[i] - support[i]) * (vector[i] - support[i]);
    return radialKernel(m, sum);
}

// Fills m.count entries of "to". With 10 support vectors, two rounds write entries 0 to 7 and the
// last loop writes 8 and 9.
void writeKernels(const SupportVectorMachine& m, const float* vector, float* to)
{
    size_t i = 0;
    for (; i + 4 <= m.count; i += 4) {
        const Plane<const float>& support = m.supportVectors;
        const float* const rows[4] = {support.row(i), support.row(i + 1), support.row(i + 2),
                                      support.row(i + 3)};
        vst1q_f32(to + i, fourKernels(m, vector, rows));
    }
    for (; i < m.count; ++i)
        to[i] = remainingKernel(m, vector, i);
}

float sumKernels(const SupportVectorMachine& m, const float* kernels)
{
    // Four partial sums run side by side and are joined before the last one to three products are
    // added. With fewer than four support vectors they stay 0.
    float32x4_t sums = vdupq_n_f32(0);
    size_t i = 0;
    for (; i + 4 <= m.count; i += 4)
        sums = vmlaq_f32(sums, vld1q_f32(m.coefficients + i), vld1q_f32(kernels + i));
    float sum = total(sums);
    for (; i < m.count; ++i)
        sum += m.coefficients[i] * kernels[i];
    return sum;
}

} // namespace

nmbResult nmbSVMPredict2Classf32V(uint32_t kernelType, int32_t degree, float gamma, float coef0,
                                  const float* supportVectors, uint32_t vectorLength,
                                  uint32_t numSupportVectors, uint32_t svStride, const float* svCoefficients,
                                  float rho, const float* vectors, uint32_t numVectors, uint32_t vectorStride,
                                  float* decisions)
{
    const SupportVectorMachine machine = {
        kernelType,        degree,         gamma, coef0, {supportVectors, svStride}, vectorLength,
        numSupportVectors, svCoefficients, rho};
    return predict(machine, {vectors, vectorStride}, numVectors, decisions, writeKernels, sumKernels);
}
