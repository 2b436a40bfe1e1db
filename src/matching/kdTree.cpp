#include "matching/kdTree.h"

#include "matching/functions.h"

using namespace nmb::matching;

int32_t nmbKDTreeCreate36s8f32(const int8_t* vectors, const float* invLengths, int32_t numVectors,
                               nmbKDTree36s8f32** kdtree)
{
    Choice<nmbKDTreeCreate36s8f32C> choice;
    if (!choice.accepts(vectors && invLengths && kdtree && numVectors >= 0))
        return -1;
    return choice.call(vectors, invLengths, numVectors, kdtree);
}

int32_t nmbKDTreeDestroy36s8f32(nmbKDTree36s8f32* kdtree)
{
    Choice<nmbKDTreeDestroy36s8f32C> choice;
    if (!choice.accepts(kdtree))
        return -1;
    return choice.call(kdtree);
}

int32_t nmbKDTreeQuery36s8f32(nmbKDTree36s8f32* kdtree, const int8_t* query, float queryInvLen,
                              int32_t maxNNs, float maxDist, int32_t maxChecks, uint32_t reserved,
                              uint32_t* numNNsFound, uint32_t* NNInds, float* NNDists)
{
    Choice<nmbKDTreeQuery36s8f32C> choice;
    // The DSP's library has its own layout for trees: only ours have the member "tree".
    if (!choice.accepts(kdtree && query && queryInvLen >= 0 && maxDist >= 0 && maxNNs >= 0 &&
                        maxChecks >= 0 && numNNsFound && NNInds && NNDists &&
                        (choice.is(NIMBRO_IMPL_DSP) || kdtree->tree)))
        return -1;
    return choice.call(kdtree, query, queryInvLen, maxNNs, maxDist, maxChecks, reserved, numNNsFound, NNInds,
                       NNDists);
}
