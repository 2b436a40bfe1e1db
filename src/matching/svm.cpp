/*
 * Checks the arguments of a prediction with a two-class support-vector machine, then hands them to
 * the variant that Choice selects.
 */
#include "matching/functions.h"

using namespace nmb::matching;

nmbResult nmbSVMPredict2Classf32(uint32_t kernelType, int32_t degree, float gamma, float coef0,
                                 const float* supportVectors, uint32_t vectorLength,
                                 uint32_t numSupportVectors, uint32_t svStride, const float* svCoefficients,
                                 float rho, const float* vectors, uint32_t numVectors, uint32_t vectorStride,
                                 float* decisions)
{
    // Gamma must be positive for each kernel that uses it; the linear kernel ignores it. Kernel
    // types above the sigmoid pass this test, but predict() refuses them with the same status. A
    // degree of 0 is refused for the polynomial kernel alone.
    const bool hasGamma = kernelType == NIMBRO_SVM_LINEAR || kernelType > NIMBRO_SVM_SIGMOID || gamma > 0;
    const bool hasDegree = kernelType != NIMBRO_SVM_POLYNOMIAL || degree != 0;
    Choice<nmbSVMPredict2Classf32C> choice;
    if (!choice.accepts(hasGamma && hasDegree && isImage(supportVectors, vectorLength, svStride) &&
                        numSupportVectors && svCoefficients && isImage(vectors, vectorLength, vectorStride) &&
                        numVectors && decisions))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(kernelType, degree, gamma, coef0, supportVectors, vectorLength,
                             numSupportVectors, svStride, svCoefficients, rho, vectors, numVectors,
                             vectorStride, decisions);
}
