// Support-vector machines, shared by the portable and the vector variant.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "nimbro/matching.h"

#include <algorithm>

namespace nmb::matching {

constexpr float log2OfE = 1.4426950216293335f;

// The caller's machine: "count" support vectors with "length" elements each.
struct SupportVectorMachine {
    uint32_t kernel; // NIMBRO_SVM_...
    int32_t degree;
    float gamma, coef0;
    Plane<const float> supportVectors;
    uint32_t length, count;
    const float* coefficients;
    float rho;
};

// base ^ degree by repeated squaring, for floats and for vectors of floats. "one" is the number 1 in the type
// Number, and also the result for negative degrees.
template <class Number>
Number power(Number base, int32_t degree, Number one)
{
    Number result = one;
    for (int32_t e = degree; e >= 1; e /= 2, base = base * base)
        if (e % 2)
            result = result * base;
    return result;
}

// Writes the decision value of each vector. writeKernels(machine, vector, to) writes the kernel's values for
// one vector with all support vectors; sumKernels(machine, kernels) returns the sum of such values,
// multiplied by the coefficients.
template <class WriteKernels, class SumKernels>
nmbResult predict(const SupportVectorMachine& machine, Plane<const float> vectors, uint32_t numVectors,
                  float* decisions, WriteKernels writeKernels, SumKernels sumKernels)
{
    const Scratch<float> kernels(Size(machine.count) * numVectors);
    if (!kernels)
        return NIMBRO_RESULT_NO_MEMORY;
    if (machine.kernel > NIMBRO_SVM_SIGMOID)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    for (size_t i = 0; i < numVectors; ++i)
        writeKernels(machine, vectors.row(i), kernels + i * machine.count);
    for (size_t i = 0; i < numVectors; ++i)
        decisions[i] = sumKernels(machine, kernels + i * machine.count) - machine.rho;
    return NIMBRO_RESULT_OK;
}

// The portable variant's kernels, which the vector variant uses for the last support vectors. kernelOf() is
// for a vector and support vector number "index"; radialKernel() takes the squared distance of the two.
float kernelOf(const SupportVectorMachine& machine, const float* vector, size_t index);
float radialKernel(const SupportVectorMachine& machine, float squaredDistance);

} // namespace nmb::matching
