// Walks the correspondences whose numbers are in nmbCorrespondences::indices.
#pragma once

#include "nimbro/geometry.h"

#include <cstddef>

namespace nmb::geometry {

inline bool hasPoints(const nmbCorrespondences* corrs)
{
    return corrs && corrs->from && corrs->to && corrs->indices;
}

struct Match {
    const float* from;
    const float* to;
};

inline Match match(const nmbCorrespondences& corrs, size_t number)
{
    return {corrs.from + number * corrs.fromStride, corrs.to + number * corrs.toStride};
}

template <class Visit>
void eachMatch(const nmbCorrespondences& corrs, Visit visit)
{
    for (size_t i = 0; i < corrs.numIndices; ++i)
        visit(match(corrs, corrs.indices[i]));
}

struct Verdict {
    float error;
    bool isInlier;
};

// Writes the indices of the inliers to "inliers", and their errors to "errors" unless that is null.
// judge(match) returns the error of a correspondence, and whether it is an inlier. Returns 0 when all are
// inliers, else -1.
template <class Judge>
int collectInliers(const nmbCorrespondences& corrs, uint16_t* inliers, float* errors, uint32_t* numInliers,
                   Judge judge)
{
    uint32_t count = 0;
    for (size_t i = 0; i < corrs.numIndices; ++i) {
        const Verdict verdict = judge(match(corrs, corrs.indices[i]));
        if (!verdict.isInlier)
            continue;
        if (errors)
            errors[count] = verdict.error;
        inliers[count++] = corrs.indices[i];
    }
    *numInliers = count;
    return count == corrs.numIndices ? 0 : -1;
}

} // namespace nmb::geometry
