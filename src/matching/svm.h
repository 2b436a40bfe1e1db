// The kernels of support-vector machines, for one value or for one in each lane of a vector.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "nimbro/matching.h"

#include <algorithm>

namespace nmb::matching {

constexpr float logE = 1.4426950216293335f; // to the base of 2

// The caller's machine.
struct Machine {
    uint32_t kernel;
    int32_t degree;
    float gamma, coef0;
    Plane<const float> supportVectors;
    uint32_t length, count;
    const float* coefficients;
    float rho;
};

template <class Number>
Number power(Number base, int32_t degree, Number one)
{
    Number result = one;
    for (int32_t e = degree; e >= 1; e /= 2, base = base * base)
        if (e % 2)
            result = result * base;
    return result;
}

// kernelRow(machine, vector, to) writes the kernel of a vector with every support vector, decide(machine,
// row) weighs them.
template <class Row, class Decide>
nmbResult predict(const Machine& machine, Plane<const float> vectors, uint32_t numVectors, float* decisions,
                  Row kernelRow, Decide decide)
{
    const Scratch<float> kernels(Size(machine.count) * numVectors);
    if (!kernels)
        return NIMBRO_RESULT_NO_MEMORY;
    if (machine.kernel > NIMBRO_SVM_SIGMOID)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    for (size_t i = 0; i < numVectors; ++i)
        kernelRow(machine, vectors.row(i), kernels + i * machine.count);
    for (size_t i = 0; i < numVectors; ++i)
        decisions[i] = decide(machine, kernels + i * machine.count) - machine.rho;
    return NIMBRO_RESULT_OK;
}

// The portable kernel of a vector with the support vector of this number, or of their squared distance.
float kernelOf(const Machine& machine, const float* vector, size_t number);
float radialKernel(const Machine& machine, float squaredDistance);

} // namespace nmb::matching
